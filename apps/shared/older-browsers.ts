/**
 * What the pages use and an iPad that gets no newer system than iPadOS 16 does not know. Many a till stands on one: without
 * this its first message would stop whatever was under way.
 */
if (globalThis.HTMLElement && !('popover' in HTMLElement.prototype)) bringPopovers()

URL.canParse ??= (address, base) => {
  try {
    return Boolean(new URL(address, base))
  } catch {
    return false
  }
}

if (globalThis.Element)
  Element.prototype.checkVisibility ??= function (this: Element) {
    return this.getClientRects().length > 0 && getComputedStyle(this).visibility === 'visible'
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
