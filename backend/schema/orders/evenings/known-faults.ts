/** Faults that the evenings find and nobody has mended yet. The list may only shrink. */
export const knownFaults: Record<string, RegExp> = {
  'New guests order on the bill of those who have paid and left, or find the cart of those who have only scanned the code':
    /who have left|^nobody saw: .* unsent/,
}
