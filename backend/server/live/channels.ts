/** The channels that one page has joined: what it hears there, what it says, and whom it shows as present. */
import { RequestError } from '../errors.ts'
import type { Feeds } from './feeds.ts'
import type { Listener } from './listener.ts'
import type { Membership, Messages } from './messages.ts'
import type { People, Person } from './people.ts'
import { readText, readWishes, type Said } from './protocol.ts'

/** What a channel is made of. */
export interface Parts {
  feeds: Feeds
  messages: Messages
  people: People
}

interface Joined {
  name: string
  /**
   * How many table wishes it follows, kept for the page's total.
   */
  wishes: number
  membership: Membership | null
  leave(): void
}

const longestPerson = 300

/**
 * Calls are expected one after another, as the connection's queue makes them: `join` enters a
 * channel only after its waits, so two at once for the same number would lose the first one's
 * `leave`.
 */
export class Channels {
  #parts: Parts
  #page: Listener
  #joined = new Map<number, Joined>()
  /**
   * Set by the first `show` and cleared by `leaveAll`; a page that never showed anybody has nobody
   * to hide.
   */
  #showsPeople = false

  constructor(parts: Parts, page: Listener) {
    this.#parts = parts
    this.#page = page
  }

  /** False when the page would have more than it may. */
  async join({ channel, name, changes }: Said, most: { channels: number; wishes: number }) {
    // asked again when word of new rights crossed the first request
    await this.leave(channel)
    const wishes = readWishes(changes)
    // The channel itself has just been left, so its old wishes no longer count. With 190 followed
    // elsewhere and a limit of 200, ten more fit and eleven do not.
    const followed = [...this.#joined.values()].reduce((sum, { wishes }) => sum + wishes, wishes.length)
    if (this.#joined.size >= most.channels || followed > most.wishes) return false
    const { feeds, messages, people } = this.#parts
    const ends: (() => void)[] = []
    const joined: Joined = {
      name: readText(name),
      wishes: wishes.length,
      membership: null,
      // Reads `ends` when called, so after a failure halfway it undoes just what had been started.
      leave: () => {
        for (const end of ends) end()
      },
    }
    try {
      ends.push(feeds.follow(this.#page, channel, wishes))
      joined.membership = await messages.join(this.#page, channel, joined.name)
      if (joined.membership) ends.push(joined.membership.leave)
      if (joined.membership?.withPeople) ends.push(await people.watch(this.#page, channel, joined.name))
    } catch (error) {
      joined.leave()
      throw error
    }
    // Only a channel that was joined completely is entered; a failed one leaves no trace here.
    this.#joined.set(channel, joined)
    return true
  }

  #member(channel: number): Membership {
    const membership = this.#joined.get(channel)?.membership
    if (!membership) throw new RequestError(403, '42501', 'Este canal no lleva mensajes.')
    return membership
  }

  async send({ channel, event, payload }: Said) {
    await this.#member(channel).send(readText(event), payload)
  }

  async show({ channel, ...said }: Said) {
    const person = said.person as Person | undefined
    const { name } = this.#joined.get(channel) ?? {}
    // An unknown channel has no name and stops here with 400; a known one without membership gets
    // the 403 of `#member`.
    if (!name || !this.#member(channel).withPeople || typeof person?.id !== 'string')
      throw new RequestError(400, 'PGRST100', 'Aquí no se puede mostrar quién está presente.')
    if (JSON.stringify(person).length > longestPerson)
      throw new RequestError(413, 'PGRST100', 'Los datos de la persona son demasiado largos.')
    // Set before the wait, so that even a `show` that fails is followed by a `hide` on leaving.
    this.#showsPeople = true
    await this.#parts.people.show(this.#page, name, person)
  }

  async leave(channel: number) {
    const joined = this.#joined.get(channel)
    // Removed before the wait below; leaving twice, or a channel never joined, does nothing.
    this.#joined.delete(channel)
    joined?.leave()
    if (this.#showsPeople && joined?.membership?.withPeople)
      await this.#parts.people.hide(this.#page, joined.name)
  }

  async leaveAll() {
    for (const joined of this.#joined.values()) joined.leave()
    this.#joined.clear()
    if (!this.#showsPeople) return
    this.#showsPeople = false
    // One call for the whole page, instead of one per channel as in `leave`.
    await this.#parts.people.hide(this.#page)
  }
}
