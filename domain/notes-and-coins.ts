/** The notes and coins of each currency in which a restaurant can work, the largest first. */

interface Cash {
  notes: number[]
  coins: number[]
  /** Notes and coins that guests usually hand over, when they are not the six largest. */
  usual?: number[]
}

const cents = [0.5, 0.2, 0.1, 0.05, 0.02, 0.01]

const euro: Cash = {
  notes: [200, 100, 50, 20, 10, 5],
  coins: [2, 1, ...cents],
  usual: [50, 20, 10, 5, 2, 1],
}

const currencies: Record<string, Cash> = {
  EUR: euro,
  USD: { notes: [100, 50, 20, 10, 5, 1], coins: [0.25, 0.1, 0.05, 0.01] },
  GBP: { notes: [50, 20, 10, 5], coins: [2, 1, ...cents] },
  MXN: { notes: [1000, 500, 200, 100, 50, 20], coins: [10, 5, 2, 1, 0.5] },
  ARS: { notes: [20000, 10000, 2000, 1000, 500, 200, 100], coins: [50, 20, 10, 5, 2, 1] },
  COP: { notes: [100000, 50000, 20000, 10000, 5000, 2000], coins: [1000, 500, 200, 100, 50] },
  PEN: { notes: [200, 100, 50, 20, 10], coins: [5, 2, 1, 0.5, 0.2, 0.1] },
  CLP: { notes: [20000, 10000, 5000, 2000, 1000], coins: [500, 100, 50, 10] },
  UYU: { notes: [2000, 1000, 500, 200, 100, 50, 20], coins: [10, 5, 2, 1] },
  PYG: { notes: [100000, 50000, 20000, 10000, 5000, 2000], coins: [1000, 500, 100, 50] },
  BOB: { notes: [200, 100, 50, 20, 10], coins: [5, 2, 1, 0.5, 0.2, 0.1] },
  VES: { notes: [500, 200, 100, 50, 20, 10, 5], coins: [1, 0.5, 0.25] },
  CRC: { notes: [20000, 10000, 5000, 2000, 1000], coins: [500, 100, 50, 25, 10, 5] },
  DOP: { notes: [2000, 1000, 500, 200, 100, 50], coins: [25, 10, 5, 1] },
  GTQ: { notes: [200, 100, 50, 20, 10, 5], coins: [1, 0.5, 0.25, 0.1, 0.05] },
  HNL: { notes: [500, 200, 100, 50, 20, 10, 5, 2, 1], coins: [0.5, 0.2, 0.1, 0.05] },
  NIO: { notes: [1000, 500, 200, 100, 50, 20, 10], coins: [5, 1, 0.5, 0.25] },
  BRL: { notes: [200, 100, 50, 20, 10, 5, 2], coins: [1, 0.5, 0.25, 0.1, 0.05] },
}

export const cashOf = (currency: string) => currencies[currency] ?? euro

/** Notes and coins that a guest is likely to pay with. */
export function usualCash(currency: string) {
  const { notes, coins, usual } = cashOf(currency)
  return usual ?? [...notes, ...coins].slice(0, 6)
}
