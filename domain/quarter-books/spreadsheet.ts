/** Tables as a workbook (.xlsx). Its cells have types: amounts add up in every language, and no text is ever a formula. */
import { strToU8, zip } from 'fflate'

/** A text, an amount, a rate in per cent, or a day at midnight UTC. */
export type Cell = string | number | { rate: number } | Date | null

interface Sheet {
  name: string
  /** Of the currency. */
  decimals?: number
  /** Each column's title and its width in letters. */
  columns: [title: string, width: number][]
  rows: Cell[][]
  /** Stands in bold below the others. */
  total?: Cell[]
}

const looks = { plain: 0, bold: 1, amount: 2, boldAmount: 3, day: 4 }

export function workbook({ name, decimals = 2, columns, rows, total }: Sheet): Promise<Uint8Array> {
  const titles = rowOf(
    columns.map(([title]) => title),
    true,
  )
  const widths = columns.map(
    ([, width], place) => `<col min="${place + 1}" max="${place + 1}" width="${width}" customWidth="1"/>`,
  )
  const sheet = [
    `${xml}<worksheet xmlns="${main}"><sheetViews><sheetView workbookViewId="0"><pane ySplit="1" topLeftCell="A2" activePane="bottomLeft" state="frozen"/></sheetView></sheetViews><cols>${widths.join('')}</cols><sheetData>`,
    titles,
    ...rows.map(row => rowOf(row)),
    total ? rowOf(total, true) : '',
    '</sheetData></worksheet>',
  ]
  const files = {
    '[Content_Types].xml': contentTypes,
    '_rels/.rels': relations([['officeDocument', 'xl/workbook.xml']]),
    'xl/workbook.xml': `${xml}<workbook xmlns="${main}" xmlns:r="${office}"><sheets><sheet name="${escaped(name)}" sheetId="1" r:id="rId1"/></sheets></workbook>`,
    'xl/_rels/workbook.xml.rels': relations([
      ['worksheet', 'worksheets/sheet1.xml'],
      ['styles', 'styles.xml'],
    ]),
    'xl/styles.xml': styles(decimals ? 4 : 3),
    'xl/worksheets/sheet1.xml': sheet.join(''),
  }
  const contents = Object.entries(files).map(([path, content]) => [path, strToU8(content)])
  return new Promise((resolve, reject) =>
    zip(Object.fromEntries(contents), (error, packed) => (error ? reject(error) : resolve(packed))),
  )
}

const rowOf = (cells: Cell[], isBold = false) =>
  `<row>${cells.map(cell => cellOf(cell, isBold)).join('')}</row>`

function cellOf(cell: Cell, isBold: boolean) {
  if (cell === null || cell === '') return '<c/>'
  if (typeof cell === 'number') return `<c s="${isBold ? looks.boldAmount : looks.amount}"><v>${cell}</v></c>`
  if (cell instanceof Date)
    return `<c s="${looks.day}"><v>${cell.getTime() / 86_400_000 + daysUntil1970}</v></c>`
  if (typeof cell === 'object') return `<c><v>${cell.rate}</v></c>`
  return `<c s="${isBold ? looks.bold : looks.plain}" t="inlineStr"><is><t xml:space="preserve">${escaped(cell)}</t></is></c>`
}

/** Spreadsheets count the days from the end of 1899. */
const daysUntil1970 = 25_569

/** Escapes a text for XML, without letters that XML cannot hold and those too many for a cell: no program would open the file. */
const escaped = (text: string) =>
  text
    .slice(0, 32_000)
    .replace(/[^\t\n\r\u{20}-\u{D7FF}\u{E000}-\u{FFFD}\u{10000}-\u{10FFFF}]/gu, '')
    .replace(/[&<>"]/g, letter => `&#${letter.charCodeAt(0)};`)

const xml = '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n'
const schemas = 'http://schemas.openxmlformats.org'
const main = `${schemas}/spreadsheetml/2006/main`
const office = `${schemas}/officeDocument/2006/relationships`

const relations = (parts: [kind: string, path: string][]) =>
  `${xml}<Relationships xmlns="${schemas}/package/2006/relationships">${parts
    .map(
      ([kind, path], place) =>
        `<Relationship Id="rId${place + 1}" Type="${office}/${kind}" Target="${path}"/>`,
    )
    .join('')}</Relationships>`

const types = 'application/vnd.openxmlformats-officedocument.spreadsheetml'
const contentTypes = `${xml}<Types xmlns="${schemas}/package/2006/content-types"><Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/><Override PartName="/xl/workbook.xml" ContentType="${types}.sheet.main+xml"/><Override PartName="/xl/worksheets/sheet1.xml" ContentType="${types}.worksheet+xml"/><Override PartName="/xl/styles.xml" ContentType="${types}.styles+xml"/></Types>`

/**
 * In the order of `looks`. The formats 3 and 4 are amounts without and with cents, 14 is a day, as the reader's own language writes
 * them.
 */
const styles = (amount: number) =>
  `${xml}<styleSheet xmlns="${main}"><fonts count="2"><font><sz val="11"/><name val="Calibri"/></font><font><b/><sz val="11"/><name val="Calibri"/></font></fonts><fills count="2"><fill><patternFill patternType="none"/></fill><fill><patternFill patternType="gray125"/></fill></fills><borders count="1"><border><left/><right/><top/><bottom/><diagonal/></border></borders><cellStyleXfs count="1"><xf numFmtId="0" fontId="0" fillId="0" borderId="0"/></cellStyleXfs><cellXfs count="5">${[
    [0, 0],
    [0, 1],
    [amount, 0],
    [amount, 1],
    [14, 0],
  ]
    .map(
      ([format, font]) =>
        `<xf numFmtId="${format}" fontId="${font}" fillId="0" borderId="0" xfId="0" applyNumberFormat="1" applyFont="1"/>`,
    )
    .join(
      '',
    )}</cellXfs><cellStyles count="1"><cellStyle name="Normal" xfId="0" builtinId="0"/></cellStyles></styleSheet>`
