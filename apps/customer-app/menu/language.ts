/** The language in which the menu is read. */

export async function chooseLanguage() {}

export function translateMenu() {}
