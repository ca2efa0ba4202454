/** Keeps the page itself on the phone, which then starts without a signal as well (public/rider-panel/offline.js). */

const name = 'rider-panel'
const address = `/${name}/index`

/** Puts by all that the page consists of now. A new version takes the place of the old one when it is there whole. */
export async function keepPage() {
  // only where the site is reached by https
  if (!navigator.serviceWorker) return
  await navigator.serviceWorker.register(`/${name}/offline.js`)
  await document.fonts.ready
  const main = document.querySelector('script[src*="/main."]') as HTMLScriptElement
  const served = await fetch(address)
  // after a weak signal this may be an old page, and its parts would not go with the new one
  if (!(await served.clone().text()).includes(main.getAttribute('src') as string)) return
  const version = `${name} ${main.src}`
  const cache = await caches.open(version)
  await cache.addAll([...partsOfPage(), '/settings.json'])
  await cache.put(address, served)
  for (const other of await caches.keys())
    if (other !== version && other.startsWith(name)) await caches.delete(other)
}

function partsOfPage() {
  const loaded = performance.getEntriesByType('resource') as PerformanceResourceTiming[]
  const parts = loaded
    .filter(part => !['fetch', 'xmlhttprequest', 'beacon'].includes(part.initiatorType))
    .map(part => part.name)
  return new Set(parts.filter(part => part.startsWith(`${location.origin}/`)))
}
