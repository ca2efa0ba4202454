/** The open dish: what it costs and earns at a glance, its recipe card beside its costing sheet. */
import { html, nothing } from 'lit-html'
import { costPerServing, marginOf, salePrice, servingsOf } from '../../../../domain/costing.ts'
import { formatPrice } from '../../currency.ts'
import { icon } from '../../icon.ts'
import { busyLabel } from '../../kit/index.ts'
import { assistantButton } from '../assistant/ask.ts'
import { suggestPrecioIA } from '../assistant/price.ts'
import { generateRecetaIA } from '../assistant/recipe-card.ts'
import { linesOfDish } from '../data.ts'
import { backToList, portrait } from '../panes.ts'
import { type Dish, office } from '../state.ts'
import { cardOf, recipeCard, saveCardButton } from './card.ts'
import { colourOf } from './colours.ts'
import { escalarReceta } from './scaling.ts'
import { costingSheet } from './sheet.ts'

/**
 * Needs a dish that is already loaded; the tab draws this only when one is open. Who is looking
 * decides the buttons: writing the recipe card and scaling it appear only where the host is for
 * cooks, and a price is not suggested for a dish whose precio_tipo is "peso".
 */
export function dishDetail(dish: Dish) {
  // The save button in the header and the card further down get this same object, so that the
  // button acts on the very values typed below it.
  const card = cardOf(dish)
  return html`
    <header class="sticky top-0 z-5 flex flex-wrap items-center gap-3 bg-base-200 pb-3">
      ${backToList('Volver a los platos')} ${portrait(dish.imagen_url, 'skillet', 'size-14 max-sm:hidden 2xl:size-20')}
      <h2 class="line-clamp-3 min-w-28 flex-1 text-lg leading-tight font-bold wrap-anywhere sm:text-2xl 2xl:text-4xl">${dish.nombre}</h2>
      ${
        office.host?.forCooks
          ? html`${assistantButton('generateRecetaIA', 'Generar receta completa con IA', () => generateRecetaIA(dish))}
              <button class="btn h-12 bg-base-100" @click=${escalarReceta}>
                ${icon('scale')} <span class="max-sm:sr-only">Escalar raciones</span>
              </button>`
          : nothing
      }
      ${saveCardButton(card)}
    </header>
    ${figures(dish)}
    ${
      dish.precio_tipo === 'peso'
        ? nothing
        : html`<button class="btn mt-3 h-12 w-full bg-base-100 sm:w-auto" @click=${() => suggestPrecioIA(dish)}>
            ${busyLabel('suggestPrecioIA', html`${icon('auto_awesome')} Sugerir precio con IA`, 'Calculando...')}
          </button>`
    }
    <div class="mt-3 grid items-start gap-3 xl:grid-cols-2">
      ${costingSheet(dish)} ${recipeCard(dish, card)}
    </div>`
}

function figures(dish: Dish) {
  const lines = linesOfDish(dish.id)
  // A dish without lines counts as costing 0 and is not handed to costPerServing at all.
  const cost = lines.length ? costPerServing(dish, lines) : 0
  const { price, weight } = salePrice(dish)
  // A cost of 0 gives null instead of a percentage: the dish then shows "—" with "text-error" as
  // the colour to fall back on, and doesn't pass for one that is all profit.
  const margin = cost ? marginOf(price, cost) : null
  const servings = servingsOf(dish)
  // Goes straight into the labels below: with "kg" as weight they read "Coste por kg" and "Venta
  // por kg".
  const each = weight && ` por ${weight}`
  // Notes that don't apply are falsy and are filtered out before joining. With 4 servings at a
  // cost of 2.50 the second one says that the whole recipe costs 10. It drops its "Por ración."
  // when the dish is sold by weight, since the first note has then said what a serving is.
  const notes = [
    weight && `Se vende por ${weight}: una ración de la receta es ese peso.`,
    servings > 1 &&
      lines.length &&
      `${weight ? '' : 'Por ración. '}La receta entera es de ${servings} raciones y cuesta ${formatPrice(cost * servings)}.`,
  ].filter(Boolean)
  return html`<dl class="grid grid-cols-3 gap-2 sm:gap-3">
    ${figure(`Coste${each}`, formatPrice(cost))} ${figure(`Venta${each}`, formatPrice(price))}
    ${figure('Margen', margin === null ? '—' : `${margin.toFixed(1)}%`, colourOf(margin, 'text-error'))}
  </dl>
  ${notes.length ? html`<p class="mt-1 text-sm opacity-80 2xl:text-lg">${notes.join(' ')}</p>` : nothing}`
}

const figure = (name: string, value: string, colour = '') => html`
  <div class="rounded-box bg-base-100 px-3 py-2 sm:px-5 sm:py-3">
    <dt class="text-sm opacity-80 2xl:text-xl">${name}</dt>
    <dd class="money text-xl sm:text-4xl 2xl:text-6xl ${colour}">${value}</dd>
  </div>`
