/**
 * Of which kind a way of paying is. Restaurants name their own ways: those are judged by their words, here and nowhere else. The
 * database does it alike, in `private.way_of_paying`.
 */
import { fold } from './fold.ts'
import type { ServiceSettings } from './settings.ts'

export type WayOfPaying = 'cash' | 'card' | 'phone' | 'gift card' | 'platform' | 'web' | 'other'

/** The service's own ways of paying. Nobody at a till may register a payment under these names. */
const taken = new Map<string, WayOfPaying>([
  ['tarjeta regalo', 'gift card'],
  ['plataforma', 'platform'],
  ['tarjeta (qr)', 'web'],
  ['tarjeta (web)', 'web'],
])

/** The first that has a word of the name. A voucher that a restaurant sells on paper is no bank card. */
const words: [WayOfPaying, string[]][] = [
  ['other', ['regalo', 'vale']],
  ['cash', ['efectivo', 'metalico']],
  [
    'card',
    ['tarjeta', 'tarjetas', 'card', 'tpv', 'datafono', 'mypos', 'stripe', 'nfc', 'visa', 'mastercard'],
  ],
  ['phone', ['bizum', 'movil']],
]

export function wayOfPaying(method: string): WayOfPaying {
  const name = fold(method.trim())
  const said = name.split(/[^a-z]+/)
  return taken.get(name) ?? words.find(([, known]) => known.some(word => said.includes(word)))?.[0] ?? 'other'
}

/** The ways in which a service is paid, of `all` there are: those ticked in the back office, or all while none is. */
export function takenFor(
  service: string,
  { metodos_pago_domicilio = [], metodos_pago_llevar = [] }: ServiceSettings,
  all: string[],
) {
  const ticked = service === 'Domicilio' ? metodos_pago_domicilio : metodos_pago_llevar
  return ticked.length ? ticked : all
}

/** How a rider is paid. The balance of a gift card is spent at the till. */
export function takenAtTheDoor(settings: ServiceSettings) {
  const all = ['Efectivo', 'Tarjeta']
  const ways = takenFor('Domicilio', settings, all).filter(method => wayOfPaying(method) !== 'gift card')
  return ways.length ? ways : all
}
