/** An error of a request, in the shape every answer of the backend uses. */
export class RequestError extends Error {
  readonly status: number
  readonly code: string
  readonly details: string | null
  readonly hint: string | null

  constructor(
    status: number,
    code: string,
    message: string,
    details: string | null = null,
    hint: string | null = null,
  ) {
    super(message)
    this.status = status
    this.code = code
    this.details = details
    this.hint = hint
  }
}

const statusOfClass: Record<string, number> = {
  '22': 400,
  '23': 400,
  '28': 403,
  '42': 400,
  '54': 400,
  P0: 400,
  '40': 409,
  '53': 503,
  '57': 503,
}
const statusOfCode: Record<string, number> = {
  '23505': 409,
  '23503': 409,
  '28000': 401,
  '42501': 403,
  '42P01': 404,
  '42883': 404,
  P0002: 404,
}

interface Cause {
  code?: unknown
  message?: string
  detail?: string
  hint?: string
  /** The constraint that a row would break, as the embedded database and as a server call it. */
  constraint?: string
  constraint_name?: string
  /** Where in the database it happened. */
  routine?: string
  statusCode?: number
}

/** Our functions say in Spanish what they refuse; the database speaks the language of its server. */
const isSaidByFunction = ({ routine }: Cause) => routine === 'exec_stmt_raise'

/** The bounds of amounts and dates name their column. */
const bound = /^(\w+) is possible$/

/**
 * A row that others still need is named by its own id, one that is gone by the column in which it was chosen. Callers who see only
 * a part of the rows hear of no column: there it counts what they have asked for.
 */
const stillNeeded = /^[^(]*\(id\b/

/** The server's own faults are told without inner details. */
const ownFault = 'Algo ha fallado en el servidor. Inténtalo de nuevo.'
const inUse = 'No se puede eliminar: todavía se usa en otro sitio.'
const goneMeanwhile = 'Algo de lo que has elegido ya no existe: lo ha eliminado otra persona.'
const inOurWords: Record<string, string> = {
  // a deadlock: two callers each held what the other needed next, and this one had to give way
  '40P01': 'Otro dispositivo estaba cambiando lo mismo. Inténtalo de nuevo.',
  '54001': 'La petición es demasiado complicada.',
  '53100': 'El disco del servidor está lleno: no se puede guardar nada hasta que haya espacio.',
  '57014': 'La consulta ha tardado demasiado y se ha detenido.',
}

/** For the log: what we say ourselves needs no trace to be understood. */
export const asTold = (error: unknown) => (error instanceof RequestError ? error.message : error)

/** The database's own refusals keep their code and text. `method` is that of the request. */
export function asRequestError(error: unknown, method?: string): RequestError {
  if (error instanceof RequestError) return error
  const cause = error as Cause
  if (typeof cause.code === 'string' && /^[0-9A-Z]{5}$/.test(cause.code)) {
    const status = statusOfCode[cause.code] ?? statusOfClass[cause.code.slice(0, 2)] ?? 500
    const ours = inOurWords[cause.code]
    if (ours || status >= 500) return new RequestError(status, cause.code, ours ?? ownFault)
    const message = cause.message ?? ''
    if (cause.code === '42501' && !isSaidByFunction(cause))
      return new RequestError(status, cause.code, 'No tienes permiso para hacer esto.', message)
    if (cause.code === '23503' && !isSaidByFunction(cause))
      return new RequestError(
        status,
        cause.code,
        method === 'DELETE' || stillNeeded.test(cause.detail ?? '') ? inUse : goneMeanwhile,
        cause.detail,
      )
    if (cause.code === '23514' && !isSaidByFunction(cause)) {
      const [, column] = bound.exec(cause.constraint ?? cause.constraint_name ?? '') ?? []
      const which = column ? `El valor de «${column.replaceAll('_', ' ')}»` : 'Uno de los datos'
      return new RequestError(status, cause.code, `${which} no es posible. Revísalo.`, message)
    }
    // the row in which something is missing may hold more than its caller may read
    const detail = cause.code === '23502' ? null : cause.detail
    return new RequestError(status, cause.code, message, detail ?? null, cause.hint ?? null)
  }
  if (cause.statusCode === 413)
    return new RequestError(
      413,
      'too_long',
      'Lo que envías es demasiado grande. Redúcelo o envíalo en partes.',
    )
  if (cause.statusCode && cause.statusCode < 500)
    return new RequestError(cause.statusCode, 'HTTP', cause.message ?? '')
  return new RequestError(500, 'XX000', ownFault)
}
