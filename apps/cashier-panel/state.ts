/**
 * State that the rooms of the till share. Everything is drawn from here and from shared/dining-room; what only one screen or dialog
 * remembers stands in its own file.
 */

export const page = {
  /** "none": the person signed in may read no restaurant, and nothing else happens. */
  start: 'loading' as 'loading' | 'none' | 'running',
  view: 'salon' as 'salon' | 'takeaway' | 'delivery',
  /** The room whose tables the floor shows. */
  roomId: null as string | null,
  /** The table whose panel is open. */
  tableId: null as string | null,
  /** Whether news of other devices come in at once. */
  online: false,
}
