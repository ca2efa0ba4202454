/** Mails with a link or a code, and those that never leave a service without a mail server. */
import type { Mailed } from '../backend/auth.ts'

/** Words for somebody who has asked for a mail; `sent` when it is on its way. */
export function mailNote({ enviado, ya_estaba }: Mailed, sent: string) {
  if (!enviado) return keptMail
  return ya_estaba ? 'Ya te lo hemos enviado: vale el último correo. Mira también en spam.' : sent
}

/** Where the mails are when the service has no mail server: nobody waits for one that does not come. */
export const keptMail =
  'Este servicio todavía no envía correos: el mensaje se ha quedado en su servidor. Pídeselo a quien lo administra, está en la carpeta «mail» de los datos.'
