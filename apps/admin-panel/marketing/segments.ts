/** From where on a member is in which segment, and how they spread over the four. */
import { html } from 'lit-html'
import { type Segment, segments, usualThresholds } from '../../../domain/segments.ts'
import { newForm, numberField, numberIn } from '../../shared/kit/index.ts'
import { notRead } from '../../shared/kit/notice.ts'
import { whenRead } from '../../shared/kit/one-row.ts'
import { pageForm, savePageForm } from '../../shared/kit/page-form.ts'
import { filled } from '../../shared/paint.ts'
import { settingsRow } from '../settings-row.ts'
import type { View } from '../view.ts'
import { club, loadClub } from './club.ts'

/**
 * The thresholds that put members into segments are edited here, next to how many members each
 * segment holds. Opening reads the settings row and the club's figures; drawing takes both from
 * the shared `thresholds` and `club`, and shows the usual threshold wherever the row has none. A
 * save runs from the page form through `store` into the settings row, and then loads the club
 * again, because the counts shown beside the fields belong to the former thresholds.
 */
type Threshold = keyof typeof usualThresholds
type Thresholds<Value> = Record<Threshold, Value>

/**
 * The keys of `usualThresholds` decide which values the form and the stored row are made of. A
 * threshold added there gets a value here by itself, but can be edited only once `draw` has a
 * field for it.
 */
const names = Object.keys(usualThresholds) as Threshold[]

const each = <Value>(worth: (name: Threshold) => Value) =>
  Object.fromEntries(names.map(name => [name, worth(name)])) as Thresholds<Value>

/**
 * The values are text, since that is what the fields hold; `store` turns them into numbers again.
 */
const form = newForm(
  'segments',
  each(name => String(usualThresholds[name])),
)

const thresholds = settingsRow('config_segmentos', 'Error al guardar segmentos')

/**
 * Works on the entries in `typed` alone, so a threshold missing from it is missing from the change
 * as well. Where `numberIn` yields 0 or no number the usual threshold is sent instead: 0 counts as
 * "not set" here, just as it does when the row is shown.
 */
const store = (typed: Partial<Thresholds<string>>) =>
  thresholds.change(
    Object.fromEntries(
      Object.entries(typed).map(([name, value]) => [
        name,
        numberIn(value) || usualThresholds[name as Threshold],
      ]),
    ),
  )

/**
 * The figures are loaded again only after a save that succeeded; otherwise the counts on the page
 * still match the stored thresholds.
 */
async function save() {
  if (await savePageForm(form, store, 'Umbrales de segmentos guardados')) await loadClub()
}

export const segmentsPart: View = {
  // Neither read needs the other's answer, so they run side by side, and opening is over when both
  // are.
  open: () => Promise.all([thresholds.load(), loadClub()]),
  // Figures that fail to load bring a notice but leave the form usable, with dashes for the
  // counts. The form itself waits for the settings row.
  draw: () => html`
    <div class="mb-3">
      <h2 class="text-lg font-bold">Segmentos de Clientes</h2>
      <p class="opacity-75">Rangos con umbrales editables</p>
    </div>
    ${notRead('No se ha podido contar a los socios.', club.failure, loadClub)}
    ${whenRead(thresholds, row =>
      pageForm(form, {
        stored: each(name => String(row[name] || usualThresholds[name])),
        save,
        button: 'Guardar Umbrales',
        look: 'grid gap-4',
        fields: () => html`<div class="grid gap-4 md:grid-cols-2 2xl:grid-cols-4">
            ${card('vip', [field('vip_top_pct', 'Top % de clientes', 100), field('vip_min_puntos', 'Min. puntos')])}
            ${card('frecuente', [
              // all visits since the beginning count
              field('frecuente_min_visitas', 'Min. visitas'),
              field('frecuente_min_puntos', 'Min. puntos'),
            ])}
            ${card('ocasional', field('ocasional_max_dias', 'Ultima visita hace menos de (dias)', 36_500))}
            ${card('inactivo', field('inactivo_min_dias', 'Sin visita desde hace mas de (dias)', 36_500))}
          </div>
          ${distribution()}`,
      }),
    )}`,
}

/**
 * The lower limit of 1 fits `store`, for which 0 means "not set". The upper limit suits points and
 * visits unless a field names its own: 100 for a percentage, 36,500 for days, which is about a
 * hundred years.
 */
const field = (name: Threshold, label: string, most = 1_000_000) =>
  numberField(form, name, { label, whole: true, least: 1, most, atOnce: false })

const keys = Object.keys(segments) as Segment[]

/**
 * `??` lets a count of 0 show as 0, so dashes mean that there are no figures. `fields` may be one
 * template or an array of them; each gets a column of equal width.
 */
const card = (segment: Segment, fields: unknown) => {
  const { label, line, sign } = segments[segment]
  return html`<section class="card gap-3 bg-base-100 p-4 lg:p-5">
    <header class="flex items-center gap-3">
      <span class="text-2xl" aria-hidden="true">${sign}</span>
      <div class="min-w-0 flex-1">
        <h3 class="font-semibold">${label}</h3>
        <p class="text-sm opacity-75">${line}</p>
      </div>
      <b class="money text-3xl">${club.figures?.[segment] ?? '--'}</b>
    </header>
    <div class="grid auto-cols-fr grid-flow-col gap-3">${fields}</div>
  </section>`
}

/**
 * The bar leaves out segments whose rounded share is 0, and names a segment only from 10% on,
 * where there is room for words. The list below shows all segments, so 3 of 1000 members have no
 * stripe but still read "3 (0%)". The bar is hidden from screen readers because the list says the
 * same in words.
 */
function distribution() {
  const count = (segment: Segment) => club.figures?.[segment] ?? 0
  // A club without members, or without figures yet, is divided by 1, which gives 0% and not NaN.
  // Each share is rounded by itself, so the sum may miss 100: three segments of 50 among 150
  // members show 33% each.
  const share = (segment: Segment) => Math.round((count(segment) / (club.figures?.socios || 1)) * 100)
  return html`<section class="card gap-3 bg-base-100 p-4 lg:p-5">
    <h3 class="font-semibold">Distribución de clientes</h3>
    <div class="flex h-9 overflow-hidden rounded-field bg-base-200" aria-hidden="true">
      ${keys.filter(share).map(
        segment => html`<span
            class="grid place-items-center overflow-hidden text-sm font-medium whitespace-nowrap"
            style="width: ${share(segment)}%; ${filled(segments[segment].colour)}"
          >${share(segment) > 9 ? segments[segment].label : ''}</span>`,
      )}
    </div>
    <dl class="flex flex-wrap gap-x-6 gap-y-2">
      ${keys.map(
        segment => html`<div class="flex items-center gap-2">
          <span class="size-3 rounded-full" style="background: ${segments[segment].colour}" aria-hidden="true"></span>
          <dt>${segments[segment].label}</dt>
          <dd class="font-semibold">${count(segment)} (${share(segment)}%)</dd>
        </div>`,
      )}
    </dl>
  </section>`
}
