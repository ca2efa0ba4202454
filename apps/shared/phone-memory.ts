/** A device's memory between pages. A private window may keep nothing: the page then works until it is closed. */

export function kept(key: string) {
  try {
    return localStorage.getItem(key)
  } catch {
    return null
  }
}

/** Null also for what cannot be read any more. */
export function keptObject<Kept>(key: string): Kept | null {
  try {
    return JSON.parse(kept(key) ?? 'null')
  } catch {
    return null
  }
}

export function keep(key: string, value: string) {
  try {
    localStorage.setItem(key, value)
  } catch {}
}

export function forget(...keys: string[]) {
  try {
    for (const key of keys) localStorage.removeItem(key)
  } catch {}
}

/** The pages of the staff learn from this memory who has signed in. It may be switched off, or full. */
export function canKeep() {
  try {
    for (const memory of [sessionStorage, localStorage]) {
      memory.setItem('zv_trial', '1')
      memory.removeItem('zv_trial')
    }
    return true
  } catch {
    return false
  }
}
