/** A sales rep's contract, as the operators and the rep read it and print it. */
import { html, nothing, render } from 'lit-html'
import type { Rows } from '../../../domain/rows.ts'
import { stamp } from '../../../domain/tickets/texts.ts'
import { showToast } from '../toast.ts'
import { accountNumber } from './written.ts'

export type Contract = Rows['comercial_contratos']

/**
 * Used in the frame on the screen and in the print window. Both are documents of their own, which
 * the page's styles do not reach.
 */
const type = `
  body { margin: 0 auto; max-width: 50rem; padding: 1rem; font: 1rem/1.55 Georgia, serif; color: #111; background: #fff;
    overflow-wrap: anywhere }
  h1 { font-size: 1.4rem; text-align: center }
  h2 { font-size: 1.05rem; margin: 1.4rem 0 .3rem }
  p, ul { margin: .5rem 0 }`

/** Its markup comes from the service. It stands in a frame of its own, in which no script runs. */
export const contractText = ({ contenido_html }: Contract, height: string) => html`
  <iframe
    class="w-full rounded-field border border-base-300 bg-white ${height}"
    title="Texto del contrato"
    sandbox=""
    srcdoc=${`<!doctype html><html lang="es"><meta charset="utf-8"><style>${type}</style>${contenido_html}</html>`}
  ></iframe>`

/** The signer of a contract; `more` is what only operators see. */
export const signer = (contract: Contract, more: unknown = nothing) => html`
  <div class="grid gap-5 sm:grid-cols-2">
    <div class="wrap-anywhere">
      <h3 class="mb-1 font-bold">Datos del firmante</h3>
      <p><b>${contract.nombre_completo || '—'}</b></p>
      <p>NIF: ${contract.nif_dni || '—'}</p>
      <p>${contract.direccion || '—'}</p>
      <p>Tel: ${contract.telefono || '—'}</p>
      <p>IBAN: ${accountNumber(contract.iban)}</p>
      ${more}
    </div>
    ${
      contract.firma_imagen_base64
        ? html`<div>
            <h3 class="mb-1 font-bold">Firma</h3>
            <img class="max-h-40 rounded-field border border-base-300 bg-white" src=${contract.firma_imagen_base64} alt="Firma manuscrita" />
          </div>`
        : nothing
    }
  </div>`

// ---------------------------------------------------------------- on paper

interface Words {
  /** Said where the browser opens no window. */
  blocked: string
  /** Under a contract that nobody has signed yet. */
  unsigned?: string
}

/**
 * Prints in a window of its own: first the contract's text, then a footer with either the
 * signature or the note that it is missing. Without a contract nothing happens.
 */
export function printContract(contract: Contract | null, { blocked, unsigned = '' }: Words) {
  if (!contract) return
  // `open` gives null when the browser blocks the window, and the caller's own words then tell the
  // user. Browsers tend to allow it only straight after a click, so callers should not wait long
  // before calling this.
  const paper = open('', '_blank', 'width=900,height=900')
  if (!paper) return showToast(blocked, 'error')
  paper.document.title = 'Contrato Zantivo'
  paper.document.documentElement.lang = 'es'
  // `onPaper` comes after `type`, so that where both set the same thing, the rules for paper win:
  // in print the body's padding of 1rem becomes 0.
  const look = paper.document.head.appendChild(paper.document.createElement('style'))
  look.textContent = `${type} ${onPaper}`
  // read apart from the page, the text brings its paragraphs along and nothing that runs
  const text = new DOMParser().parseFromString(contract.contenido_html ?? '', 'text/html')
  // `childNodes` is a live list that shrinks while its nodes move to the other document, so the
  // spread copies it first. Only the body is taken: styles that the parser has put into the head
  // stay behind.
  paper.document.body.append(...text.body.childNodes)
  // The footer is made after the text has moved, so it stands below it, and `render` gets an empty
  // element to itself.
  const end = paper.document.body.appendChild(paper.document.createElement('footer'))
  // The date of signing decides, not the picture: a contract without `firmado_el` is printed as
  // unsigned even if it holds an image.
  render(contract.firmado_el ? signature(contract, contract.firmado_el) : notSigned(unsigned), end)
  // Gives the new window a moment to lay out the text and show the signature before the print
  // dialog holds it up. It is a fixed wait, not tied to the image having loaded.
  setTimeout(() => paper.print(), 400)
}

/**
 * `break-inside: avoid` keeps the footer on one page where it fits, so the signature is not parted
 * from the signer's details.
 */
const onPaper = `
  @page { size: A4; margin: 1.5cm }
  footer { margin-top: 2rem; border-top: 1px solid #111; break-inside: avoid }
  footer p { margin: .2rem 0 }
  footer img { display: block; max-width: 300px; border: 1px solid #bbb; background: #fff }
  small { color: #666; font-size: .7rem }
  .open { border: 2px dashed #b45309; background: #fffbeb; padding: .5rem 1rem }
  @media print { body { padding: 0 } }`

/**
 * `signedOn` is handed over separately because the caller has checked that it is there, which the
 * contract's own type does not tell. An empty address, phone or hash shows as a dash, and the IP
 * line is left out altogether.
 */
const signature = (contract: Contract, signedOn: string) => html`
  <h2>Datos del firmante</h2>
  <p><b>Nombre:</b> ${contract.nombre_completo}</p>
  <p><b>NIF/DNI:</b> ${contract.nif_dni}</p>
  <p><b>Dirección:</b> ${contract.direccion || '—'}</p>
  <p><b>Teléfono:</b> ${contract.telefono || '—'}</p>
  <p><b>IBAN:</b> ${accountNumber(contract.iban)}</p>
  <p><b>Fecha y hora de firma:</b> ${stamp(signedOn)}</p>
  ${contract.firma_ip ? html`<p><b>IP:</b> ${contract.firma_ip}</p>` : nothing}
  <p><b>Firma:</b></p>
  <img src=${contract.firma_imagen_base64 ?? ''} alt="Firma manuscrita" />
  <p><small>Hash SHA-256 del documento: ${contract.hash_documento || '—'}</small></p>`

/**
 * `more` is the caller's `unsigned` text. Left empty, the box holds only its heading.
 */
const notSigned = (more: string) => html`
  <div class="open">
    <h2>Documento sin firmar</h2>
    ${more ? html`<p>${more}</p>` : nothing}
  </div>`
