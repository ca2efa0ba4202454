/** The language in which the menu is read. The page's own words stay Spanish. */
import { html, nothing } from 'lit-html'
import { menuLanguages } from '../../../domain/menu-languages.ts'
import { dialogBox, openLayer } from '../../shared/modal.ts'
import { keep, kept } from '../../shared/phone-memory.ts'
import { page } from '../state.ts'

/**
 * Spanish alone when the restaurant names no languages. With fewer than two there is nothing to
 * choose: `chooseLanguage` returns at once and `languageButton` stays away.
 */
const offered = () => page.restaurant?.idiomas_carta ?? ['es']
/**
 * The restaurant's id is part of the key, so a choice made in one restaurant does not decide for
 * the next. `page.restaurant` has to be filled before this is used.
 */
const keptUnder = () => `zv_carta_lang_${page.restaurant?.id}`

/** Before the menu is read. Who has chosen at an earlier visit is not asked again. */
export async function chooseLanguage() {
  if (offered().length < 2) return
  // A kept language counts only while the restaurant still offers it; otherwise the diner is asked
  // again.
  const before = kept(keptUnder())
  if (before && offered().includes(before)) page.language = before
  else {
    // Turns "en-GB" into "en". This marks the likely entry and chooses nothing by itself.
    page.language = await pickCartaLanguage(navigator.language.slice(0, 2).toLowerCase())
    keep(keptUnder(), page.language)
  }
}

/** The menu is read anew in the other language. */
async function changeLanguage() {
  const chosen = await pickCartaLanguage(page.language)
  if (chosen === page.language) return
  // Has to come before the reload: `chooseLanguage` then finds the new code and does not ask
  // again.
  keep(keptUnder(), chosen)
  location.reload()
}

export const languageButton = () =>
  offered().length < 2
    ? nothing
    : html`<button id="lang-switch-btn" class="btn btn-square btn-ghost text-2xl" aria-label="Cambiar idioma" @click=${changeLanguage}>
        ${menuLanguages[page.language]?.flag ?? '🌍'}
      </button>`

/** The diner has to choose a language. `likely` stands out. */
const pickCartaLanguage = (likely: string) =>
  new Promise<string>(resolve => {
    // Should the layer close without a code, the promise still resolves, with Spanish. Otherwise
    // `start` in main.ts would wait forever, since it loads the menu after the choice.
    openLayer<string>(
      close =>
        dialogBox(
          { title: 'Elige tu idioma', look: 'modal', id: 'zv-carta-lang-picker' },
          html`<div class="modal-box size-full max-h-none max-w-none rounded-none bg-base-200">
            <div class="mx-auto grid min-h-full max-w-sm content-center gap-3 py-4">
              <header class="mb-3 text-center">
                <p class="text-5xl" aria-hidden="true">🌍</p>
                <h1 class="mt-3 text-2xl font-bold">Elige tu idioma</h1>
                <p class="opacity-75" lang="en">Choose your language</p>
              </header>
              ${offered().map(code => entry(code, code === likely, () => close(code)))}
            </div>
          </div>`,
        ),
      chosen => resolve(chosen ?? 'es'),
    )
  })

/**
 * `lang` lets a screen reader pronounce each name in its own language.
 */
function entry(code: string, isLikely: boolean, choose: () => void) {
  // A code missing from `menuLanguages` can still be chosen, shown as the bare code with a globe.
  const { name, flag } = menuLanguages[code] ?? { name: code, flag: '🌐' }
  return html`<button
    class="btn btn-lg h-16 justify-start gap-4 bg-base-100 text-lg ${isLikely ? 'border-2 border-primary' : 'border-base-300'}"
    lang=${code}
    ?autofocus=${isLikely}
    @click=${choose}
  >
    <span class="text-3xl" aria-hidden="true">${flag}</span>
    <span class="flex-1 text-start">${name}</span>
    <span class="opacity-60" aria-hidden="true">›</span>
  </button>`
}
