/** Phones and tablets show the whole page once it is touched; those that cannot, or may not, leave it as it is. */
export function fillScreenAtFirstTouch() {
  if (!/Mobi|Android|iPad|iPhone|Tablet/i.test(navigator.userAgent)) return
  const fill = () => document.documentElement.requestFullscreen?.().then(raiseDialog, () => {})
  for (const touch of ['touchstart', 'click']) addEventListener(touch, fill, { once: true, passive: true })
}

/** The page would lie over the dialog that the same touch has opened. */
function raiseDialog() {
  const dialog = document.querySelector<HTMLDialogElement>('dialog[open]')
  dialog?.close()
  dialog?.showModal()
}
