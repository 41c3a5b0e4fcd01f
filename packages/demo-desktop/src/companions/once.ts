// What was asked under an id is done once, however often a phone that got no answer asks again.
import { isDeepStrictEqual } from 'node:util'
import type { Kept, Memory } from '../keep.ts'
import { type Fields, text } from '../service/fields.ts'
import { Refusal } from '../service/refusal.ts'

interface Done {
  requestId: string
  tag: string
  payload: Fields
  answer: unknown
}

const REMEMBERED = 2000

export class DoneOnce {
  private readonly done: Kept<Done[], Done>
  private readonly conflict: string

  /** `conflict` refuses an id that comes again with another request. */
  constructor(memory: Memory, name: string, conflict: string) {
    this.done = memory.keep<Done[], Done>(
      name,
      () => [],
      (all, each) => [...all.slice(-REMEMBERED), each],
    )
    this.conflict = conflict
  }

  /** What was refused changed nothing, and may be asked again. */
  answer<Answer>(tag: string, payload: Fields, work: () => Answer): Answer {
    const requestId = text(payload, 'requestId')
    if (!requestId) throw new Refusal('"requestId" must not be empty.')
    const earlier = this.done.now.find(each => each.requestId === requestId)
    if (earlier) {
      if (earlier.tag !== tag || !isDeepStrictEqual(earlier.payload, payload))
        throw new Refusal(this.conflict)
      return earlier.answer as Answer
    }
    const answer = work()
    this.done.record({ requestId, tag, payload, answer })
    return answer
  }
}
