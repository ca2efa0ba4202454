/** Parts of the page that come over the line later: with a tap, or ahead of it. Helps the guest when one has not come. */
import { newerVersion } from './page-version.ts'
import { showToast } from './toast.ts'

/** Why parts have not come that nobody had tapped for. */
const unasked = new WeakSet<Error>()

/** Brings a part before anybody needs it. When it does not come, the page stays as it is, and the answer is null. */
export const bringAhead = <Part>(part: Promise<Part>) =>
  part.catch(error => {
    unasked.add(error)
    return null
  })

let isMissing = false

/** A browser may hold a script that did not come for missing, until its page is opened anew: the next tap does that. */
addEventListener('vite:preloadError', async ({ payload }) => {
  const isNextTry = isMissing
  isMissing = true
  // whoever wanted the part hears of it after this
  await new Promise(resolve => setTimeout(resolve))
  if (unasked.has(payload)) return
  // after an update the scripts that a page from before it asks for are gone
  if (await newerVersion()) return location.reload()
  if (isNextTry && (await fetch(location.pathname, { cache: 'no-store' }).catch(() => null))?.ok)
    return location.reload()
  showToast('No hay conexión. Inténtalo de nuevo.', 'error')
})
