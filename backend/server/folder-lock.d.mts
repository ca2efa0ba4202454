/**
 * Types the plain JavaScript lock for callers written in TypeScript.
 */
export function lockFolder(
  folder: string,
  options?: { patience?: number; lost?: () => void },
): Promise<(() => void) | null>
