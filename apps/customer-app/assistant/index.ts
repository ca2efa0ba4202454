/** The menu assistant: a chat about the dishes. */

export async function openAssistant() {
  const { openChat } = await import('./chat.ts')
  openChat()
}
