/** By which the restaurant knows this browser. It outlives the page. */
import { idempotencyKey } from './idempotency-key.ts'
import { keep, kept } from './phone-memory.ts'

export const deviceId = kept('device_id') || idempotencyKey()
keep('device_id', deviceId)
