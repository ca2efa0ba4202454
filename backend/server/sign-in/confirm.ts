/** The page on which somebody confirms an address, over the link in its mail. */
import type { FastifyInstance } from 'fastify'
import { type Ground, sourceOf } from '../ground.ts'
import { sendPage } from './page.ts'
import { isPassword } from './password-hash.ts'
import { pageOfOurs } from './return-address.ts'

interface Link {
  token?: string
  /** The page to which it leads back. */
  volver?: string
}

interface Account {
  id: string
  password_hash: string | null
  /** By another link or code. */
  is_confirmed: boolean
}

export default async function confirm(app: FastifyInstance, { ground }: { ground: Ground }) {
  const { db, settings } = ground

  async function accountOf({ token = '' }: Link) {
    const [account] = await db.withAllRights(query =>
      query<Account>(
        `select a.id::text, password_hash, confirmed_at is not null as is_confirmed
         from private.codes c join private.accounts a on a.id = c.account_id
         where c.hash = private.hash($1) and purpose = 'confirm' and expires_at > now()`,
        [token],
      ),
    )
    return account
  }

  // Mail programs open links to look at them, so the address is confirmed by a button, not by opening the page.
  app.get<{ Querystring: Link }>('/confirm', async ({ query: link }, reply) =>
    sendPage(
      reply,
      'Confirma tu correo',
      `<p>¿Has creado tú la cuenta de Zantivo con este correo? Confírmalo y tendrás también los permisos que te den
       con él. Si no ha sido cosa tuya, cierra esta página.</p>${form(link, await accountOf(link))}`,
    ),
  )

  app.post<{ Querystring: Link; Body?: string }>('/confirm', async (request, reply) => {
    const { token = '', volver } = request.query
    const page = volver ? pageOfOurs(request, settings, volver).href.replaceAll('&', '&amp;') : '/'
    const account = await accountOf(request.query)
    if (!account)
      return sendPage(
        reply.status(400),
        'Este enlace ya no vale',
        '<p>Puede que ya hayas confirmado tu correo. Si no, la próxima vez que entres te enviaremos otro enlace.</p>',
      )
    if (!account.is_confirmed && !(await isTheirs(account, request.body, sourceOf(request))))
      return sendPage(
        reply.status(400),
        'Confirma tu correo',
        `<p>Esa no es la contraseña con la que se creó la cuenta. Si no la has creado tú, cierra esta página y pide una
         contraseña nueva en la entrada: con ella la cuenta será tuya.</p>${form(request.query, account)}`,
      )
    await db.withAllRights(async query => {
      await query('delete from private.codes where hash = private.hash($1)', [token])
      await query(
        'update private.accounts set confirmed_at = coalesce(confirmed_at, now()) where id = $1::text::uuid',
        [account.id],
      )
    })
    return sendPage(
      reply,
      'Correo confirmado',
      `<p>Gracias. Ya puedes seguir en Zantivo.</p><a href="${page}">${volver ? 'Seguir donde estaba' : 'Ir a Zantivo'}</a>`,
    )
  })
}

/**
 * Anybody can register the address of a future manager, of a member with a balance or of an operator, and wait until its reader
 * presses the button. So the password is asked for too, which only whoever has made the account knows.
 */
const form = ({ token = '', volver = '' }: Link, account?: Account) => `
  <form method="post" action="/auth/confirm?${new URLSearchParams({ token, volver })}" enctype="text/plain">
    ${
      account && !account.is_confirmed
        ? '<label>La contraseña de la cuenta <input name="password" type="password" autocomplete="current-password" required></label>'
        : ''
    }
    <button>Confirmar mi correo</button>
  </form>`

async function isTheirs({ password_hash }: Account, sent = '', from: string) {
  const typed = /^password=(.*?)\r?\n?$/s.exec(sent)?.[1]
  return Boolean(typed && password_hash) && isPassword(typed as string, password_hash as string, from)
}
