/** What a sales rep signs, and that nothing of it changes afterwards. */
import { beforeAll, expect, test } from 'vitest'
import type { Rows } from '../../../domain/rows.ts'
import { account, callFunction } from '../../../tests/support/callers.ts'
import { db, sql, startService } from '../../../tests/support/site.ts'
import type { Caller } from '../../server/database/index.ts'

// The ampersand in the name is there to see that settings are escaped in the contract.
startService({
  settings: { COMPANY_NAME: 'Zantivo & Cía', COMPANY_TAX_ID: 'B12345674', COMPANY_ADDRESS: 'Calle Ancha 5' },
})

type Contract = Rows['comercial_contratos']
let rep: Caller
let other: Caller

// Both reps are made once and shared by the tests, so the second test relies on Bea not having
// signed in the first. The tag in Ana's name has to come out as text.
beforeAll(async () => {
  await sql(
    `insert into comerciales (nombre, email) values ('Ana <b>', 'ana@zantivo.test'), ('Bea', 'bea@zantivo.test')`,
  )
  rep = await account(db, 'ana@zantivo.test')
  other = await account(db, 'bea@zantivo.test')
})

/**
 * Builds a data URL that is always declared as PNG, whatever bytes it starts with. This way a
 * picture can claim a type that its content does not have.
 */
const picture = (start: number[]) =>
  `data:image/png;base64,${Buffer.from([...start, ...Array(200).fill(1)]).toString('base64')}`
const png = [0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]
const signature = picture(png)

const read = (caller: Caller) => callFunction<Contract>(db, caller, 'comercial_get_my_contrato', {})
/**
 * Everything given here is valid, and `changes` replaces single values. The small letters and the
 * space are meant: the tax number comes back as 12345678Z and the account as ES123456.
 */
const sign = (caller: Caller, hash: string | null, changes = {}) =>
  callFunction<Contract>(db, caller, 'comercial_sign_contrato', {
    p_firma_b64: signature,
    p_nombre: 'Ana Ruiz',
    p_nif: '12345678z',
    p_direccion: null,
    p_iban: 'es12 3456',
    p_telefono: null,
    p_user_agent: 'prueba',
    p_hash_documento: hash,
    ...changes,
  })
const mayBePaid = (caller: Caller) => callFunction<boolean>(db, caller, 'comercial_can_cobrar_comisiones', {})

test('the text names who signs it, and is signed as it was read', async () => {
  const { contenido_html: text, hash_documento: hash } = await read(rep)
  expect(text).toContain('<strong>Ana &lt;b&gt;</strong>')
  expect(text).toContain('<strong>Zantivo &#38; Cía</strong>')
  expect(text).toContain('Plata: desde 11 restaurantes, el 15 %')
  // A placeholder left in the text would mean that something was not filled in.
  expect(text).not.toContain('{{')

  // The hash is the current one here, so only the mark of a missing setting can be what stops the
  // signature.
  await sql(`update private.templates set content = content || '<mark>[falta el ajuste COMPANY_NAME]</mark>'`)
  await expect(sign(rep, (await read(rep)).hash_documento)).rejects.toThrow('faltan datos de la empresa')
  await sql(
    `update private.templates set content = regexp_replace(content, '<mark>.*</mark>', '<p>Y una cláusula más.</p>')`,
  )
  // The clause added above changes the text, so the hash of the first reading no longer fits.
  // Giving none at all does not get round the comparison.
  for (const old of [hash, null]) await expect(sign(rep, old)).rejects.toThrow('El contrato ha cambiado')
  const { hash_documento: now } = await read(rep)
  // Other content than declared, another declared type, more than 400,000 bytes, no base64, and
  // values too short. Nulls are tried on their own because an SQL check that yields null counts as
  // passed. 23514 is the code of a failed check.
  for (const wrong of [
    { p_firma_b64: picture([0xff, 0xd8, 0xff]) },
    { p_firma_b64: signature.replace('png', 'svg+xml') },
    { p_firma_b64: picture([...png, ...Array(400_000).fill(0)]) },
    { p_firma_b64: 'data:image/png;base64,<script>' },
    { p_firma_b64: null },
    { p_nif: '1234' },
    { p_nif: null },
    { p_nombre: 'Al' },
    { p_nombre: null },
  ])
    await expect(sign(rep, now, wrong)).rejects.toMatchObject({ code: '23514' })
  // None of the refused attempts may have left a signature behind.
  expect(await mayBePaid(rep)).toBe(false)

  const signed = await sign(rep, now)
  expect(signed).toMatchObject({ nombre_completo: 'Ana Ruiz', nif_dni: '12345678Z', iban: 'ES123456' })
  expect(signed.contenido_html).toContain('Y una cláusula más.')
  expect(await mayBePaid(rep)).toBe(true)

  // the template and the person change, and somebody signs again
  await sql(`update private.templates set content = 'Otro'`)
  await sql(`update comerciales set nombre = 'Ana María' where email = 'ana@zantivo.test'`)
  // Signing again is no error but answers with the first contract, unchanged, although the name
  // differs and the hash belongs to a text that is gone.
  expect(await sign(rep, now, { p_nombre: 'Otra persona' })).toEqual(signed)
  expect(await read(rep)).toEqual(signed)
  expect(await mayBePaid(other)).toBe(false)
  // Who has not signed yet reads the template as it is now.
  expect((await read(other)).contenido_html).toBe('Otro')
})

test('a rep on leave keeps the own contract, and nothing else', async () => {
  await sql(`update comerciales set activo = false, fecha_baja = now() where email = 'bea@zantivo.test'`)
  // The contract can still be read on leave, and has no date of signing.
  expect((await read(other)).firmado_el).toBeNull()
  expect(await sql('select access.rep()')).toEqual([{ rep: null }])
})
