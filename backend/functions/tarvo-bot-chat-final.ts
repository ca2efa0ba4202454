/** The restaurant's menu assistant: answers the diners at a table, and the staff who try it out. */
import type { BodyOf } from '../../domain/http-functions/index.ts'
import { type Assistant, assistantTask, longestQuestion, type Offer } from '../../domain/menu-assistant.ts'
import { isOffered, type TimeBand } from '../../domain/set-menus/index.ts'
import { momentOf } from '../../domain/wall-clock.ts'
import { trialChat } from '../outside/ai-trial.ts'
import { forDiner } from '../server/at-table.ts'
import type { Caller, Database } from '../server/database/index.ts'
import { RequestError } from '../server/errors.ts'
import { httpFunction } from '../server/http-function.ts'

/**
 * Answers one question with what the restaurant has stored about its assistant and what it offers
 * at this moment. placeOf settles first which restaurant is meant and whether the caller manages
 * it, and everything after builds on that. Diners then pass a switch and a limit, managers may lay
 * unsaved settings over the stored ones, and the result goes to the model together with the end of
 * the talk.
 */
type Asked = BodyOf<'tarvo-bot-chat-final'>

interface Stored extends Assistant {
  creativity: number
  isOn: boolean
}

export default httpFunction('tarvo-bot-chat-final', async (asked, caller, { db, ai }) => {
  const message = text(asked.message, longestQuestion)
  // Two letters are kept, so "en-GB" becomes "en"; a missing or blank language becomes Spanish.
  const language = text(asked.lang, 2) || 'es'
  if (!message) throw new RequestError(400, 'no_question', 'Escribe una pregunta.')
  const { restaurant, manages } = await placeOf(caller, asked.local_id, db)
  const stored = await storedAssistant(restaurant, db)
  // Staff skip both checks and can try the assistant while it is off. For diners they come before
  // the model is asked, so a refused question never reaches it.
  if (caller.tableToken) {
    if (!stored.isOn) throw closed()
    await forDiner(db, caller, query =>
      query(`select private.must_be_a_party('preguntas', $1)`, [text(asked.device_id, 100) || null]),
    )
  }
  // Settings from somebody who does not manage the restaurant are dropped silently. In the merge
  // below the tried ones win, and what was not tried keeps its stored value.
  const tried = manages ? triedSettings(asked.config) : {}
  const assistant = { ...stored, ...tried }
  const offer = await offerOf(restaurant, language, db)
  const answer = await ai
    .ask({
      restaurant,
      isGuest: !!caller.tableToken,
      task: assistantTask(assistant, offer, language),
      talk: [...talkBefore(asked.history, message), { role: 'user', text: message }],
      model: tried.model,
      key: tried.key,
      creativity: assistant.creativity,
      longest: 700,
      trial: () =>
        trialChat(
          message,
          offer.dishes.map(({ nombre }) => nombre),
          assistant.priority_dishes,
        ),
    })
    .catch(error => {
      // what is wrong with the key or the account is not for guests to know
      throw caller.tableToken && forTheOwner.test(error.code) ? closed() : error
    })
  return { text: answer.text.slice(0, 4000), isFreeModel: answer.isFree }
})

/**
 * Errors with these codes turn into the general refusal for diners, while staff see them as they
 * are. An error without a code does not match and passes unchanged.
 */
const forTheOwner = /^ai_(no_key|key_refused|no_credit|refused)$/
const closed = () =>
  new RequestError(403, 'assistant_off', 'El asistente no está disponible ahora. Pregunta a tu camarero.')

/** Diners ask at their table, others where they work. */
async function placeOf(caller: Caller, wanted: string | undefined, db: Database) {
  // A diner's wish for a restaurant is ignored; the table decides. For others a missing wish
  // becomes null, which equals no id, so they get no row and are refused below.
  const [place] = await db.as(caller, query =>
    caller.tableToken
      ? query<Place>('select access.table_restaurant()::text as restaurant, false as manages')
      : query<Place>(
          `select id::text as restaurant, id in (select access.managed()) as manages
           from access.restaurants() id where id = $1::text::uuid`,
          [wanted ?? null],
        ),
  )
  // The query for a table gives a row even when its restaurant is null, so the value is checked
  // and not just the row.
  if (!place?.restaurant) throw new RequestError(403, '42501', 'No tienes permiso en este restaurante.')
  return place
}

interface Place {
  restaurant: string
  manages: boolean
}

async function storedAssistant(restaurant: string, db: Database) {
  // The left join keeps a restaurant that has stored no settings: it gets the default name, a
  // creativity of 30 and no priority dishes. A bot_active of null counts as on. Priority dishes
  // that are no longer active drop out.
  const [stored] = await db.withAllRights(query =>
    query<Stored>(
      `select coalesce(c.name, 'TarvoBot') as name, c.tone, c.system_prompt, c.extra_knowledge,
         coalesce(c.creativity, 30)::float as creativity,
         l.bot_active is not false and l.eliminado_el is null as "isOn", to_jsonb(array(
           select nombre from public.productos where id = any (c.priority_ids) and local_id = l.id and activo
         )) as priority_dishes
       from public.locales l left join public.ai_config c on c.local_id = l.id where l.id = $1::text::uuid`,
      [restaurant],
    ),
  )
  return stored
}

/** The page knows the dishes that an answer names by their names in the diner's language. */
async function offerOf(restaurant: string, language: string, db: Database): Promise<Offer> {
  const [{ menu, zone }] = await db.withAllRights(query =>
    query<{ menu: { dishes: Offer['dishes']; setMenus: TimedMenu[] }; zone: string }>(
      `select private.menu_in_words(id, $2) as menu, zona_horaria as zone from public.locales where id = $1::text::uuid`,
      [restaurant, language],
    ),
  )
  // The hours of set menus are compared with the clock on the restaurant's wall, whatever zone the
  // server runs in. Only set menus are filtered by it, not dishes.
  const now = momentOf(new Date(), zone)
  return {
    ...menu,
    setMenus: menu.setMenus.filter(({ franjas_horarias }) => isOffered(franjas_horarias, now)),
  }
}

type TimedMenu = Offer['setMenus'][number] & { franjas_horarias: TimeBand[] }

// ---------------------------------------------------------------- what a page sends

const text = (given = '', most: number) => given.trim().slice(0, most)

/**
 * A field that is present but empty replaces the stored one, so a manager can try the assistant
 * without its prompt; an absent field leaves it alone. The name is the exception: a blank one
 * keeps the stored name. Without a key from the page, key is an empty string.
 */
function triedSettings(config: Asked['config'] = {}): Partial<Stored> & { key?: string; model?: string } {
  const long = 10_000
  return {
    ...(text(config.name, 100) && { name: text(config.name, 100) }),
    ...('tone' in config && { tone: text(config.tone, 20) }),
    ...('system_prompt' in config && { system_prompt: text(config.system_prompt, long) }),
    ...('extra_knowledge' in config && { extra_knowledge: text(config.extra_knowledge, long) }),
    ...('openrouter_model' in config && { model: text(config.openrouter_model, 200) }),
    ...(config.priority_dishes && {
      priority_dishes: config.priority_dishes.slice(0, 100).map(dish => text(dish, 200)),
    }),
    key: text(config.openrouter_api_key, 500),
  }
}

/** The end of the talk, as long as questions and answers are. A page may have put the question itself at its end. */
function talkBefore(history: Asked['history'] = [], message: string) {
  // Of the last ten entries, blank ones are dropped and long ones cut, answers at twice the length
  // of questions. Any role but "user" counts as the assistant's.
  const talk = history.slice(-10).flatMap(({ role, text: said }) => {
    const isAsked = role === 'user'
    const words = text(said, isAsked ? longestQuestion : 2 * longestQuestion)
    return words ? [{ role: isAsked ? ('user' as const) : ('assistant' as const), text: words }] : []
  })
  // The handler adds the question itself, so it would otherwise appear twice. Both texts were
  // trimmed and cut alike, so even an overlong question is recognised.
  const last = talk.at(-1)
  return last?.role === 'user' && last.text === message ? talk.slice(0, -1) : talk
}
