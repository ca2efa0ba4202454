/** Faults that the evenings find and nobody has mended yet. The list may only shrink. */
export const knownFaults: Record<string, RegExp> = {}
