/** How the guests' pages ask the backend. */
import type { BackendError, Connection } from './request.ts'

/** Nobody signs in there, so the page needs to know nothing before its first question. */
export const asStranger: Connection = {
  settings: { backendUrl: '', backendAnonKey: '' },
  auth: { accessToken: async () => '', renew: async () => ({ data: null, error: null }) },
}

/** The id in a link that has been cut off is none: it names nothing, however often one asks. */
export const isBrokenLink = (error: BackendError | null) => error?.code === '22P02'
