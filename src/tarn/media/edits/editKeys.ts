// The keys of paid edits whose outcome isn't known. The service does a job once for each key, so the same wish goes
// out under the same one, also after the app was started anew in between.
import type { Remembered } from '../../computerMemory'
import { list, number, record, text } from '../../shapes/shapes'
import { hashCacheKey } from '../hashCacheKey'
import type { MediaClient } from '../mediaClient'

const NAME = 'unfinishedEdits'
/** Whoever wishes the same on another day wants something new. */
const KEPT_MS = 24 * 3_600_000

/** The wish itself can't be read from its name. */
const unfinished = list(record({ wish: text, key: text, since: number }))

export class EditKeys {
  private readonly memory: Remembered
  private readonly phone: MediaClient['phone']

  constructor(memory: Remembered, phone: MediaClient['phone']) {
    this.memory = memory
    this.phone = phone
  }

  /** Kept before anything is asked under it. */
  of(wish: string): string {
    const name = hashCacheKey(wish)
    const all = this.read()
    const known = all.find(each => each.wish === name)
    if (known) return known.key
    const key = this.phone.newId()
    this.memory.keep(NAME, [...all, { wish: name, key, since: this.phone.clock.now() }])
    return key
  }

  /** What became of it is known. */
  end(wish: string): void {
    const name = hashCacheKey(wish)
    this.memory.keep(
      NAME,
      this.read().filter(each => each.wish !== name),
    )
  }

  private read() {
    const now = this.phone.clock.now()
    const all = this.memory.read(NAME, unfinished) ?? []
    return all.filter(({ since }) => Math.abs(now - since) < KEPT_MS)
  }
}
