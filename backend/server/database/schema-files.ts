/** What the files of `backend/schema` say. */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'

const folder = join(import.meta.dirname, '../../schema')

export interface Schema {
  statements: string[]
  /** In their order; the first one is number 1. */
  changes: string[]
}

export function readFiles(files: string[]): Schema {
  const changes = files.filter(file => file.startsWith('changes/'))
  const misplaced = changes.find((file, place) => Number.parseInt(file.slice(8), 10) !== place + 1)
  if (misplaced) throw new Error(`${misplaced}: two changes have the same number, or one is missing`)
  const read = (file: string) => readFileSync(join(folder, file), 'utf8')
  return {
    statements: statementsOf(
      files
        .filter(file => !changes.includes(file))
        .map(read)
        .join('\n'),
    ),
    changes: changes.map(read),
  }
}

/** All that lie there, in their order. */
export const filesThere = () =>
  readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .map(file => file.replaceAll('\\', '/'))
    .filter(file => /^(changes\/)?\d+_.*\.sql$/.test(file))
    .sort()

/** Takes a script apart at its semicolons, and leaves out the comments between them. */
function statementsOf(script: string): string[] {
  const pieces = /--[^\n]*|\/\*.*?\*\/|(\$\w*\$).*?\1|'[^']*'|"[^"]*"|[\w\s]+|./gs
  const statements = ['']
  for (const [piece] of script.matchAll(pieces)) {
    if (piece === ';') statements.push('')
    else if (!/^(--|\/\*)/.test(piece)) statements[statements.length - 1] += piece
  }
  return statements.map(statement => statement.trim()).filter(statement => statement !== '')
}
