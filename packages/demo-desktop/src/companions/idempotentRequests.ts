// What was asked under an id is done once, however often a phone that got no answer asks again.
import { isDeepStrictEqual } from 'node:util'
import type { DesktopStorage, StateStore } from '../desktopStorage.ts'
import { type JsonObject, readTextField } from '../service/fields.ts'
import { RequestError } from '../service/requestError.ts'

interface CompletedRequest {
  requestId: string
  tag: string
  payload: JsonObject
  answer: unknown
}

const MAX_REQUESTS = 2000

export class IdempotentRequests {
  private readonly completed: StateStore<CompletedRequest[], CompletedRequest>
  private readonly conflictMessage: string

  /** `conflictMessage` refuses an id that comes again with another request. */
  constructor(storage: DesktopStorage, name: string, conflictMessage: string) {
    this.completed = storage.openStore<CompletedRequest[], CompletedRequest>(
      name,
      () => [],
      (all, each) => [...all.slice(-MAX_REQUESTS), each],
    )
    this.conflictMessage = conflictMessage
  }

  /** What was refused changed nothing, and may be asked again. */
  runOnce<Answer>(tag: string, payload: JsonObject, work: () => Answer): Answer {
    const requestId = readTextField(payload, 'requestId')
    if (!requestId) throw new RequestError('"requestId" must not be empty.')
    const earlier = this.completed.current.find(each => each.requestId === requestId)
    if (earlier) {
      if (earlier.tag !== tag || !isDeepStrictEqual(earlier.payload, payload))
        throw new RequestError(this.conflictMessage)
      return earlier.answer as Answer
    }
    const answer = work()
    this.completed.record({ requestId, tag, payload, answer })
    return answer
  }
}
