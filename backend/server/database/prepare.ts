/** Fills an empty database with the schema, and refuses one that another version of the schema made. */
import { createHash } from 'node:crypto'
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { SettingsError } from '../settings.ts'
import type { Driver } from './index.ts'

const folder = join(import.meta.dirname, '../../schema')

/** The schema's files in the order of their names. */
function schemaScript() {
  const files = readdirSync(folder).filter(name => name.endsWith('.sql'))
  return files
    .sort()
    .map(name => readFileSync(join(folder, name), 'utf8'))
    .join('\n')
}

/** Changes with what the schema does, not with its comments and layout. */
export function schemaVersion() {
  const meaning = schemaScript()
    .replace(/--.*|\/\*.*?\*\//g, '')
    .replace(/\s+/g, ' ')
  return createHash('sha256').update(meaning).digest('hex').slice(0, 16)
}

export async function prepareDatabase(driver: Driver) {
  const version = schemaVersion()
  const stored = await storedVersion(driver)
  if (stored === version) return
  if (stored !== null)
    throw new SettingsError(
      `Los datos son de otra versión del esquema (${stored}, aquí ${version}). No se han tocado. ` +
        'Arranca con la versión de Zantivo que los creó, o indica otra carpeta en DATA_DIR u otra base en DATABASE_URL.',
    )
  try {
    await driver.run(`select pg_advisory_xact_lock(7202701);
      ${schemaScript()}
      insert into private.schema_version (version) values ('${version}');`)
  } catch (error) {
    if ((error as { code?: string }).code === '42501')
      throw new SettingsError(
        'DATABASE_URL: el usuario no puede preparar la base de datos: tiene que ser su dueño y poder crear roles (CREATEROLE).',
      )
    // another process that started on the same empty database was first
    if ((await storedVersion(driver)) !== version) throw error
  }
}

async function storedVersion(driver: Driver): Promise<string | null> {
  return driver.own(async query => {
    const [found] = await query<{ ours: string | null }>(
      `select to_regclass('private.schema_version')::text as ours`,
    )
    if (!found.ours) return null
    const [row] = await query<{ version: string }>('select version from private.schema_version')
    return row?.version ?? null
  })
}
