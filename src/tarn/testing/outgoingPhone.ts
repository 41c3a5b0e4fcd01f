// A phone on which tests write and send messages. The test controls the clock and plays the role of the computer.
import type { Clock, Stop } from '../clock'
import { ListenerSet } from '../listeners'
import type { ChosenAccess, NewChatProjectAndSettings } from '../models/newChatSettings'
import type { Attachment } from '../outgoing/attachments'
import { CrossWindowTextStore } from '../outgoing/crossWindowTextStore'
import { type FileStore, withReadableUri } from '../outgoing/fileStore'
import type { OutgoingMessageSender } from '../outgoing/messageSender'
import type { OutgoingMessage } from '../outgoing/outgoingMessage'
import { OutgoingMessageManager } from '../outgoing/outgoingMessageManager'
import { bindPairingScope } from '../pairing/pairingStorageScope'
import type { CrossWindowStorage, KeyValueStore } from '../storageInterfaces'
import { ManualClock, settle } from './manualClock'

export const FINGERPRINT = 'desk'
export const SCOPE = JSON.stringify([FINGERPRINT, 'phone'])

export class OutgoingPhone {
  readonly texts = new Map<string, string>()
  readonly savedFiles: Map<string, string>
  /** Whether the disk is full. Files can then only be read where the user has picked them. */
  isDiskFull = false
  /** URIs of picked files that the system has deleted. */
  readonly deletedUris = new Set<string>()
  readonly clock: ManualClock
  /**
   * The text of each attempt to send a message. It ends with "?" if the phone first checks whether an earlier attempt
   * has arrived.
   */
  readonly sent: string[] = []
  readonly refusals: string[] = []
  online = true
  /** Called for each attempt to send a message. The attempt fails if this rejects. */
  onSend: (message: OutgoingMessage) => Promise<unknown> = async () => {}
  /** Called for each file upload. The upload fails if this rejects. */
  onUpload: () => Promise<unknown> = async () => {}
  /** Ids of the uploaded files that the phone has deleted on the computer. */
  readonly deletedUploadIds: string[] = []
  /** Ids of the messages that the open conversation shows. */
  readonly arrivedIds = new Set<string>()
  /** Whether the message has reached the computer. */
  hasReached = async (id: string) => this.arrivedIds.has(id)
  /** What an earlier version of the app has stored. */
  earlierStore?: KeyValueStore
  /** The chats that the computer lists. `deletedIds` has the ids of chats that were deleted there. */
  chats: { id: string }[] | null = null
  readonly deletedIds = new Set<string>()
  /** Whether the computer has the chat. */
  hasConversation = async (id: string) => !this.deletedIds.has(id)
  /** Settings of the chats that the computer has listed. */
  readonly listedSettings = new Map<string, NewChatProjectAndSettings>()
  defaultAccess: ChosenAccess = {}
  outgoing!: OutgoingMessageManager
  private readonly connectionListeners = new ListenerSet()
  private stop: Stop = () => {}
  private ids = 0
  /** The name of the browser window. */
  window = ''
  private readonly browser: SimulatedBrowser | undefined

  /**
   * With `browser`, the phone is one of several browser windows. `before` names the page that it replaces in its
   * window.
   */
  constructor(browser?: SimulatedBrowser, clock = new ManualClock(), before = '') {
    this.browser = browser
    this.savedFiles = browser?.savedFiles ?? new Map()
    this.window = before
    this.clock = clock
    bindPairingScope(SCOPE)
    this.open()
  }

  /** Starts the app. If it is already running, this simulates a crash first: only stored data is left. */
  open(): void {
    this.stop()
    const { clock, store, files, earlierStore } = this
    const openedWindow = this.browser?.open(clock, this.window)
    this.window = openedWindow?.windows.own ?? ''
    const newId = () => `id${++this.ids}${this.window}`
    this.outgoing = new OutgoingMessageManager({
      clock,
      store,
      earlierStore,
      files,
      newId,
      defaultAccessOf: () => this.defaultAccess,
      ...openedWindow,
    })
    this.stop = this.outgoing.startSending(this.messageSender)
  }

  async goOnline(online: boolean): Promise<void> {
    this.online = online
    this.connectionListeners.notify()
    await settle()
  }

  private readonly store = createMapStore(this.texts)

  private readonly files: FileStore = {
    save: async (name, uri) => {
      if (this.isDiskFull) throw new Error('No space left')
      this.savedFiles.set(name, uri)
    },
    uriOf: async name => this.savedFiles.get(name) ?? null,
    remove: async name => void this.savedFiles.delete(name),
    names: async () => [...this.savedFiles.keys()],
    sizeOf: async uri => (this.deletedUris.has(uri) ? null : 1),
  }

  private readonly messageSender: OutgoingMessageSender = {
    isOnline: () => this.online,
    onChange: listener => this.connectionListeners.add(listener),
    uploaderFor: conversationId => ({
      conversationId,
      upload: async attachment => {
        const { id, name } = await withReadableUri(this.files, attachment)
        await this.onUpload()
        return uploadedRef(id, name)
      },
      cancel: async () => {},
    }),
    cancelUpload: async ({ id }) => void this.deletedUploadIds.push(id),
    send: async (message, mayLeave) => {
      await mayLeave()
      this.sent.push(message.text + (message.again ? '?' : ''))
      await this.onSend(message)
    },
    hasArrived: ({ id }) => this.arrivedIds.has(id),
    isOnComputer: ({ id }) => this.hasReached(id),
    chats: () => this.chats,
    lastListedSettings: id => this.listedSettings.get(id),
    restrictChat: () => {},
    hasConversation: id => this.hasConversation(id),
    onRefused: failure => void this.refusals.push(String(failure)),
  }
}

export const createMapStore = (texts: Map<string, string>): KeyValueStore => ({
  get: key => texts.get(key) ?? null,
  set: (key, text) => void texts.set(key, text),
  remove: key => void texts.delete(key),
  keys: () => [...texts.keys()],
})

/**
 * The storage that all windows of one browser share. Each window learns a moment later what another one has written.
 */
export class SimulatedBrowser {
  readonly texts = new Map<string, string>()
  readonly savedFiles = new Map<string, string>()
  /** Whether the storage is full. Writes then fail, unless they only delete texts. */
  isFull = false
  /** The number of next writes that fail. */
  failingWrites = 0
  /** Writes are complete only when this promise resolves. */
  diskWrite: Promise<unknown> = Promise.resolve()
  /** Called before anything reaches the disk or another window, to delay it. */
  delay: () => Promise<unknown> = async () => {}
  /** Reads and writes of all windows run one after another. */
  private queue: Promise<unknown> = Promise.resolve()
  private readonly listeners = new Map<string, () => void>()
  private readonly closeListeners = new Map<string, (() => void)[]>()
  private readonly unfinishedWrites = new Map<string, string>()
  private windowCount = 0

  /** Opens a window. `before` names the page that it replaces, as after a reload. */
  open(clock: Clock, before = '') {
    const ownName = `window ${++this.windowCount}`
    const { texts, listeners, closeListeners } = this
    listeners.set(ownName, () => {})
    const isOpen = () => listeners.has(ownName)
    const enqueue = async <Result>(work: () => Result): Promise<Result> => {
      const done = this.queue.then(this.delay).then(() => isOpen() && work())
      this.queue = done.catch(() => {})
      const result = await done
      return isOpen() ? (result as Result) : new Promise<never>(() => {})
    }
    const notifyOthers = () => {
      for (const name of listeners.keys())
        if (name !== ownName) void this.delay().then(() => listeners.get(name)?.())
    }
    const storage: CrossWindowStorage = {
      initialTexts: Promise.resolve(new Map(texts)),
      loadedTexts: null,
      read: () => enqueue(() => new Map(texts)),
      write: async (changes, mergeWithStored) => {
        notifyOthers()
        await enqueue(() => {
          const theirs = new Map([...changes.keys()].map(key => [key, texts.get(key) ?? null]))
          const merged = mergeWithStored(theirs)
          const needsSpace = [...merged.values()].some(text => text !== null)
          if ((this.isFull && needsSpace) || this.failingWrites-- > 0) throw new Error('QuotaExceededError')
          for (const [key, text] of merged) text === null ? texts.delete(key) : texts.set(key, text)
        })
        await this.diskWrite
        notifyOthers()
      },
      onOtherWindowWrite: listener => void listeners.set(ownName, listener),
      saveUnfinishedWrites: text => void (isOpen() && this.unfinishedWrites.set(ownName, text)),
      unfinishedWrites: this.unfinishedWrites.get(before) ?? '',
    }
    const ifOpen = (run: () => void) => () => void (isOpen() && run())
    const whenClosed = (name: string) =>
      new Promise<void>(resolve => {
        if (listeners.has(name)) closeListeners.set(name, [...(closeListeners.get(name) ?? []), resolve])
        else resolve()
      })
    return {
      store: new CrossWindowTextStore(storage),
      windows: { own: ownName, whenClosed },
      clock: {
        now: () => clock.now(),
        after: (ms: number, run: () => void) => clock.after(ms, ifOpen(run)),
        every: (ms: number, run: () => void) => clock.every(ms, ifOpen(run)),
      },
    }
  }

  /** Closes a window without notifying it, as when a browser tab crashes. */
  close(name: string): void {
    this.listeners.delete(name)
    for (const listener of this.closeListeners.get(name) ?? []) listener()
  }
}

export const uploadedRef = (id: string, name: string) =>
  ({ type: 'file', id: `on desk: ${id}`, name, mimeType: 'text/plain', sizeBytes: 1 }) as const

export const sampleAttachment = (id: string, more: Partial<Attachment> = {}): Attachment => ({
  id,
  name: `${id}.txt`,
  mimeType: 'text/plain',
  size: 1,
  uri: `picked:${id}`,
  data: '',
  ...more,
})
