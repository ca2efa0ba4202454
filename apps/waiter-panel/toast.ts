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

/** Says so when the waiter has to wait for an answer, as on a poor network. */
export async function patiently<Answer>(work: PromiseLike<Answer>): Promise<Answer> {
  const sign = setTimeout(() => waiterToast(wait, 20_000), 400)
  try {
    return await work
  } finally {
    clearTimeout(sign)
    if (box?.textContent === wait) box.remove()
  }
}

const wait = 'Un momento…'
