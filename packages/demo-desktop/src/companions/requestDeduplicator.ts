// Runs each request only once, even if a phone that got no response sends the request again under the same id.
import { isDeepStrictEqual } from 'node:util'
import type { DesktopStateStorage, PersistentStateStore } from '../desktopStateStorage.ts'
import { type JsonObject, readTextField } from '../service/fields.ts'
import { RequestError } from '../service/requestError.ts'

interface CompletedRequest {
  requestId: string
  tag: string
  payload: JsonObject
  answer: unknown
}

const MAX_REQUESTS = 2000

export class RequestDeduplicator {
  private readonly completed: PersistentStateStore<CompletedRequest[], CompletedRequest>
  private readonly conflictMessage: string

  /** `conflictMessage` is the error message for an id that was already used for a different request. */
  constructor(storage: DesktopStateStorage, name: string, conflictMessage: string) {
    this.completed = storage.openStore<CompletedRequest[], CompletedRequest>(
      name,
      () => [],
      (all, each) => [...all.slice(-MAX_REQUESTS), each],
    )
    this.conflictMessage = conflictMessage
  }

  /**
   * Runs `work`, or returns the stored response if the request was already completed. If `work` throws, nothing is
   * stored, so the phone can try again.
   */
  runOnce<Result>(tag: string, payload: JsonObject, work: () => Result): Result {
    const requestId = readTextField(payload, 'requestId')
    if (!requestId) throw new RequestError('"requestId" must not be empty.')
    const earlier = this.completed.current.find(each => each.requestId === requestId)
    if (earlier) {
      if (earlier.tag !== tag || !isDeepStrictEqual(earlier.payload, payload))
        throw new RequestError(this.conflictMessage)
      return earlier.answer as Result
    }
    const result = work()
    this.completed.record({ requestId, tag, payload, answer: result })
    return result
  }
}
