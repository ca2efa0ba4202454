/** A wire between a phone and the service that can be cut: no worker or feed of the browser gets past it. */
import { once } from 'node:events'
import { type AddressInfo, connect, createServer, type Socket } from 'node:net'
import type { BrowserContext } from 'playwright-core'
import type { Service } from '../../backend/server/server.ts'

export async function wireTo(service: Service) {
  const open = new Set<Socket>()
  let isCut = false
  const hold = (socket: Socket) => {
    open.add(socket)
    socket.on('error', () => socket.destroy()).on('close', () => open.delete(socket))
  }
  const wire = createServer(near => {
    if (isCut) return near.destroy()
    const far = connect(Number(new URL(service.url).port), 'localhost')
    for (const socket of [near, far]) hold(socket)
    near.pipe(far).pipe(near)
    near.on('close', () => far.destroy())
    far.on('close', () => near.destroy())
  }).listen(0)
  await once(wire, 'listening')
  const cut = () => {
    isCut = true
    for (const socket of open) socket.destroy()
  }
  return {
    url: `http://localhost:${(wire.address() as AddressInfo).port}`,
    /** The browser knows of it too, as a phone without a signal does. */
    async loseSignal(context: BrowserContext) {
      cut()
      await context.setOffline(true)
    },
    async findSignal(context: BrowserContext) {
      isCut = false
      await context.setOffline(false)
    },
    close() {
      cut()
      wire.close()
    },
  }
}
