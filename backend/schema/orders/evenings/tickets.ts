/** A cook who reads nothing but paper: what the tickets say, word by word. */
import type { Part } from '../../../../domain/tickets/document.ts'

export interface Ticket {
  /** "NUEVA COMANDA", "AÑADIDO", "MARCHAR 2.º PASE", "CANCELADA", "CAMBIO DE MESA", "REENVIO COMANDA" */
  title: string
  /** "MESA 3", or the name of who takes it along. */
  place: string
  /** Where it goes when guests have moved. */
  to?: string
  dishes: { dish: string; units: number; isHeld: boolean }[]
  /** "POSIBLE DUPLICADO": the cook looks whether it is out already. */
  mayBeOut: boolean
}

const titles = /^(NUEVA COMANDA|AÑADIDO|MARCHAR.*|CANCELADA|CAMBIO DE MESA|REENVIO COMANDA)$/

/** The paper as it comes out of the printer, cut into its tickets. */
export function read(paper: Part[]): Ticket[] {
  const tickets: Ticket[] = []
  let lines: string[] = []
  for (const part of paper)
    if ('text' in part) lines.push(part.text.trim())
    else if (part.xml.startsWith('<cut')) {
      tickets.push(understood(lines))
      lines = []
    }
  return tickets
}

function understood(lines: string[]): Ticket {
  const places = lines.flatMap(line => /^(?:A )?(MESA .+|CUSTOMER .+)$/.exec(line)?.[1] ?? [])
  return {
    title: lines.find(line => titles.test(line)) ?? '',
    place: places[0],
    to: places[1],
    dishes: lines.flatMap((line, place) => {
      const [, units, dish] = /^(?:X )?(\d+)x (.+)$/.exec(line) ?? []
      return dish ? { dish, units: Number(units), isHeld: lines[place - 1] === 'EN ESPERA' } : []
    }),
    mayBeOut: lines.includes('POSIBLE DUPLICADO'),
  }
}
