/*
 * Calls the function directly as an operator and as the owner, then follows the mailed link over
 * HTTP to see that its token signs in the owner. The steps build on each other: the restaurant
 * starts without an account, the owner's account appears halfway, and the one mail of the
 * successful call is the one examined.
 */
import { expect, test } from 'vitest'
import { account, aRestaurant } from '../../tests/support/callers.ts'
import { mails } from '../../tests/support/mail.ts'
import { db, service, startService } from '../../tests/support/site.ts'
import resetLocalPassword from './reset-local-password.ts'

startService({ settings: { OPERATORS: 'operadora@zantivo.test' } })

test('an operator has the owner sent a link, which sets the password and nobody else sees', async () => {
  const local_id = await aRestaurant(db, 'ana@casa.es')
  const operator = await account(db, 'operadora@zantivo.test')
  const reset = (caller = operator) => resetLocalPassword({ local_id }, caller, service.ground)
  await expect(reset()).rejects.toThrow('no tiene una cuenta')
  // Two steps in one: it creates the account that the first call missed, and shows that owning the
  // restaurant gives no right to the reset.
  await expect(reset(await account(db, 'ana@casa.es'))).rejects.toMatchObject({ status: 403 })

  expect(await reset()).toEqual({
    ok: true,
    local_nombre: 'Casa Paca',
    local_email: 'ana@casa.es',
    enviado: false,
  })
  // The second request is refused, so exactly one mail may exist below.
  await expect(reset()).rejects.toThrow('vale el último correo')
  const [mail, ...others] = await mails(service)
  expect(others).toEqual([])
  expect(mail).toContain('ana@casa.es')
  const token = mail.match(/\/admin-panel\/reset-password#type=recovery&token=(\S+)/)?.[1]
  const answer = await fetch(`${service.url}/auth/verify`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ type: 'recovery', token }),
  })
  expect(await answer.json()).toMatchObject({ user: { email: 'ana@casa.es' } })
})
