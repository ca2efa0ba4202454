/** The assistant's settings and the restaurant's targets: one form, which keeps what is typed until it is saved. */
import type { NewRows, Rows } from '../../../domain/rows.ts'
import { backendClient } from '../../shared/backend/index.ts'
import { redraw } from '../../shared/draw.ts'
import { check } from '../../shared/kit/form.ts'
import { confirmDelete, newForm, once } from '../../shared/kit/index.ts'
import { oneAtATime } from '../../shared/one-at-a-time.ts'
import { showToast } from '../../shared/toast.ts'
import { numberIn } from '../delivery/numbers.ts'
import { changeRestaurant, loadRestaurant, restaurant } from '../restaurant.ts'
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
  // the targets, as they are typed
  average_spend_target: '25',
  mano_obra_salario_mes: '1300',
  mano_obra_horas_mes: '160',
}
type Values = typeof blank
type Field = keyof Values

const targets = ['average_spend_target', 'mano_obra_salario_mes', 'mano_obra_horas_mes'] as const

export const form = newForm('ai', blank)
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
    takeIn(data)
    reading.isDone = true
  }
  redraw()
})

/** What is typed and not saved yet stays. */
function takeIn(row: Rows['ai_config'] | null) {
  noteKey(row?.openrouter_api_key)
  const business = (restaurant.row?.datos_fiscales ?? {}) as Record<string, unknown>
  const stored: Values = {
    ...blank,
    ...Object.fromEntries(targets.map(field => [field, String(Number(business[field]) || blank[field])])),
    ...(row && {
      name: row.name || blank.name,
      tone: row.tone || blank.tone,
      system_prompt: row.system_prompt ?? '',
      extra_knowledge: row.extra_knowledge ?? '',
      openrouter_model: row.openrouter_model,
      priority_ids: row.priority_ids,
    }),
  }
  const kept = Object.fromEntries(changed().map(field => [field, form.values[field]]))
  form.first = stored
  form.values = { ...stored, ...kept }
}

const changed = () =>
  (Object.keys(blank) as Field[]).filter(
    field => JSON.stringify(form.values[field]) !== JSON.stringify(form.first[field]),
  )

/** Only what this person has changed: a colleague may have changed the rest. */
export const saveAiConfig = () =>
  once('ai-config', async () => {
    if (![...form.checks.keys()].map(field => check(form, field)).every(isRight => isRight)) return
    const sent = { ...form.values }
    const fields = changed()
    const isTarget = (field: Field) => (targets as readonly Field[]).includes(field)
    const config = Object.fromEntries(
      fields.filter(field => !isTarget(field)).map(field => [field, sent[field]]),
    )
    const { data, error } = await backendClient
      .from('ai_config')
      .upsert(
        {
          ...config,
          local_id: page.adminLocalId,
          updated_at: new Date().toISOString(),
        } as NewRows['ai_config'],
        { onConflict: 'local_id' },
      )
      .select()
      .single()
    if (error) {
      console.error('Error saving AI config:', error.message)
      return void showToast(`Error al guardar la configuración: ${error.message}`, 'error', 6000)
    }
    const areStored = await changeRestaurant(({ datos_fiscales }) => {
      const business = datos_fiscales as Record<string, unknown>
      const set = targets.filter(field => fields.includes(field) || !business[field])
      return {
        datos_fiscales: {
          ...business,
          ...Object.fromEntries(set.map(field => [field, numberIn(sent[field]) || Number(blank[field])])),
        },
      }
    })
    // what was sent is stored; what was typed meanwhile is not
    for (const field of fields)
      if ((areStored || !isTarget(field)) && form.values[field] === sent[field])
        Object.assign(form.first, { [field]: sent[field] })
    if (form.values.openrouter_api_key === sent.openrouter_api_key)
      form.values.openrouter_api_key = form.first.openrouter_api_key = ''
    takeIn(data)
    if (areStored) showToast('✨ TarvoBot y configuración de ventas actualizados con éxito.')
  })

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
