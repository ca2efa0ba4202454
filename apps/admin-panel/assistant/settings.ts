/** The assistant's settings and the restaurant's targets: two forms with one button, which keep what is typed until it is saved. */
import { asMuchAs } from '../../../domain/countries.ts'
import { inField } from '../../../domain/typed-number.ts'
import { currency } from '../../shared/currency.ts'
import { confirmDelete, newForm, numberIn, once } from '../../shared/kit/index.ts'
import { areRight, showStored, storeTyped } from '../../shared/kit/page-form.ts'
import { showToast } from '../../shared/toast.ts'
import { changeRestaurant, loadRestaurant, type Restaurant } from '../restaurant.ts'
import { settingsRow } from '../settings-row.ts'
import { noteKey } from './key.ts'

/**
 * Serves as the starting values of the form, as the fallback for a missing name or tone, and as
 * the type that `settingsOf` must fill. A new setting therefore needs a line here and one there.
 */
const blank = {
  name: 'TarvoBot',
  tone: 'casual',
  system_prompt: '',
  extra_knowledge: '',
  openrouter_model: '',
  /** Only a new one: the stored one never comes back. */
  openrouter_api_key: '',
  priority_ids: [] as string[],
}
/** As they are typed. */
type Targets = Record<'average_spend_target' | 'mano_obra_salario_mes' | 'mano_obra_horas_mes', string>
/**
 * A function and not a constant, because the currency is asked for at each call: the form takes
 * its first values when the module loads, while `mapTargets` asks again whenever it runs. The
 * hours do not depend on the currency.
 */
const usualTargets = (): Targets => {
  const { code } = currency()
  return {
    average_spend_target: String(asMuchAs(25, code)),
    mano_obra_salario_mes: String(asMuchAs(1300, code)),
    mano_obra_horas_mes: '160',
  }
}

export const form = newForm('ai', blank)
export const targets = newForm('ai-targets', usualTargets())
export const aiConfig = settingsRow('ai_config', 'Error al guardar la configuración')
type AiConfig = NonNullable<typeof aiConfig.row>

const noteStoredKey = () => aiConfig.row && noteKey(aiConfig.row.openrouter_api_key)

export async function loadSettings() {
  // `noteStoredKey` reads `aiConfig.row`, so it has to wait for this; while there is no row it
  // does nothing.
  await Promise.all([aiConfig.load(), loadRestaurant()])
  noteStoredKey()
}

/** To be called each time that the two forms are drawn. */
export function showSettings(config: AiConfig, row: Restaurant) {
  showStored(form, settingsOf(config))
  showStored(targets, targetsOf(row))
}

/**
 * Name and tone use `||`, so an empty one gives way to the usual one. The texts and the model use
 * `??`, so one that was emptied on purpose stays empty.
 */
const settingsOf = (config: AiConfig): typeof blank => ({
  name: config.name || blank.name,
  tone: config.tone || blank.tone,
  system_prompt: config.system_prompt ?? '',
  extra_knowledge: config.extra_knowledge ?? '',
  openrouter_model: config.openrouter_model ?? '',
  openrouter_api_key: '',
  priority_ids: config.priority_ids ?? [],
})

/** 0 stands for the usual one, like nothing. */
const mapTargets = (read: (target: keyof Targets) => unknown) =>
  Object.fromEntries(
    Object.entries(usualTargets()).map(([target, usual]) => [
      target,
      Number(read(target as keyof Targets)) || Number(usual),
    ]),
  )

function targetsOf({ datos_fiscales }: Restaurant) {
  // Goes through numbers first, so that a missing target or a 0 becomes the usual one before it is
  // written as text for its field.
  const stored = mapTargets(target => (datos_fiscales as Partial<Targets>)[target])
  return Object.fromEntries(
    Object.entries(stored).map(([target, number]) => [target, inField(number)]),
  ) as Targets
}

export const saveAiConfig = () =>
  once('ai-config', async () => {
    // Both forms are checked before either result is looked at. Joined with `&&`, a mistake in the
    // first would keep the second from being checked.
    const checked = [areRight(form), areRight(targets)]
    if (checked.includes(false)) return
    // One after the other: the targets are stored only once the assistant's settings are. If the
    // second step fails, the first one stands and no success is announced.
    const areStored =
      (await storeTyped(form, typed =>
        aiConfig.change({ ...typed, updated_at: new Date().toISOString() }),
      )) && (await storeTyped(targets, storeTargets))
    noteStoredKey()
    if (areStored) showToast('✨ TarvoBot y configuración de ventas actualizados con éxito.')
    else console.error('Error saving AI config: the notice on the page says why')
  })

/**
 * Spreads the stored `datos_fiscales` first, so its other entries survive. A target that was not
 * typed keeps its stored number, and a typed 0 is stored as the usual one.
 */
const storeTargets = (typed: Partial<Targets>) =>
  changeRestaurant(({ datos_fiscales }) => ({
    datos_fiscales: {
      ...(datos_fiscales as object),
      ...mapTargets(target =>
        typed[target] === undefined ? (datos_fiscales as Partial<Targets>)[target] : numberIn(typed[target]),
      ),
    },
  }))

export async function removeKey() {
  if (
    !(await confirmDelete(
      '¿Quitar la API Key? El asistente y el lector de carta dejarán de funcionar.',
      '🔑',
      'Quitar',
    ))
  )
    return
  await once('ai-key', () => aiConfig.change({ openrouter_api_key: '' }))
  // Runs after the change, so that `aiKey.state` and what is drawn from it follow the row as it
  // now stands.
  noteStoredKey()
}
