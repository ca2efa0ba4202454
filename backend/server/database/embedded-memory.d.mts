/** Postgres as a program for memory that threads share. */
export function program(): Promise<object>
