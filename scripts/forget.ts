/**
 * Deletes somebody's data for good, as `/eliminar-cuenta` promises:
 *
 *   npx tsx scripts/forget.ts ana@casa.es                 the account, and the restaurants that it owns
 *   npx tsx scripts/forget.ts eva@casa.es "Casa Paca"     her card in that restaurant's club (its name or its id), and nothing else
 *
 * Says first what that is, and asks for the address once more.
 */
import { createInterface } from 'node:readline/promises'
import type { Query } from '../backend/server/database/index.ts'
import { openDatabase } from '../backend/server/database/open.ts'
import { readEnvFile, readSettings } from '../backend/server/settings.ts'

/**
 * Deletes either an account with the restaurants it owns or a single club card, depending on
 * whether a second argument is given. Both ways first look up what there is, then ask for the
 * address again, and only then delete. The database is opened once for the whole run and closed at
 * the end, also after an error. Errors and bad arguments end with exit code 1; finding nothing, or
 * an answer that does not match, counts as a normal end.
 */
interface Restaurant {
  id: string
  nombre: string
}

const [address = '', club] = process.argv.slice(2)
// Checked before the database is opened, so a forgotten address costs nothing.
if (!address.includes('@')) {
  console.error(
    'Falta el email: npx tsx scripts/forget.ts ana@casa.es ["Restaurante", si es un socio de su club]',
  )
  process.exit(1)
}
// Has to come before readSettings, so that the settings of the file are there when they are read.
readEnvFile()
const db = await openDatabase(readSettings()).catch(error => {
  console.error(error.message)
  process.exit(1)
})
try {
  await (club ? forgetMember(club) : forgetAccount())
} catch (error) {
  console.error((error as Error).message)
  // Sets the code without ending the process, since process.exit here would skip closing the
  // database.
  process.exitCode = 1
} finally {
  await db.close()
}

async function forgetAccount() {
  // All three answers are read before anything is deleted, because the question and the messages
  // at the end still need the names.
  const { owned, hasAccount, clubs } = await db.withAllRights(async query => ({
    owned: await query<Restaurant>('select id::text, nombre from private.owned_by($1) order by nombre', [
      address,
    ]),
    hasAccount:
      (await query('select from private.accounts where email = lower(trim($1))', [address])).length > 0,
    clubs: await query<Restaurant>(
      'select l.id::text, l.nombre from locales l where exists (select from private.cards_of($1, l.id)) order by nombre',
      [address],
    ),
  }))
  // Finding no account does not end the function: the address may still have cards in clubs, and
  // those are listed below.
  if (!hasAccount && !owned.length) console.log(`No hay ninguna cuenta con el email ${address}.`)
  else {
    // Without an account the first entry is false, which the filter takes out before the question
    // is put.
    const what = [
      hasAccount && 'su acceso',
      ...owned.map(({ id, nombre }) => `el restaurante ${nombre} (${id})`),
    ]
    if (!(await isMeant(what.filter(Boolean).join(', ')))) return
    for (const { id, nombre } of owned) {
      // Repeats until nothing is left. Each part is a call of its own, so a large restaurant is
      // not removed in a single transaction.
      while (await isLeft(id));
      console.log(`${nombre}: borrado. Quedan sus tickets, facturas y libros, a los que ya no entra nadie.`)
    }
    // The account goes after its restaurants, so a run that breaks off among them can be started
    // again with the account still there.
    await db.withAllRights(query => query('select private.forget_account($1)', [address]))
    console.log('Cuenta eliminada.')
  }
  // Cards in other restaurants' clubs are not deleted here, only named with the command that does
  // it. Clubs of the owned restaurants are skipped, as those have just been removed. The command
  // uses the id, which stays clear when two clubs share a name.
  for (const { id, nombre } of clubs.filter(one => !owned.some(({ id }) => id === one.id)))
    console.log(`Sigue su ficha en el club de ${nombre}: npx tsx scripts/forget.ts ${address} ${id}`)
}

/** Takes a part of it away, and answers whether more is left. */
async function isLeft(id: string) {
  const [{ more }] = await db.withAllRights(query =>
    query<{ more: boolean }>('select private.forget_restaurant($1::text::uuid) as more', [id]),
  )
  return more
}

/**
 * Only one match is acted on. None gives a message, and several stop with an error that lists
 * their ids, since a name need not be unique.
 */
async function forgetMember(name: string) {
  const cards = await db.withAllRights(query => clubsCalled(query, name))
  if (!cards.length)
    return console.log(`En ningún club llamado «${name}» hay una ficha con el email ${address}.`)
  if (cards.length > 1)
    throw new Error(
      `Hay varios: repítelo con su id.\n${cards.map(one => `${one.id} ${one.nombre}`).join('\n')}`,
    )
  const [{ id, nombre }] = cards
  if (!(await isMeant(`su ficha en el club de ${nombre}, con sus puntos y premios`))) return
  await db.withAllRights(query => query('select private.forget_member($1, $2::text::uuid)', [address, id]))
  console.log('Ficha borrada.')
}

/**
 * The id is compared as text, so a name that is not a uuid can be tried against it without an
 * error. Names match whatever their case, and only restaurants where this address has a card are
 * returned.
 */
function clubsCalled(query: Query, name: string) {
  return query<Restaurant>(
    `select l.id::text, l.nombre from locales l
     where (l.id::text = $2 or lower(l.nombre) = lower(trim($2))) and exists (select from private.cards_of($1, l.id))`,
    [address, name],
  )
}

/** Nothing brings it back. */
async function isMeant(what: string) {
  const person = createInterface({ input: process.stdin, output: process.stdout })
  const typed = await person.question(
    `Se borrará para siempre ${what}.\nEscribe otra vez el email para borrarlo: `,
  )
  person.close()
  const isSame = typed.trim().toLowerCase() === address.trim().toLowerCase()
  if (!isSame) console.log('No se ha borrado nada.')
  return isSame
}
