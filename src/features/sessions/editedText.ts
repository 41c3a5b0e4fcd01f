// A long text of the computer's while the user looks at it: what the computer has, and over that what was written here.
import type { Stop } from '@/tarn/clock'
import { deliveryAfter } from '@/tarn/link/failures'
import { Listeners } from '@/tarn/listeners'
import { oneAtATime } from '@/tarn/oneAtATime'
import type { KeptValue } from './keptFields'
import type { TextVersion } from './keptForms'

export interface TextState {
  /** Null until it was read. */
  known: TextVersion | null
  /** What the user made of it, with the version that it was made from. Null while it is as the computer has it. */
  own: TextVersion | null
  /** Why the last reading failed. It can't be saved meanwhile. */
  failure: unknown
  isSaving: boolean
}

interface Needs {
  read: () => Promise<TextVersion>
  /** In place of the version that is named; gives the name of the new one. */
  write: (version: TextVersion) => Promise<string>
  /** Holds the user's text until the computer has it. */
  unsaved: KeptValue<TextVersion>
}

/**
 * It became another one at the computer since the user began to write. Both texts are there to choose from; nothing is
 * lost over an empty one.
 */
export function isOvertaken({ known, own }: TextState): boolean {
  return known !== null && own !== null && own.hash !== known.hash && known.text !== ''
}

export class EditedText {
  private now: TextState
  private writings = 0
  private saving: Promise<void> = Promise.resolve()
  private readonly listeners = new Listeners()
  private readonly needs: Needs

  constructor(needs: Needs) {
    this.needs = needs
    this.now = { known: null, own: needs.unsaved.read(), failure: null, isSaving: false }
  }

  readonly snapshot = (): TextState => this.now
  readonly subscribe = (listener: () => void): Stop => {
    const stops = [this.listeners.add(listener), this.needs.unsaved.subscribe(this.follow)]
    this.follow()
    return () => {
      for (const stop of stops) stop()
    }
  }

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

  type(text: string): void {
    const { known, own, isSaving } = this.now
    const from = own ?? known
    if (!from) return
    const { hash } = from
    // While a save runs, the computer has another text than the one that is known.
    const isNoChange = !isSaving && text === known?.text && hash === known.hash
    this.hold(isNoChange ? null : { text, hash })
  }

  /** The user has chosen: his own text in place of the computer's, or that one. */
  choose(isOwn: boolean): void {
    const { known, own } = this.now
    this.hold(isOwn && own && known ? { ...own, hash: known.hash } : null)
  }

  /** In place of whatever is known. Rejects when the computer has not taken the text. It stays here. */
  save(): Promise<void> {
    const isSaving = this.now.isSaving
    this.saving = isSaving ? this.saving.catch(() => {}).then(() => this.saveOnce()) : this.saveOnce()
    return this.saving
  }

  private async saveOnce(): Promise<void> {
    const { known, own } = this.now
    if (!known || !own) return
    this.change({ isSaving: true })
    try {
      const { text } = own
      const hash = await this.needs.write({ text, hash: known.hash })
      this.writings++
      // What was typed meanwhile goes on from there, also where the page was opened anew.
      const now = this.needs.unsaved.read()
      if (now?.hash === own.hash) this.hold({ ...now, hash })
      this.learn({ text, hash })
    } catch (failure) {
      const delivery = deliveryAfter(failure)
      // The computer has what it had: what was taken back meanwhile is no change.
      if (delivery === 'not sent' && this.now.known) this.learn(this.now.known)
      if (delivery !== 'refused') throw failure
      // It may have been written by somebody else, or by an earlier try whose answer was lost.
      await this.read()
      if (this.now.own) throw failure
    } finally {
      this.change({ isSaving: false })
    }
  }

  private learn(known: TextVersion): void {
    this.change({ known })
    if (this.now.own?.text === known.text) this.hold(null)
  }

  /** What is written in one window stands in all of them, and may have arrived from there. */
  private readonly follow = (): void => {
    const own = this.needs.unsaved.read()
    if (own === this.now.own) return
    this.change({})
    // What it goes on from is at the computer by now.
    if (own?.hash !== this.now.known?.hash) void this.read()
  }

  private hold(own: TextVersion | null): void {
    // The others hear of it at once, and this one is among them.
    this.now = { ...this.now, own }
    this.needs.unsaved.write(own)
    this.change({})
  }

  /** An editor whose page is closed isn't told of what is typed in the next one: it looks before it does anything. */
  private change(change: Partial<Omit<TextState, 'own'>>): void {
    this.now = { ...this.now, ...change, own: this.needs.unsaved.read() }
    this.listeners.tell()
  }
}
