/**
 * Adds up how much each owner has stored, and looks how much is left of the disk. Owners and operators hear of it before anything
 * is refused to those who work with the service already.
 */
import type { Mail } from '../outside/mail.ts'
import { diskOf } from '../server/disk.ts'
import type { Ground } from '../server/ground.ts'
import type { Job } from './run.ts'

/** The last tenth is for those who are here. A little more has to be free until others are let in again. */
const scarce = { from: 0.1, until: 0.12 }

export function room({ db, mail, settings }: Pick<Ground, 'db' | 'mail' | 'settings'>): Job {
  let isScarce: boolean | undefined

  const write = (words: Mail) =>
    mail.send(words).catch(error => console.error('[espacio]', error.responseCode ?? error.code ?? ''))

  async function tellOwners() {
    const owners = await db.withAllRights(query =>
      query<{ address: string; megabytes: number }>('select * from private.add_up_room()'),
    )
    for (const { address, megabytes } of owners)
      await write({
        to: address,
        subject: 'Casi no te queda espacio',
        text: `Hola:

Tus restaurantes tienen ${megabytes} MB para guardar datos, y ya están casi llenos. Cuando lo estén, no se podrán añadir fotos, documentos ni textos largos. Los pedidos y los cobros seguirán como siempre.

Borra las fotos y los documentos que ya no uses. Si todos te hacen falta, escribe a soporte desde tu panel:

${settings.siteUrl}/admin-panel/index`,
      })
  }

  async function lookAtDisk() {
    const disk = await diskOf({ db, settings })
    if (!disk) return
    const before = isScarce
    isScarce = disk.part < (before ? scarce.until : scarce.from)
    if (isScarce === before) return
    const operators = await db.withAllRights(query =>
      query<{ email: string }>('select * from private.note_disk($1::text::boolean)', [String(isScarce)]),
    )
    for (const { email } of operators)
      await write({
        to: email,
        subject: 'Queda poco espacio en el disco',
        text: `Hola:

En el disco de los datos queda libre menos de una décima parte (${Math.floor(disk.free / 1e9)} GB). Hasta que haya más, las demos y las cuentas de menos de una semana no pueden añadir fotos, documentos ni restaurantes.

Si se llena, nadie podrá guardar nada.`,
      })
  }

  return {
    name: 'espacio',
    every: 60_000,
    due: `(values ('espacio'))`,
    together: 1,
    work: async () => {
      await tellOwners()
      await lookAtDisk()
    },
  }
}
