/** The card in which the restaurant chooses the languages of its menu, and sees how their translation goes on. */
import { html, nothing } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { ref } from 'lit-html/directives/ref.js'
import { menuLanguages, withLanguage } from '../../../domain/menu-languages.ts'
import { publish } from '../../shared/handlers.ts'
import { isBusy, once } from '../../shared/kit/index.ts'
import { showToast } from '../../shared/toast.ts'
import { keyNote, loadAiKey } from '../assistant/key.ts'
import { changeRestaurant, loadRestaurant, restaurant } from '../restaurant.ts'
import { _autoTranslateCarta, loadUntranslated, runs, translateCartaLoop, untranslated } from './translate.ts'

/**
 * A switch stores the new set of languages with the restaurant first, and only a language that was
 * stored and turned on goes on to be translated; turning one off, or a failed save, ends there.
 * The translation is not awaited, so the switch is free again while it runs. From then on the tile
 * shows its progress out of two shared records: runs, with the texts done in a running
 * translation, and untranslated, with those still missing. The key for busy is made from the
 * language code, so each switch waits for its own save.
 */
const _toggleIdiomaCarta = (code: string, isOn: boolean) =>
  once(`language ${code}`, async () => {
    // The new list is worked out from the row handed in, not from what the card last drew.
    const isStored = await changeRestaurant(row => ({
      idiomas_carta: withLanguage(row.idiomas_carta, code, isOn),
    }))
    if (!isStored || !isOn) return
    showToast(`Idioma ${code.toUpperCase()} activado. Traduciendo carta completa…`, 'info')
    translateCartaLoop(code)
  })

publish({ _toggleIdiomaCarta, _autoTranslateCarta, _renderIdiomasCarta: loadRestaurant })

/** Menus change elsewhere, so it looks again each time that it is opened. */
const appeared = (card?: Element) => {
  // Lit calls this with the element when the card is put on the page and with undefined when it is
  // taken off; the latter needs no loading. As the function stays the same, redraws do not call it
  // again.
  if (!card) return
  loadUntranslated()
  loadAiKey()
}

export const languagesCard = () => html`
  <section class="@container card gap-4 bg-base-100 p-5" ${ref(appeared)}>
    <div>
      <h2 class="text-lg font-semibold">Idiomas de la carta</h2>
      <p class="opacity-75">Elige los idiomas que ofreces al cliente.</p>
    </div>
    <p class="max-w-prose text-sm">
      Activa los idiomas que quieras ofrecer. Al guardar productos o categorías la IA generará automáticamente las
      traducciones en segundo plano. El cliente verá un selector de idioma al escanear el QR.
    </p>
    ${keyNote('Sin API Key traduce un traductor de prueba: solo añade a cada texto el código del idioma.')}
    <ul class="grid gap-2 @md:grid-cols-2 @3xl:grid-cols-3">${Object.keys(menuLanguages).map(tile)}</ul>
    <p class="max-w-prose text-sm opacity-75">
      La traducción es automática y gratuita: la IA de Zantivo traduce nombres y descripciones cada vez que editas la
      carta. No tienes que hacer nada más.
    </p>
  </section>`

function tile(code: string) {
  const { name, flag } = menuLanguages[code]
  const isOriginal = code === 'es'
  // Spanish counts as on whatever is stored, and has a badge in place of a switch. Until the
  // restaurant is loaded the others show as off. live compares with the real checkbox: if a save
  // fails, isOn has not changed, and without it lit would leave the switch where the finger put
  // it.
  const isOn = isOriginal || Boolean(restaurant.row?.idiomas_carta.includes(code))
  return html`<li class="grid content-start rounded-field border px-4 py-2 ${isOn ? 'border-primary bg-primary/5' : 'border-base-300'}">
    <label class="flex min-h-11 items-center gap-3">
      <span class="text-2xl" aria-hidden="true">${flag}</span>
      <span class="min-w-0 flex-1 leading-tight">
        <b class="block font-medium" lang=${code}>${name}</b>
        <span class="text-sm opacity-75">${isOriginal ? 'Original' : code.toUpperCase()}</span>
      </span>
      ${
        isOriginal
          ? html`<span class="badge badge-soft badge-primary">Siempre</span>`
          : html`<input
              class="toggle toggle-primary"
              type="checkbox"
              role="switch"
              .checked=${live(isOn)}
              ?disabled=${isBusy(`language ${code}`)}
              @change=${({ target }: Event) => _toggleIdiomaCarta(code, (target as HTMLInputElement).checked)}
            />`
      }
    </label>
    ${isOn && !isOriginal ? progress(code) : nothing}
  </li>`
}

/** A translation that stopped, as with its page, is taken up from here. */
function progress(code: string) {
  // A language that has not been counted yet is taken as having nothing missing.
  const left = untranslated[code] ?? 0
  const done = runs.get(code)
  // A run that has just begun has done 0, so the test is for undefined and not for a falsy value.
  // With 12 done and 30 left the bar stands at 12 of 42. At 0 the value attribute is left out,
  // which makes the browser show a bar without a definite position.
  if (done !== undefined)
    return html`<p class="flex items-center gap-3 pb-1 text-sm" role="status">
      <progress
        class="progress progress-primary flex-1"
        aria-label="Traducción a ${code.toUpperCase()}"
        max=${done + left || nothing}
        value=${done || nothing}
      ></progress>
      <span class="tabular-nums">${left ? `${done} de ${done + left}` : 'Traduciendo…'}</span>
    </p>`
  // No run is going on here. Texts still missing get a button that starts the same loop as the
  // switch does; with none left the tile stays bare.
  return left
    ? html`<p class="flex items-center gap-3 text-sm">
        <span class="flex-1">${left === 1 ? 'Falta 1 texto' : `Faltan ${left} textos`}</span>
        <button class="btn btn-ghost text-primary" @click=${() => translateCartaLoop(code)}>Traducir</button>
      </p>`
    : nothing
}
