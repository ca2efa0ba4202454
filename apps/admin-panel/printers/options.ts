/** How the restaurant's printers work, whichever they are. */
import { html } from 'lit-html'
import type { PrinterSettings } from '../../../domain/settings.ts'
import { once, storedSwitch } from '../../shared/kit/index.ts'
import { showToast } from '../../shared/toast.ts'
import { changeRestaurant, restaurant } from '../restaurant.ts'

/**
 * Both are optional in use or not as `PrinterSettings` has it, and they are stored in the same
 * object as the printers' addresses.
 */
type Options = Pick<PrinterSettings, 'double_copy' | 'open_drawer'>

/**
 * One key serves both switches, so they count as a single task.
 */
export const savePrintOptions = (options: Options) =>
  once('print-options', async () => {
    // The options are laid over the settings as they stand at that moment; without the spread, the
    // addresses and aliases of the printers would be lost.
    const isStored = await changeRestaurant(({ config_impresoras }) => ({
      config_impresoras: { ...config_impresoras, ...options },
    }))
    if (isStored) showToast('Opciones de impresión guardadas')
  })

export function printOptions() {
  // With nothing stored, kitchen tickets come out once and the drawer opens.
  const { double_copy = false, open_drawer = true } = restaurant.row?.config_impresoras ?? {}
  return html`<section class="card gap-1 bg-base-100 p-4 lg:p-6">
    <h2 class="mb-1 text-lg font-semibold">Opciones de Impresion</h2>
    <div class="grid gap-x-10 lg:grid-cols-2">
      ${option('Doble copia en cocina', 'Imprime dos tickets por cada comanda', double_copy, on => ({ double_copy: on }))}
      ${option('Auto-apertura cajon', 'Abre el cajon portamonedas al cobrar', open_drawer, on => ({ open_drawer: on }))}
    </div>
  </section>`
}

/**
 * Each switch hands over an object with its own field alone, such as `{ open_drawer: false }`, so
 * turning one cannot write back an old value of the other.
 */
const option = (label: string, hint: string, isOn: boolean, options: (on: boolean) => Options) => html`
  <label class="flex min-h-14 items-center gap-3">
    <span class="min-w-0 flex-1">
      <span class="font-medium">${label}</span><span class="block text-sm opacity-75">${hint}</span>
    </span>
    ${storedSwitch(isOn, { turn: on => savePrintOptions(options(on)) })}
  </label>`
