/** The mails about signing in. */
import type { Face } from '../../../domain/mail-page.ts'
import type { Mail } from '../../outside/mail.ts'

/**
 * The text mentions the password because the page behind the link asks for it while the account is
 * unconfirmed.
 */
export const confirmMail = (to: string, link: string): Mail => ({
  to,
  subject: 'Confirma tu correo',
  text: `Hola:

Tu cuenta de Zantivo ya está lista. Solo falta que confirmes que este correo es tuyo, con la contraseña que has elegido:

${link}

Si no has creado tú la cuenta, no abras el enlace y borra este mensaje.`,
})

/**
 * The promises in the text are kept in `mailed.ts`: `/recover` makes the link with `'1 hour'`, and
 * `spend` deletes its code on first use. Change them together.
 */
export const recoveryMail = (to: string, link: string): Mail => ({
  to,
  subject: 'Elige una contraseña nueva',
  text: `Hola:

Con este enlace puedes elegir una contraseña nueva para Zantivo. Vale una sola vez, durante una hora:

${link}

Si no lo has pedido tú, no hagas nada: tu contraseña sigue siendo la misma.`,
})

/**
 * `/recover` sends this instead of `recoveryMail` when it has no token to offer, so it takes the
 * site's address and not a link that sets a password.
 */
export const noAccountMail = (to: string, site: string): Mail => ({
  to,
  subject: 'Tu contraseña de Zantivo',
  text: `Hola:

Alguien ha pedido una contraseña nueva para este correo, pero no hay ninguna cuenta de Zantivo con él. Si has sido tú, prueba con otro de tus correos o crea una cuenta:

${site}

Si no has sido tú, borra este mensaje.`,
})

/** Members of a restaurant's club hear from the restaurant, and may never have heard of us. */
export const codeMail = (to: string, code: string, restaurant?: Face): Mail => ({
  to,
  face: restaurant,
  subject: `${code} es tu código de ${restaurant?.name ?? 'Zantivo'}`,
  text: `Hola:

Este es tu código para entrar. Vale una hora, y solo el último que hayas recibido:

${code}

Si no lo has pedido tú, borra este mensaje y no le des el código a nadie.`,
})
