// A long text of the computer's while the user looks at it: what the computer has, and over that what was written here.
import type { Stop } from '@/tarn/clock'
import { coalesceCalls } from '@/tarn/coalesceCalls'
import { deliveryStatus } from '@/tarn/link/failures'
import { Listeners } from '@/tarn/listeners'
import type { JsonDraft } from './fieldDrafts'
import type { VersionedText } from './formDrafts'

export interface EditedTextState {
  /** Null until it was read. */
  known: VersionedText | null
  /** What the user made of it, with the version that it was made from. Null while it is as the computer has it. */
  own: VersionedText | null
  /** Why the last reading failed. It can't be saved meanwhile. */
  failure: unknown
  isSaving: boolean
}

interface EditedTextOptions {
  read: () => Promise<VersionedText>
  /** In place of the version that is named; gives the name of the new one. */
  write: (version: VersionedText) => Promise<string>
  /** Holds the user's text until the computer has it. */
  draft: JsonDraft<VersionedText>
}

/**
 * It became another one at the computer since the user began to write. Both texts are there to choose from; nothing is
 * lost over an empty one.
 */
export function hasConflict({ known, own }: EditedTextState): boolean {
  return known !== null && own !== null && own.hash !== known.hash && known.text !== ''
}

export class EditedText {
  private state: EditedTextState
  private writeCount = 0
  private lastSave: Promise<void> = Promise.resolve()
  private readonly listeners = new Listeners()
  private readonly options: EditedTextOptions

  constructor(options: EditedTextOptions) {
    this.options = options
    this.state = { known: null, own: options.draft.read(), failure: null, isSaving: false }
  }

  readonly snapshot = (): EditedTextState => this.state
  readonly subscribe = (listener: () => void): Stop => {
    const stops = [this.listeners.add(listener), this.options.draft.subscribe(this.readDraft)]
    this.readDraft()
    return () => {
      for (const stop of stops) stop()
    }
  }

  /** Never rejects. */
  readonly read = coalesceCalls(async () => {
    const { writeCount } = this
    this.updateState({ failure: null })
    try {
      const known = await this.options.read()
      // One that was asked for before the last writing may tell of the time before it.
      if (writeCount === this.writeCount) this.setComputerVersion(known)
    } catch (failure) {
      this.updateState({ failure })
    }
  })

  editText(text: string): void {
    const { known, own, isSaving } = this.state
    const from = own ?? known
    if (!from) return
    const { hash } = from
    // While a save runs, the computer has another text than the one that is known.
    const isNoChange = !isSaving && text === known?.text && hash === known.hash
    this.setUserVersion(isNoChange ? null : { text, hash })
  }

  /** The user has chosen: his own text in place of the computer's, or that one. */
  resolveConflict(keepOwn: boolean): void {
    const { known, own } = this.state
    this.setUserVersion(keepOwn && own && known ? { ...own, hash: known.hash } : null)
  }

  /** In place of whatever is known. Rejects when the computer has not taken the text. It stays here. */
  save(): Promise<void> {
    const isSaving = this.state.isSaving
    this.lastSave = isSaving
      ? this.lastSave.catch(() => {}).then(() => this.saveCurrentText())
      : this.saveCurrentText()
    return this.lastSave
  }

  private async saveCurrentText(): Promise<void> {
    const { known, own } = this.state
    if (!known || !own) return
    this.updateState({ isSaving: true })
    try {
      const { text } = own
      const hash = await this.options.write({ text, hash: known.hash })
      this.writeCount++
      // What was typed meanwhile goes on from there, also where the page was opened anew.
      const now = this.options.draft.read()
      if (now?.hash === own.hash) this.setUserVersion({ ...now, hash })
      this.setComputerVersion({ text, hash })
    } catch (failure) {
      const delivery = deliveryStatus(failure)
      // The computer has what it had: what was taken back meanwhile is no change.
      if (delivery === 'not sent' && this.state.known) this.setComputerVersion(this.state.known)
      if (delivery !== 'refused') throw failure
      // It may have been written by somebody else, or by an earlier try whose answer was lost.
      await this.read()
      if (this.state.own) throw failure
    } finally {
      this.updateState({ isSaving: false })
    }
  }

  private setComputerVersion(known: VersionedText): void {
    this.updateState({ known })
    if (this.state.own?.text === known.text) this.setUserVersion(null)
  }

  /** What is written in one window stands in all of them, and may have arrived from there. */
  private readonly readDraft = (): void => {
    const own = this.options.draft.read()
    if (own === this.state.own) return
    this.updateState({})
    // What it goes on from is at the computer by now.
    if (own?.hash !== this.state.known?.hash) void this.read()
  }

  private setUserVersion(own: VersionedText | null): void {
    // The others hear of it at once, and this one is among them.
    this.state = { ...this.state, own }
    this.options.draft.write(own)
    this.updateState({})
  }

  /** An editor whose page is closed isn't told of what is typed in the next one: it looks before it does anything. */
  private updateState(change: Partial<Omit<EditedTextState, 'own'>>): void {
    this.state = { ...this.state, ...change, own: this.options.draft.read() }
    this.listeners.notify()
  }
}
