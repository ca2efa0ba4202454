/** The levels of the sales reps by their colours. */
const colours: Record<string, string> = {
  Bronce: '#cd7f32',
  Plata: '#c0c0c0',
  Oro: '#ffd700',
  Master: '#9333ea',
}

export const levelColour = (nivel: string) => colours[nivel] ?? '#64748b'
