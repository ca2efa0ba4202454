export function postgresPrograms(): string | null

export function startPostgres(
  programs: string,
  settings?: Record<string, string | number>,
): Promise<{ url: string; stop(): Promise<void> }>
