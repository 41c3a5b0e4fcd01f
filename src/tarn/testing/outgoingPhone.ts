// What a phone writes and sends, for tests: on a clock of the test's own, to a computer that the test plays.
import type { Stop } from '../clock'
import { Listeners } from '../listeners'
import type { Attachment } from '../outgoing/attachments'
import type { Courier } from '../outgoing/courier'
import { type KeptFiles, readable } from '../outgoing/keptFiles'
import { Outgoing } from '../outgoing/outgoing'
import type { OutgoingMessage } from '../outgoing/outgoingMessage'
import { bindPairingScope } from '../pairing/pairingScope'
import type { Join, KeyValueStore, WordChanges, WordStore } from '../stores'
import { ManualClock, settle } from './manualClock'

export const FINGERPRINT = 'desk'
export const SCOPE = JSON.stringify([FINGERPRINT, 'phone'])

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
  /** What an earlier version of the app left. */
  earlierStore?: KeyValueStore
  /** What the computer lists, and what it has no longer. */
  chats: { id: string }[] | null = null
  readonly deleted = new Set<string>()
  outgoing!: Outgoing
  private readonly changes = new Listeners()
  private stop: Stop = () => {}
  private ids = 0
  private readonly browser: SharedByWindows | undefined

  /** With `browser` it is one of several windows. */
  constructor(browser?: SharedByWindows) {
    this.browser = browser
    bindPairingScope(SCOPE)
    this.open()
  }

  /** Also opens it again after its death: nothing but the stores is left. */
  open(): void {
    this.stop()
    const { clock, store, files, earlierStore } = this
    const own = this.browser?.open()
    const newId = () => `id${++this.ids}${own?.windows.own ?? ''}`
    this.outgoing = new Outgoing({ clock, store, earlierStore, files, newId, ...own })
    this.stop = this.outgoing.start(this.courier)
  }

  async goOnline(online: boolean): Promise<void> {
    this.online = online
    this.changes.tell()
    await settle()
  }

  private readonly store = storeIn(this.texts)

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
    send: async (message, retry, mayLeave) => {
      await mayLeave()
      this.sent.push(message.text + (retry ? '?' : ''))
      await this.answer(message)
    },
    hasArrived: ({ id }) => this.arrived.has(id),
    chats: () => this.chats,
    isThere: async id => !this.deleted.has(id),
    onRefused: failure => void this.refusals.push(String(failure)),
  }
}

export const storeIn = (texts: Map<string, string>): KeyValueStore => ({
  get: key => texts.get(key) ?? null,
  set: (key, text) => void texts.set(key, text),
  remove: key => void texts.delete(key),
  keys: () => [...texts.keys()],
})

/** What the windows of one browser share. Each hears a moment later what another one wrote. */
export class SharedByWindows {
  readonly texts = new Map<string, string>()
  /** Nothing more finds room. */
  isFull = false
  /** Writes take as long. */
  disk: Promise<unknown> = Promise.resolve()
  private readonly heard = new Map<string, (keys: Iterable<string>) => void>()
  private readonly closings = new Map<string, () => void>()

  open() {
    const own = `window ${this.heard.size + 1}`
    const held = new Map(this.texts)
    const listeners = new Set<(before: WordChanges) => void>()
    const hold = (changes: WordChanges, texts: Map<string, string>) => {
      for (const [key, text] of changes) text === null ? texts.delete(key) : texts.set(key, text)
    }
    this.heard.set(own, keys => {
      const news = [...keys].filter(key => held.get(key) !== this.texts.get(key))
      const before = new Map(news.map(key => [key, held.get(key) ?? null]))
      hold(new Map(news.map(key => [key, this.texts.get(key) ?? null])), held)
      for (const tell of listeners) tell(before)
    })
    const write = async (changes: WordChanges, join: Join = (_, { own }) => own) => {
      const joined = new Map(changes)
      for (const [key, own] of changes) {
        const [before = null, theirs = null] = [held.get(key), this.texts.get(key)]
        if (before !== theirs) joined.set(key, join(key, { before, theirs, own }))
      }
      hold(changes, held)
      if (this.isFull) throw new Error('QuotaExceededError')
      hold(joined, this.texts)
      await this.disk
      for (const hear of this.heard.values()) hear(changes.keys())
    }
    const store: WordStore = {
      get: key => held.get(key) ?? null,
      set: (key, text) => void write(new Map([[key, text]])),
      remove: key => void write(new Map([[key, null]])),
      keys: () => [...held.keys()],
      write,
      onOther: listener => {
        listeners.add(listener)
        return () => listeners.delete(listener)
      },
    }
    const whenClosed = (name: string) => new Promise<void>(resolve => this.closings.set(name, resolve))
    return { store, windows: { own, whenClosed } }
  }

  /** Without a word. */
  close(name: string): void {
    this.heard.delete(name)
    this.closings.get(name)?.()
  }
}

export const uploadedAs = (id: string, name: string) =>
  ({ type: 'file', id: `on desk: ${id}`, name, mimeType: 'text/plain', sizeBytes: 1 }) as const

export const file = (id: string, more: Partial<Attachment> = {}): Attachment => ({
  id,
  name: `${id}.txt`,
  mimeType: 'text/plain',
  size: 1,
  uri: `picked:${id}`,
  data: '',
  ...more,
})
