// What reached the desktop, for tests that ask whether something arrived once, twice or never.
import { asJsonObject, type JsonObject } from './fields.ts'

export interface ReceivedRequest {
  tag: string
  payload: JsonObject
  at: number
  /** "repeated": a command whose id had been applied before; "lost": the link broke before it was read. */
  outcome: 'answered' | 'repeated' | 'refused' | 'lost'
}

const MAX_ENTRIES = 20_000

export class RequestLog {
  private entries: ReceivedRequest[] = []
  private readonly pendingChecks = new Set<() => void>()

  addRequest(request: ReceivedRequest): void {
    this.entries.push(request)
    if (this.entries.length > MAX_ENTRIES) this.entries.splice(0, MAX_ENTRIES / 2)
    for (const check of [...this.pendingChecks]) check()
  }

  /** By request tag, command type, command id, message id or the exact text of a message. */
  findRequests(query?: string): ReceivedRequest[] {
    if (query === undefined) return [...this.entries]
    return this.entries.filter(({ tag, payload }) => {
      const message = asJsonObject(payload.message)
      return [tag, payload.commandId, message.messageId, message.text, payload.text].includes(query)
    })
  }

  /** Resolves once it has arrived so often, whatever became of it. */
  untilReceived(query: string, minCount: number): Promise<void> {
    return new Promise(resolve => {
      const check = () => {
        if (this.findRequests(query).length < minCount) return
        this.pendingChecks.delete(check)
        resolve()
      }
      this.pendingChecks.add(check)
      check()
    })
  }
}
