// What reached the desktop, for tests that ask whether something arrived once, twice or never.
import { type Fields, fieldsOf } from './fields.ts'

export interface Receipt {
  tag: string
  payload: Fields
  at: number
  /** "repeated": a command whose id had been applied before; "lost": the link broke before it was read. */
  outcome: 'answered' | 'repeated' | 'refused' | 'lost'
}

const KEPT = 20_000

export class Receipts {
  private all: Receipt[] = []
  private readonly waiting = new Set<() => void>()

  note(receipt: Receipt): void {
    this.all.push(receipt)
    if (this.all.length > KEPT) this.all.splice(0, KEPT / 2)
    for (const look of [...this.waiting]) look()
  }

  /** By request tag, command type, command id, message id or the exact text of a message. */
  of(what?: string): Receipt[] {
    if (what === undefined) return [...this.all]
    return this.all.filter(({ tag, payload }) => {
      const message = fieldsOf(payload.message)
      return [tag, payload.commandId, message.messageId, message.text, payload.text].includes(what)
    })
  }

  /** Resolves once it has arrived so often, whatever became of it. */
  until(what: string, times: number): Promise<void> {
    return new Promise(resolve => {
      const look = () => {
        if (this.of(what).length < times) return
        this.waiting.delete(look)
        resolve()
      }
      this.waiting.add(look)
      look()
    })
  }
}
