// Hundreds of messages on a phone that dies between any two writes, over a link that breaks at every moment, to a
// computer that refuses, stalls and restarts: each arrives once, or is back in its draft. Time is driven, so that
// hours of it take seconds. The seed in a failing test's name plays it again: SEED=… vitest run exactlyOnce
import { expect, test } from 'vitest'
import type { Attachment } from '@/tarn/outgoing/attachments'
import { composerUploads } from '@/tarn/outgoing/composerUploads'
import { draftKey } from '@/tarn/outgoing/drafts'
import { attach, upload } from '../composer/attaching/attach'
import { type ComposerHost, Composition } from '../composer/composition'
import { send } from '../composer/sendRoad'
import { seed, startStorm } from './testing/storm'

const STORMS = 6
const ROUNDS = 60

test(`every message arrives once or is back in its draft (seed ${seed})`, async () => {
  const { random, below, oneOf, clock, desktop, pairedPhone } = await startStorm()
  const phone = await pairedPhone()
  const { fingerprint } = phone.now.pairing!.desktop

  const chats = (await desktop.threads()).slice(0, 4).map(({ id }) => id)
  const words = new Map<string, string>()
  const files = new Set<string>()
  let count = 0

  /** A composer for each chat, until the app dies. */
  let composers = new Map<string | null, Composition>()
  const composerOf = (chat: string | null, hands: Pick<ComposerHost, 'onSend' | 'onQueue'>) => {
    const { outgoing, now } = phone
    const composer = composers.get(chat) ?? new Composition(draftKey(fingerprint, chat), outgoing)
    composers.set(chat, composer)
    composer.lend({
      connected: now.connected,
      blocked: false,
      sendsOffline: true,
      queues: hands.onQueue !== undefined,
      uploads: composerUploads(now.command, chat ?? 'new', outgoing),
      ...hands,
    })
    return composer
  }
  /** Writes a word, sometimes adds a file, and presses send. What was saved before the app died counts. */
  const say = async (chat: string | null, hands: Pick<ComposerHost, 'onSend' | 'onQueue'>) => {
    const composer = composerOf(chat, hands)
    const word = `word${++count}.`
    composer.type(`${composer.text} ${word}`)
    phone.outgoing.drafts.flushDrafts()
    if (!phone.run.isOver) words.set(word, chat ?? 'new chat')
    if (random() < 0.3 && composer.attachments.length < 4) {
      const file = newFile(`file${count}.`)
      const { run } = phone
      attach(composer, async () => [file]).then(() => {
        if (!run.isOver && composer.attachments.some(({ id }) => id === file.id)) files.add(file.name)
      })
    }
    for (const file of composer.attachments) {
      if (phone.outgoing.uploads.uploadStateOf(file.id)?.status === 'failed') upload(composer, file)
    }
    if (random() < 0.5) await clock.advance(below(300))
    send(composer)
  }
  const newFile = (name: string): Attachment => {
    const data = Buffer.from(name.repeat(random() < 0.3 ? 10_000 : 10)).toString('base64')
    return { id: name, name, mimeType: 'text/plain', size: 10, uri: '', data }
  }
  const refused = () => {}
  const openChat = (conversationId: string) => void phone.workspace.value().watch(conversationId)

  const openAgain = () => {
    composers = new Map()
    phone.killAndOpen()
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
      const start = { projectId: null, choice: {} }
      return say(null, {
        onSend: (text, attachments) =>
          outbox.submitMessage({ conversationId: crypto.randomUUID(), text, attachments, start }),
      })
    },
    function steer() {
      const { outbox, queue } = phone.outgoing
      const waiting = queue.messages.own()
      if (waiting.length === 0) return
      const { id } = oneOf(waiting)
      queue.sendQueuedNow(id, each => outbox.submitMessage({ ...each, steer: true }, queue.putBack), refused)
    },
    () => openChat(oneOf(chats)),
    () => desktop.dropEveryLink(),
    () => desktop.refuse('orchestration.dispatchCommand', 'This computer does not want to.', {}, 1),
    () => desktop.refuse('POST /api/attachments/upload', 'No room.', {}, 1),
    // Nor does it always say whether it has a message already.
    () => desktop.refuse('orchestration.getThreadDetailSnapshot', 'Not now.', {}, 1),
    killSoon,
    killSoon,
    killSoon,
  ]

  for (let storm = 0; storm < STORMS; storm++) {
    await desktop.startFaults({ seed: below(1e9), oneIn: 8, upToMs: 4000 })
    for (let round = 0; round < ROUNDS; round++) {
      await steps[below(random() < 0.7 ? 3 : steps.length)]?.()
      await clock.advance(below(random() < 0.1 ? 30_000 : 1500))
      if (phone.run.isOver) openAgain()
    }
    await desktop.behave()
    await clock.advance(90_000)
    if (phone.run.isOver) openAgain()
    phone.run.writesLeft = Number.POSITIVE_INFINITY
    const { outbox, queue } = phone.outgoing
    // Wherever the user is: nobody opens the chats in which something waits.
    for (let patience = 0; patience < 240 && queue.messages.all().length > 0; patience++)
      await clock.advance(15_000)
    await clock.advance(120_000)
    expect([outbox.messages.all(), queue.messages.all()]).toEqual([[], []])
  }

  const threads = await desktop.threads()
  const { drafts } = phone.outgoing
  const said = threads.flatMap(({ id, messages }) =>
    messages
      .filter(({ role }) => role === 'user')
      .map(({ text, attachments }) => ({ place: id, text, attachments: attachments ?? [] })),
  )
  const unsaid = [...new Set(words.values())].map(chat => {
    const key = draftKey(fingerprint, chat === 'new chat' ? null : chat)
    return { place: chat, text: drafts.readDraft(key), attachments: drafts.readDraftFiles(key) }
  })
  const everything = [...said, ...unsaid]
  for (const [word, chat] of words) {
    const places = everything.filter(({ text }) => text.includes(word)).map(({ place }) => place)
    if (chat === 'new chat') expect(places, word).toHaveLength(1)
    else expect(places, word).toEqual([chat])
  }
  for (const file of files) {
    const found = everything.flatMap(({ attachments }) => attachments.filter(({ name }) => name === file))
    expect(found, file).toHaveLength(1)
  }
  const taken = (await desktop.received('thread.turn.start'))
    .filter(({ outcome }) => outcome === 'answered')
    .map(({ payload }) => (payload.message as { messageId: string }).messageId)
  expect(new Set(taken).size).toBe(taken.length)

  phone.close()
  await desktop.close()
}, 120_000)
