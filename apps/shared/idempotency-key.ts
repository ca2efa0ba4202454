/** A name never used before, a UUID, under which the backend stores a thing once, however often it is sent. */
export const idempotencyKey = (): string =>
  // pages that are not opened over HTTPS have no randomUUID
  globalThis.crypto.randomUUID?.() ?? randomly()

function randomly() {
  const bytes = [...crypto.getRandomValues(new Uint8Array(16))]
  const digits = bytes.map(byte => byte.toString(16).padStart(2, '0')).join('')
  return digits.replace(/(.{8})(.{4}).(.{3}).(.{3})(.{12})/, '$1-$2-4$3-8$4-$5')
}
