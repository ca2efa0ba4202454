/** A Postgres server for tests and measurements: own folder, free port, gone afterwards. */
import { execFileSync, spawn } from 'node:child_process'
import { chownSync, existsSync, mkdtempSync, readdirSync, rmSync } from 'node:fs'
import { connect, createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

/** The folder of the newest installed server programs, or null. */
export function postgresPrograms() {
  const debian = '/usr/lib/postgresql'
  const folders = existsSync(debian) ? readdirSync(debian).map(version => join(debian, version, 'bin')) : []
  const onPath = (process.env.PATH ?? '').split(':')
  return [...folders.sort().reverse(), ...onPath].find(folder => existsSync(join(folder, 'initdb'))) ?? null
}

/** Tests may lose their data, and many of them run at once. */
const forTests = { fsync: 'off', full_page_writes: 'off', max_connections: 300 }

/** Starts a server and answers its address and how to stop it. */
export async function startPostgres(programs, settings = forTests) {
  const folder = mkdtempSync(join(process.env.TEST_DATA || tmpdir(), 'zantivo-postgres-'))
  const data = join(folder, 'data')
  const person = unprivileged()
  if (person.uid !== undefined) chownSync(folder, person.uid, person.gid)
  const options = { ...person, cwd: folder, stdio: 'ignore' }
  execFileSync(
    join(programs, 'initdb'),
    ['-D', data, '-U', 'zantivo', '-A', 'trust', '-E', 'UTF8', '--no-sync'],
    options,
  )
  const port = await freePort()
  const args = ['-D', data, '-p', String(port), '-k', folder, '-c', 'listen_addresses=127.0.0.1']
  for (const [name, value] of Object.entries(settings)) args.push('-c', `${name}=${value}`)
  const start = () => spawn(join(programs, 'postgres'), args, options)
  let server = start()
  const isGone = () => server.exitCode !== null || server.signalCode !== null
  await listening(port)

  /** SIGINT ends it in order, SIGQUIT without a word to its clients, SIGKILL as a crash does. */
  const goAway = signal =>
    new Promise(resolve => {
      if (isGone()) return resolve()
      server.once('exit', resolve)
      server.kill(signal)
    })

  return {
    url: `postgres://zantivo@127.0.0.1:${port}`,
    pid: () => Number(server.pid),
    goAway,
    comeBack: () =>
      listening(port, () => {
        // what a killed one has left behind may still be in its way
        if (isGone()) server = start()
      }),
    stop: async () => {
      await goAway('SIGINT')
      rmSync(folder, { recursive: true, force: true })
    },
  }
}

/** Postgres refuses to run as root; then it runs as whoever owns nothing. */
function unprivileged() {
  if (process.getuid?.() !== 0) return {}
  const id = flag => Number(execFileSync('id', [flag, 'nobody'], { encoding: 'utf8' }))
  return { uid: id('-u'), gid: id('-g') }
}

/** A server that has just been started answers a moment later. */
async function listening(port, beforeTry = () => {}) {
  for (let tries = 0; tries < 100; tries++) {
    beforeTry()
    const there = await new Promise(told => {
      const visitor = connect(port, '127.0.0.1')
      visitor.once('error', () => told(false))
      visitor.once('connect', () => {
        visitor.destroy()
        told(true)
      })
    })
    if (there) return
    await new Promise(resolve => setTimeout(resolve, 100))
  }
  throw new Error('Postgres no arranca')
}

function freePort() {
  return new Promise((resolve, reject) => {
    const server = createServer()
    server.once('error', reject)
    server.listen(0, '127.0.0.1', () => {
      const { port } = server.address()
      server.close(() => resolve(port))
    })
  })
}
