/** Cookies on public pages: none at all, unless the service has a measurement id. */
import { startAnalytics } from './analytics.ts'
import { startCookieBanner } from './cookie-banner.ts'

export async function askForConsent() {
  const answer = await fetch('/settings.json').catch(() => null)
  if (!answer?.ok) return
  const { analyticsId, analyticsUrl } = await answer.json()
  if (!analyticsId) return
  const cookies = startCookieBanner()
  startAnalytics(analyticsId, analyticsUrl)
  for (const button of document.querySelectorAll<HTMLElement>('[data-cookie-preferences]')) {
    button.hidden = false
    button.addEventListener('click', cookies.openPreferences)
  }
}
