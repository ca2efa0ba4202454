/**
 * Deletes expired rows that belong to no restaurant: sign-ins, codes, tries, what visitors have said of themselves and asked
 * support, and notes of work that is no longer due.
 */
import type { Database } from '../server/database/index.ts'
import type { Job } from './run.ts'

export const tidying = (db: Database): Job => ({
  name: 'limpieza',
  every: 3_600_000,
  due: `(values ('sesiones'))`,
  together: 1,
  work: async () => {
    await db.withAllRights(query =>
      query(`delete from private.set_aside where again_at < now() - interval '1 day'`),
    )
    const [{ more }] = await db.withAllRights(query =>
      query<{ more: boolean }>(
        'select private.tidy_sign_ins() or private.tidy_support() or private.tidy_leads() as more',
      ),
    )
    return more
  },
})
