/** Where the cards stand: column by column, like a newspaper. A full column goes on in the next one, so there are no gaps. */

/** A piece is never divided: a dish, or a heading. */
export interface Piece {
  height: number
  /** Stays with what follows it. */
  leads: boolean
}

/** The pieces of a card that stand together in one column. */
export interface Part {
  column: number
  top: number
  /** The first of its pieces. */
  from: number
}

/** The parts of each card. */
export function fillColumns(cards: Piece[][], height: number, gap: number): Part[][] {
  let column = 0
  let top = 0
  return cards.map(pieces => {
    const parts: Part[] = []
    for (const block of blocksOf(pieces, height)) {
      if (top > 0 && top + block.height > height) {
        column++
        top = 0
      }
      if (parts.at(-1)?.column !== column) parts.push({ column, top, from: block.from })
      top += block.height
    }
    top += gap
    return parts
  })
}

/** Headings with the dish that they lead. What is higher than a column is divided all the same. */
function blocksOf(pieces: Piece[], most: number) {
  const blocks: { from: number; height: number }[] = []
  let isLed = false
  pieces.forEach(({ height, leads }, from) => {
    const last = blocks.at(-1)
    if (last && isLed && last.height + height <= most) last.height += height
    else blocks.push({ from, height })
    isLed = leads
  })
  return blocks
}
