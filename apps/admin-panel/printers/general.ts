/** The two printers of the whole restaurant: one for receipts, one for the kitchen. */
import { html, nothing } from 'lit-html'
import { confirmDelete, isBusy, submits, text } from '../../shared/kit/index.ts'
import { saveButton, savePageForm, smallForm } from '../../shared/kit/page-form.ts'
import { askForPrinter } from '../../shared/printer.ts'
import { changeRestaurant, restaurant } from '../restaurant.ts'
import { printerCard } from './card.ts'
import { type SilentPrinter, withoutEpos } from './silent-printer.ts'
import { printerFields, type Tried, trialButton, tryPrinter } from './trial.ts'

/**
 * The keys are also the names under which the printers are stored in `config_impresoras`: the
 * address sits at `bar`, its alias at `bar_alias` and its mode at `bar_epos`. With another key,
 * settings already stored would no longer be found.
 */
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

const settings = () => restaurant.row?.config_impresoras ?? {}

/**
 * The defaults are taken from left to right, so the mode can lean on the address just read. With
 * nothing stored the form gets address '' and ePOS on; with an address but no stored mode it gets
 * ePOS off.
 */
const formOf = (kind: Kind) => {
  const { [kind]: address = '', [`${kind}_epos` as const]: epos = !address } = settings()
  return smallForm(`printer-${kind}`, { alias: nameOf(kind), address, epos })
}

/**
 * An alias stored as '' counts as none, which is what `remove` leaves behind.
 */
const nameOf = (kind: Kind) => settings()[`${kind}_alias`] || kinds[kind].alias

/**
 * Reads the form, not the settings, so a trial goes to the address on the card even before it is
 * saved. A blank alias gives way to the short name, such as `Barra`.
 */
const triedOf = (kind: Kind): Tried => {
  const { alias, address, epos } = formOf(kind).values
  const { label, name } = kinds[kind]
  return { card: kind, label, name: alias.trim() || name, address, epos }
}

export const testPrinter = (kind: Kind) => tryPrinter(triedOf(kind))

/**
 * Fields that are undefined are left as stored, while '' and false are written. Spreading the
 * current settings first keeps the other printer and the print options, which live in the same
 * object.
 */
const store = (kind: Kind, typed: { alias?: string; address?: string; epos?: boolean }) =>
  changeRestaurant(({ config_impresoras }) => ({
    config_impresoras: {
      ...config_impresoras,
      ...(typed.alias === undefined ? {} : { [`${kind}_alias`]: typed.alias }),
      ...(typed.address === undefined ? {} : { [kind]: typed.address }),
      ...(typed.epos === undefined ? {} : { [`${kind}_epos`]: typed.epos }),
    },
  }))

/** With a new address goes the mode that stands beside it: a printer that has just been set up prints. */
export const saveGlobalPrinter = async (kind: Kind) => {
  const form = formOf(kind)
  // The mode has to be written out with the address because the form may show it on merely by
  // default, and `silentGeneralPrinters` counts anything but a stored `true` as silent.
  const isStored = await savePageForm(form, typed =>
    store(kind, typed.address === undefined ? typed : { ...typed, epos: form.values.epos }),
  )
  if (isStored) askForPrinter(form.values.address)
}

/** Printers that have an address and print nothing all the same. */
export const silentGeneralPrinters = (): SilentPrinter[] =>
  (Object.keys(kinds) as Kind[]).flatMap(kind =>
    settings()[kind]?.trim() && settings()[`${kind}_epos`] !== true
      ? { name: nameOf(kind), reason: withoutEpos, mend: () => store(kind, { epos: true }) }
      : [],
  )

async function remove(kind: Kind) {
  const form = formOf(kind)
  // A form that is still saving is turned away before the question is asked.
  if (isBusy(form) || !(await confirmDelete(`¿Eliminar «${triedOf(kind).name}»?`))) return
  Object.assign(form.values, { alias: '', address: '' })
  // Both fields are written as '' whatever the form reports as typed. The stored mode stays as it
  // was.
  await savePageForm(form, () => store(kind, { alias: '', address: '' }))
}

/**
 * The title follows the alias as it is typed, but the delete button depends on the stored address,
 * so it stays away until an address has been saved.
 */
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
          settings()[kind]
            ? html`<button class="btn btn-ghost" type="button" @click=${() => remove(kind)}>Eliminar</button>`
            : nothing
        }
      </div>
    </form>`,
  })
}
