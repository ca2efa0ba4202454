/** Keeps the page itself on the phone, which then starts without a signal as well (public/rider-panel/offline.js). */

const name = 'rider-panel'

/** Puts by all that the page consists of now. A new version takes the place of the old one when it is there whole. */
export async function keepPage() {
  // only where the site is reached by https
  if (!navigator.serviceWorker) return
  await navigator.serviceWorker.register(`/${name}/offline.js`)
  await document.fonts.ready
  const loaded = performance.getEntriesByType('resource') as PerformanceResourceTiming[]
  const parts = loaded
    .filter(part => !['fetch', 'xmlhttprequest', 'beacon'].includes(part.initiatorType))
    .map(part => part.name)
    .filter(address => address.startsWith(`${location.origin}/`))
  const version = `${name} ${parts.find(address => address.includes('/main.'))}`
  const cache = await caches.open(version)
  await cache.addAll([...new Set(parts), `/${name}/index`, '/settings.json'])
  for (const other of await caches.keys())
    if (other !== version && other.startsWith(name)) await caches.delete(other)
}
