/** Of what a dish is made and what each part of it costs; lines are added and taken away here. */
import { html, nothing } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { costPerYield } from '../../../../domain/costing.ts'
import { formatCost } from '../../currency.ts'
import { icon } from '../../icon.ts'
import { costLine, ingredientSum, wasteTag } from '../cost-line.ts'
import { type CostedLine, figuresOf, linesOfDish } from '../data.ts'
import { lineForm } from '../ingredient-picker.ts'
import { type Component, type Dish, office } from '../state.ts'
import { addIngredienteToEscandallo, buildEscIngOptions, removeIngredienteFromEscandallo } from './lines.ts'

/**
 * The dish's id is also the key under which the form keeps a half-typed line, so each dish has its
 * own and finds it again after another one was open. Storing is left to the callback, which adds
 * the dish to what the form sends.
 */
export function costingSheet(dish: Dish) {
  const lines = linesOfDish(dish.id)
  return html`<section class="grid gap-3 rounded-box bg-base-100 p-4">
    <h3 class="text-lg font-bold 2xl:text-2xl">Escandallo</h3>
    ${outdatedNote(figuresOf(dish).outdated)}
    ${
      lines.length
        ? html`<ul class="divide-y divide-base-300">${repeat(lines, line => line.id, entry)}</ul>`
        : html`<p class="py-4 opacity-80">${office.host?.words.noLines}</p>`
    }
    ${lineForm(dish.id, buildEscIngOptions(), (...line) => addIngredienteToEscandallo(dish, ...line))}
  </section>`
}

/** The kitchen saves what it makes in advance; the owner only reads here why the dish does not cost more yet. */
const outdatedNote = (outdated: Component[]) =>
  outdated.length
    ? html`<p class="rounded-field bg-warning/20 px-3 py-2">
        Los precios han cambiado. Con el coste antiguo, hasta que
        ${office.host?.forCooks ? 'se guarden en «Recetario»' : 'la cocina las guarde en su «Recetario»'}:
        ${outdated.map(({ nombre }) => nombre).join(', ')}.
      </p>`
    : nothing

const entry = (line: CostedLine) => {
  // A line is made of a component or of an ingredient; should both be set, the component counts.
  // With neither, the line still appears, named "—" and without a tag or sum, so that it can be
  // removed.
  const { receta, ingrediente } = line
  return costLine({
    name: (receta ?? ingrediente)?.nombre ?? '—',
    tag: receta
      ? html`<span class="badge gap-1 border-0 bg-info/20">${icon('science', 'text-base')} RECETA</span>`
      : ingrediente && wasteTag(ingrediente),
    sum: receta
      ? componentSum(line.cantidad_necesaria, receta)
      : ingrediente && ingredientSum(line.cantidad_necesaria, ingrediente),
    cost: line.cost,
    remove: () => removeIngredienteFromEscandallo(line.id),
  })
}

/**
 * A quantity of 0.25 in "kg" reads "0.250 kg ×" and then the price of one kg. Without a unit the
 * quantity stands alone and the price is per "ud". The price uses the total the component carries,
 * whereas the list of options puts in the one from costsOfComponents, so the two can differ.
 */
const componentSum = (quantity: number, component: Component) =>
  `${quantity.toFixed(3)} ${component.rendimiento_unidad ?? ''} × ${formatCost(costPerYield(component), 2)}/${component.rendimiento_unidad || 'ud'}`
