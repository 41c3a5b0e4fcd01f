// What a phone writes and sends, for tests: on a clock of the test's own, to a computer that the test plays.
import type { Clock, Stop } from '../clock'
import { Listeners } from '../listeners'
import type { Attachment } from '../outgoing/attachments'
import type { Courier } from '../outgoing/courier'
import { type KeptFiles, readable } from '../outgoing/keptFiles'
import { Outgoing } from '../outgoing/outgoing'
import type { OutgoingMessage } from '../outgoing/outgoingMessage'
import { SharedWords } from '../outgoing/sharedWords'
import { bindPairingScope } from '../pairing/pairingScope'
import type { KeyValueStore, Shelf } from '../stores'
import { ManualClock, settle } from './manualClock'

export const FINGERPRINT = 'desk'
export const SCOPE = JSON.stringify([FINGERPRINT, 'phone'])

export class OutgoingPhone {
  readonly texts = new Map<string, string>()
  readonly kept: Map<string, string>
  readonly clock: ManualClock
  /** Every attempt, as "text" or "text?" for one that asks first. */
  readonly sent: string[] = []
  readonly refusals: string[] = []
  online = true
  /** What becomes of the next attempts. */
  answer: (message: OutgoingMessage) => Promise<unknown> = async () => {}
  /** How files travel. */
  upload: () => Promise<unknown> = async () => {}
  /** What the conversation on screen shows. */
  readonly arrived = new Set<string>()
  /** Whether the computer has it. */
  hasReached = async (id: string) => this.arrived.has(id)
  /** What an earlier version of the app left. */
  earlierStore?: KeyValueStore
  /** What the computer lists, and what it has no longer. */
  chats: { id: string }[] | null = null
  readonly deleted = new Set<string>()
  outgoing!: Outgoing
  private readonly changes = new Listeners()
  private stop: Stop = () => {}
  private ids = 0
  /** As the browser names it. */
  window = ''
  private readonly browser: SharedByWindows | undefined

  /** With `browser` it is one of several windows, and may take the place of an earlier page there. */
  constructor(browser?: SharedByWindows, clock = new ManualClock(), before = '') {
    this.browser = browser
    this.kept = browser?.kept ?? new Map()
    this.window = before
    this.clock = clock
    bindPairingScope(SCOPE)
    this.open()
  }

  /** Also opens it again after its death: nothing but the stores is left. */
  open(): void {
    this.stop()
    const { clock, store, files, earlierStore } = this
    const own = this.browser?.open(clock, this.window)
    this.window = own?.windows.own ?? ''
    const newId = () => `id${++this.ids}${this.window}`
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
    uploadWay: conversationId => ({
      conversationId,
      upload: async attachment => {
        const { id, name } = await readable(this.files, attachment)
        await this.upload()
        return uploadedAs(id, name)
      },
      cancel: async () => {},
    }),
    cancelUpload: async () => {},
    send: async (message, mayLeave) => {
      await mayLeave()
      this.sent.push(message.text + (message.again ? '?' : ''))
      await this.answer(message)
    },
    hasArrived: ({ id }) => this.arrived.has(id),
    hasReached: ({ id }) => this.hasReached(id),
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
  readonly kept = new Map<string, string>()
  /** Nothing more finds room. */
  isFull = false
  /** Writes take as long. */
  disk: Promise<unknown> = Promise.resolve()
  /** What reaches the disk, or another window, does so after this. */
  pause: () => Promise<unknown> = async () => {}
  /** One after the other, whichever window began it. */
  private queue: Promise<unknown> = Promise.resolve()
  private readonly heard = new Map<string, () => void>()
  private readonly closings = new Map<string, (() => void)[]>()
  private readonly left = new Map<string, string>()
  private count = 0

  /** `before` is the page whose window it takes over, as a reload does. */
  open(clock: Clock, before = '') {
    const own = `window ${++this.count}`
    const { texts, heard, closings } = this
    heard.set(own, () => {})
    const isOpen = () => heard.has(own)
    const inTurn = async <Result>(work: () => Result): Promise<Result> => {
      const done = this.queue.then(this.pause).then(() => isOpen() && work())
      this.queue = done.catch(() => {})
      const result = await done
      return isOpen() ? (result as Result) : new Promise<never>(() => {})
    }
    const tell = () => {
      for (const name of heard.keys()) if (name !== own) void this.pause().then(() => heard.get(name)?.())
    }
    const shelf: Shelf = {
      begun: Promise.resolve(new Map(texts)),
      found: null,
      read: () => inTurn(() => new Map(texts)),
      write: async (changes, joined) => {
        tell()
        await inTurn(() => {
          if (this.isFull) throw new Error('QuotaExceededError')
          const theirs = new Map([...changes.keys()].map(key => [key, texts.get(key) ?? null]))
          for (const [key, text] of joined(theirs)) text === null ? texts.delete(key) : texts.set(key, text)
        })
        await this.disk
        tell()
      },
      onTold: hear => void heard.set(own, hear),
      leave: text => void (isOpen() && this.left.set(own, text)),
      left: this.left.get(before) ?? '',
    }
    const living = (run: () => void) => () => void (isOpen() && run())
    const whenClosed = (name: string) =>
      new Promise<void>(resolve => {
        if (heard.has(name)) closings.set(name, [...(closings.get(name) ?? []), resolve])
        else resolve()
      })
    return {
      store: new SharedWords(shelf),
      windows: { own, whenClosed },
      clock: {
        now: () => clock.now(),
        after: (ms: number, run: () => void) => clock.after(ms, living(run)),
        every: (ms: number, run: () => void) => clock.every(ms, living(run)),
      },
    }
  }

  /** Without a word. */
  close(name: string): void {
    this.heard.delete(name)
    for (const tell of this.closings.get(name) ?? []) tell()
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
