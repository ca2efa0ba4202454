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

/** The banner stands above the page, which makes room: nothing that people need lies under it. */
function showBanner() {
  if (document.getElementById('zv-update-banner')) return
  const banner = document.createElement('div')
  Object.assign(banner, {
    id: 'zv-update-banner',
    role: 'status',
    className: 'bg-primary transition-transform duration-400 starting:-translate-y-full',
  })
  document.body.prepend(banner)
  render(
    html`<button class="btn btn-primary h-full w-full rounded-none px-2 text-xs sm:text-sm" @click=${loadNewVersion}>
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
