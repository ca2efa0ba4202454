/** The menu assistant: a chat about the dishes. */

export function openAssistant() {}
