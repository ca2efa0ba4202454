/** What a staff page knows of its orders and tables: it asks for those that have changed without its having heard of it. */
import type { Functions } from '../../domain/rows.ts'

interface Row {
  id?: string
  version?: number
}

/** `ask` answers the text, or null where there was none. `paths` are its whole lists, and `take` is told of all it reads. */
export function keepUp(
  ask: (path: string, body?: object) => Promise<string | null>,
  p_local_id: string,
  paths: string[],
  take = (_list: string) => {},
) {
  const versions = new Map<string, number>()
  let mark: string | undefined
  const hear = ({ id, version = 0 }: Row) => id && versions.set(id, version)

  async function readRows(path: string) {
    const list = (await ask(path)) ?? '[]'
    take(list)
    for (const row of JSON.parse(list) as Row[]) hear(row)
  }

  async function read() {
    const answer = await ask('/rest/rpc/rpc_novedades', { p_local_id, p_marcas: mark ? [mark] : [] })
    const news = JSON.parse(answer ?? 'null') as Functions['rpc_novedades']['answer']
    if (!news) return
    mark = news.marca
    if (!news.filas) return Promise.all(paths.map(readRows))
    for (const [table, rows] of Object.entries(news.filas)) {
      const unread = Object.entries(rows).filter(
        ([id, version]) => (versions.get(id) ?? -1) < (version ?? -1),
      )
      if (unread.length) await readRows(`/rest/${table}?select=*&id=in.(${unread.map(([id]) => id)})`)
    }
  }
  return { read, hear }
}
