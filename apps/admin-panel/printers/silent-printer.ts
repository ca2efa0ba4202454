/** A printer that has an address and prints nothing all the same. */
import { html, nothing } from 'lit-html'
import { icon } from '../../shared/icon.ts'
import { busyLabel, once } from '../../shared/kit/index.ts'
import { showToast } from '../../shared/toast.ts'

export interface SilentPrinter {
  name: string
  /**
   * Stands in the middle of a sentence and is followed by a full stop there, so it carries none
   * itself.
   */
  reason: string
  /** Where one step is enough. Answers whether it is done. */
  mend?: () => Promise<boolean>
}

/**
 * Shown to people, and also compared in of-stations.ts to decide whether a station can be mended,
 * so both sides must use this constant.
 */
export const withoutEpos = 'falta el modo ePOS'

/**
 * The button's task and its label share the key `mend ${name}`, which is how the label knows that
 * the work is going on. `mended` runs only after `mend` has answered true, and is waited for
 * within the same task.
 */
export const silentPrinterRow = ({ name, reason, mend }: SilentPrinter, mended: () => unknown) => html`
  <article class="card flex-row flex-wrap items-center gap-3 bg-base-100 px-4 py-3">
    ${icon('print_disabled', 'text-2xl text-error')}
    <div class="min-w-0 flex-1 basis-64">
      <h3 class="text-lg font-semibold wrap-break-word">${name} no imprime</h3>
      <p class="text-sm opacity-75">Impresora inactiva: ${reason}.</p>
    </div>
    ${
      mend
        ? html`<button
            class="btn btn-primary"
            @click=${() =>
              once(`mend ${name}`, async () => {
                if (!(await mend())) return
                showToast(`${name}: modo ePOS activado`)
                await mended()
              })}
          >
            ${busyLabel(`mend ${name}`, 'Activar modo ePOS', 'Un momento…')}
          </button>`
        : nothing
    }
  </article>`
