/** The support chat that somebody of the service has opened: what was said in it, and the answer that is being written. */
import type { Answer } from '../backend/rows.ts'
import { redraw } from '../draw.ts'
import { idempotencyKey } from '../idempotency-key.ts'
import { isBusy, once } from '../kit/busy.ts'
import { oneAtATime } from '../one-at-a-time.ts'

interface Calls<Message> {
  read: (chat: string) => PromiseLike<Answer<Message[]>>
  /** Stores an answer; one that comes again has the same id. */
  store: (chat: string, words: string, id: string) => PromiseLike<Answer<unknown>>
}

export type OpenChat = ReturnType<typeof newOpenChat>

export function newOpenChat<Message>({ read, store }: Calls<Message>) {
  /**
   * Drafts by their chat: one must not go to another restaurant, and is there again when its writer comes back. Other words are
   * another message, with an id of its own.
   */
  const drafts = new Map<string, { text: string; id: string }>()

  const open = {
    id: null as string | null,
    /** Null until they have been read. */
    messages: null as Message[] | null,
    failure: '',

    /** Another one, or none. */
    show(id: string | null) {
      Object.assign(open, { id, messages: null, failure: '' })
      redraw()
    },

    readMessages: oneAtATime(async () => {
      const { id } = open
      if (!id) return
      const { data, error } = await read(id)
      if (open.id !== id) return
      if (data) open.messages = data
      open.failure = error?.message ?? ''
      redraw()
    }),

    draft: () => drafts.get(open.id ?? '')?.text ?? '',
    write: (text: string) => open.id && drafts.set(open.id, { text, id: idempotencyKey() }),
    isSending: () => isBusy(open),

    /** The words stay in their field until they are stored. Answers why they are not. */
    send: () =>
      once(open, async () => {
        const { id } = open
        const draft = drafts.get(id ?? '')
        if (!id || !draft?.text.trim()) return
        const { error } = await store(id, draft.text.trim(), draft.id)
        if (error) return error
        drafts.delete(id)
        await open.readMessages()
      }),
  }
  return open
}
