/** The fields of a table, in the settings of both editors. What is typed shows on the plan at once. */
import { html } from 'lit-html'
import type { Design } from '../../../domain/floor-editing.ts'
import { change, type Form, newForm } from '../kit/index.ts'
import { allPieces, type Piece, sketch } from './floor.ts'

const typedOf = ({ numero_mesa, capacidad, shape, width, height, rotation }: Piece) => ({
  numero_mesa: numero_mesa ?? '',
  capacidad: String(capacidad ?? ''),
  width: String(width),
  height: String(height),
  rotation: String(rotation),
  shape: shape === 'circular' ? shape : 'cuadrada',
})

export type TableForm = Form<ReturnType<typeof typedOf>>

export const tableForm = (piece: Piece): TableForm => newForm('f-table', typedOf(piece), { id: piece.id })

const numberIn = (typed: string) => Number.parseInt(typed.replace(/\D/g, ''), 10)

/** An empty number is an error: tickets and handsets need one. The table keeps the old one until then. */
const nameless = 'Escribe un número o un nombre.'

/** Says at each drawing what is wrong with the number. Two tables may share one, though orders and codes then get mixed up. */
export function watchNumber({ id, values, wrong }: TableForm) {
  const number = values.numero_mesa.trim()
  const isDuplicate = allPieces().some(other => other.id !== id && other.numero_mesa === number)
  wrong.numero_mesa = !number ? nameless : isDuplicate ? 'Nº DUPLICADO' : undefined
}

/** Sketches the fields that have changed since the last time. A side that is left empty has a length of its own. */
export function sketchTyped({ id, first, values }: TableForm, emptySide: number) {
  const read: { [Field in keyof typeof values]: Partial<Design> } = {
    numero_mesa: { numero_mesa: values.numero_mesa },
    capacidad: { capacidad: Number.isNaN(numberIn(values.capacidad)) ? null : numberIn(values.capacidad) },
    width: { width: numberIn(values.width) || emptySide },
    height: { height: numberIn(values.height) || emptySide },
    rotation: { rotation: numberIn(values.rotation) },
    shape: { shape: values.shape },
  }
  for (const field of Object.keys(values) as (keyof typeof values)[]) {
    if (values[field] === first[field] || (field === 'numero_mesa' && !values[field].trim())) continue
    sketch(id, read[field])
    first[field] = values[field]
  }
}

/** Takes over what the hand has done to the piece meanwhile. */
export const fillAnew = (form: TableForm, piece: Piece) => {
  Object.assign(form.values, typedOf(piece))
  Object.assign(form.first, typedOf(piece))
}

export const rotationField = (form: TableForm, label: unknown) => html`
  <label class="grid gap-2 text-sm font-medium">
    <span>${label}</span>
    <input
      class="range range-primary w-full"
      type="range"
      min="0"
      max="359"
      .value=${form.values.rotation}
      @input=${({ target }: Event) => change(form, 'rotation', (target as HTMLInputElement).value)}
    />
  </label>`
