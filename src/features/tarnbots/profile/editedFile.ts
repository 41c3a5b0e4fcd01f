// A text file of a Tarnbot while the user edits it: only what is new goes out, one version after the other.

import type { KeptValue } from '@/features/sessions/keptFields'
import type { TextVersion } from '@/features/sessions/keptForms'
import type { TarnbotFile } from '@/tarn/methods/tarnbotFiles'
import type { Command } from '@/tarn/methods/vocabulary'

export class EditedFile {
  text: string
  /** What was written here and never saved, while the file became another one at the computer. */
  overtaken: string | null = null
  private saved: TextVersion | null = null
  private saving: Promise<void> = Promise.resolve()
  private readonly command: Command
  private readonly place: { tarnbotId: string; file: TarnbotFile }
  private readonly kept: KeptValue<TextVersion>

  /** `kept` holds what the computer has not taken yet. */
  constructor(
    command: Command,
    kept: KeptValue<TextVersion>,
    place: { tarnbotId: string; file: TarnbotFile },
  ) {
    this.command = command
    this.place = place
    this.kept = kept
    this.text = this.unsaved()?.text ?? ''
  }

  type(text: string): void {
    this.text = text
    this.keep()
  }

  private keep(): void {
    const { text, saved, overtaken } = this
    if (saved && this.isDirty()) this.kept.write({ text, hash: saved.hash })
    else if (saved && overtaken === null) this.forgetUnsaved()
  }

  /** What was typed and never saved. */
  unsaved(): TextVersion | null {
    return this.kept.read()
  }

  async load(): Promise<string> {
    const { text, hash } = await this.command('tarnbot.file', this.place)
    this.saved = { text, hash }
    const unsaved = this.unsaved()
    // Over a newer version the old text would undo what was written there: the user decides.
    const isOvertaken = unsaved !== null && unsaved.hash !== hash && unsaved.text !== text
    this.overtaken = isOvertaken ? unsaved.text : null
    this.text = isOvertaken ? text : (unsaved?.text ?? text)
    return this.text
  }

  /** After a save that was refused: whether the file has become another one at the computer. Never rejects. */
  async wasOvertaken(): Promise<boolean> {
    const there = await this.command('tarnbot.file', this.place).catch(() => null)
    const { text, saved } = this
    if (!saved || !there || there.hash === saved.hash || there.text === text) return false
    this.kept.write({ text, hash: saved.hash })
    this.overtaken = text
    this.saved = { text: there.text, hash: there.hash }
    this.text = there.text
    return true
  }

  forgetUnsaved(): void {
    this.overtaken = null
    this.kept.write(null)
  }

  isDirty(): boolean {
    return this.saved !== null && this.saved.text !== this.text
  }

  /** Rejects when the computer has not taken it. The text stays as it is. */
  save(): Promise<void> {
    this.saving = this.saving.catch(() => {}).then(() => this.saveOnce())
    return this.saving
  }

  /** On leaving: what fails then is there again when the file is opened next, also after the app's end. */
  async saveLast(): Promise<void> {
    this.keep()
    await this.save()
  }

  private async saveOnce(): Promise<void> {
    const { text, saved } = this
    if (!saved || saved.text === text) return
    const { hash } = await this.command('tarnbot.saveFile', { ...this.place, text, expectedHash: saved.hash })
    this.saved = { text, hash }
    if (this.unsaved()?.text === text) this.forgetUnsaved()
  }
}
