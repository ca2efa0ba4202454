/** Whether the restaurant has a key for the AI service. The key itself never comes back to a page. */
import { html, nothing } from 'lit-html'
import { backendClient } from '../../shared/backend/index.ts'
import { redraw } from '../../shared/draw.ts'
import { closeDialogs } from '../../shared/modal.ts'
import { note } from '../note.ts'
import { page } from '../state.ts'

/** "trial": there is none, and a stand-in answers in its place. Null until it is known. */
export const aiKey = { state: null as 'stored' | 'trial' | 'missing' | null }

/** Dots stand for a key that is there. */
export function noteKey(shown: string | null | undefined) {
  aiKey.state = shown ? 'stored' : backendClient.settings.trialAi ? 'trial' : 'missing'
  redraw()
}

export async function loadAiKey() {
  const { data, error } = await backendClient
    .from('ai_config')
    .select('openrouter_api_key')
    .eq('local_id', page.adminLocalId)
    .maybeSingle()
  if (!error) noteKey(data?.openrouter_api_key)
}

/** Says who answers, or what is missing, unless there is a key. */
export const keyNote = (trial: string, missing: unknown = whereToSetIt()) =>
  aiKey.state === 'trial'
    ? note('science', 'text-info', trial)
    : aiKey.state === 'missing'
      ? note('key_off', 'text-warning', ['Falta la API Key de OpenRouter. ', missing])
      : nothing

const whereToSetIt = () =>
  html`<a class="link font-medium" href="#ai-config" @click=${closeDialogs}>Configúrala en Configuración AI</a>.`
