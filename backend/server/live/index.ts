/** Live channels: change feeds, messages between pages, and who is present, over one WebSocket a page. */
import websocket from '@fastify/websocket'
import type { FastifyInstance } from 'fastify'
import type { Query } from '../database/index.ts'
import { asTold } from '../errors.ts'
import { type Ground, sourceOf } from '../ground.ts'
import { Connection, type Live } from './connection.ts'
import { Crowd } from './crowd.ts'
import { openFeeds } from './feeds.ts'
import { openMessages } from './messages.ts'
import { openPeople } from './people.ts'

const everySeconds = 15
/** Enough for a large order with all its lines. */
const longestMessage = 256 * 1024

export default async function live(app: FastifyInstance, { ground }: { ground: Ground }) {
  const connections = new Set<Connection>()
  const catchUp = () => {
    for (const connection of connections) connection.catchUp()
  }
  const parts: Live = {
    ground,
    crowd: new Crowd(),
    feeds: await openFeeds(ground.db, catchUp),
    messages: await openMessages(ground.db),
    people: await openPeople(ground.db),
  }
  await ground.db.withAllRights(startKeeping)
  await ground.db.listen('posts', signIn => {
    for (const connection of connections) connection.recheck(signIn)
  })

  await app.register(websocket, { options: { maxPayload: longestMessage } })
  // the crowd has limits of its own, by which staff get in where strangers have used up what their address may ask
  app.get('/', { websocket: true, config: { rateLimit: false } }, (socket, request) => {
    const connection = new Connection(parts, socket, sourceOf(request))
    connections.add(connection)
    socket.on('close', () => connections.delete(connection))
  })

  const upkeep = setInterval(() => {
    parts.crowd.startAnew()
    for (const connection of connections) connection.checkAlive()
    keepUp(parts, [...connections]).catch(error => console.error('[live] upkeep', asTold(error)))
  }, everySeconds * 1000)
  app.addHook('onClose', async () => {
    clearInterval(upkeep)
    await Promise.all([...connections].map(connection => connection.end()))
  })
}

/** What has been passed on is not kept, and people whose process died do not stay present. */
async function keepUp({ ground, people }: Live, connections: Connection[]) {
  await people.refresh(connections.map(connection => connection.id))
  await ground.db.withAllRights(async query => {
    await startKeeping(query)
    await query(`delete from private.changes where at < now() - interval '3 minutes'`)
    await query(`delete from private.long_messages where at < now() - interval '3 minutes'`)
  })
}

/** At first, and after the database has lost the changes that it kept. */
const startKeeping = (query: Query) =>
  query('insert into private.changes_kept select where not exists (select from private.changes_kept)')
