/** Makes the database ready for this version: fills an empty one, brings the data of an earlier version forward. */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { SettingsError } from '../settings.ts'
import { putAside, removeCopy, removeOldCopies } from './copies.ts'
import type { Driver, Query } from './index.ts'
import { holdsData, ownVersion, readSchema, type Version, versionOf } from './schema.ts'
import type { Schema } from './schema-files.ts'

/** The first version that was given out did not count its changes yet. */
const firstRelease = 'd2d2fda9242fc4dd'

/** `dataDir` is the embedded database's, which is copied first; a Postgres server has backups of its own. */
export async function prepareDatabase(driver: Driver, dataDir: string | null, given?: Schema) {
  const ours = given ? versionOf(given) : ownVersion()
  const stored = await storedVersion(driver)
  if (stored?.version === ours.version) return
  if (stored) refuseForeign(stored, ours)
  const schema = given ?? readSchema()
  const isOld = stored !== null && stored.change < ours.change
  if (isOld) console.log('Los datos son de una versión anterior de Zantivo. Se ponen al día…')
  const copy = isOld && dataDir ? await putAside(driver, dataDir, `before-${stored.change + 1}`) : null
  try {
    await driver.run(`set local statement_timeout = 0;
      select pg_advisory_xact_lock(${lock});
      set local lock_timeout = '${patienceSeconds}s';
      ${stored ? forwardScript(stored, schema) : schema.statements.join(';\n')};
      delete from private.schema_version;
      insert into private.schema_version (version, tables, change, made_on)
      values ('${ours.version}', '${ours.tables}', ${ours.change}, clock_timestamp());
      select pg_notify('schema', '');`)
  } catch (error) {
    // another process on the server that started at the same time was first
    if (!dataDir && (await storedVersion(driver))?.version === ours.version) return
    if (copy) removeCopy(copy)
    throw stored ? asForwardError(error as DatabaseError) : asFirstStartError(error as DatabaseError)
  }
  if (copy) removeOldCopies(copy)
  if (isOld) console.log(`Los datos están al día.${copy ? ` Como estaban quedan en ${copy}.` : ''}`)
}

/** Tells when a newer version has brought the data forward: then an older process must leave them alone. */
export async function onNewerVersion(
  { withAllRights, listen }: Pick<Driver, 'withAllRights' | 'listen'>,
  tell: () => void,
) {
  const { version } = ownVersion()
  const look = async () => {
    try {
      if ((await storedVersion({ withAllRights }))?.version !== version) tell()
    } catch {
      // a database that has just come back may not answer yet, or go away once more
      setTimeout(look, 1000).unref()
    }
  }
  await listen('schema', look, look)
}

const lock = 7202701

/** Whoever works on the tables is waited for, and everybody else waits meanwhile. */
const patienceSeconds = 30

/**
 * What holds no data is taken down and put up again from the schema's files. The numbered changes find the tables bare:
 * no trigger answers to what they do, and no function that they would use changes under them later.
 */
function forwardScript(stored: Version, { statements, changes }: Schema) {
  const takeDown = readFileSync(join(import.meta.dirname, 'take-down.sql'), 'utf8')
  return [
    `do $$ begin
      if not exists (select from private.schema_version where version = '${stored.version}') then
        raise 'another process was first';
      end if;
    end $$;
    set constraints all immediate;`,
    takeDown,
    ...changes.slice(stored.change),
    takeDown,
    ...statements
      .filter(statement => !holdsData(statement))
      .map(statement => `${statement.replace(/^create (function|procedure)/i, 'create or replace $1')};`),
  ].join(';\n')
}

export async function storedVersion({
  withAllRights,
}: Pick<Driver, 'withAllRights'>): Promise<Version | null> {
  for (;;) {
    const found = await withAllRights(async query => {
      const [{ free }] = await query<{ free: boolean }>(
        `select pg_try_advisory_xact_lock_shared(${lock}) as free`,
      )
      return free && { stored: await readVersion(query) }
    })
    if (found) return found.stored
    // a process that is at it may take longer than any question
    await pause(300)
  }
}

async function readVersion(query: Query): Promise<Version | null> {
  const [found] = await query<{ ours: string | null }>(
    `select to_regclass('private.schema_version')::text as ours`,
  )
  if (!found.ours) return null
  const [{ stored }] = await query<{ stored: Version }>(
    'select to_jsonb(v) as stored from private.schema_version v',
  )
  return stored.version === firstRelease ? { ...stored, change: 0 } : stored
}

function refuseForeign(stored: Version, ours: Version) {
  if (stored.change < ours.change) return
  if (stored.change === ours.change && stored.tables === ours.tables) return
  const whose = stored.change > ours.change ? 'una versión más nueva de Zantivo' : 'otra versión de Zantivo'
  throw new SettingsError(
    `Los datos son de ${whose}. No se han tocado. ` +
      'Arranca con la versión que los creó, o indica otra carpeta en DATA_DIR u otra base en DATABASE_URL.',
  )
}

interface DatabaseError extends Error {
  code?: string
}

const reasons: Record<string, string> = {
  // the embedded database has ended
  '': 'la base de datos se ha parado, quizá porque el disco está lleno',
  '53100': 'el disco está lleno',
  '55P03': 'otro programa los está usando; detenlo y vuelve a arrancar',
  '40P01': 'otro programa los está usando; detenlo y vuelve a arrancar',
}

const asForwardError = ({ code = '', message }: DatabaseError) =>
  new SettingsError(
    `No se han podido poner al día los datos: ${reasons[code] ?? message}. ` +
      'Todo está como antes: puedes seguir con la versión anterior de Zantivo.',
  )

function asFirstStartError(error: DatabaseError) {
  if (error.code !== '42501') return error
  return new SettingsError(
    error.message.includes('zantivo_')
      ? 'DATABASE_URL: en este servidor Postgres hay otra instalación de Zantivo, con otro usuario. Da a este los roles de ' +
          'las dos, como administrador: GRANT zantivo_anon, zantivo_account, zantivo_staff TO <usuario>;'
      : 'DATABASE_URL: el usuario no puede preparar la base de datos: tiene que ser su dueño y poder crear roles (CREATEROLE).',
  )
}
