/**
 * Every HTTP function by its name: what it takes, how long that may be, and what it answers. The server checks by this what
 * arrives. Pages take the types alone, so that none of it is loaded there.
 */
import { campaigns } from './campaigns.ts'
import type { Contract } from './contract.ts'
import { guestsAtTable } from './guests-at-table.ts'
import { guestsFromHome } from './guests-from-home.ts'
import { office } from './office.ts'
import { service } from './service.ts'
import { staff } from './staff.ts'
import { steppedOrders } from './steps.ts'
import { support } from './support.ts'

export const httpFunctions = {
  ...guestsAtTable,
  ...guestsFromHome,
  ...staff,
  ...steppedOrders,
  ...office,
  ...campaigns,
  ...support,
  ...service,
}

type HttpFunctions = typeof httpFunctions
export type HttpFunctionName = keyof HttpFunctions
export type BodyOf<Name extends HttpFunctionName> =
  HttpFunctions[Name] extends Contract<infer Body, object> ? Body : never
export type AnswerOf<Name extends HttpFunctionName> =
  HttpFunctions[Name] extends Contract<unknown, infer Answer> ? Answer : never
