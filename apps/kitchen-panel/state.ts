/** Everything that the kitchen display remembers. The screen is drawn from here, and handlers change only this. */
import type { Move } from '../../domain/orders/kitchen-steps.ts'
import type { PrinterSettings } from '../../domain/settings.ts'
import type { CancelledCard, Category, MenuSlot, Product, Station } from './records.ts'

/*
 * Orders, sets and maps are replaced, never changed in place: what was worked out from them is kept as long as they
 * are the same.
 */
export const page = {
  /** The restaurant that every read, write and channel is limited to. */
  restaurantId: '',
  /** "none": the person signed in may read no restaurant; "unreached": nothing could be read yet. */
  start: 'loading' as 'loading' | 'unreached' | 'none' | 'running',

  // ---- the restaurant's data (data.ts)
  /** The stations in the order of their tabs. */
  stationList: [] as Station[],
  stationsById: new Map<string, Station>(),
  /** Followed live: a category can become a priority during the shift. */
  categoryList: [] as Category[],
  /** Categories whose dishes go first. */
  priorityCategoryIds: new Set<string>() as ReadonlySet<string>,
  productList: [] as Product[],
  /** The groups of options that are the sizes of a dish. */
  sizeGroups: new Set<string>() as ReadonlySet<string>,
  /** The dishes of all set menus. */
  menuSlotsById: new Map<string, MenuSlot>(),
  printerConfig: {} as PrinterSettings,

  // ---- the orders: as they stand now in live.ts, what was cancelled here (cancellations.ts)
  /** When they were last read, in milliseconds. */
  readAt: 0,
  /** Red cards, by their id, until the kitchen has taken note. */
  cancelledCards: new Map<string, CancelledCard>() as ReadonlyMap<string, CancelledCard>,
  /** Red cards that were taken note of, so that they do not come back. */
  dismissedCancelIds: new Set<string>(),

  // ---- marks on dishes, by row key: "<order id>-<line>" or "<order id>-<line>-<dish of its set menu>"
  /** Just added to an order that was here before; its notes too, by their `notesKey`. */
  newItemMarks: new Set<string>() as ReadonlySet<string>,

  // ---- this screen's settings (settings.ts)
  /** The stations whose dishes are shown; none: all. */
  selectedStations: new Set<string>() as ReadonlySet<string>,
  ticketFontSize: 'text-lg' as FontSize,
  /** More orders at a time: narrower columns, and nothing on the cards but what is cooked. */
  compactLayout: false,
  /** Dishes of held courses are left out. */
  hideWaiting: false,
  soundEnabled: true,

  // ---- the board (board.ts)
  /** When the board was last touched or scrolled, in milliseconds. */
  lastInteractionAt: 0,
  /** Orders whose card is folded. */
  minimizedCards: new Set<string>() as ReadonlySet<string>,
  /** The cards as somebody has dragged them; empty until then. */
  manualCardOrder: [] as string[],

  // ---- undo (undo.ts)
  /** The last steps, the newest last. */
  undoStack: [] as Move[][],
}

export type FontSize = 'text-base' | 'text-lg' | 'text-2xl'
