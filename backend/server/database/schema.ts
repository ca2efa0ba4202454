/** This version's schema as its files say it, and the numbered changes that bring older data to it. */
import { createHash } from 'node:crypto'
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { schemaFiles } from '../../../domain/rows.ts'

const folder = join(import.meta.dirname, '../../schema')

export interface Schema {
  statements: string[]
  /** In their order; the first one is number 1. */
  changes: string[]
}

/** Another version that was unpacked over this one, or under it, has left files of its own there: they are not read. */
export function readSchema(files = schemaFiles): Schema {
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

/** All that lie in the folder, in their order. `npm run types` writes them down as this version's. */
export const schemaFilesThere = () =>
  readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .map(file => file.replaceAll('\\', '/'))
    .filter(file => /^(changes\/)?\d+_.*\.sql$/.test(file))
    .sort()

/** For which version data are ready. */
export interface Version {
  version: string
  tables: string
  /** The last numbered change that they have been through. */
  change: number
}

export function versionOf({ statements, changes }: Schema): Version {
  return {
    // a change of the rows alone makes another version too
    version: fingerprint([...statements, `${changes.length}`]),
    // in whichever file or order they stand
    tables: fingerprint(statements.filter(holdsData).sort()),
    change: changes.length,
  }
}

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

/** Makes or fills what data lie in. All other statements can be said again on a database that has data. */
export const holdsData = (statement: string) =>
  /^(create (unlogged )?table|create (unique )?index|create (schema|type|domain|sequence)|insert|update|alter)\b/i.test(
    statement,
  ) && !/^alter (default privileges|table \S+ enable row level security)/i.test(statement)

/** Changes with what the statements do, not with their comments and layout. */
function fingerprint(statements: string[]) {
  const meaning = statements.map(statement => statement.replace(/--.*/g, '').replace(/\s+/g, ' '))
  return createHash('sha256').update(meaning.join(';\n')).digest('hex').slice(0, 16)
}
