// Each thing that a user has sent meets each thing that can happen before it has arrived. In the end its words are said
// once or are back where they were written, with the rights that were chosen last, and nothing is done that was called
// off. One cell alone: npm test -- onItsWay -t 'a message, deleted elsewhere'
import { expect, test } from 'vitest'
import { DeliveryScenario, TARNBOT } from './deliveryScenario'

export interface SendCase {
  /** The last that the computer is asked for. */
  readonly request: string
  /** Where it is said. */
  readonly place: string
  /** Where it is written, if elsewhere. */
  readonly field?: string
  send(play: DeliveryScenario): unknown
  /** Ends what it waits behind. */
  release?(play: DeliveryScenario): unknown
  /** The events that it could meet otherwise than another thing does. */
  readonly only?: readonly string[]
}

export const START_TURN = 'thread.turn.start'
export const NEW_CHAT = { place: 'the new chat', field: 'the next chat' }

/** How far it has come: it never left, it is just leaving, its request was lost, or the answer to that. */
const STAGES = ['waiting', 'leaving', 'unheard', 'unanswered'] as const
type Stage = (typeof STAGES)[number]

interface Interruption {
  run(play: DeliveryScenario, sendCase: SendCase): unknown
  before?(play: DeliveryScenario): unknown
  /** To what it can happen; to everything when left out. */
  appliesTo?(sendCase: SendCase, stage: Stage): boolean
  /** Once it is over, what was leaving isn't "waiting" and can't be taken back. */
  readonly includesLeaving?: true
  /**
   * "said" and "written" stand for the thing's own places, "home" for the field of new chats, and "told" for a dialog. Each
   * of several ends is right.
   */
  readonly expected: string | readonly string[]
  /** Where it was said already. */
  readonly expectedIfReceived?: string | readonly string[]
  /** The agent works on it until it is stopped. */
  readonly isLongTurn?: true
  /** Whether it has arrived is asked of a desktop without the habits of the demo, too. */
  readonly includesPlainDesktop?: true
}

const isNewChat = ({ place }: SendCase) => place === 'the new chat'
/** A chat that is still to come can't go. */
const existsAtComputer = (thing: SendCase, way: Stage) =>
  !isNewChat(thing) ||
  (thing.request === START_TURN
    ? way !== 'waiting'
    : thing.request === 'thread.create' && way === 'unanswered')
/** What waits in the queue is taken out of it, and what is said in a group counts as leaving until it is there. */
const canBeCancelled = ({ place, release }: SendCase, way: Stage) =>
  place !== 'the group' && (way !== 'waiting' || !release)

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
/** The phone comes back later than anybody repeats a request for its own sake. */
const thenStayAway =
  (happen: Interruption['run']): Interruption['run'] =>
  async (play, thing) => {
    await happen(play, thing)
    await play.clock.advance(90_000)
  }
/** For a new chat that is given back: the next tap on "Send" must not do more than was allowed last. */
const withLessAccess = (happen: Interruption['run'], end: Interruption['expected']): Interruption => ({
  before: grantFullAccess,
  async run(play, thing) {
    revokeFullAccess(play, thing)
    await happen(play, thing)
  },
  appliesTo: ({ place, request }, way) =>
    place === 'the new chat' && request === START_TURN && way !== 'unanswered',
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
    // Tarnbots have their rights from their own settings.
    appliesTo: ({ place }) => place.endsWith('chat'),
    expected: 'said',
  },
  cancelled: {
    run: cancel,
    appliesTo: canBeCancelled,
    includesPlainDesktop: true,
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
    appliesTo: (thing, way) =>
      thing.request === START_TURN && way === 'unheard' && canBeCancelled(thing, way),
    expected: 'written',
  },
  refused: {
    run: refuse,
    // What was done is answered as it was, however often it is asked for.
    appliesTo: (_, way) => way !== 'unanswered',
    expected: 'written + told',
  },
  'deleted elsewhere': {
    run: thenStayAway((play, { place }) => play.deleteElsewhere(place)),
    appliesTo: existsAtComputer,
    expected: 'home + told',
    expectedIfReceived: ['', 'told', 'home + told'],
  },
  'archived elsewhere': {
    run: thenStayAway((play, { place }) => play.archiveElsewhere(place)),
    appliesTo: (thing, way) => thing.place !== 'the group' && existsAtComputer(thing, way),
    expected: ['home + told', 'in the queue'],
    expectedIfReceived: ['said', 'said, archived'],
  },
  'replaced elsewhere': {
    run: thenStayAway(play => play.replaceElsewhere()),
    appliesTo: ({ request }, way) => request === START_TURN && way === 'unanswered',
    expected: '',
  },
  'gone on elsewhere': {
    run: thenStayAway(({ desktop }) => desktop.addLongChat(2, { tarnbotId: TARNBOT })),
    appliesTo: ({ place }) => place === 'the Tarnbot',
    expected: 'said',
  },
  'paired again': {
    run: pairAgain,
    includesLeaving: true,
    includesPlainDesktop: true,
    // What may have arrived goes on.
    expected: ['written + told', 'said'],
    expectedIfReceived: 'said',
  },
  'emergency stop elsewhere': {
    isLongTurn: true,
    // Nobody hears of a stop but whoever pressed it, and nobody sees what waits in a tunnel.
    appliesTo: ({ release }, way) => way === 'unanswered' || (way === 'waiting' && release !== undefined),
    run: play => play.stopEverythingElsewhere(),
    expected: ['written + told', 'said', 'in the queue'],
    expectedIfReceived: 'said',
  },
  'access taken back, cancelled': withLessAccess(cancel, 'written, to be asked'),
  'access taken back, refused': withLessAccess(refuse, 'written, to be asked + told'),
  'access taken back, paired again': withLessAccess(pairAgain, ['written, to be asked + told', 'said']),
}

/** What is still wrong. A cell that comes right fails here until it is taken out. */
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
  // The phone knows that it can't leave.
  if (stage === 'waiting') await clock.advance(1000)
  await sendCase.send(play)
  if (stage === 'unheard' || stage === 'unanswered') {
    await release()
    for (let tries = 0; !network.isOffline && tries < 100; tries++) await clock.advance(200)
    if (!network.isOffline) throw new Error('It never left.')
  }
  if (stage !== 'leaving') await clock.advance(5000)
  await interruption.run(play, sendCase)
  // What it waited behind was stopped with all else.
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
        .filter(way => way !== 'leaving' || (event.includesLeaving && !thing.release))
        .filter(way => event.appliesTo?.(thing, way) ?? true)
        .flatMap(way => {
          const cell = { cell: `${name}, ${what}, ${way}`, thing, event, way, nature: {} }
          const isUnsure = way === 'unheard' || way === 'unanswered'
          const plain = { ...cell, cell: `${cell.cell}, a plain desktop`, nature: { plain: true as const } }
          return event.includesPlainDesktop && isUnsure ? [cell, plain] : [cell]
        }),
    ),
  )

  for (const { cell, thing, event, way, nature } of cells) {
    const check = knownFailures.has(cell) ? test.fails : test
    check(cell, async () => {
      const { request, place, field = place } = thing
      // What is asked for before the words can be there without them.
      const isSaid =
        way === 'unanswered' && !['thread.create', 'git.createDetachedWorktree'].includes(request)
      const ends = [(isSaid && event.expectedIfReceived) || event.expected].flat()
      const named = (end: string) =>
        end
          .replace('said', `said in ${place}`)
          .replace('written', `in the field of ${field}`)
          .replace('home', 'in the field of the next chat')
          .split(' + ')
          .sort()
          .join(' + ')
      expect(await playCase(thing, event, way, nature)).toBeOneOf(ends.map(named))
    })
  }
}
