/** The rules of the club: what a payment earns. */
import { html } from 'lit-html'
import { asMuchAs } from '../../../domain/countries.ts'
import { inField } from '../../../domain/typed-number.ts'
import { currency } from '../../shared/currency.ts'
import { newForm, numberField, numberIn, toggle } from '../../shared/kit/index.ts'
import { whenRead } from '../../shared/kit/one-row.ts'
import { pageForm, savePageForm } from '../../shared/kit/page-form.ts'
import { settingsRow } from '../settings-row.ts'
import type { View } from '../view.ts'

/**
 * One form for the whole module, so that drawing and saving work on the same values. Numbers are
 * kept as typed text and become numbers only on saving. The starting values equal the fallbacks of
 * `storedIn`; keep the two in step.
 */
const form = newForm('club-rules', {
  porcentaje_cashback: '5',
  puntos_por_euro: '10',
  puntos_meta: '100',
  permitir_acumulacion: false,
})

/**
 * Exported because prizes.ts reads and changes the same row. Both views go through this one object
 * and so share what was loaded.
 */
export const clubRules = settingsRow('config_marketing', 'Error al guardar la configuración')

/** A cashback of 0 gives none; the others fall back to the usual value. */
const storedIn = (row: NonNullable<typeof clubRules.row>): typeof form.values => ({
  porcentaje_cashback: inField(row.porcentaje_cashback ?? 5),
  puntos_por_euro: inField(row.puntos_por_euro || 10),
  puntos_meta: inField(row.puntos_meta || 100),
  permitir_acumulacion: row.permitir_acumulacion ?? false,
})

/** "euro", "peso" */
const unitOf = (code: string) =>
  new Intl.DisplayNames('es', { type: 'currency' }).of(code)?.split(' ')[0] ?? code

/**
 * Takes the switch apart from the rest, since `numberIn` is meant for typed text: "250" for
 * `puntos_meta` is sent as 250. A switch that is undefined is left out, not sent, so the stored
 * choice is not touched.
 */
const save = () =>
  savePageForm(
    form,
    ({ permitir_acumulacion, ...numbers }) =>
      clubRules.change({
        ...(permitir_acumulacion !== undefined && { permitir_acumulacion }),
        ...Object.fromEntries(Object.entries(numbers).map(([name, typed]) => [name, numberIn(typed)])),
      }),
    'Configuración de marketing guardada',
  )

export const rules: View = {
  open: clubRules.load,
  // The form is built only from a row that has been read. `storedIn` first fills the gaps in it,
  // so a null in `puntos_meta` appears as 100.
  draw: () =>
    whenRead(clubRules, row =>
      pageForm(form, {
        stored: storedIn(row),
        save,
        button: 'Guardar Configuración',
        // The ratio must be whole only where the currency has decimals and `asMuchAs` leaves 1 at
        // 1. Elsewhere fractions are allowed, as a single unit may be worth little: at 0.01 points
        // per unit, 5,000 spent would come to 50 points.
        fields: () => html`
          <h2 class="text-lg font-bold">Reglas de Fidelizacion</h2>
          <div class="grid gap-4 lg:grid-cols-3">
            ${numberField(form, 'porcentaje_cashback', {
              label: 'Cashback Directo (%)',
              hint: 'Porcentaje de la cuenta que se devuelve al saldo del cliente.',
              most: 100,
              atOnce: false,
            })}
            ${numberField(form, 'puntos_por_euro', {
              label: `Valor del Punto (Ratio): 1${currency().symbol} = n Puntos`,
              hint: `Cuantos puntos recibe el cliente por cada ${unitOf(currency().code)} gastado.`,
              whole: currency().decimals > 0 && asMuchAs(1, currency().code) === 1,
              most: 10_000,
            })}
            ${numberField(form, 'puntos_meta', {
              label: 'Meta de Puntos',
              hint: 'Puntos necesarios para desbloquear premios especiales.',
              whole: true,
              most: 1_000_000,
            })}
          </div>
          ${toggle(form, 'permitir_acumulacion', {
            label: 'Permitir Acumulacion',
            hint: '¿Pueden los clientes usar varios cupones en una misma mesa?',
          })}`,
      }),
    ),
}
