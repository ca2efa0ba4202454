/** This version's schema as its files say it, and the numbered changes that bring older data to it. */
import { createHash } from 'node:crypto'
import { schemaFiles } from '../../schema/files.ts'
import { readFiles, type Schema } from './schema-files.ts'

/** Where another version was unpacked too, files of its own lie beside ours: they are not read. */
export const readSchema = () => readFiles(schemaFiles)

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

let ours: Version | undefined

/** This version's own. Its files stay as they are while it runs. */
export const ownVersion = () => (ours ??= versionOf(readSchema()))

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
