/** How an answer names dishes, `[[Paella]]`, and set menus, `{{Menú del día}}`, and what is bold or slanted in it. */

export interface Piece {
  /** "dish" and "menu" are names; "price" is a dish's mark that holds no name. */
  kind: 'text' | 'dish' | 'price' | 'menu' | 'strong' | 'em'
  text: string
}

const marks = /\[\[(.+?)\]\]|\{\{(.+?)\}\}|\*\*(.+?)\*\*|\*(.+?)\*/g

/** Strong or slanted text may hold names, which count first. */
export function piecesOf(text: string): Piece[] {
  const pieces: Piece[] = []
  let end = 0
  const plain = (until: number) => until > end && pieces.push({ kind: 'text', text: text.slice(end, until) })
  for (const { 0: whole, 1: dish, 2: menu, 3: strong, 4: em, index } of text.matchAll(marks)) {
    plain(index)
    end = index + whole.length
    if (dish) pieces.push(dishPiece(dish))
    else if (menu) pieces.push({ kind: 'menu', text: menu.trim() })
    else {
      const kind = strong ? 'strong' : 'em'
      for (const piece of piecesOf(strong || em))
        pieces.push(piece.kind === 'text' ? { ...piece, kind } : piece)
    }
  }
  plain(text.length)
  return pieces
}

/** Some answers write more than the name: "Paella | 18 €", or "id | Paella | 18 €". */
function dishPiece(inside: string): Piece {
  const parts = inside.split('|')
  const text = (parts.length > 2 ? parts[1] : parts[0]).trim()
  return { kind: /^[\d.,]+\s*[€$£]?$/.test(text) ? 'price' : 'dish', text }
}

/** Dishes or menus that the answer names, each once, in the order in which they are named. */
export function named<Named extends { nombre: string }>(
  pieces: Piece[],
  kind: Piece['kind'],
  offered: Named[],
) {
  const plain = (name: string) => name.trim().toLowerCase()
  const found = pieces
    .filter(piece => piece.kind === kind)
    .flatMap(piece => offered.find(({ nombre }) => plain(nombre) === plain(piece.text)) ?? [])
  return [...new Set(found)]
}
