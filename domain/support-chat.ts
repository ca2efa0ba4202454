/** What both ends of the support chat know. */

/** In letters. */
export const longestQuestion = 500

/** 42 is "#0042". */
export const ticketName = (number: number | null) =>
  number === null ? '' : `#${String(number).padStart(4, '0')}`
