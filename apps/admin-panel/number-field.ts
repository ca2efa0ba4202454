/** A number in a form of the back office, as it is typed. */
import type { Holding } from '../shared/kit/fields.ts'
import { type Form, text } from '../shared/kit/index.ts'

/** An empty field is 0. */
export const numberIn = (typed: string) => Number(typed.trim().replace(',', '.') || 0)

interface NumberField {
  label: string
  placeholder?: string
  hint?: string
  /** What it says when it is left empty, where that would not be 0. */
  required?: string
  least?: number
  most?: number
  whole?: boolean
  atOnce?: boolean
}

export const numberField = <Values>(
  form: Form<Values>,
  name: Holding<Values, string>,
  { least = 0, most = 100_000, whole = false, ...field }: NumberField,
) =>
  text(form, name, {
    ...field,
    keyboard: whole ? 'numeric' : 'decimal',
    check(typed) {
      const number = numberIn(typed)
      if (Number.isNaN(number) || (whole && !Number.isInteger(number))) return 'Escribe un número.'
      // 0 stands for the usual value, like an empty field
      return number && (number < least || number > most) ? `Entre ${least} y ${most}.` : undefined
    },
  })
