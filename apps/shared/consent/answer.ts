/** A visitor's answer about cookies. Browsers that keep nothing are asked on every page. */

export interface Consent {
  necessary: true
  analytics: boolean
  marketing: boolean
  /**
   * When the answer was given, as ISO text in UTC.
   */
  ts: string
}

const key = 'zv_cookie_consent_v1'

/**
 * Null means not asked yet. Broken JSON, blocked storage, and a stored array, number or text count
 * as that too. The fields of a stored object are not checked here.
 */
export function storedConsent(): Consent | null {
  try {
    const stored = JSON.parse(localStorage.getItem(key) ?? 'null')
    return typeof stored === 'object' && !Array.isArray(stored) ? stored : null
  } catch {
    return null
  }
}

export function saveConsent(analytics: boolean, marketing: boolean) {
  const consent: Consent = { necessary: true, analytics, marketing, ts: new Date().toISOString() }
  try {
    localStorage.setItem(key, JSON.stringify(consent))
  } catch {}
  // Sent even if storing failed, so that the choice holds at least on this page.
  document.dispatchEvent(new CustomEvent('zv:consent', { detail: consent }))
}

export function forgetConsent() {
  try {
    localStorage.removeItem(key)
  } catch {}
}
