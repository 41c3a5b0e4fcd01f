// Sends hundreds of messages from a phone whose app may be killed between any two writes. The connection breaks at any
// moment, and the computer refuses, stalls and restarts. Meanwhile, someone at the computer deletes and archives chats
// and replaces messages. Each message must arrive exactly once or return to its draft, and no agent may get more access
// than was last allowed. A simulated clock lets hours pass in seconds. To replay a failure, use the seed from the
// test's title: SEED=… vitest run exactlyOnce
import { expect, test } from 'vitest'
import { runtimeModeOf } from '@/tarn/agentProviders'
import type { Attachment } from '@/tarn/outgoing/attachments'
import { composerUploads } from '@/tarn/outgoing/composerUploads'
import { draftKey } from '@/tarn/outgoing/drafts'
import { attach, uploadAttachment } from '../composer/attaching/composerAttachments'
import { type ComposerOptions, MessageComposition } from '../composer/messageComposition'
import { sendComposedMessage } from '../composer/sendComposedMessage'
import { isPlainDesktop, seed, startStorm } from './testing/storm'

const STORMS = 6
const ROUNDS = 60
/** From the least to the most access. */
const ACCESS = ['approval-required', 'auto', 'full-access']
/** A message that was sent before access was restricted may arrive this much later. */
const ON_THE_WAY_MS = 10_000
/** The new text of messages that are edited at the computer. */
const REPLACEMENT = 'Better'

interface TurnStart {
  threadId: string
  runtimeMode: string
  message: { messageId: string; text: string; attachments: { name: string }[] }
}

test(`every message arrives once or returns to its draft (seed ${seed})`, async () => {
  const { random, below, oneOf, clock, desktop, pairedPhone } = await startStorm({ plain: isPlainDesktop })
  const phone = await pairedPhone()
  const { fingerprint } = phone.now.pairing!.desktop

  let chats = (await desktop.threads()).slice(0, 4).map(({ id }) => id)
  /** Chats that were started on the phone. */
  const startedChats: string[] = []
  const deleted = new Set<string>()
  const archived = new Set<string>()
  const replaced = new Set<string>()
  /** The access that was set for each chat, on the phone or at the computer, latest last. */
  const allowed = new Map<string, { at: number; access: number }[]>()
  const chatByWord = new Map<string, string>()
  const files = new Set<string>()
  let count = 0

  /** One composer for each chat, until the app is killed. */
  let composers = new Map<string | null, MessageComposition>()
  const composerOf = (chat: string | null, handlers: Pick<ComposerOptions, 'onSend' | 'onQueue'>) => {
    const { outgoing, now } = phone
    const composer = composers.get(chat) ?? new MessageComposition(draftKey(fingerprint, chat), outgoing)
    composers.set(chat, composer)
    composer.setComposerOptions({
      connected: now.connected,
      blocked: false,
      sendsOffline: true,
      queues: handlers.onQueue !== undefined,
      uploads: composerUploads(now.command, chat ?? 'new', outgoing),
      ...handlers,
    })
    return composer
  }
  /**
   * Types a word, sometimes attaches a file, and taps "Send". The test expects only what was stored before the app was
   * killed.
   */
  const say = async (chat: string | null, handlers: Pick<ComposerOptions, 'onSend' | 'onQueue'>) => {
    const composer = composerOf(chat, handlers)
    const word = `word${++count}.`
    composer.setTypedText(`${composer.text} ${word}`)
    phone.outgoing.drafts.flushDrafts()
    if (!phone.run.isKilled) chatByWord.set(word, chat ?? 'new chat')
    if (random() < 0.3 && composer.attachments.length < 4) {
      const file = newFile(`file${count}.`)
      const { run } = phone
      attach(composer, async () => [file]).then(() => {
        if (!run.isKilled && composer.attachments.some(({ id }) => id === file.id)) files.add(file.name)
      })
    }
    for (const file of composer.attachments) {
      if (phone.outgoing.uploads.uploadStateOf(file.id)?.status === 'failed') uploadAttachment(composer, file)
    }
    if (random() < 0.5) await clock.advance(below(300))
    sendComposedMessage(composer)
  }
  const newFile = (name: string): Attachment => {
    const data = Buffer.from(name.repeat(random() < 0.3 ? 10_000 : 10)).toString('base64')
    return { id: name, name, mimeType: 'text/plain', size: 10, uri: '', data }
  }
  const refused = () => {}

  /** Usually picks a chat with a message in transit. */
  const somewhere = () => {
    const leaving = phone.outgoing.outbox.messages.all().map(({ conversationId }) => conversationId)
    return oneOf(leaving.length > 0 && random() < 0.8 ? leaving : [...chats, ...startedChats.slice(-2)])
  }
  const allow = (chat: string, access: number) => {
    allowed.set(chat, [...(allowed.get(chat) ?? []), { at: clock.now(), access }])
  }
  /** Runs a command at the computer. Resolves to false if the computer refuses it. */
  const dispatchAtComputer = async (type: string, threadId: string, more: object = {}) => {
    await desktop.goOnline()
    const command = { type, threadId, commandId: crypto.randomUUID(), ...more }
    return desktop.request('orchestration.dispatchCommand', command).then(
      () => true,
      () => false,
    )
  }
  /** Deletes or archives a chat. The test writes no new messages there, but older ones may still be in transit. */
  const removeChat = async (type: string, removedChats: Set<string>) => {
    const chat = somewhere()
    if (!(await dispatchAtComputer(type, chat))) return
    removedChats.add(chat)
    composers.delete(chat)
    if (!chats.includes(chat)) return
    chats = [...chats.filter(each => each !== chat), await desktop.addLongChat(2)]
    // Don't write in the new chat before the phone shows it.
    if (isPlainDesktop) await clock.advance(1500)
  }
  const openChat = (conversationId: string) => void phone.workspace.value().watch(conversationId)

  const steerWith = (queuedId: string) => {
    const { outbox, queue } = phone.outgoing
    queue.sendQueuedNow(
      queuedId,
      each => outbox.submitMessage({ ...each, steer: true }, queue.putBack),
      refused,
    )
  }

  const openAgain = () => {
    composers = new Map()
    phone.killAndRelaunch()
  }
  const killSoon = () => {
    phone.run.writesLeft = below(12)
  }
  const steps = [
    function sendNow() {
      const { outbox } = phone.outgoing
      const conversationId = oneOf(chats)
      return say(conversationId, {
        onSend: (text, attachments) => outbox.submitMessage({ conversationId, text, attachments }),
      })
    },
    function sendLater() {
      const { queue } = phone.outgoing
      const chat = oneOf(chats)
      return say(chat, {
        onSend: () => Promise.reject(new Error('This chat is busy')),
        onQueue: (text, attachments) => queue.enqueue(chat, text, attachments),
      })
    },
    function startChat() {
      const { outbox } = phone.outgoing
      const conversationId: string = crypto.randomUUID()
      const access = below(ACCESS.length)
      const start = { projectId: null, choice: { runtimeMode: runtimeModeOf(ACCESS[access]) } }
      return say(null, {
        onSend: (text, attachments) => {
          startedChats.push(conversationId)
          allow(conversationId, access)
          return outbox.submitMessage({ conversationId, text, attachments, start })
        },
      })
    },
    function steer() {
      const waiting = phone.outgoing.queue.messages.ofCurrentPairing()
      if (waiting.length > 0) steerWith(oneOf(waiting).id)
    },
    function chooseAccess() {
      const chat = somewhere()
      const access = below(ACCESS.length)
      const runtimeMode = runtimeModeOf(ACCESS[access])
      // A restriction doesn't count if the app is killed before it is stored.
      const minAccess = phone.run.writesLeft > 0 ? 0 : (allowed.get(chat)?.at(-1)?.access ?? 2)
      phone.workspace
        .value()
        .configureSession(chat, { runtimeMode })
        .catch(() => {})
      if (!phone.run.isKilled) allow(chat, Math.max(access, minAccess))
    },
    async function setAccessThere() {
      const chat = somewhere()
      const access = below(ACCESS.length)
      if (await dispatchAtComputer('thread.runtime-mode.set', chat, { runtimeMode: ACCESS[access] }))
        allow(chat, access)
    },
    () => removeChat('thread.delete', deleted),
    () => removeChat('thread.archive', archived),
    async function replaceThere() {
      const chat = somewhere()
      const userMessages = (await desktop.thread(chat))?.messages.filter(({ role }) => role === 'user') ?? []
      if (userMessages.length === 0) return
      replaced.add(chat)
      void dispatchAtComputer('thread.message.edit-and-resend', chat, {
        messageId: oneOf(userMessages).id,
        text: REPLACEMENT,
      })
    },
    () => desktop.injectFault('thread.turn.start', { kind: 'unanswered' }),
    () => desktop.injectFault('thread.create', { kind: 'unanswered' }),
    function takeBack() {
      const { outbox } = phone.outgoing
      const waiting = outbox.messages
        .ofCurrentPairing()
        .filter(({ state, again }) => state !== 'sending' || again)
        // Leave out archived chats. There, the next message moves everything written in the chat to the new-chat draft,
        // including a message that arrived but got no response. The app offers that message again, and tells the user
        // that it had arrived.
        .filter(({ conversationId }) => !archived.has(conversationId))
      if (waiting.length > 0) outbox.cancelOutgoing(oneOf(waiting).id)
    },
    () => openChat(oneOf(chats)),
    () => desktop.dropConnections(),
    () => desktop.refuse('orchestration.dispatchCommand', 'This computer does not want to.', {}, 1),
    () => desktop.refuse('POST /api/attachments/upload', 'No room.', {}, 1),
    // The computer may also fail to say whether it already has a message.
    () => desktop.refuse('orchestration.getThreadDetailSnapshot', 'Not now.', {}, 1),
    killSoon,
    killSoon,
    killSoon,
  ]

  for (let storm = 0; storm < STORMS; storm++) {
    await desktop.startRandomFaults({ seed: below(1e9), oneIn: 8, upToMs: 4000 })
    for (let round = 0; round < ROUNDS; round++) {
      await steps[below(random() < 0.7 ? 3 : steps.length)]?.()
      await clock.advance(below(random() < 0.1 ? 30_000 : 1500))
      if (phone.run.isKilled) openAgain()
      // Wait until the phone knows whether a canceled message has arrived. A user who sends the returned text before
      // that may send it twice, which isn't a bug.
      while (phone.outgoing.outbox.recalled.ofCurrentPairing().length > 0) {
        await clock.advance(1000)
        if (phone.run.isKilled) openAgain()
      }
    }
    await desktop.clearFaults()
    await clock.advance(90_000)
    if (phone.run.isKilled) openAgain()
    phone.run.writesLeft = Number.POSITIVE_INFINITY
    const { outbox, queue } = phone.outgoing
    // Queued messages must be sent even if nobody opens their chats.
    const waiting = () => queue.messages.all().filter(({ conversationId }) => !archived.has(conversationId))
    for (let patience = 0; patience < 240 && waiting().length > 0; patience++) {
      await clock.advance(15_000)
      for (const { id, conversationId } of waiting()) {
        // Tarn was closed during the turn, so the queue waits for the user.
        if ((await desktop.thread(conversationId))?.latestTurn?.state === 'interrupted') steerWith(id)
      }
    }
    await clock.advance(120_000)
    expect([outbox.messages.all(), waiting()]).toEqual([[], []])
  }

  const threads = await desktop.threads()
  const { drafts, queue } = phone.outgoing
  // A plain desktop forgets command ids, so it may create a deleted chat again if the phone has never seen it.
  const isRecreated = (id: string) => isPlainDesktop && startedChats.includes(id)
  expect(threads.filter(({ id }) => deleted.has(id) && !isRecreated(id))).toEqual([])
  const computerMessages = threads.flatMap(({ id: place, messages }) =>
    messages.map(each => ({ ...each, place })),
  )
  const acceptedTurns = (await desktop.receivedRequests('thread.turn.start'))
    .filter(({ outcome }) => outcome === 'answered')
    .map(({ payload, at }) => ({ ...(payload as unknown as TurnStart), at }))
  // A plain desktop also doesn't recognize a message that was replaced before the phone saw it.
  const recognizableTurns = acceptedTurns.filter(
    ({ threadId }) => !isPlainDesktop || !(replaced.has(threadId) || deleted.has(threadId)),
  )
  const ids = recognizableTurns.map(({ message }) => message.messageId)
  expect(ids.filter((id, index) => ids.indexOf(id) !== index)).toEqual([])
  for (const { threadId, runtimeMode, at, message } of acceptedTurns) {
    const accessChanges = allowed.get(threadId) ?? []
    const last = accessChanges.findLast(each => each.at < at - ON_THE_WAY_MS)
    const since = accessChanges.filter(each => each.at >= at - ON_THE_WAY_MS)
    const maxAccess = Math.max(...[last ?? { access: 2 }, ...since].map(({ access }) => access))
    const access = ACCESS.indexOf(runtimeMode)
    expect(access, `${message.text} in ${threadId}`).toBeLessThanOrEqual(maxAccess)
    // This message was sent before the phone knew of the latest change. Its chat now runs with the access of the
    // message.
    const isOlder = (accessChanges.findLast(each => each.at <= at)?.access ?? access) < access
    if (isOlder)
      allowed.set(
        threadId,
        [...accessChanges, { at, access }].sort((one, other) => one.at - other.at),
      )
  }

  /** Messages that arrived and were then removed at the computer. */
  const calledOff = acceptedTurns.filter(
    ({ threadId, message }) =>
      (deleted.has(threadId) || replaced.has(threadId)) &&
      // The replacement may have the id of the original message.
      !computerMessages.some(({ id, text }) => id === message.messageId && text === message.text),
  )
  const sentMessages = computerMessages
    .filter(({ role }) => role === 'user')
    .map(({ place, text, attachments }) => ({ place, text, attachments: attachments ?? [] }))
  const draftedMessages = drafts.chatAndFieldIdsWithDrafts(fingerprint).map(chat => {
    const key = draftKey(fingerprint, chat)
    return { place: chat, text: drafts.readDraft(key), attachments: drafts.readDraftFiles(key) }
  })
  const waiting = queue.messages.all().map(each => ({ ...each, place: each.conversationId }))
  const everything = [...sentMessages, ...draftedMessages, ...waiting]
  for (const [word, chat] of chatByWord) {
    const places = everything.filter(({ text }) => text.includes(word)).map(({ place }) => place)
    const isOff = calledOff.some(({ message }) => message.text.includes(word))
    // If the response was lost, the phone may offer the message again.
    if (isOff) expect(places.length, `${word} that was called off`).toBeLessThanOrEqual(1)
    else if (chat === 'new chat' || deleted.has(chat) || archived.has(chat))
      expect(places, word).toHaveLength(1)
    else expect(places, word).toEqual([chat])
  }
  for (const file of files) {
    const hasFile = ({ name }: { name: string }) => name === file
    const texts = everything.flatMap(({ text, attachments }) => attachments.filter(hasFile).map(() => text))
    const originals = calledOff.filter(({ message }) => message.attachments.some(hasFile))
    if (originals.length === 0) {
      expect(texts, file).toHaveLength(1)
      continue
    }
    // A replacement keeps the files of the original message. If the response was lost, the phone may also offer them
    // again, but only together with the original text.
    const offered = texts.filter(text => text !== REPLACEMENT)
    expect(offered.length, `${file} that was called off`).toBeLessThanOrEqual(1)
    const isReplaced = offered.length < texts.length
    const hasOriginalText = (offeredText: string) =>
      originals.some(({ message }) => message.text.split(/\s+/).every(word => offeredText.includes(word)))
    if (isReplaced) expect(offered.every(hasOriginalText), `${file} with its text`).toBe(true)
  }

  phone.close()
  await desktop.close()
}, 300_000)
