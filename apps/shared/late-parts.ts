/** Helps the guest when a part of the page that was to come over the line with a tap has not come. */
import { newerVersion } from './page-version.ts'
import { showToast } from './toast.ts'

let isMissing = false

/** A browser may hold a script that did not come for missing, until its page is opened anew: the next tap does that. */
addEventListener('vite:preloadError', async () => {
  const isNextTry = isMissing
  isMissing = true
  // after an update the scripts that a page from before it asks for are gone
  if (await newerVersion()) return location.reload()
  if (isNextTry && (await fetch(location.pathname, { cache: 'no-store' }).catch(() => null))?.ok)
    return location.reload()
  showToast('No hay conexión. Inténtalo de nuevo.', 'error')
})
