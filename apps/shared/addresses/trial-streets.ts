/** Stands in for the maps service on pages, where there is none. */
import { html, nothing, render } from 'lit-html'
import { findTrialPlaces, type TrialPlace } from '../../../domain/trial-streets.ts'
import { icon } from '../icon.ts'
import type { MapsService } from './maps-sdk.ts'

/** A field with its list below. Enter takes the first street, Escape closes the list. */
class TrialPlaceElement extends HTMLElement {
  private text = ''
  private offered: TrialPlace[] = []
  private isOpen = false
  /**
   * A plain field: setting it draws nothing. `withOwnElement` sets it before the element enters
   * the page, and the first drawing picks it up.
   */
  placeholder = ''

  get value() {
    return this.text
  }
  /**
   * Setting the text from outside also shuts the list. That is why `follow` in autocomplete.ts
   * compares first: setting the same text after each key would close the list under the typist.
   */
  set value(text: string) {
    this.text = text
    this.isOpen = false
    this.draw()
  }

  /**
   * The element itself takes no focus, its inner field does. Before the first drawing there is
   * none, and nothing happens.
   */
  override focus() {
    this.querySelector('input')?.focus()
  }

  connectedCallback() {
    // Focus that moves from the field to a street in the list stays inside and keeps it open; a
    // null target, as when the window loses focus, closes it.
    this.addEventListener('focusout', ({ relatedTarget }) => {
      if (!this.contains(relatedTarget as Node | null)) this.close()
    })
    this.draw()
  }

  private type(text: string) {
    this.text = text
    this.offered = findTrialPlaces(text)
    // Opens from two characters on, spaces around them not counted: " c " stays shut, "ca" opens,
    // even if no street matches.
    this.isOpen = text.trim().length > 1
    this.draw()
  }

  private close() {
    // the list that goes away takes the focus with it, and is then still being drawn
    if (!this.isOpen) return
    this.isOpen = false
    this.draw()
  }

  private choose(place: TrialPlace) {
    // The text comes first, so that the list is shut and `value` is right when listeners hear of
    // the choice. The place travels on the event itself, where `chosenIn` looks for it.
    this.value = place.formattedAddress
    this.dispatchEvent(Object.assign(new Event('gmp-select'), { place }))
  }

  private press(event: KeyboardEvent) {
    // With the list shut both keys pass on, so Enter can still submit the form.
    if (!this.isOpen || !['Enter', 'Escape'].includes(event.key)) return
    // neither the form nor the dialog around it is meant
    event.preventDefault()
    event.stopPropagation()
    if (event.key === 'Enter' && this.offered[0]) this.choose(this.offered[0])
    else this.close()
  }

  private draw() {
    // Drawn into the element without a shadow root, so the page's styles apply and the inner
    // field's input events bubble to listeners on the element, after `type` has updated `text`.
    render(
      html`<input
          type="text"
          autocomplete="off"
          aria-label=${this.ariaLabel ?? nothing}
          placeholder=${this.placeholder}
          .value=${this.text}
          @input=${({ target }: Event) => this.type((target as HTMLInputElement).value)}
          @keydown=${(event: KeyboardEvent) => this.press(event)}
        />${this.isOpen ? this.list() : nothing}`,
      this,
    )
  }

  private list() {
    return html`<ul
      class="absolute top-full left-0 z-20 mt-1 w-full rounded-box border border-base-300 bg-base-100 p-1 whitespace-normal shadow-lg"
    >
      ${this.offered.map(
        place => html`<li>
          <button
            class="flex min-h-11 w-full items-center gap-2 rounded-field px-3 py-1 text-left hover:bg-base-200"
            type="button"
            @click=${() => this.choose(place)}
          >
            ${icon('location_on', 'opacity-60')}${place.formattedAddress}
          </button>
        </li>`,
      )}
      <li class="px-3 py-2 text-sm opacity-75">
        ${this.offered.length ? '' : 'Esa calle no está. '}Calles de prueba: este servicio no tiene mapas.
      </li>
    </ul>`
  }
}
// Has to run before anybody calls `new` on the class, as the constructor of an unregistered
// element throws.
customElements.define('zv-trial-streets', TrialPlaceElement)

export const trialStreets: MapsService = {
  places: { PlaceAutocompleteElement: TrialPlaceElement },
  Geocoder: class {
    /**
     * Being async, it gives the promise that `geocodeAddress` also listens to, but the callback
     * has been called by then. Only the first match is passed on.
     */
    async geocode(
      { address }: { address: string },
      answer: Parameters<InstanceType<MapsService['Geocoder']>['geocode']>[1],
    ) {
      const [place] = findTrialPlaces(address)
      if (!place) return answer([], 'ZERO_RESULTS')
      const { formattedAddress: formatted_address, location, id: place_id } = place
      answer([{ formatted_address, geometry: { location }, place_id }], 'OK')
    }
  },
}
