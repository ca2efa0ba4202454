/** The form of a channel, new or known. */
import { html, nothing } from 'lit-html'
import type { Rows } from '../../../domain/rows.ts'
import { inField } from '../../../domain/typed-number.ts'
import { icon } from '../../shared/icon.ts'
import {
  choice,
  choices,
  explained,
  type Form,
  newForm,
  numberField,
  numberIn,
  openForm,
  saveRow,
  text,
} from '../../shared/kit/index.ts'
import { colourField } from '../colour-field.ts'
import { page } from '../state.ts'

/**
 * Shown in two places: in this form when a platform channel is turned to direct charging, and in
 * the question that dcDeleteChannel asks before such a channel goes.
 */
export const unsettled =
  'Lo que la plataforma te deba sin liquidar ya no entrará en ninguna liquidación: genera antes la suya.'

/**
 * Holds texts and lists of texts, as the fields need them. read() turns comision_pct and dia_cobro
 * into numbers before anything is stored.
 */
const blank = {
  nombre: '',
  comision_pct: '',
  color: '#8b5cf6',
  // nobody delivers without an address; what is picked up never asks for one
  campos_requeridos: ['nombre', 'telefono', 'direccion'],
  tipo_cobro: 'directo',
  frecuencia_pago: 'quincenal',
  dia_cobro: '1',
}

/** True when the list is to be read anew: also after a refusal, as others may have changed or deleted the channel. */
export async function openChannel(channel?: Rows['canales_reparto']) {
  // A known channel is fitted to the shape of blank: its share and its day become text. A null
  // dia_cobro, which read() stores for a direct channel, comes back as "1", so the field has a day
  // in it if the channel is turned to platform. A null campos_requeridos stands for four fields,
  // email among them, whereas a new channel starts with three.
  const form = newForm(
    'dc-channel',
    blank,
    channel && {
      ...channel,
      comision_pct: inField(channel.comision_pct),
      campos_requeridos: channel.campos_requeridos ?? ['nombre', 'telefono', 'email', 'direccion'],
      dia_cobro: String(channel.dia_cobro ?? 1),
    },
  )
  const stored = await openForm(form, {
    title: channel ? 'Editar Canal' : 'Añadir Canal',
    fields: () => fields(form),
    // The row is put together at the moment of saving, so it takes the form's values as they stand
    // then. read(form) is spread last and would win over id or local_id if it held the same keys.
    save: () =>
      saveRow('canales_reparto', channel, { id: form.id, local_id: page.adminLocalId, ...read(form) }),
  })
  // Looked at once the dialog is over: with neither a stored row nor a refusal the answer is
  // false, and dcEditChannel leaves its list alone.
  return stored || Boolean(form.refusal)
}

/**
 * The payout fields belong to platforms. For "directo" both are stored as null, even if the form
 * still holds "quincenal" and "15" from before the switch. For "plataforma" a day of "15" gives
 * 15, and a day that numberIn reads as 0 becomes 1.
 */
function read({ values }: Form<typeof blank>) {
  const isPlatform = values.tipo_cobro === 'plataforma'
  return {
    ...values,
    comision_pct: numberIn(values.comision_pct),
    frecuencia_pago: isPlatform ? values.frecuencia_pago : null,
    dia_cobro: isPlatform ? numberIn(values.dia_cobro) || 1 : null,
  }
}

/**
 * The last part depends on what is chosen now and on what form.first holds: a platform gets its
 * payout fields, a former platform turned to direct gets the warning about unsettled money, and a
 * channel that was direct and stays so gets neither.
 */
const fields = (form: Form<typeof blank>) => html`
  ${text(form, 'nombre', {
    label: 'Nombre',
    required: 'Introduce un nombre',
    placeholder: 'Just Eat, Uber Eats, Web...',
    capitals: 'words',
  })}
  <div class="grid grid-cols-2 gap-4">
    ${numberField(form, 'comision_pct', { label: 'Comisión %', placeholder: '30', most: 100 })}
    ${colourField(form, 'color', 'Color')}
  </div>
  ${choices(form, 'campos_requeridos', {
    label: 'Campos del cliente',
    hint: 'Selecciona qué datos necesitas al crear un pedido por este canal',
    options: {
      codigo: 'Código / Ref.',
      nombre: 'Nombre',
      telefono: 'Teléfono',
      email: 'Email',
      direccion: 'Dirección de entrega',
    },
  })}
  ${choices(form, 'tipo_cobro', {
    label: 'Forma de cobro',
    even: true,
    options: {
      directo: explained('Cobro directo', 'Cobras al cliente'),
      plataforma: explained('Paga plataforma', 'La app te paga'),
    },
  })}
  ${
    form.values.tipo_cobro === 'plataforma'
      ? html`<div class="grid gap-4 sm:grid-cols-2">
          ${choice(form, 'frecuencia_pago', {
            label: 'Frecuencia pago',
            options: { semanal: 'Semanal', quincenal: 'Quincenal (15 días)', mensual: 'Mensual' },
          })}
          ${numberField(form, 'dia_cobro', { label: 'Día de cobro', least: 1, most: 31, whole: true })}
        </div>`
      : form.first.tipo_cobro === 'plataforma'
        ? html`<p class="text-sm">${icon('info', 'align-middle text-info')} ${unsettled}</p>`
        : nothing
  }`
