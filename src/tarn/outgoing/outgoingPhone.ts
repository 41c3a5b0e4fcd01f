// What a phone writes and sends, for tests: on a clock of the test's own, to a computer that the test plays.
import type { Stop } from '../clock'
import { Listeners } from '../listeners'
import { ManualClock, settle } from '../manualClock'
import { bindPairingScope } from '../pairing/pairingScope'
import type { KeyValueStore } from '../stores'
import type { Attachment } from './attachments'
import type { Courier } from './courier'
import { type KeptFiles, readable } from './keptFiles'
import { Outgoing } from './outgoing'
import type { OutgoingMessage } from './outgoingMessage'

export const FINGERPRINT = 'desk'
/**
 * The fingerprint is the first element of the JSON array, here `["desk","phone"]`.
 */
export const SCOPE = JSON.stringify([FINGERPRINT, 'phone'])

/**
 * Wires a real `Outgoing` to in-memory stores and a scripted courier. A test sets `answer`,
 * `online` and `arrived` to steer what happens, and reads `sent` and `refusals` to see what came
 * of it.
 */
export class OutgoingPhone {
  readonly texts = new Map<string, string>()
  readonly kept = new Map<string, string>()
  readonly clock = new ManualClock()
  /** Every attempt, as "text" or "text?" for one that asks first. */
  readonly sent: string[] = []
  readonly refusals: string[] = []
  online = true
  /** What becomes of the next attempts. */
  answer: (message: OutgoingMessage) => Promise<unknown> = async () => {}
  /** What the conversation on screen shows. */
  readonly arrived = new Set<string>()
  /**
   * Assigned by `open()`, which the constructor calls. Each reopening replaces it, so a reference
   * taken earlier points to the stopped instance.
   */
  outgoing!: Outgoing
  private readonly changes = new Listeners()
  private stop: Stop = () => {}
  private ids = 0

  constructor() {
    // Bound before `open()`, so that `Outgoing` is created and started under this pairing.
    bindPairingScope(SCOPE)
    this.open()
  }

  /** Also opens it again after its death: nothing but the stores is left. */
  open(): void {
    // The previous instance must stop first, or two would send from the same stores. On the first
    // call this is a no-op.
    this.stop()
    const { clock, store, files } = this
    // The counter belongs to the phone, so ids continue after a reopening (`id1`, `id2`, then
    // `id3`) and can't collide with stored ones.
    this.outgoing = new Outgoing({ clock, store, files, newId: () => `id${++this.ids}` })
    this.stop = this.outgoing.start(this.courier)
  }

  async goOnline(online: boolean): Promise<void> {
    // Set before the listeners are told, because they may ask `isOnline()` right away.
    this.online = online
    this.changes.tell()
    await settle()
  }

  private readonly store: KeyValueStore = {
    get: key => this.texts.get(key) ?? null,
    set: (key, text) => void this.texts.set(key, text),
    remove: key => void this.texts.delete(key),
    keys: () => [...this.texts.keys()],
  }

  private readonly files: KeptFiles = {
    keep: async (name, uri) => void this.kept.set(name, uri),
    uriOf: async name => this.kept.get(name) ?? null,
    remove: async name => void this.kept.delete(name),
    names: async () => [...this.kept.keys()],
  }

  private readonly courier: Courier = {
    isOnline: () => this.online,
    onChange: listener => this.changes.add(listener),
    uploadWay: () => ({
      upload: async attachment => {
        const { id, name } = await readable(this.files, attachment)
        return uploadedAs(id, name)
      },
      cancel: async () => {},
    }),
    cancelUpload: async () => {},
    send: async (message, retry) => {
      // Recorded before `answer` runs, so an attempt that fails is listed, too. With `retry`, "hi"
      // becomes "hi?".
      this.sent.push(message.text + (retry ? '?' : ''))
      await this.answer(message)
    },
    hasArrived: ({ id }) => this.arrived.has(id),
    onRefused: failure => void this.refusals.push(String(failure)),
  }
}

/**
 * The id follows from the attachment's id alone, so a test can compute the expected reference
 * itself.
 */
export const uploadedAs = (id: string, name: string) =>
  ({ type: 'file', id: `on desk: ${id}`, name, mimeType: 'text/plain', sizeBytes: 1 }) as const

/**
 * `more` is spread last and overrides any default. `file('a')` is named `a.txt` and has the uri
 * `picked:a`.
 */
export const file = (id: string, more: Partial<Attachment> = {}): Attachment => ({
  id,
  name: `${id}.txt`,
  mimeType: 'text/plain',
  size: 1,
  uri: `picked:${id}`,
  data: '',
  ...more,
})
