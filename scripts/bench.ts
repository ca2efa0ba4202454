/** `npm run bench`: the service's figures with their targets. `npm run bench -- <group>` measures one group. */
import { loadavg } from 'node:os'
import { measureAccount } from './bench/account.ts'
import { measureEvening } from './bench/evening.ts'
import { measureFeed, measureFeedAmongStrangers } from './bench/feed.ts'
import { type Figure, isMet } from './bench/figures.ts'
import { measureFirstLoad } from './bench/first-load.ts'
import { measureGuests } from './bench/guests.ts'
import { measureHandset } from './bench/handset.ts'
import { measureHealth } from './bench/health.ts'
import { measureKitchen } from './bench/kitchen.ts'
import { measureLoad } from './bench/load.ts'
import { measurePoll } from './bench/poll.ts'
import { measureProducts } from './bench/products.ts'
import { measureRecipes } from './bench/recipes.ts'
import { measureRegister } from './bench/register.ts'
import { measureSales } from './bench/sales.ts'
import { measureStart } from './bench/start.ts'
import { measureYear } from './bench/year.ts'

/**
 * The keys are both the names accepted on the command line and the printed headings, and their
 * order is the order of the run.
 */
const groups: Record<string, () => Promise<Figure[]>> = {
  feed: measureFeed,
  strangers: measureFeedAmongStrangers,
  account: measureAccount,
  guests: measureGuests,
  poll: measurePoll,
  year: measureYear,
  start: measureStart,
  'first-load': measureFirstLoad,
  handset: measureHandset,
  kitchen: measureKitchen,
  register: measureRegister,
  products: measureProducts,
  recipes: measureRecipes,
  sales: measureSales,
  load: measureLoad,
  health: measureHealth,
  evening: measureEvening,
}

const [only] = process.argv.slice(2)
// Without this check an unknown name would skip every group below and end as if all had gone well.
if (only && !groups[only]) {
  console.error(`No existe «${only}». Hay: ${Object.keys(groups).join(', ')}.`)
  process.exit(1)
}

for (const [name, measure] of Object.entries(groups)) {
  if (only && name !== only) continue
  // Groups run one after another, so they do not compete for the machine. One that fails prints
  // its error and counts as having no figures, and the next still runs.
  const figures = await measure().catch(error => {
    console.error(error)
    return []
  })
  // The load is the average of the last minute, read after the group has finished, so it includes
  // the group's own work.
  console.log(`\n${name} (carga de la máquina: ${loadavg()[0].toFixed(1)})`)
  for (const figure of figures) console.log(line(figure))
}
// lines that were left open do not keep it waiting
process.exit()

function line(figure: Figure) {
  const { what, measured, unit, most, least } = figure
  // Three significant digits with a decimal comma: 12.345 in ms becomes "12,3 ms".
  const number = (value: number) => `${value.toLocaleString('es', { maximumSignificantDigits: 3 })} ${unit}`
  // Comparing with undefined lets a target of 0 count. If a figure had both limits, only `most`
  // would be shown.
  const target = most !== undefined ? `≤ ${number(most)}` : least !== undefined ? `≥ ${number(least)}` : ''
  // A figure without a target, such as the median that `measureAccount` takes alone, gets a blank
  // and no verdict.
  const sign = !target ? ' ' : isMet(figure) ? '✓' : '✗'
  return `  ${sign} ${what.padEnd(68)}${number(measured).padStart(10)}  ${target}`
}
