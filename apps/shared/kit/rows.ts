/** Stores what a form holds as a row of a table, and deletes rows. */
import type { NewRows, Rows } from '../../../domain/rows.ts'
import { backendClient } from '../backend/index.ts'
import type { TableName } from '../backend/rows.ts'
import { confirmDelete } from '../confirm.ts'
import { showToast } from '../toast.ts'
import { once } from './busy.ts'

/**
 * Adds a row, or writes into `row` what is different from when it was read: somebody else may have changed the rest
 * since. Texts lose the blanks around them, and an empty one is stored as null.
 */
export async function saveRow<Name extends TableName>(
  table: Name,
  row: (Partial<Rows[Name]> & { id: string }) | undefined,
  values: NewRows[Name],
) {
  const changes = changesOf(row ?? {}, values)
  if (!row) return add(table, changes)
  if (!Object.keys(changes).length) return { error: null }
  return rowsOf(table).update(changes).eq('id', row.id)
}

/** A row whose first answer was lost is there already. It then takes what has been changed since. */
async function add(table: TableName, row: Record<string, unknown>) {
  const answer = await rowsOf(table).insert(row as NewRows['employees'])
  if (answer.error?.code !== '23505' || !answer.error.message.includes(`${table}_pkey`)) return answer
  const { id, local_id, ...changes } = row
  return rowsOf(table)
    .update(changes)
    .eq('id', id as string)
}

/** Asks `question`, deletes the row and reads its list anew. Answers whether it is gone; why not is told here. */
export async function deleteRow(
  table: TableName,
  id: string,
  question: string,
  list: { load: () => Promise<void> },
) {
  if (!(await confirmDelete(question))) return false
  return once(id, async () => {
    const { error } = await rowsOf(table).delete().eq('id', id)
    if (error) showToast(`Error: ${error.message}`, 'error')
    await list.load()
    return !error
  })
}

/** The compiler cannot tell that a table it does not know yet has an id. */
const rowsOf = (table: TableName) => backendClient.from(table as 'employees')

/** The values that are not those of the row, as they are stored. Some columns hold an empty text for nothing. */
export function changesOf(row: object, values: object): Record<string, unknown> {
  const before = row as Record<string, unknown>
  const worthOf = (value: unknown) => JSON.stringify(value === '' ? null : (value ?? null))
  const stored = Object.entries(values).map(([column, value]) => [
    column,
    typeof value === 'string' ? value.trim() || null : value,
  ])
  return Object.fromEntries(stored.filter(([column, value]) => worthOf(value) !== worthOf(before[column])))
}
