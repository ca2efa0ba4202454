/**
 * Types for TypeScript callers: the folder found here, once checked for null, goes to
 * `startPostgres`.
 */
export function postgresPrograms(): string | null

export function startPostgres(
  programs: string,
  settings?: Record<string, string | number>,
): Promise<{
  url: string
  pid(): number
  goAway(signal: 'SIGINT' | 'SIGQUIT' | 'SIGKILL'): Promise<void>
  comeBack(): Promise<void>
  stop(): Promise<void>
}>
