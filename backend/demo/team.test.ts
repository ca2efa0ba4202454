/** Who gets in as the trial operator or rep, and when they are out again. */
import { expect, test } from 'vitest'
import { db, service, sql, startService } from '../../tests/support/site.ts'
import { keepSettings } from '../server/kept-settings.ts'
import { readSettings } from '../server/settings.ts'
import { team, teamsPassword } from './team.ts'

startService()

/**
 * Null stands for any refusal. The password may be null as well, since teamsPassword answers that
 * while the team is shut out.
 */
const signIn = async (email: string, password: string | null) => {
  const answer = await fetch(`${service.url}/auth/sign-in`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ email, password }),
  })
  return answer.ok ? ((await answer.json()).access_token as string) : null
}

/**
 * Tries a call meant for operators and looks only at whether it is let through.
 */
const operates = async (token: string | null) => {
  const answer = await fetch(`${service.url}/rest/rpc/superadmin_get_locales`, {
    method: 'POST',
    headers: { authorization: `Bearer ${token}`, 'content-type': 'application/json' },
    body: '{}',
  })
  return answer.ok
}

test('only whoever has started the service for trying gets in, until it is there for others', async () => {
  for (const others of [
    { DEMO: '0' },
    { DEMO: 'remove' },
    { SITE_URL: 'https://zantivo.test' },
    { SITE_URL: 'http://192.168.1.20:3000' },
  ]) {
    // Each round starts from the default settings, which let the team in again after the round
    // before has shut it out.
    await keepSettings(db, readSettings({}))
    // Has to be read before the other settings are kept: shutting the team out deletes the stored
    // password, and a later read would give null.
    const password = await db.withAllRights(teamsPassword)
    const token = await signIn(team.operator, password)
    expect(await operates(token)).toBe(true)
    expect(await signIn(team.rep, password)).not.toBeNull()
    // what anybody can read in the code
    expect(await signIn(team.operator, 'demo-1234')).toBeNull()

    await keepSettings(db, readSettings(others))
    // This token worked a moment ago. Clearing the password alone would leave it valid, so the
    // team's open sign-ins have to go too.
    expect(await operates(token)).toBe(false)
    expect(await signIn(team.operator, password)).toBeNull()
    expect(await signIn(team.rep, password)).toBeNull()
    // The select names no columns, so each row would come back as an empty object; only an empty
    // list means that no operator is left.
    expect(await sql('select from superadmins')).toEqual([])
  }
})

test('the reps of a demo sign with a company; elsewhere the contract says which setting is missing', async () => {
  const contract = async (given: Parameters<typeof readSettings>[0]) => {
    await keepSettings(db, readSettings(given))
    const [{ content }] = await sql<{ content: string }>('select content from private.templates')
    return content
  }
  expect(await contract({})).toContain('<strong>Empresa de Demostración SL</strong>')
  // One filled field is enough for employerOf to drop the whole made-up company. With just a tax
  // number given, the name is therefore reported as missing instead of being mixed in from the
  // demo.
  for (const real of [{ DEMO: '0' }, { COMPANY_TAX_ID: 'B12345674' }])
    expect(await contract(real)).toContain('[falta el ajuste COMPANY_NAME]')
})
