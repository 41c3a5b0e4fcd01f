// A random test with two windows of one browser, in which the user writes and sends messages. Each window learns late
// what the other one did. Meanwhile, windows crash, chats are deleted, messages are taken back or replaced, and the
// computer is offline, refuses messages or doesn't respond. In a second test, a single window doesn't crash, but the
// storage is sometimes full. In the end, everything that was typed must exist exactly
// once, and new chats must start with the settings that were chosen last. The error message lists the seeds that
// failed. To run one of them again: SEED=… vitest run windowStorm. DISK_MS=200 simulates slower disks.
import { seededRandom } from '@tarn/demo-desktop'
import { expect, test } from 'vitest'
import { ChatGoneError, connectionLostError, TarnRpcError, unreachableError } from '../link/requestErrors'
import { ManualClock } from '../testing/manualClock'
import { FINGERPRINT, OutgoingPhone, SimulatedBrowser, sampleAttachment } from '../testing/outgoingPhone'
import { DRAFT_SAVE_MS, draftKey } from './drafts'
import type { OutgoingMessage } from './outgoingMessage'

const seed = Number(process.env.SEED) || Math.floor(Math.random() * 1e9)
const STORMS = Number(process.env.STORMS) || 150
const ROUNDS = 40
/** Text that was typed so shortly before its window crashed may be lost. */
const AT_RISK_MS = DRAFT_SAVE_MS + 100

async function simulate(seed: number, isSometimesFull: boolean): Promise<string[]> {
  const random = seededRandom(seed)
  const below = (limit: number) => Math.floor(random() * limit)
  const oneOf = <Each>(list: readonly Each[]) => list[below(list.length)] as Each
  const clock = new ManualClock()
  const moment = (ms: number) => new Promise<void>(resolve => clock.after(below(ms), resolve))
  const browser = new SimulatedBrowser()
  const disk = Number(process.env.DISK_MS) || oneOf([20, 80])
  browser.delay = () => moment(disk)

  const arrived = new Map<string, OutgoingMessage>()
  /**
   * Ids of all messages that the computer has ever accepted, including deleted ones. It never accepts the same id
   * twice.
   */
  const done = new Set<string>()
  const faults: string[] = []
  /** The access that was chosen for new chats, by the id of their first message. */
  const chosen = new Map<string, { access: string; at: number }>()
  let chats = ['a', 'b', 'c']
  let computerState: 'well' | 'away' | 'silent' | 'refuses' = 'well'
  const attempts = new Map<string, Promise<void>>()
  /** Repeated requests are handled one after another, even if the window that sent the first one is gone. */
  const handleMessage = (message: OutgoingMessage, phone: OutgoingPhone) => {
    const earlier = attempts.get(message.id)?.catch(() => {})
    const attempt = Promise.resolve(earlier).then(() => receiveMessage(message, phone))
    attempts.set(message.id, attempt)
    return attempt
  }
  const receiveMessage = async (message: OutgoingMessage, phone: OutgoingPhone) => {
    const { id, start, conversationId } = message
    const now = computerState
    if (now === 'away') throw unreachableError()
    await moment(200)
    if (done.has(id)) {
      // The phone only looks up a message if it is marked as `again`. Computers that don't remember ids would process
      // any other repeated message twice.
      if (!message.again) faults.push(`"${message.text}" left twice as if for the first time`)
      return
    }
    if (!start && !chats.includes(conversationId)) throw new ChatGoneError()
    if (now === 'refuses') throw new TarnRpcError('Tarn could not do that.')
    const isSilent = now === 'silent'
    if (!isSilent || random() < 0.5) {
      arrived.set(id, message)
      done.add(id)
      const { access, at } = chosen.get(id) ?? { access: undefined, at: 0 }
      const begins = phone.outgoing.outbox.withLatestSettings(message).start?.choice.runtimeMode
      // A message from a closed window can't include later choices.
      const isOpen = windows.some(({ window }) => window === phone.window)
      if (isOpen && clock.now() - at > 3000 && begins !== access)
        faults.push(`"${message.text}" begins with ${begins} in place of ${access}`)
    }
    if (!isSilent) return
    await moment(15_000)
    throw connectionLostError()
  }
  const hasReached = async (id: string) => {
    await attempts.get(id)?.catch(() => {})
    return done.has(id)
  }
  const upload = async () => {
    const now = computerState
    if (now === 'away') throw connectionLostError()
    await moment(2000)
    if (now === 'refuses') throw new TarnRpcError('Tarn could not take this file.')
  }
  const deleted = new Set<string>()
  const openWindow = (before?: string) => {
    const phone = new OutgoingPhone(browser, clock, before)
    const carry = (message: OutgoingMessage) => handleMessage(message, phone)
    return Object.assign(phone, { onSend: carry, onUpload: upload, deletedIds: deleted, hasReached })
  }
  const windows = isSometimesFull ? [openWindow()] : [openWindow(), openWindow()]
  const updateWindows = () => {
    for (const window of windows) {
      window.chats = computerState === 'away' ? null : chats.map(id => ({ id }))
      void window.goOnline(computerState !== 'away')
    }
  }

  const words: string[] = []
  const atRisk = new Set<string>()
  let typed: { word: string; window: number; at: number }[] = []
  let last = 0
  /** Users need time to switch from one window to the other, and a busy disk needs time, too. */
  const switchWindow = async () => {
    const window = below(windows.length)
    if (window !== last) await clock.advance(1000)
    last = window
    return window
  }
  const write = async () => {
    const window = await switchWindow()
    const { drafts, outbox, store } = windows[window]!.outgoing
    const chat = random() < 0.1 ? null : oneOf(chats)
    const key = draftKey(FINGERPRINT, chat)
    const word = `word${words.length + 1}.`
    words.push(word)
    typed.push({ word, window, at: clock.now() })
    drafts.writeDraft(key, `${drafts.readDraft(key)} ${word}`)
    if (random() < 0.15) {
      const name = `file of ${word}`
      browser.savedFiles.set(name, name)
      words.push(name)
      typed.push({ word: name, window, at: clock.now() })
      drafts.writeDraftFiles(key, [
        ...drafts.readDraftFiles(key),
        sampleAttachment(name, { outboxFile: name }),
      ])
    }
    await clock.advance(below(random() < 0.5 ? 50 : 700))
    const text = drafts.readDraft(key).trim()
    if (!text || random() < 0.2) return
    const start = { projectId: null, choice: {} }
    const attachments = drafts.readDraftFiles(key)
    const sending = store.transaction(() => {
      drafts.clearSentDraft(key, text)
      return outbox.submitMessage({
        conversationId: chat ?? `new ${word}`,
        text,
        attachments,
        ...(!chat && { start }),
      })
    })
    sending.catch(() => {})
  }
  const setComputerState = (now: typeof computerState) => () => {
    computerState = now
    updateWindows()
  }
  const loseMessage = ({ id, text, attachments }: OutgoingMessage) => {
    for (const file of attachments) atRisk.add(file.id)
    for (const [word] of text.matchAll(/word\d+\./g)) atRisk.add(word)
    arrived.delete(id)
  }
  const steps = [
    setComputerState('away'),
    setComputerState('silent'),
    setComputerState('refuses'),
    setComputerState('well'),
    setComputerState('well'),
    function storageFillsUpOrHasSpaceAgain() {
      if (isSometimesFull) browser.isFull = !browser.isFull
    },
    function windowDies() {
      // Texts for which there was no room would be lost.
      if (isSometimesFull) return
      const window = below(2)
      for (const { word, at, window: where } of typed)
        if (where === window && clock.now() - at < AT_RISK_MS) atRisk.add(word)
      typed = typed.filter(each => each.window !== window)
      const { window: before } = windows[window]!
      browser.close(before)
      windows[window] = openWindow(before)
      updateWindows()
    },
    function chatIsDeleted() {
      const chat = oneOf(chats)
      chats = [...chats.filter(each => each !== chat), `${chat}+`]
      // Messages of the deleted chat are gone. If their response was lost before, the phone may return them to a draft.
      for (const message of arrived.values()) if (message.conversationId === chat) loseMessage(message)
      deleted.add(chat)
      updateWindows()
    },
    function messageIsReplaced() {
      if (arrived.size > 0) loseMessage(oneOf([...arrived.values()]))
    },
    async function accessIsChosen() {
      const { outbox } = windows[await switchWindow()]!.outgoing
      const access = oneOf(['supervised', 'full-access'])
      for (const { id, start } of outbox.messages.ofCurrentPairing()) {
        if (!start) continue
        outbox.updateNewChatSettings(id, { runtimeMode: access })
        chosen.set(id, { access, at: clock.now() })
      }
    },
    async function messageIsTakenBack() {
      const { outbox } = windows[await switchWindow()]!.outgoing
      const offered = outbox.messages
        .ofCurrentPairing()
        .filter(({ state, again }) => state !== 'sending' || again)
      if (offered.length === 0) return
      outbox.cancelOutgoing(oneOf(offered).id)
      // Wait until the phone knows whether the message has arrived. A user who sends the returned text before that may
      // send it twice, which isn't a bug.
      setComputerState('well')()
      await clock.advance(1000)
      while (windows.some(({ outgoing }) => outgoing.outbox.recalled.ofCurrentPairing().length > 0))
        await clock.advance(1000)
    },
  ]
  updateWindows()
  for (let round = 0; round < ROUNDS; round++) {
    if (random() < 0.75) await write()
    else await oneOf(steps)()
    await clock.advance(below(random() < 0.1 ? 15_000 : 500))
  }
  browser.isFull = false
  // The next write also stores the texts for which there was no room.
  if (isSometimesFull) windows[0]!.outgoing.store.set('next', 'write')
  for (let patience = 0; patience < 40; patience++) {
    setComputerState('well')()
    await clock.advance(10_000)
  }

  // Another window reads what is on the disk.
  if (isSometimesFull) {
    windows.push(openWindow())
    await clock.advance(1000)
  }
  const draftsIn = ({ outgoing: { drafts } }: OutgoingPhone) =>
    drafts
      .chatAndFieldIdsWithDrafts(FINGERPRINT)
      .map(chat => `${chat}: ${drafts.readDraft(draftKey(FINGERPRINT, chat))}`)
      .sort()
  const [one, other] = windows.map(draftsIn) as [string[], string[]]
  const waiting = windows[0]!.outgoing.outbox.messages.all().map(({ text }) => `"${text}" still waits`)
  faults.push(...waiting)
  if (one.join() !== other.join()) faults.push('the windows show other drafts')
  const { drafts } = windows[0]!.outgoing
  const filesOf = (chat: string | null) => drafts.readDraftFiles(draftKey(FINGERPRINT, chat))
  const arrivedMessages = [...arrived.values()]
  const files = [
    ...arrivedMessages.map(({ attachments }) => attachments),
    ...drafts.chatAndFieldIdsWithDrafts(FINGERPRINT).map(filesOf),
  ]
  const names = files.flat().map(({ id }) => id)
  const places = [...arrivedMessages.map(({ text }) => text), ...one].join('\n')
  for (const word of words) {
    const isFile = word.startsWith('file')
    const times = isFile ? names.filter(name => name === word).length : places.split(word).length - 1
    if (times > 1) faults.push(`${word} is there ${times} times`)
    if (times === 0 && !atRisk.has(word)) faults.push(`${word} is lost`)
  }
  return faults
}

test.each([
  ['is typed in two windows', false],
  ['is typed while the storage is sometimes full', true],
])(
  `text that %s exists exactly once (seed ${seed})`,
  async (_, isSometimesFull) => {
    const failed = []
    for (let run = 0; run < STORMS; run++) {
      const faults = await simulate(seed + run, isSometimesFull)
      if (faults.length > 0) failed.push({ seed: seed + run, faults })
    }
    expect(failed).toEqual([])
  },
  600_000,
)
