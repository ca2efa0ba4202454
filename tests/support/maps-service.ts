/**
 * The maps service in a browser, as far as pages use it: a field whose text "?" finds the place. It lets only pages of its site search,
 * and those have to say that they are. `refuses`: how it tells the others, as soon as its script is there or once somebody types.
 */
import type { BrowserContext, Page } from 'playwright-core'

export const mapsKey = 'clave-de-prueba_0123456789-0123456789ab'

export async function playMaps(
  pages: Page | BrowserContext,
  site: string,
  refuses: 'gm_authFailure' | 'gmp-error' = 'gmp-error',
) {
  /** The keys with which its script was asked for. */
  const asked: (string | null)[] = []
  await pages.route('https://maps.googleapis.com/**', async (route, request) => {
    asked.push(new URL(request.url()).searchParams.get('key'))
    const isKnown = (await request.allHeaders()).referer === `${new URL(site).origin}/`
    await route.fulfill({
      contentType: 'text/javascript',
      body: `(${script})(${JSON.stringify(isKnown ? null : refuses)})`,
    })
  })
  return asked
}

const script = `refusal => {
  class PlaceElement extends HTMLElement {
    constructor(options) {
      super()
      this.regions = options.includedRegionCodes.join()
    }
    get value() { return this.field?.value ?? '' }
    set value(text) { this.first = text; if (this.field) this.field.value = text }
    focus() { this.field.focus() }
    connectedCallback() {
      this.field = document.createElement('input')
      this.field.value = this.first ?? ''
      this.field.setAttribute('aria-label', this.ariaLabel)
      this.field.oninput = () => {
        if (refusal) return this.dispatchEvent(new Event('gmp-error'))
        if (!this.field.value.endsWith('?')) return
        const place = { fetchFields: async ({ fields }) => fields.includes('location') && Object.assign(place, {
          formattedAddress: 'C. Real, 7, 28013 Madrid (' + this.regions + ')', id: 'real-7',
          location: { lat: () => 40.4, lng: () => -3.7 } }) }
        this.dispatchEvent(Object.assign(new Event('gmp-select'), { placePrediction: { toPlace: () => place } }))
      }
      this.append(this.field)
    }
  }
  customElements.define('gmp-trial', PlaceElement)
  window.google = { maps: { places: { PlaceAutocompleteElement: PlaceElement } } }
  window[new URL(document.currentScript.src).searchParams.get('callback')]()
  if (refusal === 'gm_authFailure') setTimeout(() => window.gm_authFailure())
}`
