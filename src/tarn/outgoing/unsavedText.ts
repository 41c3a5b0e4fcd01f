// A text of the computer that the user has changed and that the computer has not taken: it outlasts the app's end.
import { addressPart } from '@tarn/shared/addressPart'
import { readJson, record, type Shaped, text } from '../shapes/shapes'
import type { KeyValueStore } from '../stores'

const PREFIX = 'tarn.mobile.unsavedFile.'
/** The hash names the version that it was made from. */
const version = record({ text, hash: text })
export type TextVersion = Shaped<typeof version>

export class UnsavedText {
  private readonly store: KeyValueStore
  private readonly key: string

  /** `place` names the text, and first the computer that has it. */
  constructor(store: KeyValueStore, place: readonly string[]) {
    this.store = store
    this.key = PREFIX + place.map(part => addressPart(part)).join('.')
  }

  read(): TextVersion | null {
    try {
      return readJson(version, this.store.get(this.key), 'unsaved text')
    } catch {
      return null
    }
  }

  keep({ text, hash }: TextVersion): void {
    this.store.set(this.key, JSON.stringify({ text, hash }))
  }

  forget(): void {
    this.store.remove(this.key)
  }
}
