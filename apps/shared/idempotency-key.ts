/** A name never used before, a UUID, under which the backend stores a thing once, however often it is sent. */
export const idempotencyKey = (): string =>
  // pages that are not opened over HTTPS have no randomUUID
  globalThis.crypto.randomUUID?.() ?? randomly()

function randomly() {
  const bytes = [...crypto.getRandomValues(new Uint8Array(16))]
  const digits = bytes.map(byte => byte.toString(16).padStart(2, '0')).join('')
  return digits.replace(/(.{8})(.{4}).(.{3}).(.{3})(.{12})/, '$1-$2-4$3-8$4-$5')
}

const inDoubt = new Map<string, string>()

/** Sends something under a key that holds until an answer has come: the same sent again may have arrived already. */
export async function sendOnce<Answer extends { error: { inDoubt?: true } | null }>(
  what: unknown[],
  send: (key: string) => PromiseLike<Answer>,
) {
  const words = JSON.stringify(what)
  const key = inDoubt.get(words) ?? idempotencyKey()
  const answer = await send(key)
  if (answer.error?.inDoubt) inDoubt.set(words, key)
  else inDoubt.delete(words)
  return answer
}
