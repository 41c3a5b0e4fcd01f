// One of a hub's documents while the user looks at it: what the computer has, and over that what was written here.

import type { KeptValue } from '@/features/sessions/keptFields'
import type { TextVersion } from '@/features/sessions/keptForms'
import type { Stop } from '@/tarn/clock'
import { deliveryAfter } from '@/tarn/link/failures'
import { Listeners } from '@/tarn/listeners'
import type { HubDocument } from '@/tarn/methods/projectHubs'
import { oneAtATime } from '@/tarn/oneAtATime'

export interface DocumentState {
  /** Null until it was read. */
  known: HubDocument | null
  /** What the user made of it, with the revision that it was made from. Null while it is as the computer has it. */
  own: HubDocument | null
  /** Why the last reading failed. It can't be saved meanwhile. */
  failure: unknown
  isSaving: boolean
}

interface Needs {
  read: () => Promise<HubDocument>
  write: (document: HubDocument) => Promise<{ revision: number }>
  /** Holds the user's text until the computer has it. */
  unsaved: KeptValue<TextVersion>
}

/**
 * It became another one at the computer since the user began to write. Both texts are there to choose from; nothing is
 * lost over an empty one.
 */
export function isOvertaken({ known, own }: DocumentState): boolean {
  return known !== null && own !== null && own.revision !== known.revision && known.content !== ''
}

export class MemoryDocument {
  private now: DocumentState
  private writings = 0
  private readonly listeners = new Listeners()
  private readonly needs: Needs

  constructor(needs: Needs) {
    this.needs = needs
    const unsaved = needs.unsaved.read()
    const own = unsaved && { content: unsaved.text, revision: Number(unsaved.hash) }
    this.now = { known: null, own, failure: null, isSaving: false }
  }

  readonly snapshot = (): DocumentState => this.now
  readonly subscribe = (listener: () => void): Stop => this.listeners.add(listener)

  /** Never rejects. */
  readonly read = oneAtATime(async () => {
    const { writings } = this
    this.change({ failure: null })
    try {
      const known = await this.needs.read()
      // One that was asked for before the last writing may tell of the time before it.
      if (writings === this.writings) this.learn(known)
    } catch (failure) {
      this.change({ failure })
    }
  })

  type(content: string): void {
    const { known, own } = this.now
    const from = own ?? known
    if (!from) return
    const { revision } = from
    this.hold(content === known?.content && revision === known.revision ? null : { content, revision })
  }

  /** The computer's text stays as it is. */
  forgetOwn(): void {
    this.hold(null)
  }

  /** Rejects when the computer has not taken the text. It stays here. */
  async save(): Promise<void> {
    const { known, own, isSaving } = this.now
    if (!known || !own || isSaving) return
    this.change({ isSaving: true })
    try {
      const { content } = own
      const { revision } = await this.needs.write({ content, revision: known.revision })
      this.writings++
      // What was typed meanwhile goes on from there.
      if (this.now.own) this.hold({ ...this.now.own, revision })
      this.learn({ content, revision })
    } catch (failure) {
      if (deliveryAfter(failure) !== 'refused') throw failure
      // It may have been written by somebody else, or by an earlier try whose answer was lost.
      await this.read()
      if (this.now.own) throw failure
    } finally {
      this.change({ isSaving: false })
    }
  }

  private learn(known: HubDocument): void {
    this.change({ known })
    if (this.now.own?.content === known.content) this.hold(null)
  }

  private hold(own: HubDocument | null): void {
    const { unsaved } = this.needs
    unsaved.write(own && { text: own.content, hash: String(own.revision) })
    this.change({ own })
  }

  private change(change: Partial<DocumentState>): void {
    this.now = { ...this.now, ...change }
    this.listeners.tell()
  }
}
