/** Sends documents from the page to receipt printers on the restaurant's network. */
import { patiently } from './toast.ts'

/**
 * The outcome of a ticket:
 * - `printed`;
 * - `refused`: the printer says why it did not print (no paper, open cover); a person has to see to it;
 * - `failed`: the printer was not reached, so nothing was printed and it may be tried again. With a `status` something
 *   has answered there, which takes no tickets; `isForbidden` when the browser keeps this page away from it;
 * - `doubt`: the printer got the ticket and did not answer. It may have printed: only a person may send it again.
 */
export type PrintResult =
  | { outcome: 'printed' | 'doubt' }
  | { outcome: 'failed'; status?: number; isForbidden?: true }
  | { outcome: 'refused'; code: string }

interface PrintOptions {
  /** `print_timeout_ms` of the restaurant's printer settings; 10 seconds without it. */
  timeout?: number | string | null
}

const service = '/cgi-bin/epos/service.cgi'

/** Sends one ticket once. Never throws. */
export async function printToEpson(
  address: string,
  document: string,
  { timeout }: PrintOptions = {},
): Promise<PrintResult> {
  const limit = Number(timeout) || 10_000
  const printer = await reach(address, limit / 2)
  if (!printer) {
    console.warn(`[PRINT] ${address} no responde`)
    return (await networkPermission()) === 'denied'
      ? { outcome: 'failed', isForbidden: true }
      : { outcome: 'failed' }
  }
  try {
    const answer = await fetch(`${printer}${service}?devid=local_printer&timeout=${limit}`, {
      method: 'POST',
      headers: { 'Content-Type': 'text/xml; charset=utf-8', SOAPAction: '""' },
      body: envelope(document),
      signal: AbortSignal.timeout(limit),
    })
    return await judge(answer)
  } catch (error) {
    console.warn(`[PRINT] ${address} no ha confirmado el ticket:`, error)
    return { outcome: 'doubt' }
  }
}

interface Retries extends PrintOptions {
  waits: number[]
  /** Asked before each further try. */
  isStillWanted?: () => Promise<boolean>
}

/** Tries again after each of these waits, as long as the printer surely did not print. */
export async function printWithRetries(
  address: string,
  document: string,
  { waits, isStillWanted = async () => true, ...options }: Retries,
): Promise<PrintResult> {
  let result = await printToEpson(address, document, options)
  for (const wait of waits) {
    if (result.outcome !== 'failed') break
    await new Promise(resolve => setTimeout(resolve, wait))
    if (!(await isStillWanted())) break
    result = await printToEpson(address, document, options)
  }
  return result
}

/**
 * Finds out how the printer is reached, before a ticket is at stake: by https where the device trusts its certificate,
 * else by http.
 */
async function reach(address: string, limit: number): Promise<string | undefined> {
  const bare = bareAddress(address)
  const ways = isTrialPrinter(bare) ? [location.origin + bare] : [`https://${bare}`, `http://${bare}`]
  if ((await networkPermission()) === 'prompt') return reachAfterQuestion(ways)
  for (const printer of ways) {
    try {
      return await touch(printer, limit)
    } catch {}
  }
}

/** Any answer will do, also one that the page may not read. */
async function touch(printer: string, limit: number) {
  await fetch(printer + service, { mode: 'no-cors', signal: AbortSignal.timeout(limit) })
  return printer
}

// ---------------------------------------------------------------- the person's permission

/** Until somebody has read what the browser asks. */
const questionTakes = 60_000

/**
 * Chrome asks the person, on each device, whether pages may reach the local network: "prompt" until then. It never asks on pages
 * without https, and other browsers do not know the question.
 */
async function networkPermission() {
  if (!globalThis.isSecureContext) return
  const name = 'local-network-access' as PermissionName
  const permission = await navigator.permissions?.query({ name }).catch(() => null)
  return permission?.state
}

/** The question comes with whichever request gets to the printer first, which then waits for the answer. */
const reachAfterQuestion = (ways: string[]) =>
  patiently(
    Promise.any(ways.map(printer => touch(printer, questionTakes))).catch(() => undefined),
    {
      words: 'Si el navegador pregunta por la red local, pulsa «Permitir»: así salen los tickets',
      after: 1000,
    },
  )

/** Permission is asked when a printer is set up, and not when the first order comes. */
export async function askForPrinter(address: string | null | undefined) {
  if (address?.trim() && (await networkPermission()) === 'prompt') await reach(address, questionTakes)
}

/** Where the person gives it after all; whoever reads this may stand at another device. An installed page has no address bar. */
export const noPermission = () =>
  `falta permiso para la red local. En la página que imprime, ${matchMedia('(display-mode: standalone)').matches ? 'abre el menú ⋮' : 'pulsa el icono a la izquierda de la dirección'} y permite «Acceso a la red local»`

// ---------------------------------------------------------------- address and answer

/** As it is typed, without what a browser puts around it. */
export const bareAddress = (address: string) =>
  address
    .trim()
    .replace(/^https?:\/\//i, '')
    .replace(/\/+$/, '')

/** A printer of this site's own, whose paper shows on the page `/impresoras`. */
export const isTrialPrinter = (address: string) => address.trim().startsWith('/')

const envelope = (document: string) => `<?xml version="1.0" encoding="utf-8"?>
<soap:Envelope xmlns:soap="http://schemas.xmlsoap.org/soap/envelope/">
<soap:Body>
<epos-print xmlns="http://www.epson-pos.com/schemas/2011/03/epos-print">
${document}
</epos-print>
</soap:Body>
</soap:Envelope>`

/** An HTTP success only says that the printer has read the ticket; `success` says whether it has printed it. */
async function judge(answer: Response): Promise<PrintResult> {
  if (!answer.ok) {
    console.warn(`[PRINT] La impresora ha respondido ${answer.status}`)
    return { outcome: 'failed', status: answer.status }
  }
  const reply = await answer.text().catch(() => '')
  const attribute = (name: string) => reply.match(new RegExp(`\\b${name}\\s*=\\s*["']([^"']*)["']`, 'i'))?.[1]
  if ((attribute('success') ?? 'true').toLowerCase() === 'true') return { outcome: 'printed' }
  console.warn('[PRINT] La impresora no ha podido imprimir:', attribute('code'), attribute('status'))
  return { outcome: 'refused', code: attribute('code') || 'Desconocido' }
}
