/** The one way out for what restaurants write to people; campaigns, which wait in a line, ask the database in the same place. */
import type { Face } from '../../domain/mail-page.ts'
import { plainName } from '../../domain/plain-name.ts'
import type { Mail } from '../outside/mail.ts'
import { type Caller, turnOf } from './database/index.ts'
import { RequestError } from './errors.ts'
import type { Ground } from './ground.ts'

interface Wish {
  restaurant: string
  /** As `private.mail_kind` lists them. */
  kind: 'order' | 'booking' | 'invoice' | 'campaign test' | 'accountant' | 'invitation'
  to: string
  /** The person who sends it, where there is one. */
  caller?: Caller
}

/** As `private.ask_to_mail` answers. */
interface Answer {
  refusal: string | null
  instead: string
  signature: string | null
  has_words: boolean
  answers_to: string | null
  counted: string[]
}

/** A restaurant's words that may stand in its mail. */
export interface Signature {
  /** The restaurant's name; "el restaurante" as long as nobody has confirmed who it is. */
  name: string
  isNamed: boolean
  /** Whether other texts of it may stand there too: guests read them once the restaurant is known. */
  hasWords: boolean
}

/** Fails with a sentence that says what to do when the mail may not go out. */
export async function sendForRestaurant(
  { db, mail, settings }: Pick<Ground, 'db' | 'mail' | 'settings'>,
  { restaurant, kind, to, caller }: Wish,
  write: (signature: Signature) => Omit<Mail, 'to'> | Promise<Omit<Mail, 'to'>>,
) {
  const [{ refusal, instead, signature, has_words: hasWords, answers_to: replyTo, counted }] =
    await db.withAllRights(
      query =>
        query<Answer>(
          'select * from private.ask_to_mail($1::text::uuid, $2, $3, $4::text::boolean, $5::text::uuid)',
          [restaurant, kind, to, String(!mail.isKept), (caller?.claims.session as string) ?? null],
        ),
      caller && turnOf(caller),
    )
  if (refusal) throw new RequestError(403, 'mail_refused', `${refusal} ${instead}`)
  const isNamed = signature !== null
  const name = plainName(signature)
  const words = await write({ name, isNamed, hasWords })
  const face =
    isNamed && toGuests.has(kind) ? await faceOf(db, restaurant, name, hasWords, settings.siteUrl) : undefined
  await mail.send({ to, replyTo, face, ...words }).catch(async error => {
    // the error's words may hold the address
    console.error(`[correo] ${kind}:`, error.responseCode ?? error.code ?? '')
    // retries are allowed for a day
    await db.withAllRights(query =>
      query('select private.forgive_try(what, lower(trim($2::text))) from unnest($1::text[]) what', [
        `{${counted.map(what => JSON.stringify(what))}}`,
        to,
      ]),
    )
    throw new RequestError(502, 'not_sent', `El servidor de correo no lo ha aceptado. ${instead}`)
  })
}

const toGuests = new Set<Wish['kind']>(['order', 'booking', 'invoice'])

/** The restaurant's face for our own mails to its guests. Nothing as long as nobody has confirmed who the restaurant is. */
export async function faceOfKnown(
  { db, mail, settings }: Pick<Ground, 'db' | 'mail' | 'settings'>,
  restaurant: string,
) {
  const [place] = await db.withAllRights(query =>
    query<{ nombre: string; is_known: boolean }>(
      `select nombre, $2::text::boolean or private.is_known(l) as is_known from public.locales l
       where id = $1::text::uuid and ($2::text::boolean or private.no_own_words(l, null) is null)`,
      [restaurant, String(mail.isKept)],
    ),
  )
  return place && faceOf(db, restaurant, plainName(place.nombre, 'Zantivo'), place.is_known, settings.siteUrl)
}

/** A picture can be a letter. */
async function faceOf(
  db: Ground['db'],
  restaurant: string,
  name: string,
  hasLogo: boolean,
  site: string,
): Promise<Face> {
  const [{ logo, color }] = await db.withAllRights(query =>
    query<Omit<Face, 'name'>>(
      'select logo_url as logo, color_primario as color from public.locales where id = $1::text::uuid',
      [restaurant],
    ),
  )
  // mail programs show no drawings, and no pictures that come within the text
  const isShown = hasLogo && logo && !/^data:|\.svg$/i.test(logo)
  return { name, color, logo: isShown ? new URL(logo, site).href : null }
}
