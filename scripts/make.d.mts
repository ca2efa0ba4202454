/** For whoever calls it from a test. */
export function installPackages(): Promise<void>
export function buildPages(): Promise<void>
