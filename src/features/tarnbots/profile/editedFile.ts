// A text file of a Tarnbot while the user edits it: only what is new goes out, one version after the other.

import type { TarnbotFile } from '@/tarn/methods/tarnbotFiles'
import type { Command } from '@/tarn/methods/vocabulary'

interface Version {
  text: string
  /** Names the version for the computer, which refuses a change to an older one. */
  hash: string
}

/** Texts that could not be saved when the user left, for when he comes back. */
const unsaved = new Map<string, Version>()

export class EditedFile {
  text = ''
  private saved: Version | null = null
  private saving: Promise<void> = Promise.resolve()
  private readonly command: Command
  private readonly place: { tarnbotId: string; file: TarnbotFile }
  private readonly key: string

  /** `computer` names the one that keeps the file. */
  constructor(command: Command, computer: string, place: { tarnbotId: string; file: TarnbotFile }) {
    this.command = command
    this.place = place
    this.key = [computer, place.tarnbotId, place.file].join('\n')
  }

  async load(): Promise<string> {
    const { text, hash } = await this.command('tarnbot.file', this.place)
    this.saved = { text, hash }
    const kept = unsaved.get(this.key)
    unsaved.delete(this.key)
    // Over a newer version the old text would undo what was written there.
    this.text = kept?.hash === hash ? kept.text : text
    return this.text
  }

  isDirty(): boolean {
    return this.saved !== null && this.saved.text !== this.text
  }

  /** Rejects when the computer has not taken it. The text stays as it is. */
  save(): Promise<void> {
    this.saving = this.saving.catch(() => {}).then(() => this.saveOnce())
    return this.saving
  }

  /** On leaving: what fails then is there again when the file is opened next. */
  async saveLast(): Promise<void> {
    try {
      await this.save()
    } catch (failure) {
      if (this.saved) unsaved.set(this.key, { text: this.text, hash: this.saved.hash })
      throw failure
    }
  }

  private async saveOnce(): Promise<void> {
    const { text, saved } = this
    if (!saved || saved.text === text) return
    const { hash } = await this.command('tarnbot.saveFile', { ...this.place, text, expectedHash: saved.hash })
    this.saved = { text, hash }
  }
}
