/** An operator and a sales rep of the service to try out. Whoever reads their password here would reach every restaurant. */
import type { Query } from '../server/database/index.ts'
import { isOnThisMachine, type Settings } from '../server/settings.ts'
import { hashOf } from '../server/sign-in/passwords.ts'

export const team = {
  operator: 'operaciones@zantivo.test',
  rep: 'comercial@zantivo.test',
  password: 'demo-1234',
}

/** So they are there only where nobody from outside comes in. */
export const hasTrialTeam = ({ demo, siteUrl }: Settings) => demo && isOnThisMachine(siteUrl)

/** Lets both in, or shuts them out again on a service that is no longer for trying. */
export async function keepTrialTeam(query: Query, isIn: boolean) {
  const addresses = JSON.stringify([team.operator, team.rep])
  const known = 'email in (select jsonb_array_elements_text($1::text::jsonb))'
  if (!isIn) {
    await query(`update private.accounts set password_hash = null where ${known}`, [addresses])
    await query(
      `delete from private.sign_ins where account_id in (select id from private.accounts where ${known})`,
      [addresses],
    )
    return
  }
  await query(
    `insert into private.accounts (email, confirmed_at, password_hash)
     select jsonb_array_elements_text($1::text::jsonb), now(), $2
     on conflict (email) do update set password_hash = coalesce(accounts.password_hash, excluded.password_hash)`,
    [addresses, await hashOf(team.password)],
  )
}
