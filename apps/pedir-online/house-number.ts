/** Asked for where the map knows only the street that somebody has chosen: the rider has to find the door. */
import { nothing } from 'lit-html'
import { houseIn, type Place } from '../../domain/delivery.ts'
import { text } from '../shared/kit/fields.ts'
import type { Form } from '../shared/kit/form.ts'

export const lacksHouse = (place: Place | null) => place !== null && !houseIn(place.formatted)

const missing = 'Escribe el número de la casa, o «s/n» si no tiene.'

export const houseNumber = (form: Form<{ numero: string }>, place: Place | null) =>
  lacksHouse(place)
    ? text(form, 'numero', {
        label: 'Número',
        required: missing,
        check: number => (houseIn(number) ? undefined : missing),
        placeholder: '12',
        atOnce: false,
        most: 10,
      })
    : nothing
