/** The rules of the club: what a payment earns. */

import { html } from 'lit-html'
import { inField } from '../../../domain/typed-number.ts'
import { currency } from '../../shared/currency.ts'
import { newForm, numberField, numberIn, toggle } from '../../shared/kit/index.ts'
import { tabForm } from '../settings/tab-form.ts'
import type { View } from '../view.ts'
import { storedForm } from './stored-form.ts'

const form = newForm('club-rules', {
  porcentaje_cashback: '5',
  puntos_por_euro: '10',
  puntos_meta: '100',
  permitir_acumulacion: false,
  devolver_puntos_al_caducar: false,
})

/** A cashback of 0 gives none; the others fall back to the usual value. */
export const clubRules = storedForm({
  table: 'config_marketing',
  form,
  read: row => ({
    porcentaje_cashback: inField(row.porcentaje_cashback ?? 5),
    puntos_por_euro: inField(row.puntos_por_euro || 10),
    puntos_meta: inField(row.puntos_meta || 100),
    permitir_acumulacion: row.permitir_acumulacion ?? false,
    devolver_puntos_al_caducar: row.devolver_puntos_al_caducar ?? false,
  }),
  write: ({ porcentaje_cashback, puntos_por_euro, puntos_meta, ...switches }) => ({
    ...switches,
    ...(porcentaje_cashback !== undefined && { porcentaje_cashback: numberIn(porcentaje_cashback) }),
    ...(puntos_por_euro !== undefined && { puntos_por_euro: numberIn(puntos_por_euro) }),
    ...(puntos_meta !== undefined && { puntos_meta: numberIn(puntos_meta) }),
  }),
  done: 'Configuración de marketing guardada',
  failed: 'Error al guardar la configuración',
})

export const pointsAreCleared = () => form.values.devolver_puntos_al_caducar

export const rules: View = {
  open: clubRules.load,
  draw: () =>
    clubRules.whenRead(() =>
      tabForm(
        { form, save: clubRules.save, button: 'Guardar Configuración' },
        html`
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
              hint: 'Cuantos puntos recibe el cliente por cada euro gastado.',
              whole: true,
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
      ),
    ),
}
