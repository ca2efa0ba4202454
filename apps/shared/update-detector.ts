/** Tells pages that stay open for days that a new version is out. The build writes the version of a page into it. */
import { html, render } from 'lit-html'

const everyMinute = 60_000

/** The version in the page's reference to its main script; none while developing. */
const versionIn = (page: string) => page.match(/main\.js\?v=([^"'&\s>]+)/)?.[1]

const loaded = [...document.scripts].map(script => versionIn(script.src)).find(Boolean)
if (loaded) {
  console.log('[UpdateDetector] Versión cargada:', loaded)
  setTimeout(check, everyMinute / 2)
  setInterval(check, everyMinute)
}

async function check() {
  const served = versionIn(await fetchPage())
  if (!served || served === loaded) return
  console.log('[UpdateDetector] Nueva versión disponible:', loaded, served)
  showBanner()
}

async function fetchPage() {
  try {
    const answer = await fetch(`${location.pathname}?_cb=${Date.now()}`, { cache: 'no-store' })
    return answer.ok ? await answer.text() : ''
  } catch (error) {
    console.warn('[UpdateDetector] Fetch error:', error)
    return ''
  }
}

function showBanner() {
  if (document.getElementById('zv-update-banner')) return
  const banner = document.createElement('div')
  Object.assign(banner, {
    id: 'zv-update-banner',
    role: 'status',
    className:
      'fixed inset-x-4 top-[calc(env(safe-area-inset-top)+.75rem)] z-50 grid justify-center transition-transform duration-400 starting:-translate-y-24',
  })
  document.body.append(banner)
  render(
    html`<button class="btn btn-primary rounded-full shadow-xl active:scale-95" @click=${loadNewVersion}>
      🔄 Nueva versión disponible — toca para actualizar
    </button>`,
    banner,
  )
}

function loadNewVersion() {
  const address = new URL(location.href)
  address.searchParams.set('_v', String(Date.now()))
  location.href = address.href
}
