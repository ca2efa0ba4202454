/** The declaration of conformity, which the owner prints, signs and keeps. */
import { html, nothing, render } from 'lit-html'
import type { Rows } from '../../../../domain/rows.ts'
import { serviceTime } from '../../../shared/clock.ts'
import type { Form } from '../../../shared/kit/index.ts'
import { areRight } from '../../../shared/kit/page-form.ts'
import { showToast } from '../../../shared/toast.ts'
import { changeRestaurant, restaurant } from '../../restaurant.ts'
import { type Issuer, issuerOf, writtenTaxId } from './issuer.ts'

/**
 * Shows whether the declaration has been generated, and opens it as a printable page in a window
 * of its own. A click takes the issuer from the form, with the stored one filling the gaps,
 * renders the style and the text into the new window, and then stores the moment in the
 * restaurant's row. The badge reads that moment, so it tells of the last generation and not of a
 * signature on paper.
 */
export function declarationPart(form: Form<Issuer>) {
  const made = restaurant.row?.declaracion_responsable_firmada_el
  return html`
    <p>
      ${
        made
          ? html`<span class="badge badge-soft badge-success">Firmada ${new Date(made).toLocaleDateString('es-ES')}</span>`
          : html`<span class="badge bg-warning/20">Pendiente</span>`
      }
    </p>
    <p class="text-sm opacity-75">
      Para que Zantivo sea SIF válido debes descargar y firmar la declaración responsable del fabricante y aportarla ante
      AEAT si te la requieren. La generamos con los datos del local.
      ${made ? 'La fecha es la de la última vez que se generó; la firma la pones tú en el documento.' : nothing}
    </p>
    <button class="btn h-auto min-h-(--size) justify-self-start py-2" type="button" @click=${() => openDeclaration(form)}>
      Descargar declaración responsable (HTML)
    </button>`
}

/** With what has been typed, saved or not. Without an issuer there is nothing to sign. */
function openDeclaration(form: Form<Issuer>) {
  // Needs a loaded row. `issuerOf` has fallbacks of its own, so an empty company name can end as
  // the restaurant's `nombre`.
  const stored = issuerOf(restaurant.row as Rows['locales'])
  // Cleans before choosing, so that a field of mere spaces counts as empty: '  ' becomes '' and
  // gives way to the stored value, while ' b12345678 ' becomes 'B12345678'.
  const issuer = {
    nif: writtenTaxId(form.values.nif) || stored.nif,
    razon_social: form.values.razon_social.trim() || stored.razon_social,
    direccion: form.values.direccion.trim() || stored.direccion,
  }
  // Stands before the window is opened, so that no blank one is left behind when the number or the
  // name is missing. The address may be empty: the document then omits its line.
  if (!issuer.nif || !issuer.razon_social) return areRight(form)
  // Has to run in the click itself, with no `await` before it, as browsers block windows that are
  // opened later. A blocked one gives null, and the function then ends without storing a date.
  const paper = open('', '_blank')
  if (!paper) return showToast('Ventana bloqueada. Desactiva el bloqueador de popups.', 'warning', 6000)
  // One moment serves both the printed date and the stored one.
  const now = new Date(serviceTime())
  // The new window starts as an empty document that this page may write to. Browsers commonly
  // propose its title as the file name when it is saved as PDF.
  paper.document.title = `Declaración Responsable · ${issuer.razon_social}`
  paper.document.documentElement.lang = 'es'
  render(look, paper.document.head)
  // The button's handler is code of this page, so it is given `paper.print()`: a plain `print()`
  // would print the admin panel. lit puts the issuer's values in as text, so a name with '<' or
  // '&' appears as typed.
  render(
    declaration(issuer, now, () => paper.print()),
    paper.document.body,
  )
  // Runs once the document is drawn, whether or not it is then printed. Each generation overwrites
  // the date of the one before.
  return changeRestaurant(() => ({ declaracion_responsable_firmada_el: now.toISOString() }))
}

// ---------------------------------------------------------------- the document

const look = html`
  <meta name="viewport" content="width=device-width, initial-scale=1" />
  <style>
    body {
      max-width: 46rem;
      margin: 0 auto;
      padding: 2rem 1.25rem;
      font: 1rem/1.55 Georgia, serif;
      color: #111;
      overflow-wrap: anywhere;
    }
    h1 {
      margin: 0;
      font-size: 1.35rem;
      text-align: center;
    }
    h1 + p {
      margin: 0.25rem 0 1.5rem;
      text-align: center;
    }
    section {
      margin: 1rem 0;
      padding: 0.75rem 1rem;
      border: 1px solid #999;
    }
    h2 {
      margin: 0 0 0.35rem;
      font-size: 1rem;
    }
    section p {
      margin: 0;
    }
    li {
      margin: 0.35rem 0;
    }
    .signatures {
      display: grid;
      grid-template-columns: 1fr 1fr;
      gap: 2rem;
      margin: 5rem 0 2rem;
      break-inside: avoid;
    }
    .signatures p {
      margin: 0;
      padding-top: 0.5rem;
      border-top: 1px solid #111;
    }
    small {
      display: block;
      color: #444;
    }
    button {
      width: 100%;
      margin-top: 1.5rem;
      padding: 0.9rem;
      font: bold 1rem system-ui;
    }
    @media print {
      body {
        padding: 0;
      }
      button {
        display: none;
      }
    }
  </style>`

/**
 * The keys are printed too, as the bold titles of the list and in the order written here, so
 * renaming or moving one changes the document.
 */
const principles = {
  Integridad:
    'los registros emitidos no se pueden modificar ni borrar; la cadena de huellas permite comprobarlo.',
  Trazabilidad:
    'cada registro se encadena con el anterior de la misma serie mediante una huella SHA-256 de su información relevante y de la huella del registro anterior.',
  Conservación: 'los registros se guardan completos durante el plazo legal de prescripción tributaria.',
  Inalterabilidad:
    'un registro emitido no cambia; un error se corrige con un registro rectificativo que hace referencia al corregido.',
  Accesibilidad:
    'los registros se pueden entregar a la Administración tributaria, cuando los requiera, en forma legible.',
  Legibilidad:
    'el obligado tributario y la AEAT pueden leer y auditar los registros en formatos normalizados.',
}

/**
 * Takes all that varies as arguments and reads neither the form nor the row. It is rendered once,
 * so later typing in the dialog does not alter a document already open.
 */
function declaration(
  { nif, razon_social, direccion }: Pick<Issuer, 'nif' | 'razon_social' | 'direccion'>,
  now: Date,
  print: () => void,
) {
  // Gives a date such as '05 de marzo de 2026', used both in the closing sentence and beside the
  // signature so that the two agree.
  const date = now.toLocaleDateString('es-ES', { day: '2-digit', month: 'long', year: 'numeric' })
  return html`
    <h1>DECLARACIÓN RESPONSABLE DE CUMPLIMIENTO</h1>
    <p>Sistemas informáticos de facturación · RD 1007/2023</p>
    <section>
      <h2>Obligado tributario (Restaurante)</h2>
      <p>${razon_social}</p>
      <p>NIF/CIF: ${nif}</p>
      ${direccion ? html`<p>Domicilio: ${direccion}</p>` : nothing}
    </section>
    <section>
      <h2>Sistema Informático de Facturación (SIF)</h2>
      <p>Zantivo · Cashier Panel</p>
      <p>Fabricante: Zantivo KAV</p>
      <p>Versión: 2026.04</p>
    </section>
    <p>
      El obligado tributario arriba indicado <b>DECLARA RESPONSABLEMENTE</b> que el sistema informático de facturación que
      utiliza cumple lo dispuesto en el artículo 29.2.j) de la Ley 58/2003, General Tributaria, y en el reglamento aprobado
      por el Real Decreto 1007/2023, según estos principios:
    </p>
    <ul>
      ${Object.entries(principles).map(([title, words]) => html`<li><b>${title}:</b> ${words}</li>`)}
    </ul>
    <p>Y para que así conste, se expide la presente declaración en ${date}.</p>
    <div class="signatures">
      <p>Firma del obligado tributario</p>
      <p>Fecha: ${date}</p>
    </div>
    <small>Este documento ha sido generado automáticamente por Zantivo con los datos configurados por el obligado tributario.</small>
    <small>Debe firmarse y conservarse. Este documento no se envía automáticamente a AEAT.</small>
    <button @click=${print}>Imprimir / Guardar como PDF</button>`
}
