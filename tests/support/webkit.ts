/**
 * The engine of every iPhone and iPad, driven by its own driver: Debian's `webkit2gtk-driver`, with `xvfb` as its screen. It does
 * what a guest or a waiter does: reads, presses, types.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync } from 'node:fs'
import { createServer } from 'node:net'
import { join } from 'node:path'

const isInstalled = (program: string) =>
  (process.env.PATH ?? '').split(':').some(folder => existsSync(join(folder, program)))

export const hasWebKit = ['WebKitWebDriver', 'Xvfb'].every(isInstalled)

const patience = 20_000

/**
 * What a finger can press here, by the words on it or read out for it. What lies further down is drawn once it is in sight; what
 * is cut off or covered is not found.
 */
const findPressable = `
  const found = [...document.querySelectorAll('button, a, summary, input, [role=button]')].find(element =>
    element.checkVisibility() &&
    [element.ariaLabel, element.innerText, element.labels?.[0]?.innerText].some(words => words?.includes(arguments[0])))
  if (!found) return null
  found.scrollIntoView({ block: 'center' })
  const { x, y, width, height } = found.getBoundingClientRect()
  return found.contains(document.elementFromPoint(x + width / 2, y + height / 2)) ? found : null`

export async function openWebKit({ width, height }: { width: number; height: number }) {
  const screen = spawn('Xvfb', ['-displayfd', '3', '-screen', '0', '1600x1200x24'], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
  })
  const [display] = await once(screen.stdio[3] as NodeJS.ReadableStream, 'data')
  const port = await freePort()
  const driver = spawn('WebKitWebDriver', [`--port=${port}`], {
    stdio: 'ignore',
    env: { ...process.env, DISPLAY: `:${String(display).trim()}`, GDK_BACKEND: 'x11' },
  })
  const stop = () => {
    for (const program of [driver, screen]) program.kill()
  }
  // also when it does not get as far as to be closed
  process.once('exit', stop)

  async function ask<Answer>(method: string, path: string, body?: object): Promise<Answer> {
    const answer = await fetch(`http://127.0.0.1:${port}${path}`, { method, body: JSON.stringify(body) })
    const { value } = (await answer.json()) as { value: Answer & { error?: string; message?: string } }
    if (!answer.ok) throw new Error(`${value.error}: ${value.message}`)
    return value
  }

  /** Tries again until it succeeds: pages draw when they are ready. */
  async function until<Outcome>(what: string, work: () => Promise<Outcome | null>): Promise<Outcome> {
    const end = Date.now() + patience
    for (;;) {
      const outcome = await work().catch((error: Error) => error)
      if (outcome && !(outcome instanceof Error)) return outcome
      if (Date.now() > end) throw new Error(`${what}: ${outcome ?? 'not there'}`)
      await new Promise(resolve => setTimeout(resolve, 100))
    }
  }

  await until('WebKitWebDriver', () => ask('GET', '/status'))
  // a question of the page is answered with yes by whatever is asked next
  const { sessionId } = await ask<{ sessionId: string }>('POST', '/session', {
    capabilities: { alwaysMatch: { unhandledPromptBehavior: 'accept' } },
  })
  const session = `/session/${sessionId}`
  await ask('POST', `${session}/window/rect`, { width, height })

  const run = <Answer>(script: string, ...args: unknown[]) =>
    ask<Answer>('POST', `${session}/execute/sync`, { script, args })
  const onPressable = (words: string, action: string, body: object) =>
    until(words, async () => {
      const found = await run<Record<string, string> | null>(findPressable, words)
      if (!found) return null
      await ask('POST', `${session}/element/${Object.values(found)[0]}/${action}`, body)
      return true
    })

  return {
    run,
    open: (url: string) => ask('POST', `${session}/url`, { url }),
    press: (words: string) => onPressable(words, 'click', {}),
    type: (label: string, text: string) => onPressable(label, 'value', { text }),
    see: (words: string) =>
      until(words, () => run<boolean>('return document.body.innerText.includes(arguments[0])', words)),
    async close() {
      await ask('DELETE', session).catch(() => {})
      stop()
    },
  }
}

async function freePort() {
  const server = createServer().listen(0, '127.0.0.1')
  await once(server, 'listening')
  const { port } = server.address() as { port: number }
  server.close()
  return port
}
