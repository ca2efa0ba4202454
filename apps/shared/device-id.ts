/** By which the restaurant knows this browser. It outlives the page. */
import { idempotencyKey } from './idempotency-key.ts'
import { keep, kept } from './phone-memory.ts'

let id = ''

/** Made when it is first asked for: this file may come along with pages that need none. */
export function deviceId() {
  id ||= kept('device_id') || idempotencyKey()
  keep('device_id', id)
  return id
}
