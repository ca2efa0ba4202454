/** By which a table knows this phone, also when it comes back. */
import { idempotencyKey } from '../shared/idempotency-key.ts'
import { keep, kept } from '../shared/phone-memory.ts'

export function keptDeviceId() {
  const id = kept('app_device_id') || idempotencyKey()
  keep('app_device_id', id)
  return id
}

/** Scanning a code begins a new visit; loading the page again does not. */
export function isReloaded() {
  const [opening] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[]
  return opening?.type === 'reload' || opening?.type === 'back_forward'
}
