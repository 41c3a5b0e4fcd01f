// What the computer was asked to make, until its answer is known. Asked for again with the same wishes, it is the same
// request, which the computer does only once: after a second tap, from another page, and when the app began anew.
import type { Clock } from '../clock'
import type { Remembered } from '../computerMemory'
import { deliveryAfter } from '../link/failures'
import { hashCacheKey } from '../media/hashCacheKey'
import { entries, id, number, record } from '../shapes/shapes'

/** Somebody who wants the same a day later wants another one. */
const KEPT_MS = 24 * 60 * 60_000
const KEPT_AS = 'open requests'

const asked = entries(record({ id, at: number }))

/**
 * The words of the vocabulary that make something, or change it as it was last seen: with the fields that make another
 * request of it, or null for all. How a project looks is set anew at each try.
 */
const MAKING: ReadonlyMap<string, string[] | null> = new Map([
  ['automations.save', null],
  ['library.createFolder', null],
  ['pages.mutate', null],
  ['pages.textCommentMutate', null],
  ['projectHubs.create', ['name', 'instructions']],
  ['projectHubs.writeDocument', null],
  ['session.fork', null],
  ['tarnbot.create', null],
  ['tarnbot.room.create', null],
  ['tarnbot.saveFile', null],
])

export class OpenRequests {
  private readonly running = new Map<string, Promise<unknown>>()
  private readonly memory: Pick<Remembered, 'read' | 'keep'>
  private readonly phone: { readonly clock: Clock; newId(): string }

  constructor(memory: Pick<Remembered, 'read' | 'keep'>, phone: { readonly clock: Clock; newId(): string }) {
    this.memory = memory
    this.phone = phone
  }

  /** `ask` gets the id of the request. What doesn't make anything has a new one each time. */
  under(name: string, params: object, ask: (id: string) => Promise<unknown>): Promise<unknown> {
    const fields = MAKING.get(name)
    if (fields === undefined) return ask(this.phone.newId())
    const wishes = hashCacheKey(name + JSON.stringify(params, fields))
    const running = this.running.get(wishes) ?? this.ask(wishes, ask)
    this.running.set(wishes, running)
    return running
  }

  private async ask(wishes: string, ask: (id: string) => Promise<unknown>): Promise<unknown> {
    const now = this.phone.clock.now()
    const open = Object.entries(this.memory.read(KEPT_AS, asked) ?? {}).filter(
      ([, { at }]) => now - at < KEPT_MS,
    )
    const request = new Map(open).get(wishes) ?? { id: this.phone.newId(), at: now }
    this.memory.keep(KEPT_AS, { ...Object.fromEntries(open), [wishes]: request })
    try {
      const answer = await ask(request.id)
      this.forget(wishes)
      return answer
    } catch (failure) {
      if (deliveryAfter(failure) === 'refused') this.forget(wishes)
      throw failure
    } finally {
      this.running.delete(wishes)
    }
  }

  private forget(wishes: string): void {
    const { [wishes]: _, ...others } = this.memory.read(KEPT_AS, asked) ?? {}
    this.memory.keep(KEPT_AS, others)
  }
}
