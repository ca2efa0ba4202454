/** Amounts and times as tickets print them. */

export const amount = (value: number, symbol: string) => `${value.toFixed(2)}${symbol}`

export const capitals = (text: string) => text.toLocaleUpperCase('es')

/** "4/5/2026, 13:05:00" */
export const dateAndTime = (now: Date) => now.toLocaleString('es-ES')

/** "13:05" */
export const hourAndMinutes = (now: Date) =>
  now.toLocaleTimeString('es-ES', { hour: '2-digit', minute: '2-digit' })
