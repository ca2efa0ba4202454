/**
 * An operator and a sales rep of the service to try out. The operator reaches every restaurant, and whoever runs the service on the own
 * network has guests there too. So their password is made up for each database, and only the one who starts it is told.
 */
import { randomBytes } from 'node:crypto'
import type { Query } from '../server/database/index.ts'
import { isOnThisMachine, type Settings } from '../server/settings.ts'
import { hashOf } from '../server/sign-in/password-hash.ts'

export const team = {
  operator: 'operaciones@zantivo.test',
  rep: 'comercial@zantivo.test',
}

/** With whom the reps of a demo sign, as long as the settings name nobody. The public pages name no company that does not exist. */
export const employerOf = ({ demo, company }: Settings): Settings['company'] =>
  demo && !Object.values(company).some(Boolean)
    ? {
        COMPANY_NAME: 'Empresa de Demostración SL',
        COMPANY_TAX_ID: 'B12345674',
        COMPANY_ADDRESS: 'Calle de la Demostración 1, 11540 Sanlúcar de Barrameda',
        COMPANY_EMAIL: 'hola@zantivo.test',
      }
    : company

export const hasTrialTeam = ({ demo, siteUrl }: Settings) => demo && isOnThisMachine(siteUrl)

/** The same at every start; null while they are shut out. */
export async function teamsPassword(query: Query) {
  const [kept] = await query<{ value: string }>(`select value from private.keys where name = 'trial team'`)
  return kept?.value ?? null
}

/** Lets both in, or shuts them out again on a service that is no longer for trying. */
export async function keepTrialTeam(query: Query, isIn: boolean) {
  const addresses = JSON.stringify([team.operator, team.rep])
  const known = 'email in (select jsonb_array_elements_text($1::text::jsonb))'
  if (!isIn) {
    await query(`delete from private.keys where name = 'trial team'`)
    await query(`update private.accounts set password_hash = null where ${known}`, [addresses])
    await query(
      `delete from private.sign_ins where account_id in (select id from private.accounts where ${known})`,
      [addresses],
    )
    return
  }
  await query(`insert into private.keys (name, value) values ('trial team', $1) on conflict do nothing`, [
    `demo-${randomBytes(5).toString('hex')}`,
  ])
  await query(
    `insert into private.accounts (email, confirmed_at, password_hash)
     select jsonb_array_elements_text($1::text::jsonb), now(), $2
     on conflict (email) do update set password_hash = excluded.password_hash`,
    [addresses, await hashOf((await teamsPassword(query)) as string)],
  )
}
