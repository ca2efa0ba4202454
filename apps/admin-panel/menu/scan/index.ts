/** The dialog in which a photographed menu becomes dishes: a photo, what was read in it, and what of that is wanted. */
import { html, nothing } from 'lit-html'
import { ref } from 'lit-html/directives/ref.js'
import { formatPrice } from '../../../shared/currency.ts'
import { publish } from '../../../shared/handlers.ts'
import { icon } from '../../../shared/icon.ts'
import { busyLabel, isBusy, openDialog } from '../../../shared/kit/index.ts'
import { chosenFile } from '../../../shared/kit/picture.ts'
import { aiKey, keyNote, loadAiKey } from '../../assistant/key.ts'
import { categories } from '../../catalogue.ts'
import type { FoundDish } from './import.ts'
import {
  _importScanPlatos,
  _runScanIA,
  beginAnew,
  choose,
  chooseSample,
  scan,
  set,
  wantedDishes,
} from './reading.ts'

/**
 * The dialog gets a function, not finished content, so its title, body and buttons are built from
 * `scan` as it stands at each drawing. Changes therefore go through set(), which replaces `scan`
 * and asks for that drawing.
 */
export async function _openScanMenuModal() {
  beginAnew()
  loadAiKey()
  // Neither the key nor the categories are waited for: the dialog opens at once, and the choice of
  // category appears when its rows or their failure are there.
  if (!categories.rows) categories.load()
  await openDialog(close => ({
    title: 'Carga IA de Carta',
    size: 'large',
    close,
    body: dialog(),
    actions: html`
      <button class="btn btn-ghost btn-lg" @click=${() => close()}>Cancelar</button>
      <button
        class="btn btn-lg ${scan.dishes.length ? '' : 'btn-primary'} max-sm:flex-1"
        ?disabled=${!scan.picture}
        @click=${_runScanIA}
      >
        ${busyLabel('scan', scan.button, 'Analizando...')}
      </button>
      ${
        scan.dishes.length
          ? html`<button class="btn btn-primary btn-lg max-sm:w-full" @click=${_importScanPlatos}>
              ${busyLabel('scan-import', wantedDishes().length === scan.dishes.length ? 'Importar todos a la carta' : `Importar ${wantedDishes().length} a la carta`, 'Importando…')}
            </button>`
          : nothing
      }`,
  }))
  // what is still on its way is none of the next dialog's business
  beginAnew()
}

publish({ _openScanMenuModal, _runScanIA, _importScanPlatos })
// Without a file choose() gets undefined and leaves the present photo alone.
publish({ _scanMenuFileChosen: ({ files }: HTMLInputElement) => choose(files?.[0]) })

/**
 * The status paragraph stays in the page even while it is empty, only out of sight, because screen
 * readers announce changes in a live region that was there before. comeIntoView looks for it by
 * its role as well. If the categories failed to load, the select still comes with its empty
 * option, and the import can go on without a choice.
 */
const dialog = () => html`
  <div class="grid gap-4 pb-2">
    <p class="opacity-75">Sube una foto de tu carta y la IA extrae los platos</p>
    ${keyNote('Sin API Key lee un lector de prueba, que solo conoce la carta de muestra.')}
    ${photoField()}
    ${
      aiKey.state === 'trial' && !scan.dishes.length
        ? html`<button class="btn justify-self-start" @click=${chooseSample}>
            ${icon('menu_book')} Usar la carta de muestra
          </button>`
        : nothing
    }
    <p class=${scan.status ? 'font-medium' : 'sr-only'} role="status">${scan.status}</p>
    ${
      categories.rows || categories.failure
        ? html`<label class="grid gap-1.5">
            <span class="text-sm font-medium">Categoría por defecto (opcional)</span>
            <select
              class="select w-full text-base"
              @change=${({ target }: Event) => set({ category: (target as HTMLSelectElement).value })}
            >
              <option value="">-- Sin categoria --</option>
              ${(categories.rows ?? [])
                .toSorted((one, other) => one.nombre.localeCompare(other.nombre, 'es'))
                .map(
                  ({ id, nombre }) =>
                    html`<option value=${id} .selected=${id === scan.category}>${nombre}</option>`,
                )}
            </select>
            ${
              scan.category || !scan.dishes.some(({ seccion }) => seccion)
                ? nothing
                : html`<span class="text-sm opacity-75">
                    Sin elegir ninguna, cada plato va a la de su apartado en la carta; las que falten se crean.
                  </span>`
            }
          </label>`
        : nothing
    }
    ${scan.dishes.length ? html`<ul class="divide-y divide-base-300" ${ref(comeIntoView)}>${scan.dishes.map(dishRow)}</ul>` : nothing}
  </div>`

/** On a phone the dishes come up below what is seen. */
const comeIntoView = (list?: Element) =>
  requestAnimationFrame(() => list?.parentElement?.querySelector('[role=status]')?.scrollIntoView())

/**
 * A browser accepts a drop only where dragover was cancelled, and cancelling the drop itself keeps
 * it from opening the file in place of the panel. `accept` does not hold for dropped files, so
 * choose() has to cope with any type. The input is sr-only rather than hidden to stay within reach
 * of the keyboard; the label shows its focus.
 */
const photoField = () => html`
  <label
    class="relative grid cursor-pointer justify-items-center gap-1 rounded-box border-2 border-dashed border-base-300 p-4
      text-center has-focus-visible:outline-2 has-focus-visible:outline-offset-2"
    @dragover=${(event: DragEvent) => event.preventDefault()}
    @drop=${(event: DragEvent) => {
      event.preventDefault()
      choose(event.dataTransfer?.files[0])
    }}
  >
    <input
      class="sr-only"
      type="file"
      accept="image/*"
      @change=${(event: Event) => choose(chosenFile(event))}
    />
    ${
      scan.shown
        ? html`<img class="${scan.dishes.length ? 'max-h-20' : 'max-h-48'} rounded-field" src=${scan.shown} alt="La foto elegida" />`
        : icon('add_photo_alternate', 'text-4xl opacity-60')
    }
    <span class="font-medium">Arrastra una imagen o haz clic para subir</span>
    ${scan.dishes.length ? nothing : html`<span class="text-sm opacity-75">JPG, PNG, WEBP — max 10MB</span>`}
  </label>`

/**
 * Ticks are kept the other way round, as the ids that are not wanted: an empty set means that all
 * dishes are ticked, which is how each new reading starts.
 */
function dishRow({ id, nombre, descripcion, precio, seccion }: FoundDish) {
  // The heading is shown only while no category is chosen, for only then does the import sort by
  // it. "Postres" with "con nata" gives "Postres · con nata", and just "con nata" after a choice.
  const about = [!scan.category && seccion, descripcion].filter(Boolean).join(' · ')
  const toggle = () => {
    // The set is copied before it changes, so the one in the current state stays as it was.
    // delete() answers false for an id that was not in it, and only then is the id added: one line
    // turns the tick either way.
    const unticked = new Set(scan.unticked)
    if (!unticked.delete(id)) unticked.add(id)
    set({ unticked })
  }
  // During an import the boxes are locked, since the wanted dishes were gathered at its start and
  // a later tick would not count. A price of null shows "?", while 0 is shown as a price.
  return html`<li>
    <label class="flex min-h-11 items-center gap-3 py-2">
      <input
        class="checkbox checkbox-primary rounded-sm"
        type="checkbox"
        .checked=${!scan.unticked.has(id)}
        ?disabled=${isBusy('scan-import')}
        @change=${toggle}
      />
      <span class="min-w-0 flex-1 wrap-break-word">
        <b class="font-medium">${nombre}</b>
        ${about ? html`<span class="block text-sm opacity-75">${about}</span>` : nothing}
      </span>
      <span class="money">${precio === null ? '?' : formatPrice(precio)}</span>
    </label>
  </li>`
}
