/** Lazy loading: what opens over the menu (sheets.ts) comes right after the first screen, so that no tap waits for the line. */
export const bringSheets = () => import('./sheets.ts')
