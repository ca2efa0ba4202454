/** A proxy that is set up half-way locks people out while all seems well: the first request that shows it is told of. */
import type { FastifyInstance } from 'fastify'

export function warnOfProxies(app: FastifyInstance, proxies: number) {
  const once = (warning: string) => {
    let isTold = false
    return () => {
      if (!isTold) console.warn(warning)
      isTold = true
    }
  }
  const tell = {
    unknown: once(
      'PROXIES: las peticiones llegan por un proxy, y con 0 todas parecen de la misma persona: los intentos de una ' +
        'dejan fuera a las demás. Indica cuántos proxies hay delante (PROXIES=1).',
    ),
    nameless: once(
      `PROXIES: con ${proxies}, cada petición tiene que decir en X-Forwarded-For por dónde ha pasado, y ha llegado una que no ` +
        'lo dice. Si todas llegan así, parecen de la misma persona, y los intentos de una dejan fuera a las demás: ' +
        'configura el proxy como pone en el README.',
    ),
    silent: once(
      'El proxy no deja pasar las conexiones WebSocket: los avisos y los pedidos nuevos no llegan al momento. ' +
        'Configúralo como pone en el README (cabeceras Upgrade y Connection).',
    ),
  }
  app.addHook('onRequest', async ({ headers, url }) => {
    // load balancers and supervisors ask by themselves
    if (url.startsWith('/health/')) return
    const passed = headers['x-forwarded-for']?.toString().split(',').length ?? 0
    if (!proxies && passed) tell.unknown()
    if (passed < proxies) tell.nameless()
    if (headers['sec-websocket-key'] && !headers.upgrade) tell.silent()
  })
}
