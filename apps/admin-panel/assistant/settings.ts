/** The assistant's settings and the restaurant's targets: two forms with one button, which keep what is typed until it is saved. */

import type { NewRows, Rows } from '../../../domain/rows.ts'
import { inField } from '../../../domain/typed-number.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { redraw } from '../../shared/draw.ts'
import { confirmDelete, newForm, numberIn, once } from '../../shared/kit/index.ts'
import { oneAtATime } from '../../shared/one-at-a-time.ts'
import { showToast } from '../../shared/toast.ts'
import { areRight, loadRestaurant, restaurant, saveTyped, showStored, typedInto } from '../restaurant.ts'
import { page } from '../state.ts'
import { noteKey } from './key.ts'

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
const usualTargets = { average_spend_target: '25', mano_obra_salario_mes: '1300', mano_obra_horas_mes: '160' }
type Targets = typeof usualTargets

export const form = newForm('ai', blank)
export const targets = newForm('ai-targets', usualTargets)
/** Nothing can be saved over settings that could not be read. */
export const reading = { isDone: false, failure: '' }

export const loadSettings = oneAtATime(async () => {
  reading.failure = ''
  const [{ data, error }] = await Promise.all([
    backendClient.from('ai_config').select().eq('local_id', page.adminLocalId).maybeSingle(),
    loadRestaurant(),
  ])
  reading.failure = error?.message ?? restaurant.failure
  if (!reading.failure) {
    showStored(form, settingsOf(data))
    showStored(targets, targetsOf(restaurant.row as Rows['locales']))
    noteKey(data?.openrouter_api_key)
    reading.isDone = true
  }
  redraw()
})

const settingsOf = (row: Rows['ai_config'] | null): typeof blank =>
  row
    ? {
        name: row.name || blank.name,
        tone: row.tone || blank.tone,
        system_prompt: row.system_prompt ?? '',
        extra_knowledge: row.extra_knowledge ?? '',
        openrouter_model: row.openrouter_model,
        openrouter_api_key: '',
        priority_ids: row.priority_ids,
      }
    : blank

/** 0 stands for the usual one, like nothing. */
const mapTargets = (read: (target: keyof Targets) => unknown) =>
  Object.fromEntries(
    (Object.keys(usualTargets) as (keyof Targets)[]).map(target => [
      target,
      Number(read(target)) || Number(usualTargets[target]),
    ]),
  )

function targetsOf({ datos_fiscales }: Rows['locales']) {
  const stored = mapTargets(target => (datos_fiscales as Partial<Targets>)[target])
  return Object.fromEntries(
    Object.entries(stored).map(([target, number]) => [target, inField(number)]),
  ) as Targets
}

export const saveAiConfig = () =>
  once('ai-config', async () => {
    const checked = [areRight(form), areRight(targets)]
    if (checked.includes(false)) return
    const areStored =
      (await saveSettings()) &&
      (await saveTyped(targets, targetsOf, ({ datos_fiscales }, typed) => ({
        datos_fiscales: {
          ...(datos_fiscales as object),
          ...mapTargets(target =>
            typed[target] === undefined
              ? (datos_fiscales as Partial<Targets>)[target]
              : numberIn(typed[target]),
          ),
        },
      })))
    if (areStored) showToast('✨ TarvoBot y configuración de ventas actualizados con éxito.')
  })

/** Only what this person has changed: a colleague may have changed the rest. */
async function saveSettings() {
  const sent = { ...form.values }
  const row = { ...typedInto(form), local_id: page.adminLocalId, updated_at: new Date().toISOString() }
  const { data, error } = await backendClient
    .from('ai_config')
    .upsert(row as NewRows['ai_config'], { onConflict: 'local_id' })
    .select()
    .single()
  if (error) {
    console.error('Error saving AI config:', error.message)
    showToast(`Error al guardar la configuración: ${error.message}`, 'error', 6000)
    return false
  }
  // what was typed meanwhile is not stored yet
  form.first = sent
  showStored(form, settingsOf(data))
  noteKey(data.openrouter_api_key)
  return true
}

export async function removeKey() {
  if (
    !(await confirmDelete(
      '¿Quitar la API Key? El asistente y el lector de carta dejarán de funcionar.',
      '🔑',
      'Quitar',
    ))
  )
    return
  await once('ai-key', async () => {
    const { error } = await backendClient
      .from('ai_config')
      .update({ openrouter_api_key: '' })
      .eq('local_id', page.adminLocalId)
    if (error) return void showToast(`Error al guardar: ${error.message}`, 'error')
    noteKey('')
  })
}
