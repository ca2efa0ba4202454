/** The loyalty club at the table. All of it is loaded when it is first opened. */

export const openClub = async () => (await import('./sheet.ts')).openSheet()

/** Takes the table's own discount off its bill, after asking. */
export const removeBenefit = async () => (await import('./table-discount.ts')).removeBenefit()
