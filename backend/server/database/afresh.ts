/** While developing, the schema's files change faster than data can follow: those of the demo are made anew. */
import { restaurantId } from '../../demo/restaurant.ts'
import { putAside } from './copies.ts'
import type { Driver } from './index.ts'
import { storedVersion } from './prepare.ts'
import { ownVersion } from './schema.ts'

/** Empties a database that holds nothing but the demo restaurant, when its tables are not those of the schema's files. */
export async function clearOldDemo(driver: Driver, dataDir: string | null) {
  const stored = await storedVersion(driver)
  const ours = ownVersion()
  if (!stored || (stored.tables === ours.tables && stored.change <= ours.change)) return
  const [others] = await driver.withAllRights(query =>
    query('select from public.locales where id <> $1::text::uuid limit 1', [restaurantId]),
  )
  if (others) return
  const copy = dataDir && (await putAside(driver, dataDir, 'demo'))
  await driver.run('drop schema public, private, access cascade; create schema public;')
  console.log(
    `Las tablas han cambiado: los datos de demostración se hacen de nuevo.${copy ? ` Los de antes quedan en ${copy}.` : ''}`,
  )
}
