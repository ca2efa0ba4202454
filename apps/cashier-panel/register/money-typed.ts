/** An amount as people type it: "12,5", "12.50", "1.250,00", "1.250". Nothing when it is none. */
export function typedAmount(text: string): number | undefined {
  const compact = text.replace(/[\s€]/g, '')
  const thousands = /^\d{1,3}(\.\d{3})+(,\d*)?$/.test(compact)
  const plain = (thousands ? compact.replaceAll('.', '') : compact).replace(',', '.')
  return /^\d+(\.\d*)?$/.test(plain) ? Number(plain) : undefined
}
