/** The service as a process of its own: it can be killed, or lose what it stands on. And a waiter who uses it. */
import { type ChildProcess, spawn } from 'node:child_process'
import { createServer } from 'node:net'
import { pins, restaurantId } from '../../backend/demo/restaurant.ts'

/** With the demo restaurant; answers once it is running. */
export async function startProcess(settings: Record<string, string>): Promise<ChildProcess> {
  // The script's path is relative, so the tests have to run from the root of the repository.
  // `settings` come last and win over the environment and `DEMO`.
  const running = spawn(process.execPath, ['--import', 'tsx', 'backend/server/main.ts'], {
    env: { ...process.env, DEMO: '1', ...settings },
    stdio: ['ignore', 'pipe', 'pipe'],
  })
  // Only the last 3000 characters of the error output are kept, and shown if the process ends with
  // a code other than 0. A kill by signal gives the code null and shows nothing.
  let told = ''
  running.stderr.on('data', text => {
    told = (told + text).slice(-3000)
  })
  running.on('exit', code => code && console.error(told))
  // Whichever comes first decides: the words on the standard output or the exit. A later exit
  // calls `failed` on a settled promise, which does nothing.
  await new Promise<void>((started, failed) => {
    running.stdout.on('data', text => String(text).includes('en marcha') && started())
    running.on('exit', () => failed(new Error('The service did not start')))
  })
  return running
}

export type Waiter = Awaited<ReturnType<typeof signInWaiter>>

export async function signInWaiter(url: string) {
  // A refusal is returned, not thrown, and a body that is no JSON becomes null. Only a request
  // that gets no answer at all rejects, as when the service has been killed.
  const ask = async (path: string, body?: object, token?: string) => {
    const answer = await fetch(`${url}${path}`, {
      method: body ? 'POST' : 'GET',
      headers: { 'content-type': 'application/json', ...(token && { authorization: `Bearer ${token}` }) },
      body: body && JSON.stringify(body),
    })
    return { ok: answer.ok, status: answer.status, body: await answer.json().catch(() => null) }
  }
  const must = async (...question: Parameters<typeof ask>) => {
    const { ok, body } = await ask(...question)
    if (!ok) throw new Error(body?.message)
    return body
  }
  // The PIN gives only a renewal token, which has to be exchanged for the access token that the
  // later requests carry.
  const [pin] = await must('/rest/rpc/rpc_verificar_pin', { p_local_id: restaurantId, p_pin: pins.waiter })
  const { access_token: token } = await must('/auth/renew', { refresh_token: pin.renewal_token })
  // The columns are renamed in the query so that `order` can spread the row straight into its
  // body.
  const [table] = await must(
    `/rest/mesas?select=mesa_id:id,sesion_id:sesion_actual_id&local_id=eq.${restaurantId}&estado=eq.ocupada&limit=1`,
    undefined,
    token,
  )

  return {
    token: token as string,
    /** Sends an order under a key; one that is there already is as good. */
    async order(key: string) {
      const order = {
        local_id: restaurantId,
        ...table,
        tipo: 'Mesa',
        items: [{ nombre: 'Caña', cantidad: 1 }],
        idempotency_key: key,
      }
      const answer = await ask('/rest/comandas', order, token)
      // 23505 is the Postgres code for a broken unique constraint. A repeated key thus counts as
      // ok, while `status` still tells of the refusal.
      return { ...answer, ok: answer.ok || answer.body?.code === '23505' }
    },
    /** The keys of all orders that were sent under one. */
    async stored(): Promise<string[]> {
      const orders: { idempotency_key: string }[] = await must(
        `/rest/comandas?select=idempotency_key&local_id=eq.${restaurantId}&idempotency_key=not.is.null`,
        undefined,
        token,
      )
      return orders.map(order => order.idempotency_key)
    },
  }
}

export function freePort(): Promise<number> {
  // Port 0 lets the system choose. The number is handed out only after the server has closed, so
  // that the caller can listen on it.
  return new Promise(resolve => {
    const server = createServer().listen(0, () => {
      const { port } = server.address() as { port: number }
      server.close(() => resolve(port))
    })
  })
}
