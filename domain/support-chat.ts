/** Common ground of both ends of the support chat. */

/** A chat as whoever asks sees it: its last messages, oldest first. */
export interface SupportChat {
  estado: 'pendiente_humano' | 'activo' | 'resuelto'
  /** From when on people answer. */
  numero_ticket: number | null
  tipo: string | null
  mensajes: SupportMessage[]
}

export interface SupportMessage {
  id: string
  autor: 'cliente' | 'ia' | 'humano'
  contenido: string
  adjunto_url: string | null
  creado_el: string
}

/** In letters. */
export const longestQuestion = 500

/** 42 is "#0042". */
export const ticketName = (number: number | null) =>
  number === null ? '' : `#${String(number).padStart(4, '0')}`

export const incidents = { averia: '🔧 Avería', duda: '❓ Duda' }
export type Incident = keyof typeof incidents
