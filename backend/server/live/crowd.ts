/**
 * Who is connected, and how much they may say. Connections are counted with those of their kind: where there are too
 * many, the oldest goes. So whoever comes gets to say who it is, and passers-by take no room from staff and diners.
 */

/** How many may be connected together, and how many messages they may send in a while. */
const kinds = {
  /** Signed in for one restaurant, or with one account. */
  house: { connections: 300, messages: 2000 },
  /** With the token of one table. */
  table: { connections: 60, messages: 400 },
  /** With any table's token, at one address: a full dining room. */
  room: { connections: 1000, messages: Infinity },
  /** Nobody in particular, at one address and in all. */
  passersBy: { connections: 50, messages: 300 },
  allPassersBy: { connections: 500, messages: 1500 },
  /** At one address, and have not said yet who they are. */
  newcomers: { connections: 300, messages: Infinity },
  /** Say who they are, with one sign-in or at one address: the database is asked each time. */
  introductions: { connections: Infinity, messages: 1000 },
  /** One page. */
  staffPage: { connections: 1, messages: 300 },
  guestPage: { connections: 1, messages: 40 },
}

export type Group = [kind: keyof typeof kinds, name: string]

interface Member {
  giveWay(): void
}

export class Crowd {
  #members = new Map<string, Set<Member>>()
  #said = new Map<string, number>()

  enter(member: Member, groups: Group[]) {
    for (const group of groups) {
      const members = this.#members.get(String(group)) ?? new Set()
      this.#members.set(String(group), members.add(member))
      if (members.size <= kinds[group[0]].connections) continue
      const [oldest] = members
      members.delete(oldest)
      oldest.giveWay()
    }
  }

  leave(member: Member, groups: Group[]) {
    for (const group of groups) {
      const members = this.#members.get(String(group))
      members?.delete(member)
      if (!members?.size) this.#members.delete(String(group))
    }
  }

  /** Counts a message, and tells whether all of these groups may still send it. */
  maySay(...groups: Group[]) {
    return groups.every(group => {
      const said = (this.#said.get(String(group)) ?? 0) + 1
      this.#said.set(String(group), said)
      return said <= kinds[group[0]].messages
    })
  }

  /** The while is over. */
  startAnew() {
    this.#said.clear()
  }
}
