// Combines each kind of message with each event that can happen before it arrives. In the end, the text must have been
// sent once or be back where it was written, with the access that was chosen last, and canceled work must not run. To
// run a single case: npm test -- onItsWay -t 'a message, deleted elsewhere'
import { expect, test } from 'vitest'
import { DeliveryScenario, TARNBOT } from './deliveryScenario'

export interface SendCase {
  /** The last request that is needed to send the message. */
  readonly request: string
  /** The chat in which the message appears. */
  readonly targetChat: string
  /** Where the message is written, if not in the same chat. */
  readonly field?: string
  send(play: DeliveryScenario): unknown
  /** Ends the turn behind which the message waits. */
  release?(play: DeliveryScenario): unknown
  /** Tests only these events: all others affect this message in the same way as another one. */
  readonly only?: readonly string[]
}

export const START_TURN = 'thread.turn.start'
export const NEW_CHAT = { targetChat: 'the new chat', field: 'the next chat' }

/** The delivery stage of a message: not sent yet, just being sent, its request was lost, or the response was lost. */
const STAGES = ['waiting', 'leaving', 'unheard', 'unanswered'] as const
type Stage = (typeof STAGES)[number]

interface Interruption {
  run(play: DeliveryScenario, sendCase: SendCase): unknown
  before?(play: DeliveryScenario): unknown
  /** Whether the event can happen to the message. If missing, it always can. */
  appliesTo?(sendCase: SendCase, stage: Stage): boolean
  /**
   * Also tests the event while the message is just being sent. After the event, such a message no longer counts as
   * "waiting" and can't be canceled.
   */
  readonly includesLeaving?: true
  /**
   * Where the message may be in the end; any of several results is right. "said" and "written" stand for the message's
   * own places, "home" for the field of new chats, and "told" for a dialog.
   */
  readonly expected: string | readonly string[]
  /** The expected result if the computer had already received the message. */
  readonly expectedIfReceived?: string | readonly string[]
  /** The agent works on the message until it is stopped. */
  readonly isLongTurn?: true
  /**
   * Repeats the cases in which the phone has to find out whether the message has arrived, with a plain desktop, which
   * does only what phones may rely on.
   */
  readonly includesPlainDesktop?: true
}

const isNewChat = ({ targetChat }: SendCase) => targetChat === 'the new chat'
/** A chat that doesn't exist yet can't be deleted or archived. */
const existsAtComputer = (thing: SendCase, stage: Stage) =>
  !isNewChat(thing) ||
  (thing.request === START_TURN
    ? stage !== 'waiting'
    : thing.request === 'thread.create' && stage === 'unanswered')
/**
 * A queued message is removed from its queue instead. A message to a group can't be cancelled during its first attempt.
 */
const canBeCancelled = ({ targetChat, release }: SendCase, stage: Stage) =>
  targetChat !== 'the group' && (stage !== 'waiting' || !release)

const grantFullAccess = (play: DeliveryScenario) => {
  play.access = 'full-access'
  return play.dispatchAtComputer('thread.runtime-mode.set', { runtimeMode: 'full-access' })
}
const revokeFullAccess = (play: DeliveryScenario, thing: SendCase) =>
  play.configureChat(isNewChat(thing) ? play.newChat : play.chat, { runtimeMode: 'supervised' })
const cancel = ({ phone, word }: DeliveryScenario) => {
  const { outbox } = phone.outgoing
  outbox.cancelOutgoing(outbox.messages.all().find(({ text }) => text.includes(word))!.id)
}
const refuse = ({ desktop }: DeliveryScenario, { request }: SendCase) => desktop.refuse(request, 'No.', {}, 1)
const pairAgain = (play: DeliveryScenario) => {
  play.phone.network.goOnline()
  return play.pair(play.phone)
}
/** The phone reconnects only after all automatic retries of a single request have ended. */
const thenStayAway =
  (happen: Interruption['run']): Interruption['run'] =>
  async (play, thing) => {
    await happen(play, thing)
    await play.clock.advance(90_000)
  }
/** For a new chat that returns to the draft: the next tap on "Send" must not allow more than was chosen last. */
const withLessAccess = (happen: Interruption['run'], end: Interruption['expected']): Interruption => ({
  before: grantFullAccess,
  async run(play, thing) {
    revokeFullAccess(play, thing)
    await happen(play, thing)
  },
  appliesTo: ({ targetChat, request }, stage) =>
    targetChat === 'the new chat' && request === START_TURN && stage !== 'unanswered',
  expected: end,
})

const EVENTS: Record<string, Interruption> = {
  'away for ten minutes': {
    run: ({ clock }) => clock.advance(600_000),
    includesPlainDesktop: true,
    expected: 'said',
  },
  'the app ended': {
    run: ({ phone }) => phone.killAndRelaunch(),
    includesPlainDesktop: true,
    expected: 'said',
  },
  'a second window': {
    before: play => play.openWindow(),
    run: ({ clock }) => clock.advance(90_000),
    expected: 'said',
  },
  'full access taken back': {
    before: grantFullAccess,
    run: revokeFullAccess,
    // The access of a Tarnbot comes from its own settings.
    appliesTo: ({ targetChat }) => targetChat.endsWith('chat'),
    expected: 'said',
  },
  cancelled: {
    run: cancel,
    appliesTo: canBeCancelled,
    includesPlainDesktop: true,
    expected: 'written',
    expectedIfReceived: ['said', 'said + told'],
  },
  'cancelled, then paired again': {
    async run(play) {
      cancel(play)
      await pairAgain(play)
    },
    appliesTo: canBeCancelled,
    expected: 'written',
    expectedIfReceived: ['said', 'said + told'],
  },
  'cancelled while it is looked for': {
    async run(play) {
      play.phone.network.goOnline()
      void play.phone.now.reconnect()
      await play.clock.advance(500)
      cancel(play)
    },
    appliesTo: (thing, stage) =>
      thing.request === START_TURN && stage === 'unheard' && canBeCancelled(thing, stage),
    expected: 'written',
  },
  'cancelled while it is sent again': {
    async run(play, { request }) {
      const { phone, clock } = play
      // Let the first attempt fail.
      await clock.advance(10_000)
      phone.network.goOnline()
      phone.network.goOfflineAtRequest(`"${request}"`, false)
      void phone.now.reconnect()
      for (let tries = 0; !phone.network.isOffline && tries < 100; tries++) await clock.advance(200)
      if (!phone.network.isOffline) throw new Error('It was not sent again.')
      cancel(play)
    },
    appliesTo: ({ request }, stage) =>
      stage === 'unheard' && (request === START_TURN || request === 'tarnbotRoom.send'),
    expected: 'written',
  },
  refused: {
    run: refuse,
    // If a request was already carried out, the computer repeats its first response, however often the request is sent.
    appliesTo: (_, stage) => stage !== 'unanswered',
    expected: 'written + told',
  },
  'deleted elsewhere': {
    run: thenStayAway((play, { targetChat }) => play.deleteElsewhere(targetChat)),
    appliesTo: existsAtComputer,
    expected: 'home + told',
    expectedIfReceived: ['', 'told', 'home + told'],
  },
  'archived elsewhere': {
    run: thenStayAway((play, { targetChat }) => play.archiveElsewhere(targetChat)),
    appliesTo: (thing, stage) => thing.targetChat !== 'the group' && existsAtComputer(thing, stage),
    expected: ['home + told', 'in the queue'],
    expectedIfReceived: ['said', 'said, archived'],
  },
  'replaced elsewhere': {
    run: thenStayAway(play => play.replaceElsewhere()),
    appliesTo: ({ request }, stage) => request === START_TURN && stage === 'unanswered',
    expected: '',
  },
  // The phone can't find the message, and must not send it to an archived chat. So it offers the message again.
  'replaced and archived elsewhere': {
    run: thenStayAway(async (play, { targetChat }) => {
      await play.replaceElsewhere()
      await play.archiveElsewhere(targetChat)
    }),
    appliesTo: ({ request, targetChat }, stage) =>
      request === START_TURN && targetChat === 'the chat' && stage === 'unanswered',
    expected: 'home + told',
  },
  'gone on elsewhere': {
    run: thenStayAway(({ desktop }) => desktop.addLongChat(2, { tarnbotId: TARNBOT })),
    appliesTo: ({ targetChat }) => targetChat === 'the Tarnbot',
    includesPlainDesktop: true,
    expected: 'said',
  },
  'paired again': {
    run: pairAgain,
    includesLeaving: true,
    includesPlainDesktop: true,
    // A message that may have arrived is still delivered.
    expected: ['written + told', 'said'],
    expectedIfReceived: 'said',
  },
  'emergency stop elsewhere': {
    isLongTurn: true,
    // Leaves out messages that this stop can't reach: only the phone on which it was pressed knows of it, and nobody
    // else can see a message that waits on an offline phone.
    appliesTo: ({ release }, stage) =>
      stage === 'unanswered' || (stage === 'waiting' && release !== undefined),
    run: play => play.stopEverythingElsewhere(),
    expected: ['written + told', 'said', 'in the queue'],
    expectedIfReceived: 'said',
  },
  'access taken back, cancelled': withLessAccess(cancel, 'written, to be asked'),
  'access taken back, refused': withLessAccess(refuse, 'written, to be asked + told'),
  'access taken back, paired again': withLessAccess(pairAgain, ['written, to be asked + told', 'said']),
}

/** Known bugs. Once such a case works, it fails here until it is removed from this list. */
const KNOWN_FAILURES: Readonly<Record<string, readonly string[]>> = {
  'what an archived Tarnbot has is offered again': ['a message to a Tarnbot, archived elsewhere, unanswered'],
}
const knownFailures = new Set(Object.values(KNOWN_FAILURES).flat())

async function playCase(
  sendCase: SendCase,
  interruption: Interruption,
  stage: Stage,
  nature: { plain?: true },
): Promise<string> {
  const play = await new DeliveryScenario().start(nature)
  const { phone, clock } = play
  const { network } = phone
  const release = async () => void (await Promise.resolve(sendCase.release?.(play)).catch(() => {}))
  if (interruption.isLongTurn) play.text = `stall ${play.text}`
  await interruption.before?.(play)
  await clock.advance(1000)
  if (stage === 'unheard' || stage === 'unanswered')
    network.goOfflineAtRequest(`"${sendCase.request}"`, stage === 'unanswered')
  else if (!sendCase.release) network.goOffline()
  // Gives the phone time to notice that it is offline.
  if (stage === 'waiting') await clock.advance(1000)
  await sendCase.send(play)
  if (stage === 'unheard' || stage === 'unanswered') {
    await release()
    for (let tries = 0; !network.isOffline && tries < 100; tries++) await clock.advance(200)
    if (!network.isOffline) throw new Error('It never left.')
  }
  if (stage !== 'leaving') await clock.advance(5000)
  await interruption.run(play, sendCase)
  // The emergency stop has already ended the turn behind which the message waited.
  if (stage === 'waiting' && !interruption.isLongTurn) await release()
  await play.reconnectAndSettle()
  const places = await play.messageLocations()
  await play.close()
  return places.join(' + ')
}

export function testInterruptions(things: Readonly<Record<string, SendCase>>): void {
  const cells = Object.entries(things).flatMap(([name, thing]) =>
    Object.entries(EVENTS).flatMap(([what, event]) =>
      (thing.only?.includes(what) === false ? [] : STAGES)
        .filter(stage => stage !== 'leaving' || (event.includesLeaving && !thing.release))
        .filter(stage => event.appliesTo?.(thing, stage) ?? true)
        .flatMap(stage => {
          const cell = { cell: `${name}, ${what}, ${stage}`, thing, event, stage, nature: {} }
          const isUnsure = stage === 'unheard' || stage === 'unanswered'
          const plain = { ...cell, cell: `${cell.cell}, a plain desktop`, nature: { plain: true as const } }
          return event.includesPlainDesktop && isUnsure ? [cell, plain] : [cell]
        }),
    ),
  )

  for (const { cell, thing, event, stage, nature } of cells) {
    const check = knownFailures.has(cell) ? test.fails : test
    check(cell, async () => {
      const { request, targetChat, field = targetChat } = thing
      // These requests are sent before the message itself. Even if they succeed, the message hasn't arrived.
      const hasArrived =
        stage === 'unanswered' && !['thread.create', 'git.createDetachedWorktree'].includes(request)
      const ends = [(hasArrived && event.expectedIfReceived) || event.expected].flat()
      const named = (end: string) =>
        end
          .replace('said', `said in ${targetChat}`)
          .replace('written', `in the field of ${field}`)
          .replace('home', 'in the field of the next chat')
          .split(' + ')
          .sort()
          .join(' + ')
      expect(await playCase(thing, event, stage, nature)).toBeOneOf(ends.map(named))
    })
  }
}
