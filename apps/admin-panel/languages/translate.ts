/** Has the menu translated into the languages that the restaurant offers. */

/** After a change of the menu: translates what it has left without a translation, while the person goes on. */
export async function _autoTranslateCarta() {}
