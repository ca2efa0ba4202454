/** The ZIP that the accountant gets: the three books, the documents as they were received, and a text that says what is in it. */
import { zip } from 'fflate'
import { type BookMoney, outcome, type QuarterSums, type UndatedExpense, type Voucher } from './books.ts'

/**
 * Finished workbooks, which go into the ZIP byte for byte.
 */
interface Books {
  recibidas: Uint8Array
  emitidas: Uint8Array
  resumen: Uint8Array
}

interface Package {
  year: number
  quarter: number
  books: Books
  sums: QuarterSums
  vouchers: { voucher: Voucher; content: Uint8Array }[]
}

/**
 * Quarter 2 of 2025 gives "Q2_2025". The ZIP, the books and the folder of vouchers share this part
 * of their names.
 */
const quarterName = (year: number, quarter: number) => `Q${quarter}_${year}`
export const packageName = (year: number, quarter: number) =>
  `Zantivo_Cierre_${quarterName(year, quarter)}.zip`

/**
 * Rejects with the error of `zip` if packing fails, so a caller gets either the whole ZIP or none.
 */
export function packQuarter({ year, quarter, books, sums, vouchers }: Package): Promise<Uint8Array> {
  const name = quarterName(year, quarter)
  const folder: Record<string, Uint8Array> = {}
  // Each name is checked against the folder as filled so far. Without that, a second voucher of
  // the same name would replace the first. The order of the vouchers decides which one keeps the
  // plain name.
  for (const { voucher, content } of vouchers)
    folder[freeName(voucherName(voucher, sums.dinero.decimales), folder)] = content
  const files = {
    [`Libro_Facturas_Recibidas_${name}.xlsx`]: books.recibidas,
    [`Libro_Facturas_Emitidas_${name}.xlsx`]: books.emitidas,
    [`Resumen_${sums.dinero.impuesto}_${name}.xlsx`]: books.resumen,
    [`soportes_${name}`]: folder,
    'LEEME.txt': new TextEncoder().encode(contents(year, quarter, sums, vouchers.length)),
  }
  // all of it is compressed already
  return new Promise((resolve, reject) =>
    zip(files, { level: 0 }, (error, packed) => (error ? reject(error) : resolve(packed))),
  )
}

/** "2025-05-03_L_cteos_Norte_S_L__125.50.pdf" */
function voucherName({ archivo_url, proveedor, fecha, total }: Voucher, decimals: number) {
  // Accents, spaces, dots and slashes all become "_", so a supplier's name can't open another
  // folder within the ZIP. One without a name, or with an empty one, is filed as "sin_prov".
  const supplier = (proveedor || 'sin_prov').replace(/[^A-Za-z0-9]/g, '_').slice(0, 30)
  // Takes one to five letters or digits after the last dot and skips a query or fragment:
  // "ticket.pdf?v=2" gives "pdf". An address that ends otherwise counts as "jpg".
  const extension = archivo_url.match(/\.([A-Za-z0-9]{1,5})(?:[?#][^/]*)?$/)?.[1] ?? 'jpg'
  return `${fecha || 'sin_fecha'}_${supplier}_${(total ?? 0).toFixed(decimals)}.${extension}`
}

/** Two tickets of one day may cost the same. Capitals make no difference on many computers. */
function freeName(name: string, taken: Record<string, unknown>) {
  const names = new Set(Object.keys(taken).map(one => one.toLowerCase()))
  let free = name
  // Each try starts from the original name, so a third "a.pdf" becomes "a_3.pdf" and not
  // "a_2_3.pdf". The name must end in an extension, as those of `voucherName` do: without one the
  // replacement changes nothing and the loop never ends.
  for (let count = 2; names.has(free.toLowerCase()); count++) free = name.replace(/(\.\w+)$/, `_${count}$1`)
  return free
}

const months = ['Ene-Mar', 'Abr-Jun', 'Jul-Sep', 'Oct-Dic']

/**
 * The names of the files are spelled out here and in `packQuarter`, so a change to one has to be
 * made in the other.
 */
function contents(year: number, quarter: number, sums: QuarterSums, files: number) {
  const name = quarterName(year, quarter)
  const { impuesto: tax, ...money } = sums.dinero
  // Pads the label to 26 characters so that the amounts start in one column. "  IVA Soportado
  // Deducible:" fills all 26 and would touch its amount, which is why that line is written without
  // this helper.
  const amount = (label: string, value: number) => `${`  ${label}:`.padEnd(26)}${written(value, money)}`
  return [
    `CIERRE DE TRIMESTRE — ${name} (${months[quarter - 1]})`,
    '',
    `Periodo: ${sums.desde} al ${sums.hasta}`,
    '',
    'CONTENIDO:',
    `  - Libro_Facturas_Recibidas_${name}.xlsx (${sums.recibidas_count} facturas)`,
    `  - Libro_Facturas_Emitidas_${name}.xlsx  (${sums.emitidas_count} facturas)`,
    `  - Resumen_${tax}_${name}.xlsx`,
    `  - soportes_${name}/  (${files} archivos originales)`,
    '',
    `RESUMEN ${tax}:`,
    amount(`${tax} Soportado`, sums.iva_soportado),
    `  ${tax} Soportado Deducible: ${written(sums.iva_soportado_deducible, money)}`,
    amount(`${tax} Repercutido`, sums.iva_repercutido),
    `  ${'─'.repeat(25)}`,
    `${amount('RESULTADO', sums.resultado)} ${outcome(sums.resultado).toUpperCase()}`,
    ...undated(sums.sin_fecha, money),
    '',
    'Generado automáticamente por Zantivo Lite.',
  ].join('\n')
}

type Money = Pick<BookMoney, 'simbolo' | 'decimales'>

const written = (amount: number, { simbolo, decimales }: Money) => `${amount.toFixed(decimales)} ${simbolo}`

/**
 * An empty list adds no lines at all, not even the heading. An expense without a total is shown as
 * 0.
 */
const undated = (expenses: UndatedExpense[], money: Money) =>
  expenses.length
    ? [
        '',
        'FACTURAS RECIBIDAS SIN FECHA (no cuentan en ningún trimestre hasta que la tengan):',
        ...expenses.map(
          ({ proveedor, numero, total }) =>
            `  - ${[proveedor || 'Sin proveedor', numero].filter(Boolean).join(' · ')}: ${written(total ?? 0, money)}`,
        ),
      ]
    : []
