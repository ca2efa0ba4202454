/** By which the restaurant knows this browser. It outlives the page. */
import { idempotencyKey } from './idempotency-key.ts'

export const deviceId = localStorage.getItem('device_id') || idempotencyKey()

try {
  localStorage.setItem('device_id', deviceId)
} catch {}
