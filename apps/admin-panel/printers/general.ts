/** The two printers of the whole restaurant: one for receipts, one for the kitchen. */
import { html, nothing } from 'lit-html'
import { confirmDelete, isBusy, submits, text } from '../../shared/kit/index.ts'
import { saveButton, savePageForm, smallForm } from '../../shared/kit/page-form.ts'
import { changeRestaurant, restaurant } from '../restaurant.ts'
import { printerCard } from './card.ts'
import { printerFields, type Tried, trialButton, tryPrinter } from './trial.ts'

const kinds = {
  bar: {
    sign: 'receipt_long',
    badge: 'Principal',
    alias: 'Impresora de Barra',
    line: 'Facturas y Tickets Globales',
    placeholder: 'Ej: Caja Principal',
    label: 'BARRA',
    name: 'Barra',
  },
  kitchen: {
    sign: 'skillet',
    badge: '',
    alias: 'Impresora Cocina Gral.',
    line: 'Fallback para platos sin estación',
    placeholder: 'Ej: Partida Fría',
    label: 'COCINA',
    name: 'Cocina',
  },
}
type Kind = keyof typeof kinds

const formOf = (kind: Kind) => {
  const stored = restaurant.row?.config_impresoras ?? {}
  return smallForm(`printer-${kind}`, {
    alias: stored[`${kind}_alias`] || kinds[kind].alias,
    address: stored[kind] ?? '',
    epos: stored[`${kind}_epos`] === true,
  })
}

const triedOf = (kind: Kind): Tried => {
  const { alias, address, epos } = formOf(kind).values
  const { label, name } = kinds[kind]
  return { card: kind, label, name: alias.trim() || name, address, epos }
}

export const testPrinter = (kind: Kind) => tryPrinter(triedOf(kind))

const store = (kind: Kind, typed: { alias?: string; address?: string; epos?: boolean }) =>
  changeRestaurant(({ config_impresoras }) => ({
    config_impresoras: {
      ...config_impresoras,
      ...(typed.alias === undefined ? {} : { [`${kind}_alias`]: typed.alias }),
      ...(typed.address === undefined ? {} : { [kind]: typed.address }),
      ...(typed.epos === undefined ? {} : { [`${kind}_epos`]: typed.epos }),
    },
  }))

export const saveGlobalPrinter = (kind: Kind) => savePageForm(formOf(kind), typed => store(kind, typed))

async function remove(kind: Kind) {
  const form = formOf(kind)
  if (isBusy(form) || !(await confirmDelete(`¿Eliminar «${triedOf(kind).name}»?`))) return
  Object.assign(form.values, { alias: '', address: '' })
  await savePageForm(form, () => store(kind, { alias: '', address: '' }))
}

export function generalPrinter(kind: Kind) {
  const form = formOf(kind)
  const tried = triedOf(kind)
  const { alias, sign, badge, line, placeholder } = kinds[kind]
  return printerCard({
    title: form.values.alias.trim() || alias,
    sign,
    line,
    badge,
    body: html`<form
      class="grid gap-3"
      novalidate
      @submit=${submits(() => saveGlobalPrinter(kind))}
    >
      ${text(form, 'alias', { label: 'Alias / Nombre', placeholder, capitals: 'words', most: 60, atOnce: false })}
      ${printerFields(form, tried)}
      <div class="flex flex-wrap gap-2">
        ${trialButton(tried)} ${saveButton(form, { label: 'Guardar', look: 'flex-1' })}
        ${
          restaurant.row?.config_impresoras[kind]
            ? html`<button class="btn btn-ghost" type="button" @click=${() => remove(kind)}>Eliminar</button>`
            : nothing
        }
      </div>
    </form>`,
  })
}
