/** A process that dies without warning while orders come in loses none that it acknowledged and doubles none. */
import { type ChildProcess, spawn } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { mkdtempSync, rmSync } from 'node:fs'
import { createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { pins, restaurantId } from '../backend/demo/restaurant.ts'

const data = mkdtempSync(join(tmpdir(), 'zantivo-'))
let running: ChildProcess | undefined
afterAll(() => {
  running?.kill('SIGKILL')
  rmSync(data, { recursive: true, force: true })
})

test('orders survive a killed process, each once', async () => {
  const port = await freePort()
  await start(port)
  const send = await waiter(port)

  const keys = Array.from({ length: 400 }, () => randomUUID())
  const acknowledged = new Set<string>()
  const waiting = [...keys]
  const senders = Array.from({ length: 8 }, async () => {
    for (let key = waiting.pop(); key; key = waiting.pop()) {
      const stored = await send(key).catch(() => false)
      if (!stored) return
      acknowledged.add(key)
      if (acknowledged.size === 100) running?.kill('SIGKILL')
    }
  })
  await Promise.all(senders)
  expect(acknowledged.size).toBeGreaterThanOrEqual(100)
  expect(acknowledged.size).toBeLessThan(keys.length)

  await start(port)
  const sendAgain = await waiter(port)
  const found = await sendAgain.stored(keys)
  expect([...acknowledged].filter(key => !found.includes(key))).toEqual([])

  // the handsets repeat what got no answer
  for (const key of keys) if (!acknowledged.has(key)) expect(await sendAgain(key)).toBe(true)
  expect((await sendAgain.stored(keys)).sort()).toEqual([...keys].sort())
}, 180_000)

async function start(port: number) {
  running = spawn(process.execPath, ['--import', 'tsx', 'backend/server/main.ts'], {
    env: { ...process.env, PORT: String(port), DATA_DIR: data, DEMO: '1' },
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  await new Promise<void>((started, failed) => {
    running?.stdout?.on('data', text => String(text).includes('en marcha') && started())
    running?.on('exit', () => failed(new Error('The service did not start')))
  })
}

/** Signs in with the waiter's PIN and answers a function that sends an order under a key. */
async function waiter(port: number) {
  const ask = async (path: string, body?: object, token?: string) => {
    const answer = await fetch(`http://localhost:${port}${path}`, {
      method: body ? 'POST' : 'GET',
      headers: { 'content-type': 'application/json', ...(token && { authorization: `Bearer ${token}` }) },
      body: body && JSON.stringify(body),
    })
    return { ok: answer.ok, body: await answer.json().catch(() => null) }
  }
  const pin = await ask('/rest/rpc/rpc_verificar_pin', { p_local_id: restaurantId, p_pin: pins.waiter })
  const signIn = await ask('/auth/renew', { refresh_token: pin.body[0].renewal_token })
  const token = signIn.body.access_token

  const send = async (key: string) => {
    const order = {
      local_id: restaurantId,
      tipo: 'Para Llevar',
      items: [{ nombre: 'Caña', cantidad: 1 }],
      idempotency_key: key,
    }
    const answer = await ask('/rest/comandas', order, token)
    return answer.ok || answer.body?.code === '23505'
  }
  const stored = async (keys: string[]): Promise<string[]> => {
    const all = await ask(
      `/rest/comandas?select=idempotency_key&local_id=eq.${restaurantId}&idempotency_key=not.is.null`,
      undefined,
      token,
    )
    return all.body
      .map((order: { idempotency_key: string }) => order.idempotency_key)
      .filter((key: string) => keys.includes(key))
  }
  return Object.assign(send, { stored })
}

function freePort(): Promise<number> {
  return new Promise(resolve => {
    const server = createServer().listen(0, () => {
      const { port } = server.address() as { port: number }
      server.close(() => resolve(port))
    })
  })
}
