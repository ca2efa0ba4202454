/** The support button in the corner of a page. The chat itself is loaded when somebody wants it. */
import type { Incident } from '../../../domain/support-chat.ts'
import styles from './bubble.css?inline'

export const supportPanel = () => import('./panel.ts')

const markup = `<button id="zv-chat-bubble" type="button" title="Abrir soporte" aria-label="Soporte" aria-expanded="false">
  <svg viewBox="0 0 24 24" aria-hidden="true">
    <path d="M4 14v-2a8 8 0 0 1 16 0v2M4 13h3v6H6a2 2 0 0 1-2-2zM20 13h-3v6h1a2 2 0 0 0 2-2zM18 19c0 1.500-2 2.500-5 2.500" />
    <path d="M6 6l12 12M18 6L6 18" />
  </svg>
  <span id="zv-chat-badge" hidden>!</span>
</button>`

/** For whatever else on the page leads to support. */
const __zvChat = {
  openWithMessage: async (text: string) => (await supportPanel()).openWithMessage(text),
  requestHuman: async () => (await supportPanel()).requestHuman(),
  _doHandoff: async (kind: Incident) => (await supportPanel())._doHandoff(kind),
}

export function showSupportBubble() {
  Object.assign(globalThis, { __zvChat })
  document.head.append(Object.assign(document.createElement('style'), { textContent: styles }))
  document.body.insertAdjacentHTML('beforeend', markup)
  document.getElementById('zv-chat-bubble')?.addEventListener('click', async () => {
    try {
      const { toggle } = await supportPanel()
      toggle()
    } catch {
      alert('No hay conexión. Inténtalo de nuevo.')
    }
  })
}
