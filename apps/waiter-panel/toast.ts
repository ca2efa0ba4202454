/** The handset's short message, above everything else; a new one takes the place of the old. */
let box: HTMLElement | undefined
let end: ReturnType<typeof setTimeout>

export function waiterToast(message: string, milliseconds = 2000) {
  box?.remove()
  clearTimeout(end)
  box = Object.assign(document.createElement('p'), {
    id: 'zv-toast',
    role: 'status',
    popover: 'manual',
    textContent: message,
  })
  document.body.append(box)
  box.showPopover()
  end = setTimeout(() => box?.remove(), milliseconds)
}
