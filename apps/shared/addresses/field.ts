/** The field of an address in a form: it offers streets while somebody types, where the service has a map. */
import { noChange } from 'lit-html'
import { AsyncDirective } from 'lit-html/async-directive.js'
import { directive, type ElementPart } from 'lit-html/directive.js'
import { isStillPlace, type Place } from '../../../domain/delivery.ts'
import { country } from '../currency.ts'
import { type Holding, type Text, text } from '../kit/fields.ts'
import type { Form } from '../kit/form.ts'
import { type Attached, attachAutocomplete } from './autocomplete.ts'
import { areStreetsLost, hasKey, loseStreets } from './maps-service.ts'

interface AddressField extends Omit<Text, 'type' | 'autocomplete' | 'held'> {
  /** The place that the text means, as far as it is known. */
  place: Place | null
  /** Hears of the place that was chosen, and of null once the text means another one. */
  picked: (place: Place | null) => void
  /** Stands under the field when no streets can be offered, although there is a map. */
  lost?: string
}

export const addressField = <Values>(
  form: Form<Values>,
  name: Holding<Values, string>,
  { place, picked, lost = typeByHand, ...field }: AddressField,
) =>
  text(form, name, {
    ...field,
    hint: areStreetsLost() ? lost : field.hint,
    held: streets(place, picked),
  })

const typeByHand = 'No se pudo cargar el buscador de direcciones. Escríbela a mano.'

class Streets extends AsyncDirective {
  private field?: HTMLInputElement
  private attached?: Attached
  private place: Place | null = null
  private picked: AddressField['picked'] = () => {}

  render(_place: Place | null, _picked: AddressField['picked']) {
    return noChange
  }

  override update(part: ElementPart, [place, picked]: Parameters<Streets['render']>) {
    Object.assign(this, { place, picked })
    if (areStreetsLost()) this.detach()
    if (this.field) this.attached?.follow()
    else {
      this.field = part.element as HTMLInputElement
      this.field.addEventListener('input', () => this.compare())
      this.attach()
    }
    return noChange
  }

  private compare() {
    if (this.place && !isStillPlace(this.field?.value ?? '', this.place, country())) this.picked(null)
  }

  /** Without streets on offer it stays a field to type in. */
  private async attach() {
    if (!hasKey() || areStreetsLost()) return
    try {
      const attached = await attachAutocomplete(this.field, {
        countries: [country().region.toLowerCase()],
        onPlace: place => this.picked(place),
      })
      if (this.isConnected && !areStreetsLost()) this.attached = attached
      else attached.destroy()
    } catch (error) {
      loseStreets(error)
    }
  }

  private detach() {
    this.attached?.destroy()
    this.attached = undefined
  }

  override disconnected() {
    this.detach()
  }

  override reconnected() {
    this.attach()
  }
}
const streets = directive(Streets)
