// Each thing that a user has sent meets each thing that can happen before it has arrived. In the end its words are said
// once or are back where they were written, with the rights that were chosen last, and nothing is done that was called
// off. One cell alone: npm test -- onItsWay -t 'a message, deleted elsewhere'
import { expect, test } from 'vitest'
import { OnItsWay, TARNBOT } from './onItsWay'

export interface Thing {
  /** The last that the computer is asked for. */
  readonly request: string
  /** Where it is said. */
  readonly place: string
  /** Where it is written, if elsewhere. */
  readonly field?: string
  send(play: OnItsWay): unknown
  /** Ends what it waits behind. */
  release?(play: OnItsWay): unknown
  /** The events that it could meet otherwise than another thing does. */
  readonly only?: readonly string[]
}

export const SAYING = 'thread.turn.start'
export const NEW_CHAT = { place: 'the new chat', field: 'the next chat' }

/** How far it has come: it never left, it is just leaving, its request was lost, or the answer to that. */
const WAYS = ['waiting', 'leaving', 'unheard', 'unanswered'] as const
type Way = (typeof WAYS)[number]

interface Event {
  happen(play: OnItsWay, thing: Thing): unknown
  before?(play: OnItsWay): unknown
  /** To what it can happen; to everything when left out. */
  meets?(thing: Thing, way: Way): boolean
  /** Once it is over, what was leaving isn't "waiting" and can't be taken back. */
  readonly meetsLeaving?: true
  /**
   * "said" and "written" stand for the thing's own places, "home" for the field of new chats, and "told" for a dialog. Each
   * of several ends is right.
   */
  readonly end: string | readonly string[]
  /** Where it was said already. */
  readonly endUnanswered?: string | readonly string[]
  /** The agent works on it until it is stopped. */
  readonly isLongWork?: true
  /** Whether it has arrived is asked of a desktop without the habits of the demo, too. */
  readonly meetsPlain?: true
}

const isNewChat = ({ place }: Thing) => place === 'the new chat'
/** A chat that is still to come can't go. */
const isThere = (thing: Thing, way: Way) =>
  !isNewChat(thing) ||
  (thing.request === SAYING ? way !== 'waiting' : thing.request === 'thread.create' && way === 'unanswered')
/** What waits in the queue is taken out of it, and what is said in a group counts as leaving until it is there. */
const canBeCancelled = ({ place, release }: Thing, way: Way) =>
  place !== 'the group' && (way !== 'waiting' || !release)

const giveAccess = (play: OnItsWay) => {
  play.access = 'full-access'
  return play.tell('thread.runtime-mode.set', { runtimeMode: 'full-access' })
}
const takeBackAccess = (play: OnItsWay, thing: Thing) =>
  play.choose(isNewChat(thing) ? play.newChat : play.chat, { runtimeMode: 'supervised' })
const cancel = ({ phone, word }: OnItsWay) => {
  const { outbox } = phone.outgoing
  outbox.cancelOutgoing(outbox.messages.all().find(({ text }) => text.includes(word))!.id)
}
const refuse = ({ desktop }: OnItsWay, { request }: Thing) => desktop.refuse(request, 'No.', {}, 1)
const pairAgain = (play: OnItsWay) => {
  play.phone.tunnel.leave()
  return play.pair(play.phone)
}
/** The phone comes back later than anybody repeats a request for its own sake. */
const longAgo =
  (happen: Event['happen']): Event['happen'] =>
  async (play, thing) => {
    await happen(play, thing)
    await play.clock.advance(90_000)
  }
/** For a new chat that is given back: the next tap on "Send" must not do more than was allowed last. */
const withLessAccess = (happen: Event['happen'], end: Event['end']): Event => ({
  before: giveAccess,
  async happen(play, thing) {
    takeBackAccess(play, thing)
    await happen(play, thing)
  },
  meets: ({ place, request }, way) => place === 'the new chat' && request === SAYING && way !== 'unanswered',
  end,
})

const EVENTS: Record<string, Event> = {
  'away for ten minutes': {
    happen: ({ clock }) => clock.advance(600_000),
    meetsPlain: true,
    end: 'said',
  },
  'the app ended': {
    happen: ({ phone }) => phone.killAndOpen(),
    meetsPlain: true,
    end: 'said',
  },
  'a second window': {
    before: play => play.openWindow(),
    happen: ({ clock }) => clock.advance(90_000),
    end: 'said',
  },
  'full access taken back': {
    before: giveAccess,
    happen: takeBackAccess,
    // Tarnbots have their rights from their own settings.
    meets: ({ place }) => place.endsWith('chat'),
    end: 'said',
  },
  cancelled: {
    happen: cancel,
    meets: canBeCancelled,
    meetsPlain: true,
    end: 'written',
    endUnanswered: ['said', 'said + told'],
  },
  'cancelled while it is looked for': {
    async happen(play) {
      play.phone.tunnel.leave()
      void play.phone.now.reconnect()
      await play.clock.advance(500)
      cancel(play)
    },
    meets: (thing, way) => thing.request === SAYING && way === 'unheard' && canBeCancelled(thing, way),
    end: 'written',
  },
  refused: {
    happen: refuse,
    // What was done is answered as it was, however often it is asked for.
    meets: (_, way) => way !== 'unanswered',
    end: 'written + told',
  },
  'deleted elsewhere': {
    happen: longAgo((play, { place }) => play.deleteElsewhere(place)),
    meets: isThere,
    end: 'home + told',
    endUnanswered: ['', 'told', 'home + told'],
  },
  'archived elsewhere': {
    happen: longAgo((play, { place }) => play.archiveElsewhere(place)),
    meets: (thing, way) => thing.place !== 'the group' && isThere(thing, way),
    end: ['home + told', 'in the queue'],
    endUnanswered: ['said', 'said, archived'],
  },
  'replaced elsewhere': {
    happen: longAgo(play => play.replaceElsewhere()),
    meets: ({ request }, way) => request === SAYING && way === 'unanswered',
    end: '',
  },
  'gone on elsewhere': {
    happen: longAgo(({ desktop }) => desktop.addHistory(2, { tarnbotId: TARNBOT })),
    meets: ({ place }) => place === 'the Tarnbot',
    end: 'said',
  },
  'paired again': {
    happen: pairAgain,
    meetsLeaving: true,
    meetsPlain: true,
    // What may have arrived goes on.
    end: ['written + told', 'said'],
    endUnanswered: 'said',
  },
  'emergency stop elsewhere': {
    isLongWork: true,
    // Nobody hears of a stop but whoever pressed it, and nobody sees what waits in a tunnel.
    meets: ({ release }, way) => way === 'unanswered' || (way === 'waiting' && release !== undefined),
    happen: play => play.stopEverythingElsewhere(),
    end: ['written + told', 'said', 'in the queue'],
    endUnanswered: 'said',
  },
  'access taken back, cancelled': withLessAccess(cancel, 'written, to be asked'),
  'access taken back, refused': withLessAccess(refuse, 'written, to be asked + told'),
  'access taken back, paired again': withLessAccess(pairAgain, ['written, to be asked + told', 'said']),
}

/** What is still wrong. A cell that comes right fails here until it is taken out. */
const KNOWN_WRONG: Readonly<Record<string, readonly string[]>> = {
  'what an archived Tarnbot has is offered again': ['a message to a Tarnbot, archived elsewhere, unanswered'],
}
const wrong = new Set(Object.values(KNOWN_WRONG).flat())

async function endOf(thing: Thing, event: Event, way: Way, nature: { plain?: true }): Promise<string> {
  const play = await new OnItsWay().start(nature)
  const { phone, clock } = play
  const { tunnel } = phone
  const release = async () => void (await Promise.resolve(thing.release?.(play)).catch(() => {}))
  if (event.isLongWork) play.text = `stall ${play.text}`
  await event.before?.(play)
  await clock.advance(1000)
  if (way === 'unheard' || way === 'unanswered') tunnel.enterWith(`"${thing.request}"`, way === 'unanswered')
  else if (!thing.release) tunnel.enter()
  // The phone knows that it can't leave.
  if (way === 'waiting') await clock.advance(1000)
  await thing.send(play)
  if (way === 'unheard' || way === 'unanswered') {
    await release()
    for (let tries = 0; !tunnel.isIn && tries < 100; tries++) await clock.advance(200)
    if (!tunnel.isIn) throw new Error('It never left.')
  }
  if (way !== 'leaving') await clock.advance(5000)
  await event.happen(play, thing)
  // What it waited behind was stopped with all else.
  if (way === 'waiting' && !event.isLongWork) await release()
  await play.comeToRest()
  const places = await play.places()
  await play.close()
  return places.join(' + ')
}

export function meetsEverything(things: Readonly<Record<string, Thing>>): void {
  const cells = Object.entries(things).flatMap(([name, thing]) =>
    Object.entries(EVENTS).flatMap(([what, event]) =>
      (thing.only?.includes(what) === false ? [] : WAYS)
        .filter(way => way !== 'leaving' || (event.meetsLeaving && !thing.release))
        .filter(way => event.meets?.(thing, way) ?? true)
        .flatMap(way => {
          const cell = { cell: `${name}, ${what}, ${way}`, thing, event, way, nature: {} }
          const isUnsure = way === 'unheard' || way === 'unanswered'
          const plain = { ...cell, cell: `${cell.cell}, a plain desktop`, nature: { plain: true as const } }
          return event.meetsPlain && isUnsure ? [cell, plain] : [cell]
        }),
    ),
  )

  for (const { cell, thing, event, way, nature } of cells) {
    const check = wrong.has(cell) ? test.fails : test
    check(cell, async () => {
      const { request, place, field = place } = thing
      // What is asked for before the words can be there without them.
      const isSaid =
        way === 'unanswered' && !['thread.create', 'git.createDetachedWorktree'].includes(request)
      const ends = [(isSaid && event.endUnanswered) || event.end].flat()
      const named = (end: string) =>
        end
          .replace('said', `said in ${place}`)
          .replace('written', `in the field of ${field}`)
          .replace('home', 'in the field of the next chat')
          .split(' + ')
          .sort()
          .join(' + ')
      expect(await endOf(thing, event, way, nature)).toBeOneOf(ends.map(named))
    })
  }
}
