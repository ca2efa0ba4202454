/** The field of an address in a form: it offers streets while somebody types, where the service has a map. */

import { noChange } from 'lit-html'
import { AsyncDirective } from 'lit-html/async-directive.js'
import { directive, type ElementPart } from 'lit-html/directive.js'
import { isStillPlace, type Place } from '../../../domain/delivery.ts'
import { type Holding, type Text, text } from '../kit/fields.ts'
import type { Form } from '../kit/form.ts'
import { type Attached, attachAutocomplete } from './autocomplete.ts'
import { hasKey } from './maps-service.ts'

interface AddressField extends Omit<Text, 'type' | 'autocomplete' | 'held'> {
  /** The place that the text means, as far as it is known. */
  place: Place | null
  /** Hears of the place that was chosen, and of null once the text means another one. */
  picked: (place: Place | null) => void
  /** Hears that no streets can be offered, although there is a map. */
  failed?: () => void
}

export const addressField = <Values>(
  form: Form<Values>,
  name: Holding<Values, string>,
  { place, picked, failed = () => {}, ...field }: AddressField,
) => text(form, name, { ...field, held: streets(place, picked, failed) })

class Streets extends AsyncDirective {
  private field?: HTMLInputElement
  private attached?: Attached
  private place: Place | null = null
  private picked: AddressField['picked'] = () => {}
  private failed = () => {}

  render(_place: Place | null, _picked: AddressField['picked'], _failed: () => void) {
    return noChange
  }

  override update(part: ElementPart, [place, picked, failed]: Parameters<Streets['render']>) {
    Object.assign(this, { place, picked, failed })
    if (this.field) this.attached?.follow()
    else {
      this.field = part.element as HTMLInputElement
      this.field.addEventListener('input', () => this.compare())
      this.attach()
    }
    return noChange
  }

  private compare() {
    if (this.place && !isStillPlace(this.field?.value ?? '', this.place)) this.picked(null)
  }

  /** Without streets on offer it stays a field to type in. */
  private async attach() {
    if (!hasKey()) return
    try {
      const attached = await attachAutocomplete(this.field, {
        countries: ['es'],
        onPlace: place => this.picked(place),
      })
      if (this.isConnected) this.attached = attached
      else attached.destroy()
    } catch (error) {
      console.warn('[direcciones]', error)
      this.failed()
    }
  }

  override disconnected() {
    this.attached?.destroy()
    this.attached = undefined
  }

  override reconnected() {
    this.attach()
  }
}
const streets = directive(Streets)
