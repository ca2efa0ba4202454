/** An amount as people type it: "12,5", "12.50", "1.250,00", "1.250". Nothing when it is none. */
export function typedAmount(text: string, decimals = 2): number | undefined {
  const compact = text.replace(/[\s€]/g, '')
  const thousands = /^\d{1,3}(\.\d{3})+(,\d*)?$/.test(compact)
  // where money has thousandths, a page writes "1.250" for one and a quarter
  const isFraction = decimals === 3 && /^\d+\.\d+$/.test(compact)
  const plain = (thousands && !isFraction ? compact.replaceAll('.', '') : compact).replace(',', '.')
  return /^\d+(\.\d*)?$/.test(plain) ? Number(plain) : undefined
}
