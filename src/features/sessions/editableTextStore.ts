// A long text on the computer that the user can edit: the computer's version, and the user's version until it is saved.
import type { Stop } from '@/tarn/clock'
import { coalesceCalls } from '@/tarn/coalesceCalls'
import { deliveryStatus } from '@/tarn/link/requestErrors'
import { ListenerSet } from '@/tarn/listeners'
import type { DraftStore } from './fieldDrafts'
import type { VersionedText } from './formDrafts'

export interface EditableTextState {
  /** The computer's version. Null until it was loaded. */
  savedVersion: VersionedText | null
  /** The user's version, with the hash of the version on which it is based. Null while there are no edits. */
  userVersion: VersionedText | null
  /** Why the last read failed, or null. */
  failure: unknown
  isSaving: boolean
}

interface EditableTextOptions {
  read: () => Promise<VersionedText>
  /** Saves a text in place of the version that has the given hash. Resolves to the hash of the new version. */
  write: (version: VersionedText) => Promise<string>
  /** Stores the user's version until the computer has it. */
  draft: DraftStore<VersionedText>
}

/**
 * True if the text has changed on the computer since the user began to edit it. The user can choose between the two
 * versions. Replacing an empty text loses nothing and is no conflict.
 */
export function hasConflict({ savedVersion, userVersion }: EditableTextState): boolean {
  return (
    savedVersion !== null &&
    userVersion !== null &&
    userVersion.hash !== savedVersion.hash &&
    savedVersion.text !== ''
  )
}

export class EditableTextStore {
  private state: EditableTextState
  private writeCount = 0
  private lastSave: Promise<void> = Promise.resolve()
  /** The text of a save whose response was lost, with the hash of the version on which it is based. */
  private unconfirmedVersion: VersionedText | null = null
  private readonly listeners = new ListenerSet()
  private readonly options: EditableTextOptions

  constructor(options: EditableTextOptions) {
    this.options = options
    this.state = { savedVersion: null, userVersion: options.draft.read(), failure: null, isSaving: false }
  }

  readonly snapshot = (): EditableTextState => this.state
  readonly subscribe = (listener: () => void): Stop => {
    const stops = [this.listeners.add(listener), this.options.draft.subscribe(this.readDraft)]
    this.readDraft()
    return () => {
      for (const stop of stops) stop()
    }
  }

  /** Loads the computer's version. Never rejects. */
  readonly read = coalesceCalls(async () => {
    const { writeCount } = this
    this.updateState({ failure: null })
    try {
      const savedVersion = await this.options.read()
      // A read that started before the last write may return the older text.
      if (writeCount === this.writeCount) this.setSavedVersion(savedVersion)
    } catch (failure) {
      this.updateState({ failure })
    }
  })

  setText(text: string): void {
    const { savedVersion, userVersion, isSaving } = this.state
    const baseVersion = userVersion ?? savedVersion
    if (!baseVersion) return
    const { hash } = baseVersion
    // If the text is the same as on the computer again, there is nothing to save. During a save, and after a save
    // without a response, this is uncertain, because `savedVersion` may be outdated.
    const isUncertain = isSaving || hash === this.unconfirmedVersion?.hash
    const isNoChange = !isUncertain && text === savedVersion?.text && hash === savedVersion.hash
    this.setUnsavedVersion(isNoChange ? null : { text, hash })
  }

  /** Resolves a conflict with the user's choice: their own text, or the computer's. */
  resolveConflict(keepOwn: boolean): void {
    const { savedVersion, userVersion } = this.state
    this.setUnsavedVersion(
      keepOwn && userVersion && savedVersion ? { ...userVersion, hash: savedVersion.hash } : null,
    )
  }

  /**
   * Saves the user's text on the computer. If this fails, the promise rejects and the text is kept. In a conflict, the
   * user's text replaces the computer's version, so check `hasConflict` first.
   */
  save(): Promise<void> {
    this.lastSave = this.state.isSaving ? this.saveAfter(this.lastSave) : this.saveCurrentText()
    return this.lastSave
  }

  /** Saves after an earlier save has finished, unless that one found a conflict that the user hasn't seen yet. */
  private async saveAfter(earlierSave: Promise<void>): Promise<void> {
    try {
      await earlierSave
    } catch (failure) {
      if (hasConflict(this.state)) throw failure
    }
    await this.saveCurrentText()
  }

  private async saveCurrentText(): Promise<void> {
    const { savedVersion, userVersion } = this.state
    if (!savedVersion || !userVersion) return
    this.updateState({ isSaving: true })
    try {
      const { text } = userVersion
      const hash = await this.options.write({ text, hash: savedVersion.hash })
      this.writeCount++
      // Text that the user has typed during the save is now based on the new version. Read it from the draft, because
      // the user may have typed it on a reopened page.
      const latestDraft = this.options.draft.read()
      if (latestDraft?.hash === userVersion.hash) this.setUnsavedVersion({ ...latestDraft, hash })
      this.setSavedVersion({ text, hash })
    } catch (failure) {
      const delivery = deliveryStatus(failure)
      // The text wasn't sent, so `savedVersion` is still current. Setting it again removes the user's version if both
      // have the same text.
      if (delivery === 'not sent' && this.state.savedVersion) this.setSavedVersion(this.state.savedVersion)
      if (delivery === 'unsure') this.unconfirmedVersion = userVersion
      if (delivery !== 'refused') throw failure
      // Load the computer's text. Someone else may have changed it, or an earlier attempt may have succeeded although
      // its response was lost.
      await this.read()
      const latestVersion = this.state.userVersion
      if (!latestVersion) return
      // The earlier attempt had succeeded, so what the user has typed since is now based on the computer's version.
      const isRebased = latestVersion.hash !== userVersion.hash && !hasConflict(this.state)
      if (!isRebased) throw failure
      await this.saveCurrentText()
    } finally {
      this.updateState({ isSaving: false })
    }
  }

  private setSavedVersion(savedVersion: VersionedText): void {
    this.updateState({ savedVersion })
    const { userVersion } = this.state
    const { unconfirmedVersion } = this
    if (userVersion?.text === savedVersion.text) this.setUnsavedVersion(null)
    // The computer has saved the text although its response was lost. This is no change by someone else.
    else if (userVersion?.hash === unconfirmedVersion?.hash && savedVersion.text === unconfirmedVersion?.text)
      this.setUnsavedVersion(userVersion && { ...userVersion, hash: savedVersion.hash })
  }

  /** Shows what was typed in another window. That window may have saved it already. */
  private readonly readDraft = (): void => {
    const userVersion = this.options.draft.read()
    if (userVersion === this.state.userVersion) return
    this.updateState({})
    // If the text is based on a version that this window doesn't have, load that version.
    if (userVersion?.hash !== this.state.savedVersion?.hash) void this.read()
  }

  private setUnsavedVersion(unsavedVersion: VersionedText | null): void {
    // Set the state first: writing the draft notifies its subscribers at once, including this object.
    this.state = { ...this.state, userVersion: unsavedVersion }
    this.options.draft.write(unsavedVersion)
    this.updateState({})
  }

  /**
   * Updates the state and reads the draft again. Once its page has closed, this object isn't notified when the user
   * types on a new page.
   */
  private updateState(change: Partial<Omit<EditableTextState, 'userVersion'>>): void {
    this.state = { ...this.state, ...change, userVersion: this.options.draft.read() }
    this.listeners.notify()
  }
}
