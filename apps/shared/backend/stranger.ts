/** How the guests' pages ask the backend. */
import type { Connection } from './request.ts'

/** Nobody signs in there, so the page needs to know nothing before its first question. */
export const asStranger: Connection = {
  settings: { backendUrl: '', backendAnonKey: '' },
  auth: { accessToken: async () => '', renew: async () => ({ data: null, error: null }) },
}
