// What the computer was asked to make, until its answer is known. Asked for again with the same wishes, it is the same thing,
// which is there once: after a second tap, from another page, and when the app began anew.
import { pause } from '../clock'
import type { Remembered } from '../computerMemory'
import { doneIf } from '../link/ask'
import { deliveryAfter } from '../link/failures'
import { shellSnapshot } from '../live/shapes'
import { hashCacheKey } from '../media/hashCacheKey'
import { entries, id, list, number, or, record, text } from '../shapes/shapes'
import { timeOf } from '../tools/payload'
import type { Computer } from './computer'
import { lookTwice } from './untilKnown'

/** Whoever wants the same later than that wants another one. */
const KEPT_MS = 10 * 60_000
/** So long a computer may take to tell what it was asked for. */
const TOLD_MS = 1500
const KEPT_AS = 'open requests'

const asked = entries(record({ id, at: number }))

interface Making {
  /** The fields that make another request of it; all when left out. How a project looks is set anew at each try. */
  fields?: string[]
  /**
   * Whether what an earlier try made is there and still as it was made. What was deleted or became something else since
   * is not what the user asks for.
   */
  isNew?(computer: Computer, answer: never, wishes: never): boolean | Promise<boolean>
  /** The word is told when it was asked for first, and looks itself whether it is there. */
  looksItself?: true
}

interface Named {
  name: string
}

/** Without a name the computer gives it one. */
const isNamed = (made: { title: string } | undefined, { name }: Named) =>
  made !== undefined && (!name.trim() || made.title === name.trim())

/** The phone's own lists may tell of it later than the answer. */
const shellOf = (computer: Computer) => computer.ask('orchestration.getShellSnapshot', {}, shellSnapshot)

/** A Tarnbot is known by its project, and a hub too. */
async function isProjectNamed(
  computer: Computer,
  { hubId, tarnbotId = hubId }: { hubId?: string; tarnbotId?: string },
  wishes: Named,
): Promise<boolean> {
  const { projects } = await shellOf(computer)
  const project = projects.find(({ id }) => id === tarnbotId)
  return isNamed(project, wishes)
}

const rooms = list(record({ id, name: or(text, '') }))
const folders = record({ folders: or(list(record({ title: or(text, '') })), []) })

/** The words of the vocabulary that make something, or change the one version that they name. */
const MAKING: ReadonlyMap<string, Making> = new Map<string, Making>([
  [
    'library.createFolder',
    {
      isNew: async (computer, _, wishes: { title: string }) => {
        const library = await computer.ask('library.list', {}, folders)
        return library.folders.some(({ title }) => title === wishes.title)
      },
    },
  ],
  ['pages.mutate', { looksItself: true }],
  ['pages.textCommentMutate', {}],
  ['projectHubs.create', { fields: ['name', 'instructions'], isNew: isProjectNamed }],
  ['projectHubs.writeDocument', {}],
  [
    'session.fork',
    {
      looksItself: true,
      async isNew(computer, { sessionId }: { sessionId: string }) {
        const copy = (await shellOf(computer)).threads.find(({ id }) => id === sessionId)
        return copy !== undefined && timeOf(copy.latestUserMessageAt) <= timeOf(copy.createdAt)
      },
    },
  ],
  // A turn is taken up once, in whichever windows that is asked for.
  ['session.resumeUsage', {}],
  ['session.retry', {}],
  ['tarnbot.create', { isNew: isProjectNamed }],
  [
    'tarnbot.room.create',
    {
      async isNew(computer, { roomId }: { roomId: string }, wishes: Named) {
        const known = await computer.ask('tarnbotRoom.list', {}, rooms)
        const room = known.find(({ id }) => id === roomId)
        return isNamed(room && { title: room.name }, wishes)
      },
    },
  ],
  ['tarnbot.saveFile', {}],
])

type Ask = (params: object, id: string) => Promise<unknown>
type OpenRequest = { id: string; at: number }

export class OpenRequests {
  private readonly running = new Map<string, Promise<unknown>>()
  private readonly memory: Pick<Remembered, 'read' | 'keep'>
  private readonly computer: Computer

  constructor(memory: Pick<Remembered, 'read' | 'keep'>, computer: Computer) {
    this.memory = memory
    this.computer = computer
  }

  /** What doesn't make anything has a new id each time. */
  under(name: string, params: object, ask: Ask): Promise<unknown> {
    this.opened(Object.values(params))
    const making = MAKING.get(name)
    if (!making) return ask(params, this.computer.phone.newId())
    const wishes = hashCacheKey(name + JSON.stringify(params, making.fields ?? null))
    const running = this.running.get(wishes)
    if (running) return running
    const answer = this.make(making, wishes, params, ask)
    this.running.set(wishes, answer)
    return answer
  }

  private async make({ isNew, looksItself }: Making, wishes: string, params: object, ask: Ask) {
    const earlier = this.open().get(wishes)
    const { clock } = this.computer.phone
    try {
      // Another window may be at it right now.
      const untoldMs = earlier ? earlier.at + TOLD_MS - clock.now() : 0
      if (untoldMs > 0) await pause(clock, untoldMs)
      const again = earlier && looksItself ? { ...params, askedAt: earlier.at } : params
      const answer = await this.ask(wishes, earlier ?? this.next(), id => ask(again, id))
      const stands = async () => doneIf(await isNew!(this.computer, answer as never, params as never))
      const isOld = earlier && isNew && !(await lookTwice(clock, stands))
      return isOld ? await this.ask(wishes, this.next(), id => ask(params, id)) : answer
    } finally {
      this.running.delete(wishes)
    }
  }

  private async ask(wishes: string, request: OpenRequest, ask: (id: string) => Promise<unknown>) {
    this.keep(this.open().set(wishes, request))
    try {
      const answer = await ask(request.id)
      this.forget(wishes)
      return answer
    } catch (failure) {
      if (deliveryAfter(failure) === 'refused') this.forget(wishes)
      throw failure
    }
  }

  /** Somebody looks at what bears these ids. Whoever asks for the like of it from now on wants another one. */
  opened(ids: readonly unknown[]): void {
    for (const [wishes, request] of this.open())
      if (ids.some(id => typeof id === 'string' && id.endsWith(request.id))) this.forget(wishes)
  }

  private next(): OpenRequest {
    const { clock, newId } = this.computer.phone
    return { id: newId(), at: clock.now() }
  }

  private open(): Map<string, OpenRequest> {
    const now = this.computer.phone.clock.now()
    const kept = Object.entries(this.memory.read(KEPT_AS, asked) ?? {})
    return new Map(kept.filter(([, { at }]) => now - at < KEPT_MS))
  }

  private forget(wishes: string): void {
    const open = this.open()
    open.delete(wishes)
    this.keep(open)
  }

  private keep(open: ReadonlyMap<string, OpenRequest>): void {
    this.memory.keep(KEPT_AS, Object.fromEntries(open))
  }
}
