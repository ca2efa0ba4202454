/** The filter of a change feed: `local_id=eq.<id>` or `chat_id=in.(<id>,<id>)`. */
export interface Filter {
  column: string
  values: Set<string>
}

export type Row = Record<string, unknown>

export function readFilter(text: string): Filter | null {
  const [, column, one, several] = /^(\w+)=(?:eq\.(.*)|in\.\((.*)\))$/s.exec(text) ?? []
  if (!column) return null
  return { column, values: new Set(several === undefined ? [one] : several.split(',').map(unquoted)) }
}

const unquoted = (text: string) => text.trim().replace(/^"(.*)"$/s, '$1')

/** A row that leaves the filter concerns its listeners as much as one that enters. */
export function concerns(filter: Filter | null, ...rows: (Row | null)[]) {
  return !filter || rows.some(row => row && filter.values.has(String(row[filter.column])))
}
