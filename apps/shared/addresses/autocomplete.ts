/** Offers places while somebody types into a field. */
import type { Place } from '../../../domain/delivery.ts'
import type { Location, MapsService, PlaceElement } from './maps-sdk.ts'
import { loadSdk, loseStreets, pointAt } from './maps-service.ts'

interface Options {
  /** Region codes: "es". */
  countries?: string[]
  onPlace?: (place: Place) => void
  /** "NO_PLACE", "NO_GEOMETRY", or the words of a failure nobody expected. */
  onError?: (code: string) => void
}

export interface Attached {
  destroy: () => void
  /** The field's text was changed by the page: what people see follows. */
  follow: () => void
}

export async function attachAutocomplete(field: unknown, options: Options = {}): Promise<Attached> {
  if (!(field instanceof HTMLInputElement)) throw new Error('attachAutocomplete: input inválido')
  const maps = await loadSdk()
  const { PlaceAutocompleteElement } = maps.places
  return PlaceAutocompleteElement
    ? withOwnElement(field, PlaceAutocompleteElement, options)
    : underField(field, maps, options)
}

/** As the service names things. */
interface ChosenPlace {
  displayName?: string
  formattedAddress?: string
  location?: Location
  id?: string
  fetchFields?: (asked: { fields: string[] }) => Promise<unknown>
}

type Chosen = { place?: ChosenPlace; placePrediction?: ChosenPlace & { toPlace?: () => ChosenPlace } }

/** The service's element stands in the place of the field, which goes on holding the text for its form. */
function withOwnElement(
  field: HTMLInputElement,
  Element: NonNullable<MapsService['places']['PlaceAutocompleteElement']>,
  { countries = [], onPlace, onError }: Options,
): Attached {
  const regions = countries.map(country => country.toUpperCase())
  const element: PlaceElement = new Element(regions.length ? { includedRegionCodes: regions } : {})
  element.className = field.className
  element.style.cssText = field.style.cssText
  element.id = `${field.id}__pae`
  element.ariaLabel = field.labels?.[0]?.textContent?.trim() || field.ariaLabel
  if ('placeholder' in element) element.placeholder = field.placeholder
  const follow = () => {
    if ('value' in element && element.value !== field.value) element.value = field.value
  }
  follow()

  const choose = async (event: Event) => {
    try {
      const { place: given, placePrediction } = {
        ...(event as CustomEvent<Chosen>).detail,
        ...chosenIn(event),
      }
      const place = given ?? placePrediction?.toPlace?.() ?? placePrediction
      if (!place) return onError?.('NO_PLACE')
      await place.fetchFields?.({ fields: ['displayName', 'formattedAddress', 'location', 'id'] })
      if (!place.location) return onError?.('NO_GEOMETRY')
      const formatted = place.formattedAddress ?? ''
      write(field, formatted)
      follow()
      onPlace?.({
        formatted,
        ...pointAt(place.location),
        place_id: place.id ?? null,
        name: place.displayName ?? null,
      })
    } catch (error) {
      console.error('[google-places] place select:', error)
      onError?.((error as Error).message || 'ERROR')
    }
  }
  const typed = () => {
    if (element.value !== undefined && element.value !== field.value) write(field, element.value)
  }
  for (const name of ['gmp-select', 'gmp-placeselect']) element.addEventListener(name, choose)
  for (const name of ['input', 'change']) element.addEventListener(name, typed)
  // it finds nothing, and says so to nobody else
  element.addEventListener('gmp-error', () => loseStreets('El servicio de mapas no acepta la búsqueda.'))

  // whoever has begun to type goes on in the element
  const isTyping = document.activeElement === field
  field.before(element)
  field.hidden = true
  if (isTyping) element.focus()
  return {
    follow,
    destroy() {
      const isTyping = element.matches(':focus-within')
      element.remove()
      field.hidden = false
      if (isTyping) field.focus()
    },
  }
}

/** The event carries them itself, or in its detail. */
function chosenIn(event: Event): Chosen {
  const { place, placePrediction } = event as Event & Chosen
  return { ...(place && { place }), ...(placePrediction && { placePrediction }) }
}

/** As if it had been typed, so that the field's form hears of it. */
function write(field: HTMLInputElement, text: string) {
  field.value = text
  field.dispatchEvent(new Event('input', { bubbles: true }))
}

function underField(
  field: HTMLInputElement,
  { places, event }: MapsService,
  { countries, onPlace, onError }: Options,
): Attached {
  if (!places.Autocomplete) throw new Error('El servicio de mapas no ofrece direcciones.')
  const widget = new places.Autocomplete(field, {
    fields: ['formatted_address', 'geometry', 'place_id', 'name'],
    types: ['address'],
    ...(countries && { componentRestrictions: { country: countries } }),
  })
  const listener = widget.addListener('place_changed', () => {
    const place = widget.getPlace()
    const location = place?.geometry?.location
    if (!location) return onError?.('NO_GEOMETRY')
    const formatted = place.formatted_address || field.value
    write(field, field.value)
    onPlace?.({
      formatted,
      ...pointAt(location),
      place_id: place.place_id ?? null,
      name: place.name ?? null,
    })
  })
  return {
    follow() {},
    destroy() {
      listener.remove()
      event?.clearInstanceListeners(field)
      // it shuts a field for which it finds nothing
      field.disabled = false
    },
  }
}
