/** The photos and PDFs of expenses. Only managers read them, so their address alone opens nothing. */
import { html, render } from 'lit-html'
import { backendClient } from '../../shared/backend/index.ts'
import { showToast } from '../../shared/toast.ts'

/** `address` is the `archivo_url` of an expense. */
export const readDocument = (address: string) =>
  backendClient.storage.from('facturas').download(decodeURIComponent(address.split('/facturas/')[1] ?? ''))

/** Shows it in a window of its own. */
export async function openDocument(address: string) {
  // only a tap may open a window, so it is there before the document is
  const paper = openWindow()
  if (!paper) return
  const { data, error } = await readDocument(address)
  if (data) {
    paper.location.href = URL.createObjectURL(data)
    return
  }
  paper.close()
  showToast(`No se ha podido abrir el documento: ${error.message}`, 'error')
}

/** Shows a picture that this page holds. */
export function openPicture(title: string, picture: string) {
  const paper = openWindow()
  if (!paper) return
  paper.document.title = title
  render(
    html`<style>
        body { margin: 0; min-height: 100vh; display: grid; place-items: center; background: #13161c }
        img { max-width: 100vw; max-height: 100vh }
      </style>
      <img src=${picture} alt=${title} />`,
    paper.document.body,
  )
}

function openWindow() {
  const paper = open('', '_blank')
  if (!paper) showToast('Bloqueador de ventanas activo. Permite popups.', 'warning')
  return paper
}
