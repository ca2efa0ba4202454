/** How many messages may come in a while, from a page or from all strangers at one address together. */
export class Allowance {
  readonly most: number
  #from = 0
  #count = 0

  constructor(most: number) {
    this.most = most
  }

  /** Takes one, and tells whether it was still there. */
  spend(): boolean {
    const now = Date.now()
    if (now - this.#from > 10_000) {
      this.#from = now
      this.#count = 0
    }
    return ++this.#count <= this.most
  }
}
