/** Asks the restaurant's AI model, through the backend, which keeps its key. */
import { html } from 'lit-html'
import { backendClient } from '../../backend/index.ts'
import { icon } from '../../icon.ts'
import { isBusy, once } from '../../kit/index.ts'
import { showToast } from '../../toast.ts'
import { office } from '../state.ts'

/** `doing` is said until the answer is there. */
export async function askIA(prompt: string, { max_tokens = 800, temperature = 0.3, doing = '' } = {}) {
  const takeAway = doing ? showToast(doing, 'info', 120_000) : () => {}
  const { data, error } = await backendClient.functions
    .invoke('ai-proxy', { prompt, local_id: office.restaurantId, max_tokens, temperature })
    .finally(takeAway)
  if (error) throw error
  if ('error' in data) throw new Error(data.error)
  if (data.prueba)
    showToast('Sin API Key contesta una IA de prueba, siempre con la misma muestra.', 'info', 8000)
  return data.text.trim()
}

/** The work of an assistant's button, by the name of its handler: once at a time, and what goes wrong is told. */
export const assisted = (name: string, failed: string, work: () => Promise<unknown>) =>
  once(name, async () => {
    try {
      await work()
    } catch (error) {
      console.error(`[${name}]`, error)
      showToast(`${failed}: ${(error as Error).message}`, 'error', 8000)
    }
  })

/** The assistant's sign, which turns while it is at work; `words` are read out. */
export const assistantButton = (name: string, words: string, use: () => unknown) => html`<button
  class="btn btn-square size-12 bg-base-100"
  type="button"
  title=${words}
  aria-label=${words}
  aria-busy=${isBusy(name)}
  @click=${use}
>${isBusy(name) ? html`<span class="loading loading-spinner"></span>` : icon('auto_awesome')}</button>`
