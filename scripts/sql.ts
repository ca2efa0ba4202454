/**
 * Asks the service's database something by hand: `npx tsx scripts/sql.ts "select nombre from locales"`. While the service runs on the
 * embedded database nobody else opens it.
 */
import { openDatabase } from '../backend/server/database/open.ts'
import { readEnvFile, readSettings } from '../backend/server/settings.ts'

readEnvFile()
const db = await openDatabase(readSettings())
try {
  console.table(await db.withAllRights(query => query(process.argv[2])))
} finally {
  await db.close()
}
