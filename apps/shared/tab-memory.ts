/**
 * Memory that outlives the page: a phone drops it when it needs the room, and a thumb slips off it easily. It stays in the
 * browser's tab. Where that is full or closed, the page still works.
 */

export function remember(name: string, things: unknown[]) {
  try {
    sessionStorage.setItem(name, JSON.stringify(things, withoutPictures))
  } catch (error) {
    console.error(`No se pudo guardar ${name}:`, error)
  }
}

export function remembered<Thing>(name: string): Thing[] {
  try {
    const things = JSON.parse(sessionStorage.getItem(name) ?? '[]')
    return Array.isArray(things) ? things : []
  } catch {
    return []
  }
}

/** Pictures stay out: some restaurants store them as text, and the tab has room for a few megabytes only. */
const withoutPictures = (name: string, value: unknown) => (name === 'imagen_url' ? null : value)
