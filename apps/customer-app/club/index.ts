/** The loyalty club at the table. */

export function openClub() {}
