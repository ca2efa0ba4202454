/** Tables as people know them: by their number, which may be a name. */

interface Numbered {
  numero_mesa: string | null
}

/** "Mesa 12" is shown as 12. */
export function tableLabel({ numero_mesa }: Numbered) {
  const number = String(numero_mesa ?? '').trim()
  return number.replace(/mesa/i, '').trim() || number || '?'
}

/** By the digits of their number; a number without digits comes first. */
export function byNumber(one: Numbered, other: Numbered) {
  const digits = ({ numero_mesa }: Numbered) => Number(String(numero_mesa ?? '').replace(/\D/g, ''))
  return digits(one) - digits(other)
}

/** The floor plan keeps its walls among the tables. */
export const isWall = ({ forma }: { forma: string | null }) => (forma ?? '').startsWith('wall')
