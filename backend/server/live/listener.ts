/** The pages that listen, and what they have gathered around. */
import type { Caller } from '../database/index.ts'

export interface Listener {
  readonly id: string
  readonly caller: Caller
  /** The same text for all who hold the same posts; empty for callers without a sign-in. */
  readonly posts: string
  /** Where the caller works or sits. */
  readonly restaurants: string[]
  /** Sends one message, already written as JSON. What is told at one go travels together. */
  tell(message: string): void
}

/** Members gathered under names; a name without members is forgotten. */
export class Groups<Member> {
  #groups = new Map<string, Set<Member>>()

  /** The answer takes the member out again. */
  add(name: string, member: Member): () => void {
    const group = this.#groups.get(name) ?? new Set()
    this.#groups.set(name, group.add(member))
    return () => {
      group.delete(member)
      if (!group.size && this.#groups.get(name) === group) this.#groups.delete(name)
    }
  }

  of(name: string): Iterable<Member> {
    return this.#groups.get(name) ?? []
  }

  has(name: string) {
    return this.#groups.has(name)
  }
}
