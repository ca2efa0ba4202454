/** A name never used before, under which the backend stores a thing once, however often it is sent. */
export const idempotencyKey = () =>
  // pages that are not opened over HTTPS have no randomUUID
  globalThis.crypto.randomUUID?.() ?? `${Date.now()}-${Math.random().toString(36).slice(2)}`
