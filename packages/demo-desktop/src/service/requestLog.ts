// Records the requests that have reached the desktop. Tests use it to check whether a request arrived once, twice or
// never.
import { asJsonObjectOrEmpty, type JsonObject } from './fields.ts'

export interface ReceivedRequest {
  tag: string
  payload: JsonObject
  at: number
  /**
   * "repeated": the command was already executed under the same id. "lost": the connection broke before the request was
   * read. Subscriptions are always "answered", even if a fault prevents them.
   */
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

  /**
   * Returns the requests whose request tag, command type, command id, message id or message text equals `tagIdOrText`.
   * Without `tagIdOrText`, returns all requests.
   */
  findRequests(tagIdOrText?: string): ReceivedRequest[] {
    if (tagIdOrText === undefined) return [...this.entries]
    return this.entries.filter(({ tag, payload }) => {
      const message = asJsonObjectOrEmpty(payload.message)
      return [tag, payload.commandId, message.messageId, message.text, payload.text].includes(tagIdOrText)
    })
  }

  /** Resolves once this many matching requests have arrived, whether they succeeded or not. */
  waitForRequests(tagIdOrText: string, minCount: number): Promise<void> {
    return new Promise(resolve => {
      const check = () => {
        if (this.findRequests(tagIdOrText).length < minCount) return
        this.pendingChecks.delete(check)
        resolve()
      }
      this.pendingChecks.add(check)
      check()
    })
  }
}
