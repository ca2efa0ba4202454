/** Starts the riders' app where there is no signal, from what its page has put by. It also shows the phone's notices. */
const page = '/rider-panel/index'

/** Milliseconds after which a weak signal counts as none. */
const patience = 4000

addEventListener('install', () => skipWaiting())
addEventListener('activate', event => event.waitUntil(clients.claim()))

addEventListener('fetch', event => {
  const { request } = event
  const { origin, pathname, searchParams } = new URL(request.url)
  // what the page asks of the backend is no part of it
  const isPart = request.destination !== '' || pathname === '/settings.json'
  if (request.method !== 'GET' || origin !== location.origin || !isPart) return
  const isLasting = pathname.startsWith('/assets/') || searchParams.has('v')
  event.respondWith(answer(request, isLasting))
})

async function answer(request, isLasting) {
  const kept = await caches.match(request.mode === 'navigate' ? page : request, { ignoreVary: true })
  if (!kept) return fetch(request)
  if (isLasting) return kept
  const fresh = fetch(request).then(
    given => (given.status < 500 ? given : kept),
    () => kept,
  )
  return Promise.race([fresh, new Promise(resolve => setTimeout(resolve, patience, kept))])
}

addEventListener('notificationclick', event => {
  event.notification.close()
  event.waitUntil(
    clients.matchAll({ type: 'window' }).then(([open]) => (open ? open.focus() : clients.openWindow(page))),
  )
})
