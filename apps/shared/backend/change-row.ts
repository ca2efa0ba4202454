/** Changes to rows that several devices write: nobody overwrites what another has just stored. */
import type { Changes, Rows } from '../../../domain/rows.ts'
import { backendClient } from './index.ts'
import type { BackendError } from './request.ts'
import type { Answer, TableName } from './rows.ts'

/** Tables whose rows count their changes. */
export type Versioned = {
  [Name in TableName]: Rows[Name] extends { id: string; version: number } ? Name : never
}[TableName]

const tries = 8

/**
 * Reads the row afresh, applies `change` and writes the result only if nobody wrote meanwhile; else once more.
 * `change` may run several times. When it answers null there is nothing to do, and the row comes back as it is.
 */
export async function changeRow<Name extends Versioned>(
  table: Name,
  id: string,
  change: (row: Rows[Name]) => Changes[Name] | null,
): Promise<Answer<Rows[Name]>> {
  // every versioned table has these two columns, which the compiler cannot tell of a table it does not know yet
  const rows = backendClient.from(table as 'mesas')
  let refused = -1
  for (let attempt = 0; attempt < tries; attempt++) {
    const read = await rows.select().eq('id', id).single()
    if (read.error) return read
    // the row stands as it was, so it was not another device that kept the change out
    if (read.data.version === refused) return { data: null, error: notAllowed, count: null }
    const changes = change(read.data as unknown as Rows[Name])
    if (!changes) return read as unknown as Answer<Rows[Name]>
    const written = await rows
      .update(changes as Changes['mesas'])
      .eq('id', id)
      .eq('version', read.data.version)
      .select()
      .maybeSingle()
    // two devices waited for each other, and this one was sent away
    if (written.error?.code === '40P01') continue
    if (written.error) return written
    if (written.data) return written as unknown as Answer<Rows[Name]>
    refused = read.data.version
  }
  return { data: null, error: tooBusy, count: null }
}

const failure = (code: string, message: string): BackendError => ({
  code,
  message,
  details: null,
  hint: null,
})
const notAllowed = failure('42501', 'No tienes permiso para hacer este cambio.')
const tooBusy = failure('40001', 'Otros dispositivos están cambiando lo mismo. Inténtalo de nuevo.')
