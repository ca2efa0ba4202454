/** For the keys of a field in which a message is written: Enter sends it, with Shift it begins a new line. */
export const enterSends = (send: () => unknown) => (event: KeyboardEvent) => {
  if (event.key !== 'Enter' || event.shiftKey || event.isComposing) return
  event.preventDefault()
  send()
}
