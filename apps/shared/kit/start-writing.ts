/** For `ref` on a field that appears in what is open already: `autofocus` works only in a page or dialog that opens. */
export const startWriting = (field?: Element) =>
  // it is not on the page yet when it is made
  queueMicrotask(() => (field as HTMLElement | undefined)?.focus())
