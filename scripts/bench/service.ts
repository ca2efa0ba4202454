/** The service as a restaurant runs it: a process of its own, on temporary data. */
import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { cpSync, mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { restaurantId } from '../../backend/demo/restaurant.ts'

export interface Service {
  url: string
  /** From the command to the line that says it runs, in milliseconds. */
  startedIn: number
  /** The most memory that it has taken so far, in MB. */
  memory(): number
  /** How long its database has worked so far. */
  databaseSeconds(): number
  pid: number
  /** In order, or as a crash does it. */
  stop(signal?: 'SIGTERM' | 'SIGKILL'): Promise<void>
}

const running = new Set<ChildProcess>()
const folders: string[] = []
process.once('exit', () => {
  for (const service of running) service.kill('SIGKILL')
  for (const folder of folders) rmSync(folder, { recursive: true, force: true })
})

export function temporaryFolder() {
  const folder = mkdtempSync(join(tmpdir(), 'zantivo-bench-'))
  folders.push(folder)
  return folder
}

const thisVersion = join(import.meta.dirname, '../..')

/** Starts on a copy of this data folder, or without one on an empty folder. `version` is where its files are. */
export async function startService(
  data?: string,
  settings: Record<string, string> = {},
  version = thisVersion,
): Promise<Service> {
  const folder = temporaryFolder()
  if (data) cpSync(data, folder, { recursive: true })
  const started = performance.now()
  const process_ = spawn(process.execPath, [join(version, 'scripts/start.mjs')], {
    env: { ...process.env, PORT: '0', DATA_DIR: folder, SITE_URL: '', DATABASE_URL: '', ...settings },
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  running.add(process_)
  const said = await saysItRuns(process_)
  const startedIn = performance.now() - started
  // pages that had to be built first say nothing about the start
  if (said.includes('Preparando las páginas')) {
    await stop(process_, folder)
    return startService(data, settings, version)
  }
  return {
    url: /http:\/\/localhost:\d+/.exec(said)?.[0] as string,
    startedIn,
    memory: () => memoryOf(process_),
    databaseSeconds: () => databaseSecondsOf(process_),
    pid: Number(process_.pid),
    stop: signal => stop(process_, folder, signal),
  }
}

function saysItRuns(process_: ChildProcess) {
  return new Promise<string>((resolve, reject) => {
    let said = ''
    process_.stdout?.on('data', text => {
      said += text
      if (/en marcha.*PIN/s.test(said)) resolve(said)
    })
    process_.once('exit', () => reject(new Error(`El servicio no ha arrancado.\n${said}`)))
  })
}

async function stop(process_: ChildProcess, folder: string, signal: NodeJS.Signals = 'SIGTERM') {
  const ended = once(process_, 'exit')
  process_.kill(signal)
  await ended
  running.delete(process_)
  rmSync(folder, { recursive: true, force: true })
}

function memoryOf({ pid }: ChildProcess) {
  const [, most] = /VmHWM:\s+(\d+)/.exec(readFileSync(`/proc/${pid}/status`, 'utf8')) ?? []
  return (Number(most) * 1024) / 1e6
}

/** The embedded database is the thread beside the main one that works most. */
function databaseSecondsOf({ pid }: ChildProcess) {
  const others = readdirSync(`/proc/${pid}/task`).filter(thread => thread !== String(pid))
  const worked = others.map(thread => {
    const [user, system] = readFileSync(`/proc/${pid}/task/${thread}/stat`, 'utf8')
      .split(') ')[1]
      .split(' ')
      .slice(11)
    return Number(user) + Number(system)
  })
  // the system counts in hundredths
  return Math.max(...worked) / 100
}

/** The token of whoever has this PIN. */
export async function signIn(url: string, pin: string) {
  const found = await ask(url, '/rest/rpc/rpc_verificar_pin', undefined, {
    p_local_id: restaurantId,
    p_pin: pin,
  })
  const [{ renewal_token: refresh_token }] = JSON.parse(found)
  return JSON.parse(await ask(url, '/auth/renew', undefined, { refresh_token })).access_token as string
}

/** The answer to a request as that caller; a refusal is an error. */
export async function ask(
  url: string,
  path: string,
  token?: string,
  body?: object,
  method = body ? 'POST' : 'GET',
) {
  const answer = await fetch(url + path, {
    method,
    headers: { 'content-type': 'application/json', ...(token && { authorization: `Bearer ${token}` }) },
    body: body && JSON.stringify(body),
  })
  const text = await answer.text()
  if (!answer.ok) throw new Error(`${path}: ${answer.status} ${text}`)
  return text
}
