/**
 * By this word the backend knows a device again on which somebody has signed in, with a PIN or an account: whatever others
 * try from elsewhere, or over the same network, it is not shut out. Undefined where the browser keeps nothing.
 */
export function deviceWord() {
  const key = 'zv_device_word'
  try {
    const word = localStorage.getItem(key) ?? crypto.getRandomValues(new Uint32Array(8)).join('-')
    localStorage.setItem(key, word)
    return word
  } catch {}
}
