/** The way to the club for its members: a code to print, and its link to pass on. */
import { html } from 'lit-html'
import { copyField } from '../../shared/copy-field.ts'
import { download } from '../../shared/download.ts'
import { redraw } from '../../shared/draw.ts'
import { icon } from '../../shared/icon.ts'
import { busyLabel, once } from '../../shared/kit/index.ts'
import { siteAddress } from '../../shared/site-address.ts'
import { showToast } from '../../shared/toast.ts'
import { codePicture, pngOf } from '../code-picture.ts'
import { loadRestaurant, restaurant } from '../restaurant.ts'
import { page } from '../state.ts'
import type { View } from '../view.ts'

/** The code as a picture in the page. */
let preview = ''

/**
 * The one source of the address: the preview, both downloads, the copy field and the link all call
 * it, so they lead to the same place.
 */
function clubLink() {
  // Keeps a base path if the app is not served from the root: "/demo/admin-panel/" gives "/demo",
  // while "/admin-panel/" gives nothing to put in between.
  const [base] = location.pathname.split('/admin-panel')
  return `${siteAddress()}${base}/club/${encodeURIComponent(page.adminLocalId)}`
}

/**
 * Each run of characters outside a-z and 0-9 becomes one hyphen, accented letters included: "Café
 * Sol" gives "qr-club-caf-sol".
 */
const fileName = (name: string) => `qr-club-${name.toLowerCase().replace(/[^a-z0-9]+/g, '-')}`

/**
 * The key "png" is also the one given to `busyLabel` on the button; change them together, or the
 * label no longer follows this task. The same goes for "poster" below.
 */
const downloadPng = () =>
  once('png', async () => {
    // Covers drawing the code as well as turning it into a file, so a failure in either ends in
    // the message.
    try {
      const picture = await pngOf(await codePicture(clubLink(), 512))
      download(picture, `${fileName(restaurant.row?.nombre || 'restaurante')}.png`)
    } catch {
      showToast('No se pudo descargar el QR. Inténtalo de nuevo.', 'error')
    }
  })

const downloadPdf = () =>
  once('poster', async () => {
    // This fallback is printed on the poster as the restaurant's name, and also goes into the file
    // name.
    const name = restaurant.row?.nombre || 'Nuestro restaurante'
    try {
      // Loaded on demand, so the PDF library is fetched only when a poster is asked for. It stands
      // inside the `try` because the loading itself can fail, for example without a connection.
      const { posterPdf } = await import('./poster-pdf.ts')
      // Asks for twice the size of the preview, as the poster prints the code 100 mm wide.
      download(posterPdf(name, await codePicture(clubLink(), 1024)), `${fileName(name)}.pdf`)
    } catch (error) {
      showToast(`Error generando el PDF: ${(error as Error).message}`, 'error')
    }
  })

/**
 * `open` makes the picture and `draw` shows it from the module's `preview`. Until the first one is
 * ready an icon holds its place; on a later visit the former picture stays until the new one
 * replaces it.
 */
export const poster: View = {
  async open() {
    // Not awaited: the code needs only the id of the restaurant. The name matters for the
    // downloads alone, and these have a fallback.
    loadRestaurant()
    preview = (await codePicture(clubLink(), 512)).toDataURL()
    // Assigning `preview` does not draw by itself; without this the icon would stay until
    // something else caused a redraw.
    redraw()
  },
  // The link is worked out at each draw, so the copy field and the preview button follow the
  // current restaurant id.
  draw: () => html`
    <div class="grid items-start gap-4 lg:grid-cols-[22rem_minmax(0,1fr)]">
      <section class="card gap-4 bg-base-100 p-4 lg:p-5">
        <div>
          <h2 class="text-lg font-bold">QR Portal Cliente</h2>
          <p class="opacity-75">Tus clientes escanean y ven sus puntos</p>
        </div>
        <div class="mx-auto grid aspect-square w-full max-w-72 place-items-center rounded-box border border-base-300 bg-white">
          ${
            preview
              ? html`<img class="w-full rounded-box" src=${preview} alt="QR Portal Cliente" />`
              : icon('qr_code_2', 'text-6xl opacity-50')
          }
        </div>
        <div class="grid gap-2">
          <button class="btn btn-primary btn-lg" @click=${downloadPdf}>
            ${busyLabel('poster', [icon('picture_as_pdf'), ' Descargar PDF imprimible'], 'Preparando…')}
          </button>
          <button class="btn btn-lg" @click=${downloadPng}>
            ${busyLabel('png', [icon('download'), ' Descargar PNG'], 'Preparando…')}
          </button>
        </div>
      </section>
      <div class="grid gap-4">
        <section class="card gap-3 bg-base-100 p-4 lg:p-5">
          ${copyField('Copiar enlace', clubLink())}
          <a class="btn self-start" href=${clubLink()} target="_blank" rel="noopener">
            ${icon('open_in_new')} Previsualizar portal
          </a>
        </section>
        <section class="card gap-2 bg-base-100 p-4 lg:p-5">
          <h3 class="font-semibold">¿Para qué sirve este QR?</h3>
          <p>
            Imprímelo y colócalo en las mesas, la barra, la carta o los tickets. Tus clientes lo escanean, escriben su email y
            ven al instante sus puntos, su cashback, los sellos de sus menús y los premios disponibles.
          </p>
          <p>
            Les recuerda las recompensas que les esperan, y con ellas vuelven. Funciona en cualquier móvil, sin instalar nada.
          </p>
        </section>
        <section class="card gap-2 bg-base-100 p-4 lg:p-5">
          <h3 class="font-semibold">Consejos</h3>
          <ul class="grid list-disc gap-1.5 pl-5">
            <li>Imprime el PDF en A5 y pon uno en cada mesa.</li>
            <li>Añade un QR pequeño al pie del ticket.</li>
            <li>Comparte el enlace por WhatsApp después de una reserva.</li>
            <li>El QR no caduca: imprímelo tantas veces como necesites.</li>
          </ul>
        </section>
      </div>
    </div>`,
}
