/** Opens the database that the settings name, ready for this version. Every question goes under its caller's role. */
import { schemaFiles } from '../../schema/files.ts'
import type { Settings } from '../settings.ts'
import { clearOldDemo } from './afresh.ts'
import { openEmbedded } from './embedded.ts'
import { type Caller, type Database, turnOf } from './index.ts'
import { prepareDatabase } from './prepare.ts'
import { filesThere } from './schema-files.ts'
import { openServer } from './server.ts'

const takeOnRole = ({ role, claims, tableToken, address }: Caller) => ({
  sql: `select set_config('role', $1, true), set_config('request.claims', $2, true),
    set_config('request.table_token', $3, true), set_config('request.address', $4, true),
    access.refuse_ended_sign_in()`,
  values: [`zantivo_${role}`, JSON.stringify(claims), tableToken ?? '', address ?? ''],
  prepared: true,
})

/** `dev`: the demo's data are made anew when the schema's files have changed their tables. */
export async function openDatabase(settings: Settings, dev = false): Promise<Database> {
  const driver = settings.databaseUrl
    ? await openServer(settings.databaseUrl, { connections: settings.databaseConnections })
    : await openEmbedded(settings.dataDir)
  tellOfForeignFiles()
  try {
    const dataDir = settings.databaseUrl ? null : settings.dataDir
    if (dev) await clearOldDemo(driver, dataDir)
    await prepareDatabase(driver, dataDir)
  } catch (error) {
    // a full disk may have ended it already
    await driver.close().catch(() => {})
    throw error
  }
  return {
    ...driver,
    as: (caller, work) =>
      driver.withAllRights(async query => {
        const { sql, values } = takeOnRole(caller)
        // The work need not wait: in a transaction, what follows a refusal is refused too.
        const [taken, done] = await Promise.allSettled([query(sql, values), work(query)])
        if (taken.status === 'rejected') throw taken.reason
        if (done.status === 'rejected') throw done.reason
        return done.value
      }, turnOf(caller)),
    list: (caller, question, how) =>
      driver.ask(() => [takeOnRole(caller), question()], { ...turnOf(caller, true), ...how }),
  }
}

function tellOfForeignFiles() {
  const foreign = filesThere().filter(file => !schemaFiles.includes(file))
  if (foreign.length)
    console.warn(
      `En backend/schema hay archivos de otra versión, que no se usan: ${foreign.join(', ')}. ` +
        'Si son nuevos, «npm run types» los añade a esta.',
    )
}
