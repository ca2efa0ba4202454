/** The fourteen allergens that restaurants in the EU have to declare, in the order in which they are listed. */

export const ALERGENOS_EU = [
  { id: 'gluten', icon: '🌾', name: 'Gluten' },
  { id: 'crustaceos', icon: '🦐', name: 'Crustaceos' },
  { id: 'huevos', icon: '🥚', name: 'Huevos' },
  { id: 'pescado', icon: '🐟', name: 'Pescado' },
  { id: 'cacahuetes', icon: '🥜', name: 'Cacahuetes' },
  { id: 'soja', icon: '🫘', name: 'Soja' },
  { id: 'lacteos', icon: '🥛', name: 'Lacteos' },
  { id: 'frutos_secos', icon: '🌰', name: 'Frutos secos' },
  { id: 'apio', icon: '🥬', name: 'Apio' },
  { id: 'mostaza', icon: '🌿', name: 'Mostaza' },
  { id: 'sesamo', icon: '🌱', name: 'Sesamo' },
  { id: 'sulfitos', icon: '🍷', name: 'Sulfitos' },
  { id: 'altramuces', icon: '🌼', name: 'Altramuces' },
  { id: 'moluscos', icon: '🐚', name: 'Moluscos' },
]

/** Menus that were written elsewhere name some of them otherwise. */
const otherNames: Record<string, string> = { huevo: 'huevos', mariscos: 'crustaceos' }
const accented: Record<string, string> = { crustaceos: 'Crustáceos', lacteos: 'Lácteos', sesamo: 'Sésamo' }

/** As guests read it. What is not known shows the way it is stored, with a warning. */
export function allergenForGuests(stored: string) {
  const known = ALERGENOS_EU.find(({ id }) => id === (otherNames[stored] ?? stored))
  return known ? { icon: known.icon, name: accented[known.id] ?? known.name } : { icon: '⚠️', name: stored }
}
