/**
 * The only way to an AI model: over a service that speaks the usual chat-completions form, with the restaurant's own key.
 * The key never leaves this file. What a model answers is a text like any that a stranger may send.
 */
import type { Database } from '../server/database/index.ts'
import { RequestError } from '../server/errors.ts'
import type { AiService, Settings } from '../server/settings.ts'

export interface Question {
  /** Null for what the service itself asks, with its own key. */
  restaurant: string | null
  /** A diner asks: they have a share of their own. */
  isGuest?: boolean
  /** The question's purpose, as the restaurant reads it on its account at the AI service. */
  title?: string
  /** The system prompt: who answers, and how. */
  task: string
  talk: Said[]
  /** A picture to look at, in Base64. */
  picture?: string
  /** The picture's type; a JPEG when nothing is said. */
  mediaType?: string
  /** A model to try in place of the one that the restaurant has chosen; the service's usual one when it is empty. */
  model?: string
  /** A key that is tried before it is stored. */
  key?: string
  /** From 0, always the same words, to 100. */
  creativity?: number
  /** The longest answer, in tokens; a Spanish word has about two. */
  longest: number
  /** The words of the stand-in, in the form in which a model would answer. */
  trial: () => string | Promise<string>
}

export interface Said {
  role: 'user' | 'assistant'
  text: string
}

export interface Answer {
  text: string
  isFree: boolean
  isTrial: boolean
}

export interface Ai {
  /** Fails with what the person can do about it. */
  ask(question: Question): Promise<Answer>
}

const patience = 90_000
const longestAnswer = 400_000

type Service = AiService & Pick<Settings, 'siteUrl'>

export function openAi(
  settings: Pick<Settings, 'ai' | 'siteUrl' | 'trialPrinters'>,
  db: Database,
  wait = patience,
): Ai {
  const service: Service = { ...settings.ai, siteUrl: settings.siteUrl }

  /** The restaurant's key and the model that it has chosen, if it may ask once more: it pays for each question. */
  async function accountOf({ restaurant, isGuest }: Question) {
    if (!restaurant) return { stored: settings.ai.key, chosen: null }
    const [{ may, ...account }] = await db.withAllRights(query =>
      query<{ may: boolean; stored: string | null; chosen: string | null }>(
        `select private.may_try($2, $1, 60, '1 minute') as may,
           (select value from private.secrets where local_id = $1::text::uuid and name = 'openrouter_api_key') as stored,
           (select openrouter_model from public.ai_config where local_id = $1::text::uuid) as chosen`,
        [restaurant, isGuest ? 'ia comensales' : 'ia'],
      ),
    )
    if (!may) throw new RequestError(429, 'ai_too_often', 'Demasiadas preguntas seguidas. Espera un poco.')
    return account
  }

  return {
    async ask(question) {
      const { stored, chosen } = await accountOf(question)
      const key = question.key || stored
      if (!key && settings.trialPrinters)
        return { text: await question.trial(), isFree: false, isTrial: true }
      if (!key) throw refusals.noKey()
      // something else was pasted, which no request can carry
      if (!/^[!-~]+$/.test(key)) throw refusals.keyRefused()
      const asked = { ...question, model: (question.model ?? chosen) || settings.ai.model }
      const text = await answerOf(service, key, asked, wait)
      return { text, isFree: asked.model.endsWith(':free'), isTrial: false }
    },
  }
}

// ---------------------------------------------------------------- the service

/** Models that take no system prompt beside the talk. */
const simpleModels = new Set<string>()

type Sent = Question & { model: string }

async function answerOf(service: Service, key: string, question: Sent, wait: number) {
  const { model, title = 'Zantivo' } = question
  const isSimple = simpleModels.has(model)
  const headers = {
    authorization: `Bearer ${key}`,
    'content-type': 'application/json',
    'http-referer': service.siteUrl,
    'x-title': title,
  }
  try {
    return await post(service, headers, isSimple ? inOneMessage(question) : inMessages(question), wait)
  } catch (error) {
    if (isSimple || (error as RequestError).code !== 'ai_refused') throw error
    const text = await post(service, headers, inOneMessage(question), wait)
    simpleModels.add(model)
    return text
  }
}

async function post(
  { url }: Service,
  headers: Record<string, string>,
  body: ReturnType<typeof asSent>,
  wait: number,
) {
  try {
    const reply = await fetch(`${url}/chat/completions`, {
      method: 'POST',
      headers,
      body: JSON.stringify(body),
      signal: AbortSignal.timeout(wait),
      redirect: 'error',
    })
    if (!reply.ok) {
      await reply.body?.cancel()
      throw refusalOf(reply.status, body.model)
    }
    return textIn(await readBounded(reply), body.model)
  } catch (error) {
    if (error instanceof RequestError) throw error
    throw (error as Error).name === 'TimeoutError' ? refusals.tooSlow() : refusals.away()
  }
}

const inMessages = (question: Sent) =>
  asSent(question, [
    { role: 'system', content: question.task },
    ...question.talk.map(({ role, text }) => ({ role, content: text })),
    ...(question.picture ? [{ role: 'user', content: [shown(question)] }] : []),
  ])

function inOneMessage(question: Sent) {
  const { task, talk } = question
  const text = [task, ...talk.map(({ role, text }) => `${role}: ${text}`)].join('\n\n')
  const content = question.picture ? [{ type: 'text', text }, shown(question)] : text
  return asSent(question, [{ role: 'user', content }])
}

const asSent = ({ model, creativity = 0, longest }: Sent, messages: object[]) => ({
  model,
  temperature: creativity / 100,
  max_tokens: longest,
  messages,
})

const shown = ({ picture, mediaType = 'image/jpeg' }: Question) => ({
  type: 'image_url',
  image_url: { url: `data:${mediaType};base64,${picture}` },
})

async function readBounded(reply: Response) {
  const parts: Uint8Array[] = []
  let length = 0
  for await (const part of reply.body ?? []) {
    length += part.length
    // leaving the loop ends the connection
    if (length > longestAnswer) throw refusals.notUnderstood()
    parts.push(part)
  }
  return Buffer.concat(parts).toString('utf8')
}

interface Reply {
  choices?: { message?: { content?: unknown } }[]
  /** Some services refuse with status 200. */
  error?: { code?: unknown }
}

function textIn(body: string, model: string) {
  let reply: Reply | null = null
  try {
    reply = JSON.parse(body)
  } catch {
    // the page of something that stands in between
  }
  if (reply?.error) throw refusalOf(Number(reply.error.code), model)
  const text = reply?.choices?.[0]?.message?.content
  if (typeof text !== 'string' || !text.trim()) throw refusals.notUnderstood()
  return text.trim()
}

/** The service's own words are not passed on: some repeat the key. */
const refusals = {
  noKey: () =>
    new RequestError(
      400,
      'ai_no_key',
      'Falta la API Key de OpenRouter. Configúrala en Ajustes → Configuración IA.',
    ),
  keyRefused: () =>
    new RequestError(
      400,
      'ai_key_refused',
      'El servicio de IA no acepta tu API Key. Revísala en Configuración AI.',
    ),
  noCredit: () =>
    new RequestError(
      402,
      'ai_no_credit',
      'Tu cuenta del servicio de IA no tiene crédito. Añade crédito o elige un modelo gratuito.',
    ),
  busy: () =>
    new RequestError(
      429,
      'ai_busy',
      'El servicio de IA está saturado o has llegado a su límite. Inténtalo dentro de unos minutos.',
    ),
  /** Makers switch their models off, and not all of them see pictures. */
  refused: (model: string) =>
    new RequestError(
      400,
      'ai_refused',
      `El servicio de IA no ha aceptado la petición con el modelo «${model}», que quizá ya no exista. Prueba con otro modelo en Configuración AI.`,
    ),
  tooSlow: () =>
    new RequestError(504, 'ai_too_slow', 'El servicio de IA ha tardado demasiado. Inténtalo de nuevo.'),
  away: () =>
    new RequestError(502, 'ai_away', 'El servicio de IA no responde. Inténtalo de nuevo en unos minutos.'),
  notUnderstood: () =>
    new RequestError(
      502,
      'ai_not_understood',
      'La IA ha contestado algo que no se entiende. Inténtalo de nuevo.',
    ),
}

function refusalOf(status: number, model: string) {
  if (status === 401 || status === 403) return refusals.keyRefused()
  if (status === 402) return refusals.noCredit()
  if (status === 408 || status === 504) return refusals.tooSlow()
  if (status === 429) return refusals.busy()
  return status >= 400 && status < 500 ? refusals.refused(model) : refusals.away()
}

export const notUnderstood = refusals.notUnderstood

// ---------------------------------------------------------------- pictures

const largestPicture = 5 * 1024 * 1024

/** Stops what a page sends as the picture of a document, in Base64, and no model could read. */
function checkPicture(picture: string, mediaType: string) {
  if (!/^image\/(jpeg|png|webp|gif|hei[cf]|tiff)$/.test(mediaType) || !/^[\w+/]+=*$/.test(picture))
    throw new RequestError(400, 'no_picture', 'Solo se leen imágenes.')
  if ((picture.length * 3) / 4 > largestPicture)
    throw new RequestError(413, 'large_picture', 'La imagen es demasiado grande. Máximo 5MB.')
}

interface Document {
  local_id: string
  /** In Base64. */
  image: string
  media_type: string
}

/** Asks what stands in the picture of a document that a page sent. */
export function askDocument(
  ai: Ai,
  { local_id: restaurant, image: picture, media_type: mediaType }: Document,
  question: Pick<Question, 'task' | 'trial'>,
) {
  checkPicture(picture, mediaType)
  return ai.ask({
    ...question,
    restaurant,
    title: 'Zantivo Gestor Digital',
    talk: [],
    picture,
    mediaType,
    creativity: 10,
    longest: 8000,
  })
}

// ---------------------------------------------------------------- lists

/**
 * The objects of a list that a model was asked for, none of which holds another: whatever stands around them, and also
 * when the answer ends in the middle of one.
 */
export function objectsIn(answer: string): Record<string, unknown>[] {
  const found: Record<string, unknown>[] = []
  let start = -1
  let isInText = false
  for (let at = 0; at < answer.length; at++) {
    const letter = answer[at]
    if (isInText && letter === '\\') at++
    else if (letter === '"') isInText = start >= 0 && !isInText
    else if (isInText) continue
    else if (letter === '{') start = at
    else if (letter === '}' && start >= 0) {
      found.push(...parsed(answer.slice(start, at + 1)))
      start = -1
    }
  }
  return found
}

function parsed(text: string) {
  try {
    return [JSON.parse(text)]
  } catch {
    return []
  }
}
