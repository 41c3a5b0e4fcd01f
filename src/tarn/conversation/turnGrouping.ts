// Groups the messages and activities of a thread into turns. A turn is a user message with everything that answered it,
// or what an agent did after it woke up by itself.
import type { Thread, ThreadActivity, ThreadMessage } from '../live/projectAndThreadRecords'
import { parseIsoTime, recordOrEmpty } from '../tools/payloadValues'
import {
  ERROR_ACTIVITY_KINDS,
  NO_ACTIVITIES,
  TASK_ACTIVITY_KINDS,
  TOOL_ACTIVITY_KINDS,
} from './activityKinds'
import { BackgroundTaskTracker } from './agentBackgroundTasks'
import { toolCallIdOf } from './turnToolCalls'

export interface TurnGroup {
  /** The id of `user`, if there is one. Not the same as `turnId`. */
  readonly id: string
  /**
   * The desktop's id of the turn, or null if it isn't known yet. If the user sends messages during a turn, several
   * groups have the same id.
   */
  readonly turnId: string | null
  readonly user: ThreadMessage | null
  readonly assistant: readonly ThreadMessage[]
  readonly activities: readonly ThreadActivity[]
  readonly startedAt: number
  /** Time of the last report about work that an earlier group of the same turn started. 0 if there was none. */
  readonly earlierWorkReportedAt: number
  /**
   * Whether the message was skipped, because it was still waiting when a turn was stopped. "perhaps" means that the
   * computer may still answer it.
   */
  readonly skipped: false | 'perhaps' | 'surely'
}

export function groupByTurn(thread: Thread): readonly TurnGroup[] {
  return new MessageGrouper().updateGroups(thread)
}

// Entries with the same time are sorted in this order: the start of a turn, then replies, then activities.
const TURN_START_RANK = 0
const REPLY_RANK = 1
const ACTIVITY_RANK = 2

type TimelineEntry = { at: number; rank: number } & (
  | { message: ThreadMessage }
  | { activity: ThreadActivity }
  | { wokenBy: ThreadActivity }
)

const compareEntries = (a: TimelineEntry, b: TimelineEntry) => a.at - b.at || a.rank - b.rank

interface MutableTurnGroup {
  id: string
  turnId: string | null
  user: ThreadMessage | null
  assistant: ThreadMessage[]
  activities: ThreadActivity[]
  startedAt: number
  earlierWorkReportedAt: number
  skipped: TurnGroup['skipped']
}

/**
 * If no agent has started to answer a message after this time, the message counts as lost. Some agents take minutes
 * before they report anything, and clocks may differ by minutes.
 */
const MAX_TURN_START_MS = 600_000

/**
 * Messages that are closer together than this keep the computer's order. Their times aren't exact enough, because each
 * phone uses its own clock.
 */
const MAX_CLOCK_DIFFERENCE_MS = 5000

/**
 * A background task that ends within this time after a stop was stopped, too. Some agents then report that it failed or
 * is complete.
 */
const MAX_TASK_STOP_MS = 5000

const NO_MESSAGES: readonly ThreadMessage[] = Object.freeze([])

/**
 * Groups one thread and keeps the groups up to date. An addition at the end replaces only its own group, and any other
 * change regroups the whole thread.
 */
export class MessageGrouper {
  private messages = NO_MESSAGES
  private activities = NO_ACTIVITIES
  private visibleGroups: readonly TurnGroup[] = []

  private groups: MutableTurnGroup[] = []
  /** Indexes of the groups that are still waiting for a turn to answer them. */
  private waitingIndexes: number[] = []
  /**
   * Messages that the user added to a turn before it started. `3 → [4, 5]` means that groups 4 and 5 belong to the turn
   * that will start with group 3.
   */
  private pendingSteering = new Map<number, number[]>()
  private newestIndexByTurn = new Map<string, number>()
  /**
   * Indexes of groups that were created when a background task ended. They stay hidden until the agent reports
   * something.
   */
  private hiddenWakeUps = new Set<number>()
  /**
   * Indexes of groups whose message won't be answered. It was waiting when a turn was stopped, or for more than
   * `MAX_TURN_START_MS`, and the agent then turned out to be idle.
   */
  private skippedIndexes: number[] = []
  /** `currentTurnId` is the turn that reported last. While it equals `endedTurnId`, the agent is idle. */
  private currentTurnId: string | null = null
  private endedTurnId: string | null = null
  /** Time of the last `turn.aborted`. */
  private lastStopAt = 0
  /** Index of the group in which each tool call and background task started. */
  private indexByWork = new Map<string, number>()
  private tasks = new BackgroundTaskTracker()
  private lastEntry: TimelineEntry | null = null
  /** When the thread was created. All messages of a fork that are older are copies from its original thread. */
  private threadCreatedAt = 0
  /**
   * Objects that may be modified, because they were created after the groups were last returned. All others must be
   * copied first.
   */
  private mutableObjects = new Set<object>()

  updateGroups(thread: Thread): readonly TurnGroup[] {
    const messages = thread.messages ?? NO_MESSAGES
    const activities = thread.activities ?? NO_ACTIVITIES
    if (messages === this.messages && activities === this.activities) return this.visibleGroups
    this.threadCreatedAt = parseIsoTime(thread.createdAt)
    if (!this.tryAddNewEntries(messages, activities)) this.regroupThread(messages, activities)
    this.messages = messages
    this.activities = activities
    this.mutableObjects = new Set()
    this.visibleGroups =
      this.hiddenWakeUps.size > 0
        ? this.groups.filter((_, index) => !this.hiddenWakeUps.has(index))
        : this.groups.slice()
    return this.visibleGroups
  }

  /**
   * The group to which the next turn will belong, even before that turn reports anything. Undefined if no group is
   * waiting for a turn.
   */
  get nextGroupToAnswer(): TurnGroup | undefined {
    const [next] = this.waitingIndexes
    return next === undefined ? undefined : this.groups[this.lastPendingGroupIndex(next)]
  }

  /** Updates only the groups that changed. Returns false if the whole thread has to be grouped again. */
  private tryAddNewEntries(
    messages: readonly ThreadMessage[],
    activities: readonly ThreadActivity[],
  ): boolean {
    const changedMessages = findReplacements(this.messages, messages, hasSameMessageGrouping)
    const changedActivities = findReplacements(this.activities, activities, hasSameActivityGrouping)
    if (!changedMessages || !changedActivities) return false
    const entries = this.entriesOf(
      messages.slice(this.messages.length),
      activities.slice(this.activities.length),
    )
    const [first] = entries
    if (first && this.lastEntry) {
      const order = compareEntries(this.lastEntry, first)
      if (order > 0 || (order === 0 && first.rank === TURN_START_RANK)) return false
    }
    for (const [before, after] of changedMessages) this.replaceMessage(before, after)
    for (const [before, after] of changedActivities) this.replaceActivity(before, after)
    for (const entry of entries) this.addTimelineEntry(entry)
    return true
  }

  private regroupThread(messages: readonly ThreadMessage[], activities: readonly ThreadActivity[]): void {
    const before = new Map(this.groups.map(group => [group.id, group]))
    this.groups = []
    this.waitingIndexes = []
    this.newestIndexByTurn = new Map()
    this.hiddenWakeUps = new Set()
    this.skippedIndexes = []
    this.pendingSteering = new Map()
    this.currentTurnId = null
    this.endedTurnId = null
    this.lastStopAt = 0
    this.indexByWork = new Map()
    this.tasks = new BackgroundTaskTracker()
    this.lastEntry = null
    for (const entry of this.entriesOf(messages, activities)) this.addTimelineEntry(entry)
    this.groups = this.groups.map(group => reuseUnchanged(before.get(group.id), group))
  }

  private entriesOf(
    messages: readonly ThreadMessage[],
    activities: readonly ThreadActivity[],
  ): TimelineEntry[] {
    const entries: TimelineEntry[] = []
    let lastUserMessageAt = 0
    for (const message of messages) {
      let at = parseIsoTime(message.createdAt)
      if (message.role === 'user') {
        if (at < lastUserMessageAt && lastUserMessageAt - at < MAX_CLOCK_DIFFERENCE_MS) at = lastUserMessageAt
        lastUserMessageAt = at
        entries.push({ at, rank: TURN_START_RANK, message })
      } else if (message.role === 'assistant') entries.push({ at, rank: REPLY_RANK, message })
    }
    const wakeUps: TimelineEntry[] = []
    for (const activity of activities) {
      const at = parseIsoTime(activity.createdAt)
      entries.push({ at, rank: ACTIVITY_RANK, activity })
      if (this.tasks.recordActivity(activity)) wakeUps.push({ at, rank: TURN_START_RANK, wokenBy: activity })
    }
    return [...entries, ...wakeUps].sort(compareEntries)
  }

  private addTimelineEntry(entry: TimelineEntry): void {
    const msSinceLastEntry = entry.at - (this.lastEntry?.at ?? entry.at)
    this.lastEntry = entry
    if ('wokenBy' in entry) {
      // The end of a background task wakes an idle agent, which won't answer the messages that were possibly skipped.
      // If the task was stopped, perhaps together with the turn, the agent may still answer them.
      const { status } = recordOrEmpty(entry.wokenBy.payload)
      const wasStopped = status === 'stopped' || status === 'killed'
      if (!wasStopped && entry.at - this.lastStopAt > MAX_TASK_STOP_MS) this.markMessagesAgentSkipped()
      const index = this.addGroup(`${entry.wokenBy.id}:woken`, entry.at)
      this.waitingIndexes.push(index)
      this.hiddenWakeUps.add(index)
    } else if ('activity' in entry) this.addActivity(entry.activity)
    else if (entry.rank === TURN_START_RANK) this.addUserMessage(entry.message, entry.at, msSinceLastEntry)
    else this.addReply(entry.message, entry.at)
  }

  private addUserMessage(message: ThreadMessage, sentAt: number, msSinceLastEntry: number): void {
    const [first] = this.waitingIndexes
    const isBusyUnreported = message.dispatchMode && this.currentTurnId === this.endedTurnId
    // The hidden groups no longer wait for a turn, because their background tasks have ended without waking the agent.
    // The next turn then answers this message. Keep the first one if the agent is busy but hasn't reported anything
    // yet.
    this.waitingIndexes = this.waitingIndexes.filter(
      waiting => !this.hiddenWakeUps.has(waiting) || (isBusyUnreported && waiting === first),
    )
    if (!message.dispatchMode && sentAt >= this.threadCreatedAt) this.stopWaitingForCopiedMessages()
    if (msSinceLastEntry > MAX_TURN_START_MS && this.currentTurnId === this.endedTurnId)
      this.markMessagesAgentMaySkip()
    if (!message.dispatchMode) this.markMessagesAgentSkipped(this.lastStopAt)
    // If the user sends a skipped message again, the first one no longer counts as skipped.
    const repeatedIndex = this.skippedIndexes.find(
      skippedIndex => this.groups[skippedIndex]?.user?.text === message.text,
    )
    if (repeatedIndex !== undefined) {
      this.skippedIndexes = this.skippedIndexes.filter(skipped => skipped !== repeatedIndex)
      this.getMutableGroup(repeatedIndex).skipped = false
    }
    const newest = this.groups.at(-1)
    if (newest && this.answersMessage(newest, message, sentAt)) {
      Object.assign(this.getMutableGroup(this.groups.length - 1), { id: message.id, user: message })
      return
    }
    const index = this.addGroup(message.id, sentAt, message)
    const [next] = this.waitingIndexes
    const steers = message.startsNewTurn === false && !message.turnId
    // A message that steers a turn gets its own group within that turn, even if the turn hasn't started yet.
    const turnId = message.turnId || (steers && this.currentTurnId)
    if (steers && this.currentTurnId === this.endedTurnId && next !== undefined)
      this.pendingSteering.set(next, [...(this.pendingSteering.get(next) ?? []), index])
    else if (turnId) this.assignTurnToGroup(index, turnId)
    else this.waitingIndexes.push(index)
  }

  /**
   * Whether the running turn answers this message, although it seems to have started before. This happens if the clock
   * of the phone that sent the message is ahead.
   */
  private answersMessage(turn: TurnGroup, message: ThreadMessage, sentAt: number): boolean {
    // A woken agent doesn't answer a message. Its group has the id of the task that woke the agent.
    const hasUnknownCause = turn.id === turn.turnId
    const isRunning = turn.turnId === this.currentTurnId && this.currentTurnId !== this.endedTurnId
    const wasAgentIdle = !message.dispatchMode && message.startsNewTurn !== false
    const isOtherTurn = !!message.turnId && message.turnId !== turn.turnId
    const isSameMoment = sentAt - turn.startedAt < MAX_CLOCK_DIFFERENCE_MS
    return hasUnknownCause && isRunning && wasAgentIdle && !isOtherTurn && isSameMoment
  }

  private addReply(message: ThreadMessage, repliedAt: number): void {
    const { turnId } = message
    let index = turnId ? this.findOrAssignGroupIndex(turnId, repliedAt) : this.groups.length - 1
    // Another reply shows that the turn continues. Only an earlier reply had ended, not the turn.
    if (turnId === this.endedTurnId) this.endedTurnId = null
    if (turnId) this.currentTurnId = turnId
    // A reply without a turn id also answers the waiting message of its group.
    else
      this.waitingIndexes = this.waitingIndexes.filter(
        waiting => this.lastPendingGroupIndex(waiting) !== index,
      )
    if (index < 0) {
      index = this.addGroup(turnId || message.id, repliedAt)
      if (turnId) this.assignTurnToGroup(index, turnId)
    }
    this.getMutableList(index, 'assistant').push(message)
  }

  private addActivity(activity: ThreadActivity): void {
    const { kind, turnId } = activity
    if (!turnId && !ERROR_ACTIVITY_KINDS.has(kind)) return
    const work = workKey(activity)
    const startIndex = kind === 'task.started' ? undefined : this.indexByWork.get(work)
    // An error without a turn id belongs to the last unanswered message, not to a background task that ended.
    if (!turnId) this.waitingIndexes = this.waitingIndexes.filter(waiting => !this.hiddenWakeUps.has(waiting))
    const index =
      startIndex ??
      (turnId
        ? this.findOrAssignGroupIndex(turnId, parseIsoTime(activity.createdAt))
        : this.lastPendingGroupIndex(this.waitingIndexes.pop() ?? this.groups.length - 1))
    // A background task of an earlier turn can report at any time. This doesn't change the current turn.
    if (turnId && startIndex === undefined) this.currentTurnId = turnId
    if (index < 0) return
    this.getMutableList(index, 'activities').push(activity)
    if (kind === 'turn.aborted' || kind === 'turn.completed') this.endedTurnId = turnId ?? null
    if (kind === 'turn.aborted') {
      this.lastStopAt = parseIsoTime(activity.createdAt)
      this.markMessagesAgentMaySkip()
    }
    const newestIndex = this.newestIndexByTurn.get(turnId ?? '') ?? index
    if (newestIndex !== index) {
      this.getMutableGroup(newestIndex).earlierWorkReportedAt = parseIsoTime(activity.createdAt)
      // The newest group also needs the end of this wait, so that the wait doesn't count as work.
      if (kind === 'secret.resolved') this.getMutableList(newestIndex, 'activities').push(activity)
    }
    const isStart = kind === 'task.started' || (!TASK_ACTIVITY_KINDS.has(kind) && startIndex === undefined)
    if (work && isStart) this.indexByWork.set(work, index)
  }

  /**
   * No turn of a fork answers the messages that were copied from its original thread. The first message of any other
   * thread can also seem slightly older than the thread, because it has the time of the phone.
   */
  private stopWaitingForCopiedMessages(): void {
    this.waitingIndexes = this.waitingIndexes.filter(index => {
      const { startedAt, skipped } = this.groups[index]!
      return startedAt > this.threadCreatedAt - MAX_CLOCK_DIFFERENCE_MS || skipped
    })
  }

  /**
   * Marks the waiting messages as possibly skipped. After a stop, for example, some computers drop them, and others
   * still answer them.
   */
  private markMessagesAgentMaySkip(): void {
    for (const index of this.waitingIndexes)
      if (this.groups[index]?.user) this.getMutableGroup(index).skipped = 'perhaps'
  }

  /**
   * Called when the agent turns out to be idle. This means that the computer has dropped the messages that were
   * possibly skipped, and all others from before `stoppedAt`. Those no longer count as possibly skipped if another turn
   * has started since the stop, for example because the user compacted the conversation.
   */
  private markMessagesAgentSkipped(stoppedAt = 0): void {
    const isPossiblySkipped = (index: number) => {
      const { skipped, startedAt } = this.groups[index]!
      return skipped === 'perhaps' || startedAt < stoppedAt
    }
    for (const index of this.waitingIndexes.filter(isPossiblySkipped))
      for (const skipped of [index, ...(this.pendingSteering.get(index) ?? [])]) {
        this.getMutableGroup(skipped).skipped = 'surely'
        this.skippedIndexes.push(skipped)
      }
    this.waitingIndexes = this.waitingIndexes.filter(index => !this.skippedIndexes.includes(index))
  }

  private addGroup(id: string, startedAt: number, user: ThreadMessage | null = null): number {
    const group: MutableTurnGroup = {
      id,
      turnId: null,
      user,
      assistant: [],
      activities: [],
      startedAt,
      earlierWorkReportedAt: 0,
      skipped: false,
    }
    this.mutableObjects.add(group).add(group.assistant).add(group.activities)
    return this.groups.push(group) - 1
  }

  /**
   * Returns the newest group of the turn. A new turn gets the first group that is waiting for one. Without such a
   * group, it gets its own if the agent was idle, or else the newest group. -1 if there are no groups.
   */
  private findOrAssignGroupIndex(turnId: string, reportedAt: number): number {
    const knownIndex = this.newestIndexByTurn.get(turnId)
    if (knownIndex !== undefined) return knownIndex
    // The new turn shows that the computer didn't drop the waiting messages. It continues with them, starting with the
    // oldest.
    if (this.groups[this.waitingIndexes[0] ?? -1]?.skipped)
      for (const waiting of this.waitingIndexes) this.getMutableGroup(waiting).skipped = false
    const index =
      this.waitingIndexes.shift() ??
      (this.isNewestTurnOver() ? this.addGroup(turnId, reportedAt) : this.groups.length - 1)
    if (index >= 0) this.assignTurnToGroup(index, turnId)
    for (const joining of this.pendingSteering.get(index) ?? []) this.assignTurnToGroup(joining, turnId)
    return this.lastPendingGroupIndex(index)
  }

  /**
   * True if the next turn has nothing to do with the newest group, as when the user compacts the conversation. The next
   * turn still answers a message without a reply if nothing was reported about it, or if it was meant to steer a turn,
   * but came too late.
   */
  private isNewestTurnOver(): boolean {
    const newest = this.groups.at(-1)
    if (!newest?.turnId || this.currentTurnId !== this.endedTurnId) return false
    const { user, assistant, activities } = newest
    const isUnread =
      user && assistant.length === 0 && (activities.length === 0 || user.startsNewTurn === false)
    return !isUnread
  }

  private lastPendingGroupIndex(firstGroupIndex: number): number {
    return this.pendingSteering.get(firstGroupIndex)?.at(-1) ?? firstGroupIndex
  }

  private assignTurnToGroup(groupIndex: number, turnId: string): void {
    this.newestIndexByTurn.set(turnId, groupIndex)
    if (this.groups[groupIndex]?.turnId === null) this.getMutableGroup(groupIndex).turnId = turnId
  }

  private getMutableGroup(index: number): MutableTurnGroup {
    const group = this.groups[index]!
    if (this.mutableObjects.has(group)) return group
    const copy = { ...group }
    this.groups[index] = copy
    this.mutableObjects.add(copy)
    return copy
  }

  /** Returns a list of the group that may be modified. Also shows the group if it was hidden. */
  private getMutableList<List extends 'assistant' | 'activities'>(
    index: number,
    list: List,
  ): MutableTurnGroup[List] {
    const group = this.getMutableGroup(index)
    this.hiddenWakeUps.delete(index)
    if (!this.mutableObjects.has(group[list])) {
      group[list] = group[list].slice() as MutableTurnGroup[List]
      this.mutableObjects.add(group[list])
    }
    return group[list]
  }

  private replaceMessage(before: ThreadMessage, after: ThreadMessage): void {
    for (let index = this.groups.length - 1; index >= 0; index--) {
      const group = this.groups[index]!
      const at = group.assistant.lastIndexOf(before)
      if (at >= 0) this.getMutableList(index, 'assistant')[at] = after
      else if (group.user === before) this.getMutableGroup(index).user = after
      else continue
      return
    }
  }

  private replaceActivity(before: ThreadActivity, after: ThreadActivity): void {
    for (let index = this.groups.length - 1; index >= 0; index--) {
      const at = this.groups[index]!.activities.lastIndexOf(before)
      if (at < 0) continue
      this.getMutableList(index, 'activities')[at] = after
      return
    }
  }
}

/**
 * Identifies work that can outlast its group: a command that is still running when the user steers, a request for a
 * secret, or a task that ends several turns later. Empty for all other activities.
 */
function workKey({ kind, turnId, payload: value }: ThreadActivity): string {
  const payload = recordOrEmpty(value)
  if (TASK_ACTIVITY_KINDS.has(kind)) return typeof payload.taskId === 'string' ? `task ${payload.taskId}` : ''
  if (kind === 'secret.requested' || kind === 'secret.resolved') return `secret ${payload.requestId}`
  const call = TOOL_ACTIVITY_KINDS.has(kind) && toolCallIdOf(payload)
  // Add the turn's id, because some agents use the same call ids again in every turn.
  return call ? `${turnId} ${call}` : ''
}

/**
 * Returns the elements that were replaced, as pairs `[old, new]`. Returns null if the list became shorter or an element
 * has moved.
 */
function findReplacements<Element>(
  before: readonly Element[],
  after: readonly Element[],
  isSameInGroup: (before: Element, after: Element) => boolean,
): [Element, Element][] | null {
  const changes: [Element, Element][] = []
  if (before === after) return changes
  if (after.length < before.length) return null
  for (let at = 0; at < before.length; at++) {
    const old = before[at]!
    const current = after[at]!
    if (old === current) continue
    if (!isSameInGroup(old, current)) return null
    changes.push([old, current])
  }
  return changes
}

function hasSameMessageGrouping(before: ThreadMessage, after: ThreadMessage): boolean {
  return (
    before.id === after.id &&
    before.role === after.role &&
    before.turnId === after.turnId &&
    before.startsNewTurn === after.startsNewTurn &&
    before.dispatchMode === after.dispatchMode &&
    before.createdAt === after.createdAt &&
    // Compare the text, because a skipped message no longer counts as skipped once the user sends the same text again.
    (before.role !== 'user' || before.text === after.text)
  )
}

function hasSameActivityGrouping(before: ThreadActivity, after: ThreadActivity): boolean {
  return (
    before.id === after.id &&
    before.kind === after.kind &&
    before.turnId === after.turnId &&
    before.createdAt === after.createdAt &&
    // Any change to these activities requires a new grouping, because they determine which background tasks wake the
    // agent.
    before.kind !== 'runtime.warning' &&
    before.kind !== 'task.completed'
  )
}

/** Returns the previous group if nothing has changed. Otherwise, reuses those of its lists that are unchanged. */
function reuseUnchanged(before: MutableTurnGroup | undefined, after: MutableTurnGroup): MutableTurnGroup {
  if (!before) return after
  const assistant = isSameList(before.assistant, after.assistant) ? before.assistant : after.assistant
  const activities = isSameList(before.activities, after.activities) ? before.activities : after.activities
  const isSame =
    assistant === before.assistant &&
    activities === before.activities &&
    before.user === after.user &&
    before.turnId === after.turnId &&
    before.startedAt === after.startedAt &&
    before.earlierWorkReportedAt === after.earlierWorkReportedAt &&
    before.skipped === after.skipped
  return isSame ? before : { ...after, assistant, activities }
}

function isSameList(before: readonly unknown[], after: readonly unknown[]): boolean {
  return before.length === after.length && before.every((element, at) => element === after[at])
}
