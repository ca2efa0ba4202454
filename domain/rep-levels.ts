/** The levels of the sales reps as pages show them. How a rep comes to one says the database. */

const levels: Record<string, { porcentaje: number; colour: string }> = {
  Bronce: { porcentaje: 10, colour: '#cd7f32' },
  Plata: { porcentaje: 15, colour: '#c0c0c0' },
  Oro: { porcentaje: 20, colour: '#ffd700' },
  Master: { porcentaje: 25, colour: '#9333ea' },
}

export const levelLook = (nivel: string) => levels[nivel] ?? { porcentaje: 10, colour: '#64748b' }
