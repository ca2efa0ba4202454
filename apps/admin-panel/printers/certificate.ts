/** The way through a printer's own certificate, without which a browser keeps this site away from the printer. */
import { html, nothing } from 'lit-html'
import { redraw } from '../../shared/draw.ts'
import { icon } from '../../shared/icon.ts'
import { askText, closeDialogs, openDialog } from '../../shared/kit/index.ts'
import { bareAddress, isTrialPrinter } from '../../shared/printer.ts'
import { showToast } from '../../shared/toast.ts'

/** The printer that the dialog is about. */
const _safariAuthContext = { ip: '', name: '' }
/**
 * Worked out anew at each call, so the link, the steps and the copied text all follow the printer
 * that was set last.
 */
const addressToOpen = () => `https://${_safariAuthContext.ip}/`

/**
 * True for 1.8 seconds after copying, while the button shows a check mark.
 */
let isCopied = false

/** `reason` says why it opens by itself. */
export function openSafariPrinterAuth(address: string, name: string, reason = '') {
  // addressToOpen puts the scheme and the slash around it, so the address has to come without
  // them.
  const ip = bareAddress(address)
  // Both early returns come before the context is touched, so a refused call leaves the previous
  // printer in place.
  if (!ip)
    return showToast('Configura primero una IP en este panel y guárdala antes de autorizar.', 'warning')
  if (isTrialPrinter(ip)) return showToast('Una impresora de prueba no necesita autorización.', 'info')
  // Has to happen before the dialog opens, because its body, steps and link read the printer from
  // here and not from arguments. A printer without a name goes by its address.
  Object.assign(_safariAuthContext, { ip, name: name || ip })
  // The content is made inside a function, so that drawing it again can pick up a changed
  // isCopied.
  return openDialog(close => ({
    title: 'Autorizar impresora en Safari',
    close,
    body: body(reason),
    actions: html`
      <button class="btn btn-lg" @click=${() => close()}>Ya he autorizado</button>
      <a class="btn btn-primary btn-lg max-sm:flex-1" href=${addressToOpen()} target="_blank" rel="noopener">
        ${icon('open_in_new', 'max-sm:hidden')} Abrir IP en Safari
      </a>`,
  }))
}

/**
 * The general closing of dialogs under another name: it leaves the printer's context as it is.
 */
export const closeSafariAuthModal = closeDialogs

/**
 * Copies the address of the printer set last, and shows it for copying by hand when the clipboard
 * refuses.
 */
export async function copySafariAuthUrl() {
  if (!_safariAuthContext.ip) return
  try {
    // Where the browser offers no clipboard, navigator.clipboard is undefined and this line
    // throws, which leads to the catch just like a refusal.
    await navigator.clipboard.writeText(addressToOpen())
    isCopied = true
    redraw()
    // A plain variable redraws nothing by itself, so the way back needs its own redraw.
    setTimeout(() => {
      isCopied = false
      redraw()
    }, 1800)
  } catch {
    // only pages opened over HTTPS reach the clipboard
    await askText('Copia esta URL y pégala en Safari:', addressToOpen())
  }
}

/**
 * An empty reason leaves out the alert, as when somebody opens the dialog by hand. A reason is
 * followed directly by another sentence, so it should come as a whole sentence with its full stop.
 */
const body = (reason: string) => html`
  <div class="grid gap-4">
    <p class="-mt-2 opacity-75">Paso necesario para cada IP</p>
    ${
      reason
        ? html`<p class="flex gap-3 rounded-field bg-error/10 p-3" role="alert">
            ${icon('print_error', 'text-error')}
            <span class="min-w-0 wrap-break-word">
              ${reason} Comprueba que está encendida, en la misma red que este dispositivo y con esa IP. Si es así, falta
              autorizarla:
            </span>
          </p>`
        : nothing
    }
    <p class="rounded-field bg-base-200 p-3">
      <span class="block text-sm opacity-75">Autorizando impresora</span>
      <b class="block wrap-break-word">${_safariAuthContext.name || 'Impresora'}</b>
      <span class="text-sm break-all">${addressToOpen()}</span>
    </p>
    <section>
      <h3 class="font-semibold">¿Por qué pasa?</h3>
      <p class="text-sm">
        Zantivo se abre por https:// pero tus impresoras Epson responden por http://. Safari bloquea esa combinación por
        seguridad. Para evitarlo tienes que <b>aceptar el certificado de cada impresora una sola vez</b>; luego funcionan
        siempre.
      </p>
    </section>
    <section>
      <h3 class="mb-2 font-semibold">Pasos (1 minuto)</h3>
      <ol class="grid gap-3">${steps().map(step)}</ol>
    </section>
    <section>
      <h3 class="text-sm opacity-75">O copia esta URL en Safari</h3>
      <p class="flex items-center gap-2">
        <code class="min-w-0 flex-1 text-sm break-all">${addressToOpen()}</code>
        <button class="btn" @click=${copySafariAuthUrl}>
          ${isCopied ? icon('check', 'text-success') : icon('content_copy')} Copiar
        </button>
      </p>
    </section>
  </div>`

/**
 * A function and not a constant, because the first line holds the address of the current printer.
 * The order here gives the steps their numbers.
 */
const steps = (): [title: string, line: unknown][] => [
  ['Pulsa el botón "Abrir IP en Safari"', `Se abrirá una nueva pestaña hacia ${addressToOpen()}.`],
  [
    'Safari dirá "Conexión no privada"',
    'Toca "Mostrar detalles" → "visitar este sitio web" → confirma "Visitar sitio web".',
  ],
  [
    'Introduce usuario y contraseña',
    html`En las Epson TM-m30, por defecto:<br />
      Usuario: <b>epson</b><br />
      Contraseña: <b>epson</b> (si no funciona, prueba vacía o el nº de serie de la etiqueta inferior)`,
  ],
  [
    'Activa HTTPS en la impresora (opcional, recomendado)',
    'En el menú TM-Intelligent → Network → HTTPS marca Enable y pulsa Submit. La impresora se reiniciará.',
  ],
  [
    'Vuelve aquí y pulsa "Probar"',
    'Repite estos pasos para cada IP de impresora. Cada una necesita su propia autorización en Safari.',
  ],
]

/**
 * Made for map(), which passes the place counted from 0: the first step shows 1.
 */
const step = ([title, line]: [string, unknown], place: number) => html`
  <li class="flex gap-3">
    <span class="grid size-7 shrink-0 place-items-center rounded-full bg-primary/10 font-semibold text-primary" aria-hidden="true">
      ${place + 1}
    </span>
    <p class="min-w-0"><b class="block font-medium">${title}</b><span class="text-sm opacity-75">${line}</span></p>
  </li>`
