/** Reads the QR code on an order's ticket with the camera: it leads to the customer's address. */
import { html } from 'lit-html'
import { ref } from 'lit-html/directives/ref.js'
import type { BarcodeDetector } from 'qr/decode.js'
import { openDialog } from '../shared/modal.ts'

/**
 * Closes the dialog that is open now, with the text read or with nothing; scanCode sets it anew
 * each time, and look calls it.
 */
let found: (text?: string) => void = () => {}
let problem = ''

export async function scanCode() {
  navigator.vibrate?.(50)
  problem = ''
  const text = await openDialog<string>(close => {
    found = close
    return {
      title: 'Escanear QR',
      size: 'full',
      close,
      body: html`
        <p class="pb-3 text-lg">Apunta la cámara al código QR del ticket</p>
        <video
          id="qr-reader"
          class="aspect-square w-full rounded-box bg-neutral object-cover"
          muted
          playsinline
          ${ref(look)}
        ></video>`,
      actions: html`<button class="btn h-16 w-full text-xl" @click=${() => close()}>Cerrar Cámara</button>`,
    }
  })
  if (problem) tell(problem)
  else if (text) follow(text)
}

/** Looks through the camera for as long as its picture is on the page. */
async function look(element?: Element) {
  // lit calls a ref again without an element when the video leaves the page.
  if (!element) return
  const video = element as HTMLVideoElement
  let camera: MediaStream | undefined
  try {
    // Each message is set before the step that may fail, so the catch need not find out which one
    // did. It is emptied once the reader is there.
    problem = 'No se pudo acceder a la cámara. Comprueba los permisos.'
    camera = await navigator.mediaDevices.getUserMedia({ video: { facingMode: 'environment' } })
    video.srcObject = camera
    await video.play()
    problem = 'El lector no se ha podido cargar. Inténtalo de nuevo cuando haya señal.'
    const reader = await openReader()
    problem = ''
    while (video.isConnected) {
      const [code] = await reader.detect(video)
      if (code) {
        navigator.vibrate?.(200)
        found(code.rawValue)
      }
      // The pause leaves the phone time for other work: at most about ten looks a second.
      await new Promise(resolve => setTimeout(resolve, 100))
    }
  } catch (refusal) {
    console.warn('[QR]', refusal)
    // whoever closed it meanwhile knows
    if (video.isConnected) found()
    else problem = ''
  } finally {
    // Runs however the loop ends; without it the camera would stay on after the dialog has gone.
    for (const track of camera?.getTracks() ?? []) track.stop()
  }
}

/** The browser's own, where it has one. */
async function openReader(): Promise<Pick<BarcodeDetector, 'detect'>> {
  const { BarcodeDetector: Own } = globalThis as { BarcodeDetector?: typeof BarcodeDetector }
  if (Own && (await Own.getSupportedFormats()).includes('qr_code')) return new Own({ formats: ['qr_code'] })
  // Loaded only where the browser cannot read QR codes itself, so this step may need a signal.
  const { BarcodeDetector: Brought } = await import('qr/decode.js')
  return new Brought()
}

/** Not every browser lets a page open another one without a tap. */
function follow(text: string) {
  // Only web addresses are opened; other text, such as "Mesa 4", is just shown.
  if (!/^https?:\/\//.test(text)) return tell(`QR escaneado: ${text}`)
  const opened = window.open(text, '_blank')
  // The new page must not reach back into this one. Asking window.open for "noopener" would not
  // do, since it then returns null, which here means that the browser refused and a link to tap is
  // needed.
  if (opened) opened.opener = null
  else
    openDialog(close => ({
      title: 'QR escaneado',
      close,
      body: html`<p class="text-lg break-all">${text}</p>`,
      actions: html`<a
        class="btn btn-primary h-16 w-full text-xl"
        href=${text}
        target="_blank"
        rel="noopener"
        @click=${() => close()}
      >Abrir enlace</a>`,
    }))
}

const tell = (title: string) =>
  openDialog(close => ({
    title,
    close,
    body: '',
    actions: html`<button class="btn btn-primary h-16 w-full text-xl" @click=${() => close()}>Entendido</button>`,
  }))
