/** Tells pages that stay open for days that a new version is out. */
import { html, render } from 'lit-html'
import { loadedVersion, newerVersion } from './page-version.ts'

const everyMinute = 60_000

if (loadedVersion) {
  console.log('[UpdateDetector] Versión cargada:', loadedVersion)
  setTimeout(check, everyMinute / 2)
  setInterval(check, everyMinute)
}

async function check() {
  const newer = await newerVersion()
  if (!newer) return
  console.log('[UpdateDetector] Nueva versión disponible:', loadedVersion, newer)
  showBanner()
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
