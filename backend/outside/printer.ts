/**
 * Trial printers, for a restaurant that has none yet: they answer like a real one at the address `/impresora/<name>`,
 * and their paper shows on the page `/impresoras`. They keep it in memory only.
 */
import type { ServerResponse } from 'node:http'
import { setTimeout as pause } from 'node:timers/promises'
import type { FastifyInstance } from 'fastify'
import { takeTurns } from '../server/database/turns.ts'
import { RequestError } from '../server/errors.ts'
import { drawPaper } from './printer-drawing.ts'
import { printOnPaper, SchemaError, textOfPaper } from './printer-paper.ts'

interface Printer {
  name: string
  paperOut: boolean
  coverOpen: boolean
}

interface Ticket {
  id: number
  printer: string
  printedAt: string
  text: string
  picture: string
}

const mostTickets = 60
const mostPrinters = 20
const mostWaiting = 50
const mostWatching = 200
/** Enough for a large logo. */
const longestDocument = 200_000

/** The printer's answers, each with its status word. */
const answers = {
  printed: { code: '', status: 251658262 },
  paperOut: { code: 'EPTR_REC_EMPTY', status: 252182556 },
  coverOpen: { code: 'EPTR_COVER_OPEN', status: 251658300 },
  notUnderstood: { code: 'SchemaError', status: 0 },
  noDevice: { code: 'DeviceNotFound', status: 0 },
}

function reply(answer: keyof typeof answers) {
  const { code, status } = answers[answer]
  return `<?xml version="1.0" encoding="utf-8"?>
<soapenv:Envelope xmlns:soapenv="http://schemas.xmlsoap.org/soap/envelope/"><soapenv:Body><response success="${answer === 'printed'}" code="${code}" status="${status}" battery="0" xmlns="http://www.epson-pos.com/schemas/2011/03/epos-print"/></soapenv:Body></soapenv:Envelope>`
}

export default async function trialPrinters(app: FastifyInstance) {
  const printers = new Map<string, Printer>()
  let tickets: Ticket[] = []
  const watching = new Set<ServerResponse>()
  let count = 0

  const tellPages = () => {
    for (const page of watching) page.write('data: cambio\n\n')
  }

  /** A printer is there as soon as somebody prints on it. */
  function printerNamed(name: string) {
    const known = printers.get(name)
    if (known || printers.size >= mostPrinters || !/^[\p{L}\p{N}_-]{1,30}$/u.test(name)) return known
    const printer = { name, paperOut: false, coverOpen: false }
    printers.set(name, printer)
    return printer
  }
  printerNamed('cocina')
  printerNamed('barra')

  function print(printer: Printer | undefined, device: string | undefined, request: string) {
    if (!printer || device !== 'local_printer') return 'noDevice'
    if (printer.coverOpen) return 'coverOpen'
    if (printer.paperOut) return 'paperOut'
    try {
      const paper = printOnPaper(request)
      // an empty document only asks how the printer is
      if (paper.length === 0) return 'printed'
      const printedAt = new Date().toISOString()
      const ticket = { id: ++count, printer: printer.name, printedAt, text: textOfPaper(paper) }
      tickets = [{ ...ticket, picture: drawPaper(paper) }, ...tickets].slice(0, mostTickets)
      tellPages()
      return 'printed'
    } catch (error) {
      if (!(error instanceof SchemaError)) throw error
      console.warn(`[${printer.name}] El documento no se entiende: ${error.message}`)
      return 'notUnderstood'
    }
  }

  const turns = takeTurns()
  let waiting = 0
  let lastTook = 0
  /** Documents wait in a queue, with pauses in which the service does its other work. */
  async function inTurn<Result>(work: () => Result): Promise<Result> {
    if (waiting === mostWaiting)
      throw new RequestError(503, 'busy', 'La impresora tiene demasiados documentos en espera.')
    waiting++
    return turns.take({ rank: 0 }, async () => {
      await pause(4 * lastTook)
      const start = performance.now()
      try {
        return work()
      } finally {
        lastTook = performance.now() - start
        waiting--
      }
    })
  }

  // Only this site's own pages can send XML here: browsers ask before they send it from another, and get no yes.
  app.removeContentTypeParser('text/plain')
  app.addContentTypeParser(
    'text/xml',
    { parseAs: 'string', bodyLimit: longestDocument },
    (_request, body, done) => done(null, body),
  )

  const service = '/:name/cgi-bin/epos/service.cgi'
  app.get(service, async (_request, answer) => answer.status(204).send())
  app.post<{ Params: { name: string }; Querystring: { devid?: string }; Body: string }>(
    service,
    async (request, answer) => {
      const { params, query, body } = request
      const outcome = await inTurn(() => print(printerNamed(params.name), query.devid, body))
      return answer.type('text/xml; charset=utf-8').send(reply(outcome))
    },
  )

  app.get('/estado', async () => ({
    printers: [...printers.values()],
    tickets: tickets.map(({ picture: _drawnApart, ...ticket }) => ticket),
  }))

  app.get<{ Params: { id: string } }>('/papel/:id', async (request, answer) => {
    const ticket = tickets.find(({ id }) => `${id}` === request.params.id)
    if (!ticket) return answer.callNotFound()
    return answer
      .type('image/svg+xml')
      .header('content-security-policy', "default-src 'none'; style-src 'unsafe-inline'; img-src data:")
      .send(ticket.picture)
  })

  /** Takes the paper out or opens the cover, to see what the apps then do. */
  app.put<{ Params: { name: string }; Body: Partial<Printer> | null }>('/:name', async (request, answer) => {
    const printer = printerNamed(request.params.name)
    if (!printer) return answer.callNotFound()
    printer.paperOut = request.body?.paperOut === true
    printer.coverOpen = request.body?.coverOpen === true
    tellPages()
    return printer
  })

  /** Tells open pages that there is something new. */
  app.get('/avisos', (_request, answer) => {
    if (watching.size === mostWatching) return answer.status(503).send()
    answer.hijack()
    answer.raw.writeHead(200, { 'content-type': 'text/event-stream', 'cache-control': 'no-store' })
    answer.raw.write(': aquí\n\n')
    watching.add(answer.raw)
    answer.raw.on('close', () => watching.delete(answer.raw))
  })
}
