/** Tells the database the settings that its own functions go by: who runs the service, what it costs, what its reps sign. */
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { employerOf, hasTrialTeam, keepTrialTeam, team } from '../demo/team.ts'
import type { Database, Query } from './database/index.ts'
import { nameCompany } from './public-pages.ts'
import { type Settings, SettingsError } from './settings.ts'

export async function keepSettings(db: Database, settings: Settings) {
  const isTried = hasTrialTeam(settings)
  const operators = [...settings.operators, ...(isTried ? [team.operator] : [])]
  const contract = await readFile(join(import.meta.dirname, 'rep-contract.html'), 'utf8')
  return db.withAllRights(async query => {
    await refuseImpossible(query, settings.company.COMPANY_TAX_ID)
    await keepTrialTeam(query, isTried)
    await query(
      `select private.keep_operators(array(select jsonb_array_elements_text($1::text::jsonb))),
         private.keep_price_list($2::text::jsonb), private.keep_template('contrato comercial', $3)`,
      [
        JSON.stringify(operators),
        JSON.stringify(settings.priceList),
        nameCompany(contract, employerOf(settings)),
      ],
    )
  })
}

async function refuseImpossible(query: Query, taxId: string) {
  // a Chilean company's may look like a Spanish person's
  if (/-K$/i.test(taxId)) return
  const [{ wrong }] = await query('select private.is_impossible_nif($1) as wrong', [taxId])
  if (wrong) throw new SettingsError(`COMPANY_TAX_ID: «${taxId}» no existe. Revisa sus números y su letra.`)
}
