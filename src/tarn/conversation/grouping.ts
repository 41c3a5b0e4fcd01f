// Sorts what happened in a thread into turns: a user's message with everything that answered it, or what an
// agent did when it woke up by itself.
import type { Thread, ThreadActivity, ThreadMessage } from '../live/records'
import { recordOf, timeOf } from '../tools/payload'
import { ERROR_KINDS, NO_ACTIVITIES, TASK_KINDS, TOOL_KINDS } from './activityKinds'
import { toolCallIdOf } from './calls'
import { BackgroundTasks } from './wakeUps'

export interface TurnGroup {
  readonly id: string
  /** The desktop's turn; null until something tells which one it is. */
  readonly turnId: string | null
  readonly user: ThreadMessage | null
  readonly assistant: readonly ThreadMessage[]
  readonly activities: readonly ThreadActivity[]
  readonly startedAt: number
  /** When work that an earlier group began last reported during this one; 0 when it didn't. */
  readonly heardAt: number
  /** The turn that its message waited behind was stopped. "perhaps" while the computer may still take it up. */
  readonly passedOver: false | 'perhaps' | 'surely'
}

export function groupByTurn(thread: Thread): readonly TurnGroup[] {
  return new ThreadGrouping().update(thread)
}

// At one instant, what opens a turn comes first, then words, then work.
const OPENS = 0
const SPEAKS = 1
const WORKS = 2

type Entry = { at: number; rank: number } & (
  | { message: ThreadMessage }
  | { activity: ThreadActivity }
  | { wokenBy: ThreadActivity }
)

const inOrder = (a: Entry, b: Entry) => a.at - b.at || a.rank - b.rank

interface GrowingGroup {
  id: string
  turnId: string | null
  user: ThreadMessage | null
  assistant: ThreadMessage[]
  activities: ThreadActivity[]
  startedAt: number
  heardAt: number
  passedOver: TurnGroup['passedOver']
}

/**
 * What no agent has begun with by then was lost, as when its computer went off. Some agents start or think for
 * minutes before they report anything, and a clock may be minutes off.
 */
const LONGEST_START_MS = 600_000

/**
 * Each phone dates what is written on it. What two people write at once is answered in the order in which it came to
 * the computer, which is that of its list.
 */
const CLOCKS_DIFFER_MS = 5000

const NO_MESSAGES: readonly ThreadMessage[] = Object.freeze([])

/**
 * The groups of one thread through its changes. A word that streams in, or work added at the end, touches only
 * its own group: every other one stays the same object. Anything else groups the thread anew.
 */
export class ThreadGrouping {
  private messages = NO_MESSAGES
  private activities = NO_ACTIVITIES
  private shown: readonly TurnGroup[] = []

  private groups: GrowingGroup[] = []
  /** Groups that no turn has claimed yet, by their places. */
  private open: number[] = []
  /** Messages that steer a turn which has yet to begin, by the place of the one that it begins with. */
  private joining = new Map<number, number[]>()
  private byTurn = new Map<string, number>()
  /** Wake-ups that nothing came of yet. They don't show. */
  private empty = new Set<number>()
  /** Messages that nobody took up before a stop, nor after it. */
  private unheard: number[] = []
  private currentTurnId: string | null = null
  private endedTurnId: string | null = null
  /** Where each tool call and each background task began. */
  private begun = new Map<string, number>()
  private tasks = new BackgroundTasks()
  private last: Entry | null = null
  /** What was made since the groups were last handed out. All else is copied before it changes. */
  private own = new Set<object>()

  update(thread: Thread): readonly TurnGroup[] {
    const messages = thread.messages ?? NO_MESSAGES
    const activities = thread.activities ?? NO_ACTIVITIES
    if (messages === this.messages && activities === this.activities) return this.shown
    if (!this.follow(messages, activities)) this.regroup(messages, activities)
    this.messages = messages
    this.activities = activities
    this.own = new Set()
    this.shown =
      this.empty.size > 0 ? this.groups.filter((_, place) => !this.empty.has(place)) : this.groups.slice()
    return this.shown
  }

  /** What a turn that has yet to report anything answers; none when nothing waits for one. */
  get next(): TurnGroup | undefined {
    const [next] = this.open
    return next === undefined ? undefined : this.groups[this.lastJoining(next)]
  }

  /** False when the change is more than a growth at the end. */
  private follow(messages: readonly ThreadMessage[], activities: readonly ThreadActivity[]): boolean {
    const changedMessages = changesWithin(this.messages, messages, saysTheSameOfItsTurn)
    const changedActivities = changesWithin(this.activities, activities, standsForTheSame)
    if (!changedMessages || !changedActivities) return false
    const entries = this.entriesOf(
      messages.slice(this.messages.length),
      activities.slice(this.activities.length),
    )
    const [first] = entries
    if (first && this.last) {
      const order = inOrder(this.last, first)
      if (order > 0 || (order === 0 && first.rank === OPENS)) return false
    }
    for (const [before, after] of changedMessages) this.replaceMessage(before, after)
    for (const [before, after] of changedActivities) this.replaceActivity(before, after)
    for (const entry of entries) this.add(entry)
    return true
  }

  private regroup(messages: readonly ThreadMessage[], activities: readonly ThreadActivity[]): void {
    const before = new Map(this.groups.map(group => [group.id, group]))
    this.groups = []
    this.open = []
    this.byTurn = new Map()
    this.empty = new Set()
    this.unheard = []
    this.joining = new Map()
    this.currentTurnId = null
    this.endedTurnId = null
    this.begun = new Map()
    this.tasks = new BackgroundTasks()
    this.last = null
    for (const entry of this.entriesOf(messages, activities)) this.add(entry)
    this.groups = this.groups.map(group => unchangedOf(before.get(group.id), group))
  }

  private entriesOf(messages: readonly ThreadMessage[], activities: readonly ThreadActivity[]): Entry[] {
    const entries: Entry[] = []
    let before = 0
    for (const message of messages) {
      let at = timeOf(message.createdAt)
      if (message.role === 'user') {
        if (at < before && before - at < CLOCKS_DIFFER_MS) at = before
        before = at
        entries.push({ at, rank: OPENS, message })
      } else if (message.role === 'assistant') entries.push({ at, rank: SPEAKS, message })
    }
    const wakeUps: Entry[] = []
    for (const activity of activities) {
      const at = timeOf(activity.createdAt)
      entries.push({ at, rank: WORKS, activity })
      if (this.tasks.completionIn(activity)) wakeUps.push({ at, rank: OPENS, wokenBy: activity })
    }
    return [...entries, ...wakeUps].sort(inOrder)
  }

  private add(entry: Entry): void {
    const quietMs = entry.at - (this.last?.at ?? entry.at)
    this.last = entry
    if ('wokenBy' in entry) {
      // Only an idle agent is woken up; a stop ends such tasks, too.
      if (recordOf(entry.wokenBy.payload).status !== 'stopped') this.leaveUnheard()
      const place = this.start(`${entry.wokenBy.id}:woken`, entry.at)
      this.open.push(place)
      this.empty.add(place)
    } else if ('activity' in entry) this.addActivity(entry.activity)
    else if (entry.rank === OPENS) this.addUserMessage(entry.message, entry.at, quietMs)
    else this.addReply(entry.message, entry.at)
  }

  private addUserMessage(message: ThreadMessage, at: number, quietMs: number): void {
    const [first] = this.open
    const isAtWorkUnseen = message.dispatchMode && this.currentTurnId === this.endedTurnId
    // Other tasks that ended before woke nobody up: the next turn answers this message.
    this.open = this.open.filter(open => !this.empty.has(open) || (isAtWorkUnseen && open === first))
    if (quietMs > LONGEST_START_MS && this.currentTurnId === this.endedTurnId) this.passOver()
    if (!message.dispatchMode) this.leaveUnheard()
    const saidAgain = this.unheard.find(unheard => this.groups[unheard]?.user?.text === message.text)
    if (saidAgain !== undefined) {
      this.unheard = this.unheard.filter(unheard => unheard !== saidAgain)
      this.changing(saidAgain).passedOver = false
    }
    const place = this.start(message.id, at, message)
    const [next] = this.open
    const steers = message.startsNewTurn === false && !message.turnId
    // A message that steers a turn belongs to it, as a group of its own, also while the turn has yet to begin.
    const turnId = message.turnId || (steers && this.currentTurnId)
    if (steers && this.currentTurnId === this.endedTurnId && next !== undefined)
      this.joining.set(next, [...(this.joining.get(next) ?? []), place])
    else if (turnId) this.bind(place, turnId)
    else this.open.push(place)
  }

  private addReply(message: ThreadMessage, at: number): void {
    const { turnId } = message
    let place = turnId ? this.placeOfTurn(turnId) : this.groups.length - 1
    // Its end was only that of an answer, and the turn goes on.
    if (turnId === this.endedTurnId) this.endedTurnId = null
    if (turnId) this.currentTurnId = turnId
    // What was answered waits no more, also where nothing tells by which turn.
    else this.open = this.open.filter(open => this.lastJoining(open) !== place)
    if (place < 0) {
      place = this.start(turnId || message.id, at)
      if (turnId) this.bind(place, turnId)
    }
    this.growing(place, 'assistant').push(message)
  }

  private addActivity(activity: ThreadActivity): void {
    const { kind, turnId } = activity
    if (!turnId && !ERROR_KINDS.has(kind)) return
    const work = workOf(activity)
    const begun = kind === 'task.started' ? undefined : this.begun.get(work)
    // Tasks of an earlier turn go on while the agent rests, or works on another one.
    if (turnId && begun === undefined) this.currentTurnId = turnId
    // An error that names no turn is the answer to the last message that has none, not to a task that ended.
    if (!turnId) this.open = this.open.filter(open => !this.empty.has(open))
    const place =
      begun ??
      (turnId ? this.placeOfTurn(turnId) : this.lastJoining(this.open.pop() ?? this.groups.length - 1))
    if (place < 0) return
    this.growing(place, 'activities').push(activity)
    if (kind === 'turn.aborted' || kind === 'turn.completed') this.endedTurnId = turnId ?? null
    if (kind === 'turn.aborted') this.passOver()
    const newest = this.byTurn.get(turnId ?? '') ?? place
    if (newest !== place) this.changing(newest).heardAt = timeOf(activity.createdAt)
    const begins = kind === 'task.started' || (TOOL_KINDS.has(kind) && begun === undefined)
    if (work && begins) this.begun.set(work, place)
  }

  /** What waits though nothing runs, as after a stop: some computers drop it, others go on with it. */
  private passOver(): void {
    for (const place of this.open) if (this.groups[place]?.user) this.changing(place).passedOver = 'perhaps'
  }

  /** Something else found the agent idle: nothing waits there any more, and the next turn answers that. */
  private leaveUnheard(): void {
    const isPassedOver = (place: number) => this.groups[place]?.passedOver === 'perhaps'
    for (const place of this.open.filter(isPassedOver))
      for (const left of [place, ...(this.joining.get(place) ?? [])]) {
        this.changing(left).passedOver = 'surely'
        this.unheard.push(left)
      }
    this.open = this.open.filter(place => !this.unheard.includes(place))
  }

  private start(id: string, startedAt: number, user: ThreadMessage | null = null): number {
    const group: GrowingGroup = {
      id,
      turnId: null,
      user,
      assistant: [],
      activities: [],
      startedAt,
      heardAt: 0,
      passedOver: false,
    }
    this.own.add(group).add(group.assistant).add(group.activities)
    return this.groups.push(group) - 1
  }

  /** The newest group of the turn, else the first that waits for one, else the newest of all; -1 for none. */
  private placeOfTurn(turnId: string): number {
    const known = this.byTurn.get(turnId)
    if (known !== undefined) return known
    // The computer goes on with what waited, the oldest first.
    if (this.groups[this.open[0] ?? -1]?.passedOver)
      for (const open of this.open) this.changing(open).passedOver = false
    const place = this.open.shift() ?? this.groups.length - 1
    if (place >= 0) this.bind(place, turnId)
    for (const joining of this.joining.get(place) ?? []) this.bind(joining, turnId)
    return this.lastJoining(place)
  }

  private lastJoining(place: number): number {
    return this.joining.get(place)?.at(-1) ?? place
  }

  private bind(place: number, turnId: string): void {
    this.byTurn.set(turnId, place)
    if (this.groups[place]?.turnId === null) this.changing(place).turnId = turnId
  }

  private changing(place: number): GrowingGroup {
    const group = this.groups[place]!
    if (this.own.has(group)) return group
    const copy = { ...group }
    this.groups[place] = copy
    this.own.add(copy)
    return copy
  }

  private growing<List extends 'assistant' | 'activities'>(place: number, list: List): GrowingGroup[List] {
    const group = this.changing(place)
    this.empty.delete(place)
    if (!this.own.has(group[list])) {
      group[list] = group[list].slice() as GrowingGroup[List]
      this.own.add(group[list])
    }
    return group[list]
  }

  private replaceMessage(before: ThreadMessage, after: ThreadMessage): void {
    for (let place = this.groups.length - 1; place >= 0; place--) {
      const group = this.groups[place]!
      const at = group.assistant.lastIndexOf(before)
      if (at >= 0) this.growing(place, 'assistant')[at] = after
      else if (group.user === before) this.changing(place).user = after
      else continue
      return
    }
  }

  private replaceActivity(before: ThreadActivity, after: ThreadActivity): void {
    for (let place = this.groups.length - 1; place >= 0; place--) {
      const at = this.groups[place]!.activities.lastIndexOf(before)
      if (at < 0) continue
      this.growing(place, 'activities')[at] = after
      return
    }
  }
}

/**
 * What the activity reports of, when it is work that can outlast its group: a command that still ran when the
 * user steered, a task that ends turns later. Empty for everything else.
 */
function workOf({ kind, turnId, payload: value }: ThreadActivity): string {
  const payload = recordOf(value)
  if (TASK_KINDS.has(kind)) return typeof payload.taskId === 'string' ? `task ${payload.taskId}` : ''
  const call = TOOL_KINDS.has(kind) && toolCallIdOf(payload)
  // Some agents number their calls anew in every turn.
  return call ? `${turnId} ${call}` : ''
}

/** The pairs that differ; null when the list lost something or an element has moved. */
function changesWithin<Element>(
  before: readonly Element[],
  after: readonly Element[],
  staysInPlace: (before: Element, after: Element) => boolean,
): [Element, Element][] | null {
  const changes: [Element, Element][] = []
  if (before === after) return changes
  if (after.length < before.length) return null
  for (let at = 0; at < before.length; at++) {
    const old = before[at]!
    const fresh = after[at]!
    if (old === fresh) continue
    if (!staysInPlace(old, fresh)) return null
    changes.push([old, fresh])
  }
  return changes
}

function saysTheSameOfItsTurn(before: ThreadMessage, after: ThreadMessage): boolean {
  return (
    before.id === after.id &&
    before.role === after.role &&
    before.turnId === after.turnId &&
    before.startsNewTurn === after.startsNewTurn &&
    before.dispatchMode === after.dispatchMode &&
    before.createdAt === after.createdAt &&
    // What the user says again answers for the first time.
    (before.role !== 'user' || before.text === after.text)
  )
}

function standsForTheSame(before: ThreadActivity, after: ThreadActivity): boolean {
  return (
    before.id === after.id &&
    before.kind === after.kind &&
    before.turnId === after.turnId &&
    before.createdAt === after.createdAt &&
    // These decide which background tasks wake the agent up.
    before.kind !== 'runtime.warning' &&
    before.kind !== 'task.completed'
  )
}

/** The old object, or at least its old lists, where nothing in them changed. */
function unchangedOf(before: GrowingGroup | undefined, after: GrowingGroup): GrowingGroup {
  if (!before) return after
  const assistant = isSameList(before.assistant, after.assistant) ? before.assistant : after.assistant
  const activities = isSameList(before.activities, after.activities) ? before.activities : after.activities
  const isSame =
    assistant === before.assistant &&
    activities === before.activities &&
    before.user === after.user &&
    before.turnId === after.turnId &&
    before.startedAt === after.startedAt &&
    before.heardAt === after.heardAt &&
    before.passedOver === after.passedOver
  return isSame ? before : { ...after, assistant, activities }
}

function isSameList(before: readonly unknown[], after: readonly unknown[]): boolean {
  return before.length === after.length && before.every((element, at) => element === after[at])
}
