/**
 * Polyfills for what the Safari of an iPhone or iPad since iOS 15.4 does not know. Many a till stands on one that gets no
 * newer system: without this its first request would fail, or its first message stop whatever was under way.
 */
if (globalThis.HTMLElement && !('popover' in HTMLElement.prototype)) bringPopovers()

AbortSignal.timeout ??= milliseconds => {
  const request = new AbortController()
  setTimeout(() => request.abort(), milliseconds)
  return request.signal
}

const onCopy = (change: 'sort' | 'reverse' | 'splice') =>
  function (this: unknown[], ...how: unknown[]) {
    const copy = [...this]
    Reflect.apply(copy[change], copy, how)
    return copy
  }
const copies = {
  toSorted: onCopy('sort'),
  toReversed: onCopy('reverse'),
  toSpliced: onCopy('splice'),
  with(this: unknown[], place: number, one: unknown) {
    return this.toSpliced(place, 1, one)
  },
}
for (const [name, value] of Object.entries(copies))
  if (!(name in Array.prototype)) Object.defineProperty(Array.prototype, name, { value })

URL.canParse ??= (address, base) => {
  try {
    return Boolean(new URL(address, base))
  } catch {
    return false
  }
}

if (globalThis.Element) {
  Element.prototype.checkVisibility ??= function (this: Element) {
    return this.getClientRects().length > 0 && getComputedStyle(this).visibility === 'visible'
  }
  HTMLFormElement.prototype.requestSubmit ??= function (this: HTMLFormElement) {
    if (this.reportValidity()) this.dispatchEvent(new Event('submit', { bubbles: true, cancelable: true }))
  }
}

/** Menus and messages over the page. They lie under a dialog that is open. */
function bringPopovers() {
  const shown = 'data-popover-open'
  document.head.prepend(
    Object.assign(document.createElement('style'), {
      textContent: `
        @layer popovers { [popover] { position: fixed; z-index: 1000; inset: 0; width: fit-content; height: fit-content; margin: auto } }
        [popover]:not([${shown}]) { display: none !important }`,
    }),
  )
  const { prototype } = HTMLElement
  Object.defineProperty(prototype, 'popover', {
    get(this: HTMLElement) {
      return this.getAttribute('popover')
    },
    set(this: HTMLElement, kind: string) {
      this.setAttribute('popover', kind)
    },
  })
  prototype.togglePopover = function (this: HTMLElement, force) {
    const newState = (force ?? !this.hasAttribute(shown)) ? 'open' : 'closed'
    this.dispatchEvent(Object.assign(new Event('beforetoggle'), { newState }))
    return this.toggleAttribute(shown, newState === 'open')
  }
  prototype.showPopover = function (this: HTMLElement) {
    this.togglePopover(true)
  }
  prototype.hidePopover = function (this: HTMLElement) {
    this.togglePopover(false)
  }
  // its button opens and closes a menu, and so does a tap beside it
  addEventListener('click', ({ target }) => {
    const pressed = target as Element
    const own = pressed.closest('[popovertarget]')?.getAttribute('popovertarget')
    for (const menu of document.querySelectorAll<HTMLElement>('[popover]:not([popover="manual"])'))
      if (menu.id === own) menu.togglePopover()
      else if (!menu.contains(pressed)) menu.hidePopover()
  })
}
