// Converts a desktop thread into the conversation that the app shows. This runs for every streamed word, so unchanged
// turns are reused.

import { getLanguage } from '@/i18n'
import { PROVIDER_LABELS } from '../agentProviders'
import type { Thread, ThreadActivity } from '../live/projectAndThreadRecords'
import { memoizePerObject } from '../memoizePerObject'
import { structuralEqual } from '../structuralEqual'
import { recordOrEmpty } from '../tools/payloadValues'
import { copy } from '../words/userFacingCopy'
import { buildTurn } from './buildTurn'
import type {
  Conversation,
  LiveTurnHeaderItem,
  QuestionPrompt,
  Turn,
  TurnItem,
  TurnOutcome,
  UsageLimit,
} from './conversationTypes'
import { createLazyTurn } from './createLazyTurn'
import { isApprovalPrompt, pendingQuestion } from './question'
import { isThreadBusy } from './threadBusyState'
import { needsTimeStamp } from './timeStamp'
import { secretRequests } from './turnCards'
import { MessageGrouper, type TurnGroup } from './turnGrouping'
import { cacheTurnMetadata, clearCachedTurnMetadata } from './turnMetadata'
import { turnOutcome } from './turnOutcome'
import { endsUnfinishedCalls } from './turnToolCalls'
import type { TurnEnd } from './workLog'

const MAX_BUILDERS = 4
const builders = new Map<string, ConversationBuilder>()

export function buildConversation(thread: Thread, now: number = Date.now()): Conversation {
  const builder = builders.get(thread.id) ?? new ConversationBuilder()
  builders.delete(thread.id)
  builders.set(thread.id, builder)
  const [oldest] = builders.keys()
  if (builders.size > MAX_BUILDERS && oldest !== undefined) builders.delete(oldest)
  return builder.build(thread, now)
}

/** Call this when the pairing ends, so that no chats of that computer stay in memory. */
export function clearConversationCache(): void {
  builders.clear()
  clearCachedTurnMetadata()
}

/** What a turn shows besides its own messages and activities. If any of this changes, the turn is built again. */
interface TurnContext {
  live: boolean
  /**
   * How the desktop's turn ended. One turn can have several groups, because a message that the user sends during the
   * turn starts a new group.
   */
  turnEnd: TurnEnd
  outcome: TurnOutcome | null
  /** State and end time of the desktop's latest turn. Undefined for all other turns. */
  latestTurnStatus: string | undefined
  /**
   * True if the user sent another message while the turn was running. The turn then continues in the group of that
   * message.
   */
  steeredAway: boolean
  /** True if no agent will read the message, because it was still waiting when an earlier turn was stopped. */
  isSkipped: boolean
  stampAt: number | undefined
  /** Name of the agent. Only set if another agent worked on the previous turn. */
  agent: string | undefined
  waitingFor: LiveTurnHeaderItem['waitingFor']
}

interface BuiltTurn extends TurnContext {
  group: TurnGroup
  /** The provider of this turn. If it is unknown, the last known provider of an earlier turn. */
  provider: string | undefined
  turn: Turn
}

/** Builds one thread repeatedly, and reuses every turn whose input hasn't changed. */
export class ConversationBuilder {
  private readonly grouping = new MessageGrouper()
  private groups: readonly TurnGroup[] = []
  private readonly builtTurns: BuiltTurn[] = []
  private turns: readonly Turn[] = []
  private cacheKey = ''
  private latestTurnId: string | undefined
  private liveIndex = -1
  /** Index of the first group of each desktop turn, by the turn's id. */
  private firstIndexByTurn = new Map<string, number>()

  build(thread: Thread, now: number): Conversation {
    const cacheKey = cacheKeyOf(thread, now)
    if (cacheKey !== this.cacheKey) {
      this.groups = []
      this.firstIndexByTurn.clear()
    }
    this.cacheKey = cacheKey

    const busy = isThreadBusy(thread, now)
    const question = pendingQuestion(thread)
    const visibleGroups = this.grouping.updateGroups(thread)
    const activeGroup = busy
      ? findActiveGroup(thread, visibleGroups, this.grouping.nextGroupToAnswer)
      : undefined
    const groups = activeGroup ? insertGroup(visibleGroups, activeGroup) : visibleGroups
    const liveIndex = activeGroup ? groups.indexOf(activeGroup) : -1
    // The request may be in an earlier group of the running turn.
    const needsSecret = groups.some(
      ({ turnId, activities }) => turnId === activeGroup?.turnId && secretRequests(activities).length > 0,
    )
    const waitingFor = question ? promptKind(question) : needsSecret ? 'question' : undefined
    const last = groups.at(-1)
    const lastOutcome =
      last && liveIndex !== groups.length - 1 ? turnOutcome(thread, last.turnId, last.activities, now) : null

    const start = this.firstIndexToBuild(groups, liveIndex, thread.latestTurn?.turnId)
    const steeringIndexes = lastSteeringIndexes(groups, start)
    const turns = this.turns.slice(0, start)
    for (let index = start; index < groups.length; index++) {
      const group = groups[index]!
      const isLast = index === groups.length - 1
      const live = index === liveIndex
      const previous = this.builtTurns[index - 1]
      const ownProvider = providerOf(group.activities)
      const isOtherProvider =
        ownProvider !== undefined && previous?.provider !== undefined && ownProvider !== previous.provider
      const isOver = !live && (group.turnId === null || group.turnId !== activeGroup?.turnId)
      const lastSteeringIndex = steeringIndexes.get(group.turnId ?? '') ?? -1
      const steeredAway = lastSteeringIndex > index
      const wasStopped =
        isOver && steeredAway && hasUnfinishedCallsEnded(groups[lastSteeringIndex]!.activities)
      const context: TurnContext = {
        live,
        turnEnd: !isOver ? null : wasStopped ? 'stopped' : 'finished',
        outcome: isLast && lastOutcome?.state !== 'limit' ? lastOutcome : null,
        latestTurnStatus: latestTurnStatusOf(thread, group),
        steeredAway,
        isSkipped: !live && isMessageSkipped(group, busy),
        stampAt: needsTimeStamp(previous?.group.startedAt ?? null, group.startedAt)
          ? group.startedAt
          : undefined,
        agent: isOtherProvider ? (PROVIDER_LABELS.get(ownProvider) ?? ownProvider) : undefined,
        waitingFor: live ? waitingFor : undefined,
      }
      const provider = ownProvider ?? previous?.provider
      const previousBuild = this.groups[index] === group ? this.builtTurns[index] : undefined
      const isUnchanged = previousBuild !== undefined && isSameContext(previousBuild, context)
      const build = () => buildTurnInContext(context, thread, group)
      const turn = isUnchanged
        ? previousBuild.turn
        : live || isLast
          ? build()
          : createLazyTurn(turnPreview(group), build)
      this.builtTurns[index] = { ...context, group, provider, turn }
      turns.push(turn)
      const { turnId } = group
      if (turnId !== null && !((this.firstIndexByTurn.get(turnId) ?? index) < index))
        this.firstIndexByTurn.set(turnId, index)
    }

    this.builtTurns.length = groups.length
    this.groups = groups
    this.turns = turns
    this.latestTurnId = thread.latestTurn?.turnId
    this.liveIndex = liveIndex
    return {
      turns,
      busy,
      question,
      usageLimit: last && lastOutcome?.state === 'limit' ? usageLimitOf(last, lastOutcome) : null,
      ...(thread.archivedAt && { archivedAt: thread.archivedAt }),
    }
  }

  /**
   * Returns the index of the first turn that has to be built again. Its group has changed, or the desktop's turn is
   * running, has just ended or was steered by another message.
   */
  private firstIndexToBuild(
    groups: readonly TurnGroup[],
    liveIndex: number,
    latestTurnId: string | undefined,
  ): number {
    let first = 0
    while (first < groups.length && groups[first] === this.groups[first]) first++
    // Always rebuild the last turn, because it shows how the thread ended. Also rebuild the turn that was the last one
    // before.
    first = Math.max(0, Math.min(first, groups.length - 1, this.groups.length - 1))
    for (const index of [liveIndex, this.liveIndex]) if (index >= 0) first = Math.min(first, index)
    const changedTurnIds = [latestTurnId, this.latestTurnId]
    for (const list of [groups, this.groups])
      for (let index = first; index < list.length; index++)
        changedTurnIds.push(list[index]?.turnId ?? undefined)
    for (const turnId of changedTurnIds)
      if (turnId !== undefined) first = Math.min(first, this.firstIndexByTurn.get(turnId) ?? first)
    // Also rebuild turns whose message may have been skipped. Such a message is shown as unread only while the computer
    // isn't busy.
    const hasBusyChanged = liveIndex < 0 !== this.liveIndex < 0
    const firstUncertain = hasBusyChanged ? groups.findIndex(({ skipped }) => skipped === 'perhaps') : -1
    return firstUncertain >= 0 ? Math.min(first, firstUncertain) : first
  }
}

/** If this key changes, all turns of the thread are built again. */
function cacheKeyOf({ id, projectId, worktreePath, modelSelection }: Thread, now: number): string {
  const { provider, model } = modelSelection
  const zone = new Date(now).getTimezoneOffset()
  return JSON.stringify([id, projectId, worktreePath, provider, model, getLanguage(), zone])
}

function isSameContext(a: TurnContext, b: TurnContext): boolean {
  return (
    a.live === b.live &&
    a.turnEnd === b.turnEnd &&
    a.latestTurnStatus === b.latestTurnStatus &&
    a.steeredAway === b.steeredAway &&
    a.isSkipped === b.isSkipped &&
    a.stampAt === b.stampAt &&
    a.agent === b.agent &&
    a.waitingFor === b.waitingFor &&
    structuralEqual(a.outcome, b.outcome)
  )
}

function findActiveGroup(
  { session, latestTurn }: Thread,
  groups: readonly TurnGroup[],
  next: TurnGroup | undefined,
): TurnGroup | undefined {
  const hasStarted = latestTurn && ['requested', 'running', 'starting'].includes(latestTurn.state)
  const turnId = session?.activeTurnId ?? (hasStarted ? latestTurn.turnId : undefined)
  const active = turnId ? groups.findLast(group => group.turnId === turnId) : undefined
  return active ?? next ?? groups.at(-1)
}

/**
 * Adds the group of an agent that woke up by itself and hasn't reported anything yet. Otherwise, the agent's previous
 * turn would be shown as running again.
 */
function insertGroup(groups: readonly TurnGroup[], activeGroup: TurnGroup): readonly TurnGroup[] {
  if (groups.includes(activeGroup)) return groups
  const index = groups.findLastIndex(({ startedAt }) => startedAt <= activeGroup.startedAt) + 1
  return [...groups.slice(0, index), activeGroup, ...groups.slice(index)]
}

const isEmpty = ({ assistant, activities }: TurnGroup) => assistant.length + activities.length === 0

function latestTurnStatusOf({ latestTurn }: Thread, { turnId }: TurnGroup): string | undefined {
  return latestTurn?.turnId === turnId ? `${latestTurn?.state} ${latestTurn?.completedAt}` : undefined
}

/**
 * Whether the message of this group will never be answered. While the computer is busy, it may still answer messages
 * that were waiting when a turn was stopped.
 */
const isMessageSkipped = (group: TurnGroup, busy: boolean) =>
  isEmpty(group) && (group.skipped === 'surely' || (group.skipped === 'perhaps' && !busy))

/** Maps the id of each desktop turn to the index of the last message that the user sent while the turn was running. */
function lastSteeringIndexes(groups: readonly TurnGroup[], start: number): ReadonlyMap<string, number> {
  const indexes = new Map<string, number>()
  for (let index = start; index < groups.length; index++) {
    const { user, turnId } = groups[index]!
    if (user?.startsNewTurn === false && turnId !== null) indexes.set(turnId, index)
  }
  return indexes
}

function promptKind(prompt: QuestionPrompt): LiveTurnHeaderItem['waitingFor'] {
  return isApprovalPrompt(prompt) ? 'approval' : 'question'
}

const hasUnfinishedCallsEnded = memoizePerObject((activities: readonly ThreadActivity[]) =>
  activities.some(endsUnfinishedCalls),
)

const providerOf = memoizePerObject((activities: readonly ThreadActivity[]): string | undefined => {
  const started = activities.findLast(({ kind }) => kind === 'turn.started')
  const { provider } = recordOrEmpty(started?.payload)
  return typeof provider === 'string' && provider ? provider : undefined
})

function buildTurnInContext(context: TurnContext, thread: Thread, group: TurnGroup): Turn {
  const { steeredAway, isSkipped, stampAt, agent, waitingFor } = context
  cacheTurnMetadata(thread, group)
  const turn = buildTurn(thread, group, context)
  const firstReply = agent === undefined ? undefined : turn.items.find(item => item.type === 'text')
  const items: TurnItem[] = turn.items.map(item => {
    if (item === firstReply && item.type === 'text') return { ...item, agent }
    return waitingFor && item.type === 'header' && item.live ? { ...item, waitingFor } : item
  })
  if (steeredAway) items.push({ type: 'notice', id: `${group.id}:steered`, text: copy.steeredAway })
  if (isSkipped) items.push({ type: 'notice', id: `${group.id}:unread`, text: copy.unread, unread: true })
  return { ...turn, ...turnPreview(group), items, ...(stampAt !== undefined && { stampAt }) }
}

const LONG_TURN_ENTRIES = 200

/** The fields of a turn that are known before it is built. */
const turnPreview = ({ id, assistant, activities }: TurnGroup): Pick<Turn, 'id' | 'isLong'> =>
  assistant.length + activities.length > LONG_TURN_ENTRIES ? { id, isLong: true } : { id }

function usageLimitOf(
  { id, turnId }: TurnGroup,
  { detail, resetsAt }: Extract<TurnOutcome, { state: 'limit' }>,
): UsageLimit {
  return {
    token: turnId ?? id,
    resetsAt: resetsAt ?? null,
    resumeAtReset: false,
    canResume: false,
    canAutoResume: false,
    resetLabel: '',
    limitation: detail ?? '',
  }
}
