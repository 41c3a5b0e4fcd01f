// What reached the desktop, for tests that ask whether something arrived once, twice or never.
import type { Fields } from './fields.ts'

export interface Receipt {
  tag: string
  payload: Fields
  at: number
  /** "repeated": a command whose id had been applied before; "lost": the link broke before it was read. */
  outcome: 'answered' | 'repeated' | 'refused' | 'lost'
}

const KEPT = 20_000

export class Receipts {
  readonly all: Receipt[] = []

  note(receipt: Receipt): void {
    this.all.push(receipt)
    if (this.all.length > KEPT) this.all.splice(0, KEPT / 2)
  }
}
