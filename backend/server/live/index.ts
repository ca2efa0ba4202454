/** Live channels: change feeds, messages between pages, and who is present, over one WebSocket a page. */
import websocket from '@fastify/websocket'
import type { FastifyInstance } from 'fastify'
import type { Ground } from '../ground.ts'
import { Allowance } from './allowance.ts'
import { Connection, type Live } from './connection.ts'
import { openFeeds } from './feeds.ts'
import { openMessages } from './messages.ts'
import { openPeople } from './people.ts'

const everySeconds = 15
/** Enough for a large order with all its lines. */
const longestMessage = 256 * 1024
/** All guests of a large restaurant may come from one address. */
const mostAtOneAddress = { connections: 1000, messagesOfStrangers: 2000 }

export default async function live(app: FastifyInstance, { ground }: { ground: Ground }) {
  const connections = new Set<Connection>()
  const restartAll = () => {
    for (const connection of connections) connection.restart()
  }
  const parts: Live = {
    ground,
    feeds: await openFeeds(ground.db, restartAll),
    messages: await openMessages(ground.db),
    people: await openPeople(ground.db),
  }
  await ground.db.listen('posts', signIn => {
    for (const connection of connections) connection.recheck(signIn)
  })

  const addresses = new Map<string, { connections: number; strangers: Allowance }>()
  await app.register(websocket, { options: { maxPayload: longestMessage } })
  app.get('/', { websocket: true }, (socket, { ip }) => {
    const here = addresses.get(ip) ?? {
      connections: 0,
      strangers: new Allowance(mostAtOneAddress.messagesOfStrangers),
    }
    if (here.connections >= mostAtOneAddress.connections) return socket.close(1013)
    here.connections++
    addresses.set(ip, here)
    const connection = new Connection(parts, socket, ip, here.strangers)
    connections.add(connection)
    socket.on('close', () => {
      connections.delete(connection)
      if (--here.connections === 0) addresses.delete(ip)
    })
  })

  const upkeep = setInterval(() => {
    for (const connection of connections) connection.checkAlive()
    keepUp(parts, [...connections]).catch(error => console.error('[live] upkeep', error))
  }, everySeconds * 1000)
  app.addHook('onClose', async () => {
    clearInterval(upkeep)
    await Promise.all([...connections].map(connection => connection.end()))
  })
}

/** What has been passed on is not kept, and people whose process died do not stay present. */
async function keepUp({ ground, people }: Live, connections: Connection[]) {
  await people.refresh(connections.map(connection => connection.id))
  await ground.db.own(async query => {
    await query(`delete from private.changes where at < now() - interval '3 minutes'`)
    await query(`delete from private.long_messages where at < now() - interval '3 minutes'`)
  })
}
