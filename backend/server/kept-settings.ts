/** Tells the database the settings that its own functions go by: who runs the service, and what it costs. */
import { hasTrialTeam, keepTrialTeam, team } from '../demo/team.ts'
import type { Database } from './database/index.ts'
import type { Settings } from './settings.ts'

export function keepSettings(db: Database, settings: Settings) {
  const isTried = hasTrialTeam(settings)
  const operators = [...settings.operators, ...(isTried ? [team.operator] : [])]
  return db.withAllRights(async query => {
    await keepTrialTeam(query, isTried)
    await query(
      `select private.keep_operators(array(select jsonb_array_elements_text($1::text::jsonb))),
         private.keep_price_list($2::text::jsonb)`,
      [JSON.stringify(operators), JSON.stringify(settings.priceList)],
    )
  })
}
