/** The part of the maps service that pages use. */

export interface MapsService {
  places: {
    /** Its own field, which offers places while somebody types. */
    PlaceAutocompleteElement?: new (options: {
      includedRegionCodes?: string[]
    }) => PlaceElement
    /** The older way: it offers them under a field of the page. */
    Autocomplete?: new (
      field: HTMLInputElement,
      options: object,
    ) => FieldWidget
  }
  event?: { clearInstanceListeners(field: HTMLInputElement): void }
  Geocoder: new () => {
    geocode(
      ask: { address: string; region?: string },
      answer: (results: GeocodedPlace[] | null, status: string) => void,
    ): PromiseLike<unknown>
  }
}

export type PlaceElement = HTMLElement & { value?: string; placeholder?: string }

/** Coordinates come as numbers or as calls. */
export interface Location {
  lat: number | (() => number)
  lng: number | (() => number)
}

export interface GeocodedPlace {
  formatted_address?: string
  geometry?: { location?: Location }
  place_id?: string
  name?: string
}

interface FieldWidget {
  addListener(event: 'place_changed', heard: () => void): { remove(): void }
  getPlace(): GeocodedPlace | undefined
}
