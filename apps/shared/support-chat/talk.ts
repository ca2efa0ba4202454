/**
 * The chat of this device with support: what is stored, and what is still to be sent. A message has its id from here, and is
 * kept on the device until it is stored: it arrives once, over a lost connection and a reload.
 */
import type { Incident, SupportChat } from '../../../domain/support-chat.ts'
import { backendClient, connectBackend } from '../backend/index.ts'
import { _zvAuthOpts } from '../backend/tab-sign-in.ts'
import { idempotencyKey } from '../idempotency-key.ts'
import { oneAtATime } from '../one-at-a-time.ts'
import { keep, kept, restaurantHere } from './device.ts'

interface Unsent {
  id: string
  text: string
}

export const talk = {
  /** Null for a visitor of the public site. */
  restaurant: restaurantHere(),
  /** Null until something has been read. */
  chat: null as SupportChat | null,
  unsent: [] as Unsent[],
  /** The photo that is on its way, or did not arrive. */
  photo: null as { id: string; content: string; failure: string } | null,
  /** A message or the wish for a person is on its way. */
  isAsking: false,
  isCalling: false,
  /** Why something did not work. */
  trouble: '',
}

let chatId: string | null = null
let changed = () => {}

/** `tell` hears of every change. */
export async function beginTalk(tell: () => void) {
  changed = tell
  if (!backendClient) await connectBackend(_zvAuthOpts({ copyShared: false }))
  // whoever was signed out meanwhile speaks for no restaurant any more
  if (!(await backendClient.auth.getSession()).data) talk.restaurant = null
  chatId = kept('id', talk.restaurant)
  talk.unsent = JSON.parse(kept('unsent', talk.restaurant) ?? '[]')
  addEventListener('online', comeBack)
  if (chatId) follow()
  await comeBack()
}

/** Made with its first message. Another tab of this device may have begun it. */
function ownChat() {
  chatId ??= kept('id', talk.restaurant) ?? idempotencyKey()
  keep('id', talk.restaurant, chatId)
  return { chatId, localId: talk.restaurant }
}

const comeBack = () => Promise.all([readChat(), sendUnsent()])

let isFollowed = false

/** A restaurant hears at once of what is written. Strangers hear of no changes: their page polls. */
function follow() {
  if (isFollowed) return
  isFollowed = true
  if (!talk.restaurant) return void setInterval(() => talk.chat?.numero_ticket && readChat(), 20_000)
  backendClient
    .channel(`soporte-chat-${chatId}`)
    .onChange({ table: 'soporte_mensajes', event: 'INSERT', filter: `chat_id=eq.${chatId}` }, readChat)
    .join(status => status === 'SUBSCRIBED' && comeBack())
}

export const readChat = oneAtATime(async () => {
  if (!chatId) return
  const { data, error } = await backendClient.rpc('soporte_get_chat', { p_chat_id: chatId })
  if (error) return console.error('Error loading chat history:', error.message)
  if (!data) return
  // only the last ones come each time
  const all = new Map([...(talk.chat?.mensajes ?? []), ...data.mensajes].map(one => [one.id, one]))
  talk.chat = { ...data, mensajes: [...all.values()] }
  changed()
})

// ---------------------------------------------------------------- writing

export function say(text: string) {
  keepUnsent([...talk.unsent, { id: idempotencyKey(), text }])
  return sendUnsent()
}

function keepUnsent(unsent: Unsent[]) {
  talk.unsent = unsent
  keep('unsent', talk.restaurant, JSON.stringify(unsent))
  changed()
}

/** Messages go one after another, for the order of their answers. Without an answer they are retried. */
export const sendUnsent = oneAtATime(async () => {
  while (talk.unsent.length) {
    const [{ id, text }] = talk.unsent
    const error = await ask({ id, message: text })
    if (error?.inDoubt) return void setTimeout(sendUnsent, 5000)
    if (!error) await readChat()
    keepUnsent(talk.unsent.filter(one => one.id !== id))
    if (error) return refused(text)
  }
})

/** A message that the service does not take goes back to its writer. */
let refused = (_text: string) => {}
export const onRefused = (give: (text: string) => void) => {
  refused = give
}

type Asked = { id: string; message: string } | { requestHuman: true; ticketTipo: Incident }

async function ask(asked: Asked) {
  Object.assign(talk, { isAsking: true, trouble: '' })
  changed()
  const { error } = await backendClient.functions.invoke('soporte-ia', { ...ownChat(), ...asked })
  talk.isAsking = false
  if (error) talk.trouble = error.code === 'network' ? noConnection : error.message
  else follow()
  changed()
  return error
}

const noConnection = 'No hay conexión. Lo que has escrito se enviará en cuanto vuelva.'

/** From now on people answer. */
export async function callPerson(ticketTipo: Incident) {
  talk.isCalling = true
  const error = await ask({ requestHuman: true, ticketTipo })
  if (error) talk.trouble = `Error al conectar con soporte. ${error.message}`
  else await readChat()
  talk.isCalling = false
  changed()
  return !error
}

/** False for what is no picture. */
export async function showPhoto(file: File) {
  const { smallPhoto } = await import('./photo.ts')
  const content = file.type.startsWith('image/') ? await smallPhoto(file) : null
  if (!content) return false
  talk.photo = { id: idempotencyKey(), content, failure: '' }
  await sendPhoto()
  return true
}

export async function sendPhoto() {
  const { photo } = talk
  if (!photo) return
  photo.failure = ''
  changed()
  const { chatId: p_chat_id, localId: p_local_id } = ownChat()
  const { error } = await backendClient.rpc('client_send_image_message', {
    p_chat_id,
    p_local_id,
    p_id: photo.id,
    p_foto: photo.content,
  })
  if (error) {
    console.error('Error subiendo la foto:', error.message)
    photo.failure = error.message
  } else {
    follow()
    await readChat()
    talk.photo = null
  }
  changed()
}
