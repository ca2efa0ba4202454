/** Asks visitors which cookies they allow, and lets them change their mind. Plain markup: public pages carry no library. */
import { type Consent, forgetConsent, saveConsent, storedConsent } from './answer.ts'

const ZVCookies = {
  getConsent: storedConsent,
  // Without a stored answer this is false for each category, "necessary" included.
  hasConsent: (category: 'necessary' | 'analytics' | 'marketing') => storedConsent()?.[category] === true,
  openPreferences() {
    // `parts` has to run before `switchOf`, as the switches are in the page only once the markup
    // is.
    const { preferences } = parts()
    const consent = storedConsent()
    // The switches are set afresh at each opening, so changes that were not saved last time are
    // gone. Without an answer both are off.
    for (const category of ['analytics', 'marketing'] as const)
      switchOf(category).checked = consent?.[category] === true
    preferences.showModal()
  },
  revoke() {
    forgetConsent()
    showBanner(true)
  },
}

declare global {
  interface Window {
    ZVCookies: typeof ZVCookies
  }
}

export function startCookieBanner() {
  window.ZVCookies = ZVCookies
  // A stored refusal is an answer as well, so the banner stays away after it. Only null brings it
  // up.
  showBanner(storedConsent() === null)
  return ZVCookies
}

/** The page's end can be scrolled out from under it: on a phone the button of a form may lie there. */
function showBanner(isShown: boolean) {
  const { banner } = parts()
  // Shown first and measured afterwards: a hidden element has a height of 0, and the page would
  // get no room at its end.
  banner.hidden = !isShown
  document.body.style.paddingBottom = isShown ? `${banner.offsetHeight}px` : ''
  // the support button stands above it
  document.body.style.setProperty('--zv-foot', isShown ? `${banner.offsetHeight}px` : '')
}

/**
 * Only "analytics" and "marketing" have a switch with such an id. The row of the necessary cookies
 * has none, and the cast would hide the null.
 */
const switchOf = (category: keyof Consent) => document.getElementById(`zv-cm-${category}`) as HTMLInputElement

/** The banner and the preferences; the first to ask for them puts them into the page. */
function parts() {
  // Banner and dialog come in one piece of markup, so finding the banner is enough to know that
  // both are there. A second insertion would double the ids.
  if (!document.getElementById('zv-cookie-banner')) {
    document.body.insertAdjacentHTML('beforeend', markup)
    // One listener for all buttons in the banner, and one for those in the dialog. The two
    // elements stand side by side, so a click reaches just one of them.
    document.getElementById('zv-cookie-banner')?.addEventListener('click', answer)
    document.getElementById('zv-cookie-modal-backdrop')?.addEventListener('click', answer)
  }
  return {
    banner: document.getElementById('zv-cookie-banner') as HTMLElement,
    preferences: document.getElementById('zv-cookie-modal-backdrop') as HTMLDialogElement,
  }
}

/**
 * Handles the clicks of both parts. The button's `data-cookies` says what was chosen: "choose"
 * opens the preferences, "these" saves the switches as they stand, "all" allows both categories
 * and "none" refuses both.
 */
function answer({ target }: Event) {
  const { preferences } = parts()
  // beside the dialog
  if (target === preferences) return preferences.close()
  // Looks upwards from the target, so a click on something within a button counts too. Clicks on
  // plain text, links or switches find nothing and change nothing.
  const chosen = (target as Element).closest<HTMLElement>('[data-cookies]')?.dataset.cookies
  if (!chosen) return
  if (chosen === 'choose') return ZVCookies.openPreferences()
  if (chosen === 'these') saveConsent(switchOf('analytics').checked, switchOf('marketing').checked)
  else saveConsent(chosen === 'all', chosen === 'all')
  // From the banner's buttons the dialog is usually closed already, and `close` then does nothing.
  preferences.close()
  showBanner(false)
}

/**
 * `chosen` has to be a word that `answer` knows: any other than "choose", "these" and "all" is
 * saved as a refusal.
 */
const button = (chosen: string, text: string, look = 'border-base-300 bg-base-100') =>
  `<button type="button" class="btn h-11 px-3 sm:px-4 ${look}" data-cookies="${chosen}">${text}</button>`

/**
 * Title, note and attributes go into the markup as they are, without escaping, so they have to be
 * fixed texts. `attributes` carries the id by which `switchOf` finds the switch, or the state of
 * one that nobody can change.
 */
const row = (title: string, note: string, attributes: string) => `
  <label class="flex items-start gap-4 border-t border-base-300 py-4">
    <span class="mr-auto"><strong class="block">${title}</strong><span class="block text-sm leading-snug">${note}</span></span>
    <input type="checkbox" role="switch" class="mt-1 size-6 shrink-0 accent-primary" ${attributes}>
  </label>`

/**
 * Put together while the module loads, so `button` and `row` have to be defined above it. The
 * banner starts out hidden, and `showBanner` decides whether it is seen.
 */
const markup = `
  <div id="zv-cookie-banner" role="dialog" aria-live="polite" aria-label="Aviso de cookies" hidden
    class="fixed inset-x-0 bottom-0 z-[2147483000] border-t border-base-300 bg-base-100 shadow-2xl">
    <div class="mx-auto flex max-w-6xl flex-col gap-4 p-5 lg:flex-row lg:items-center lg:gap-8">
      <p class="text-sm lg:mr-auto"><strong>Usamos cookies.</strong> Empleamos cookies propias y de terceros para que la web funcione, analizar el uso y, si lo aceptas, mostrarte contenido personalizado. Consulta nuestra <a class="underline" href="/privacidad">Política de Privacidad</a> y <a class="underline" href="/cookies">Política de Cookies</a>.</p>
      <div class="flex shrink-0 flex-wrap gap-2">
        ${button('choose', 'Configurar')} ${button('none', 'Rechazar')} ${button('all', 'Aceptar todas')}
      </div>
    </div>
  </div>
  <dialog id="zv-cookie-modal-backdrop" aria-labelledby="zv-cookie-title"
    class="m-auto max-h-[92dvh] w-[min(34rem,94vw)] overflow-auto rounded-2xl bg-base-100 text-base-content shadow-2xl backdrop:bg-neutral/60">
    <div id="zv-cookie-modal" class="p-6">
      <h2 id="zv-cookie-title" class="text-2xl font-semibold">Preferencias de cookies</h2>
      <p class="mt-2 mb-4 text-sm">Elige qué tipos de cookies quieres permitir. Puedes cambiar tu elección en cualquier momento desde el enlace «Cookies» del pie de página.</p>
      ${row('Necesarias', 'Imprescindibles para iniciar sesión, mantener tu sesión y procesos de seguridad. No se pueden desactivar.', 'checked disabled')}
      ${row('Analíticas', 'Nos ayudan a entender cómo se usa la web (páginas más vistas, errores) para mejorarla. Datos agregados y anónimos.', 'id="zv-cm-analytics"')}
      ${row('Marketing', 'Permiten medir campañas y mostrarte contenido relevante en redes sociales y otros sitios.', 'id="zv-cm-marketing"')}
      <div class="mt-2 flex flex-wrap justify-end gap-2">
        ${button('none', 'Rechazar todas')} ${button('all', 'Aceptar todas')} ${button('these', 'Guardar selección', 'btn-neutral')}
      </div>
    </div>
  </dialog>`
