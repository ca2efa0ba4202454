/** While developing, the schema's files change faster than data can follow: those of the demo are made anew. */
import { restaurantId } from '../../demo/restaurant.ts'
import { SettingsError } from '../settings.ts'
import { putAside } from './copies.ts'
import type { Driver } from './index.ts'
import { storedVersion } from './prepare.ts'
import { ownVersion } from './schema.ts'

/** Empties a database that holds nothing but demo restaurants, when its tables are not those of the schema's files. */
export async function clearOldDemo(driver: Driver, dataDir: string | null) {
  const stored = await storedVersion(driver)
  const ours = ownVersion()
  if (!stored || (stored.tables === ours.tables && stored.change <= ours.change)) return
  // data of the first versions did not say yet which restaurants are demos
  const [others] = await driver.withAllRights(query =>
    query<{ name: string }>(
      `select nombre as name from public.locales l
       where id <> $1::text::uuid and (to_jsonb(l) ->> 'es_demo')::boolean is not true limit 1`,
      [restaurantId],
    ),
  )
  if (others) {
    // numbered changes bring the data forward, or a newer version's are refused
    if (stored.change !== ours.change) return
    throw new SettingsError(
      `Las tablas han cambiado, y los datos no son solo de demostración: está «${others.name}». No se han tocado. ` +
        'Escribe el cambio que los pone al día (backend/schema/changes/README.md), o empieza con otros: ' +
        'DATA_DIR=data-nueva npm run dev, o con otra base en DATABASE_URL.',
    )
  }
  const copy = dataDir && (await putAside(driver, dataDir, 'demo'))
  await driver.run('drop schema public, private, access cascade; create schema public;')
  console.log(
    `Las tablas han cambiado: los datos de demostración se hacen de nuevo.${copy ? ` Los de antes quedan en ${copy}.` : ''}`,
  )
}
