/**
 * The menu assistant: who it is, what it knows, the key and the model it thinks with, and a conversation to try it out. The
 * restaurant's sales targets stand here too.
 */
import { html } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { currency } from '../../shared/currency.ts'
import { redraw } from '../../shared/draw.ts'
import { publish } from '../../shared/handlers.ts'
import { icon } from '../../shared/icon.ts'
import { busyLabel, choice, longText, numberField, numberIn, once, text } from '../../shared/kit/index.ts'
import { whenRead } from '../../shared/kit/one-row.ts'
import { _loadMenuData, products } from '../catalogue.ts'
import { heading } from '../heading.ts'
import { changeRestaurant, loadRestaurant, restaurant } from '../restaurant.ts'
import type { View } from '../view.ts'
import { favourites } from './favourites.ts'
import { aiKey } from './key.ts'
import { modelNote, models } from './models.ts'
import { aiConfig, form, loadSettings, removeKey, saveAiConfig, showSettings, targets } from './settings.ts'
import { sendDemoChatMessage, trialChat } from './trial-chat.ts'

/**
 * The menu is read only while `products` has no rows yet. An empty list counts as read, because
 * `??` passes over null and undefined alone. The settings are loaded anew at each opening.
 */
const initAiConfig = () => Promise.all([loadSettings(), products.rows ?? _loadMenuData()])

type Switch = 'bot_active' | 'waiter_call_active'

/**
 * The name of the column serves twice: as the name under which `once` runs the change, so that the
 * two switches are kept apart, and as the single key of the change, so that the other switch is
 * not written along with it.
 */
const saveServiceSwitch = (column: Switch, value: boolean) =>
  once(column, () => changeRestaurant(() => ({ [column]: value })))

// A plain redraw is enough for `updateModelInfoBanner`: `model` works out its note from the form
// at each drawing, and nothing else has to be kept in step.
publish({ initAiConfig, saveAiConfig, sendDemoChatMessage, updateModelInfoBanner: redraw })
publish({ loadServiceSwitches: loadRestaurant, saveServiceSwitch })

/**
 * The functions that `draw` uses are constants declared further down. That works because they are
 * looked up when the view is drawn, after the whole module has run; calling them while this object
 * is built would throw.
 */
export const assistant: View = {
  open: initAiConfig,
  draw: () => [
    heading(
      'TarvoBot AI',
      'Personaliza la inteligencia artificial de tu restaurante.',
      html`<div class="flex gap-6">
        ${publicSwitch('bot_active', 'TarvoBot')} ${publicSwitch('waiter_call_active', 'Llamada')}
      </div>`,
    ),
    whenRead(aiConfig, config =>
      whenRead(restaurant, row => {
        // Has to come before `settings()`, whose fields, model note and labour cost read
        // `form.values` and `targets.values`. The two nested `whenRead` calls supply the two rows
        // that it needs: one for the assistant, one for the restaurant.
        showSettings(config, row)
        return settings()
      }),
    ),
  ],
}

/** A switch for diners at their table. It shows what is stored, so a refused change turns it back. */
const publicSwitch = (column: Switch, words: string) => html`
  <label class="flex min-h-11 items-center gap-3 font-medium">
    ${words}
    <input
      class="toggle toggle-primary"
      type="checkbox"
      role="switch"
      .checked=${live(restaurant.row?.[column] ?? true)}
      ?disabled=${!restaurant.row}
      @change=${({ target }: Event) => saveServiceSwitch(column, (target as HTMLInputElement).checked)}
    />
  </label>`

function settings() {
  // Both sets of checks are emptied before the fields are built again, so that a save does not
  // meet checks left from an earlier drawing.
  form.checks.clear()
  targets.checks.clear()
  // The save button has no type, so it submits the form, as Enter in a field does; both ways end
  // in `saveAiConfig`. Without `preventDefault` the browser would send the form itself and load
  // the page anew. The trial chat stands beside the form and not inside it, because it has a form
  // of its own and HTML does not allow one within another.
  return html`<div class="grid items-start gap-4 xl:grid-cols-[minmax(0,1fr)_24rem]">
    <form
      class="grid min-w-0 gap-4"
      novalidate
      @submit=${(event: Event) => {
        event.preventDefault()
        saveAiConfig()
      }}
    >
      ${card('Personalidad', personality())} ${card('Inteligencia', [model(), key()])} ${card('Objetivos', goals())}
      <button class="btn btn-primary btn-lg justify-self-end max-sm:w-full">
        ${busyLabel('ai-config', '💥 Guardar Configuración Inteligente', '⏳ Guardando...')}
      </button>
    </form>
    ${trialChat()}
  </div>`
}

/**
 * `fields` may be one template or an array of them, as for "Inteligencia"; lit-html draws either.
 */
const card = (title: string, fields: unknown) => html`
  <section class="card gap-4 bg-base-100 p-5"><h2 class="text-lg font-semibold">${title}</h2>${fields}</section>`

/**
 * The keys of the tone options are the values that go into the form, and the words beside them are
 * only shown. Renaming a key would leave rows that hold the old one without a matching option.
 */
const personality = () => html`
  <div class="grid gap-4 sm:grid-cols-2">
    ${text(form, 'name', { label: 'Nombre del Bot', most: 60, atOnce: false, capitals: 'words' })}
    ${choice(form, 'tone', {
      label: 'Personalidad',
      options: { formal: 'Elegante y Formal', casual: 'Cercano y Amigable', gourmet: 'Sommelier y Gourmet' },
    })}
  </div>
  ${longText(form, 'system_prompt', {
    label: 'Instrucciones Maestras (System Prompt)',
    placeholder: 'Ofrece siempre un postre. No hables de otros restaurantes.',
    most: 10_000,
  })}
  ${longText(form, 'extra_knowledge', {
    label: 'Conocimiento Local',
    placeholder: 'Horarios, aparcamiento, historia del local…',
    most: 10_000,
  })}
  ${favourites()}`

function model() {
  // Takes the model from the form and not from the stored row, so the note speaks of the present
  // choice even before it is saved.
  const [sign, colour, words] = modelNote(form.values.openrouter_model)
  return html`
    ${choice(form, 'openrouter_model', { label: 'Modelo', options: models })}
    <p class="flex items-center gap-3 rounded-field bg-base-200 px-4 py-3 text-sm" role="status">
      ${icon(sign, colour)}<span class="min-w-0">${words}</span>
    </p>`
}

/**
 * Kept outside the form, so it outlasts a redraw and is never stored with the settings. Since it
 * is a plain variable, the button has to call `redraw` after turning it.
 */
let isKeyShown = false

function key() {
  // The other states, including null while nothing is known yet, count as not stored: the
  // placeholder then shows how a key begins, and the button to remove one is left out.
  const isStored = aiKey.state === 'stored'
  return html`
    <div class="grid grid-cols-[minmax(0,1fr)_auto] items-end gap-2">
      ${text(form, 'openrouter_api_key', {
        label: 'API Key de OpenRouter',
        placeholder: isStored ? '•••••••• (guardada; escribe otra para cambiarla)' : 'sk-or-…',
        secret: !isKeyShown,
        capitals: 'none',
        most: 500,
      })}
      <button
        class="btn btn-ghost btn-square"
        type="button"
        aria-label=${isKeyShown ? 'Ocultar la API Key' : 'Mostrar la API Key'}
        @click=${() => {
          isKeyShown = !isKeyShown
          redraw()
        }}
      >
        ${icon(isKeyShown ? 'visibility_off' : 'visibility')}
      </button>
    </div>
    <p class="flex flex-wrap items-center gap-x-6 text-sm">
      <a class="link inline-flex min-h-11 items-center" href="https://openrouter.ai/keys" target="_blank" rel="noopener">
        Conseguir una API Key
      </a>
      ${
        isStored
          ? html`<button class="link min-h-11" type="button" @click=${removeKey}>Quitar la API Key guardada</button>`
          : ''
      }
    </p>
    <div class="grid gap-1 text-sm opacity-75">
      <p>
        Esta llave permite que el lector de carta y el TarvoBot funcionen. OpenRouter da acceso a múltiples modelos de IA.
      </p>
      <p>
        Modelos gratuitos: OpenRouter ofrece modelos gratuitos como google/gemma-3-27b-it:free. Si superas el límite
        gratuito, puedes añadir crédito en tu cuenta de OpenRouter.
      </p>
    </div>`
}

function goals() {
  // Both numbers come from what is typed, not from what is stored, so the cost can be seen before
  // saving. A salary of 1300 and 160 hours make 9600 minutes and 1300 / 9600, shown as 0.135. With
  // 0 hours the division is skipped and 0.000 is shown; a result that is not a number falls back
  // to 0 too.
  const salary = numberIn(targets.values.mano_obra_salario_mes)
  const minutes = numberIn(targets.values.mano_obra_horas_mes) * 60
  return html`
    ${numberField(targets, 'average_spend_target', {
      label: 'Gasto ideal por comensal para indicadores de calor.',
      hint: `${currency().symbol} / pax`,
      atOnce: false,
    })}
    <h3 class="font-medium">Coste Mano de Obra</h3>
    <div class="grid grid-cols-2 items-end gap-4 sm:grid-cols-3">
      ${numberField(targets, 'mano_obra_salario_mes', { label: 'Salario/mes' })}
      ${numberField(targets, 'mano_obra_horas_mes', { label: 'Horas/mes' })}
      <p class="grid gap-1.5 text-sm max-sm:col-span-2">
        Coste / minuto
        <output class="money flex min-h-10 items-center text-xl">${((minutes && salary / minutes) || 0).toFixed(3)} ${currency().symbol}/min</output>
      </p>
    </div>`
}
