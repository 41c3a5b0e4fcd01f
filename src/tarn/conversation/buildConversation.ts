// Turns a desktop thread into the conversation that people read. It runs with every word that an agent writes,
// so that each turn is built once and stays the same object until something it shows has changed.

import { getLanguage } from '@/i18n'
import { PROVIDER_LABELS } from '../agentProviders'
import { copy } from '../copy'
import type { Thread, ThreadActivity } from '../live/records'
import { oncePer } from '../once'
import { structuralEqual } from '../structuralEqual'
import { recordOf } from '../tools/payload'
import { isThreadBusy } from './busy'
import { ThreadGrouping, type TurnGroup } from './grouping'
import { lateTurn } from './lateTurn'
import { turnOutcome } from './outcome'
import { isApproval, pendingQuestion } from './question'
import { clearSideTables, recordSideFacts } from './sideTables'
import { needsTimeStamp } from './timeStamp'
import { buildTurn } from './turn'
import type {
  Conversation,
  LiveHeaderItem,
  QuestionPrompt,
  Turn,
  TurnItem,
  TurnOutcome,
  UsageLimit,
} from './types'

const MOST_THREADS = 4
const builders = new Map<string, ConversationBuilder>()

export function buildConversation(thread: Thread, now: number = Date.now()): Conversation {
  const builder = builders.get(thread.id) ?? new ConversationBuilder()
  builders.delete(thread.id)
  builders.set(thread.id, builder)
  const [oldest] = builders.keys()
  if (builders.size > MOST_THREADS && oldest !== undefined) builders.delete(oldest)
  return builder.build(thread, now)
}

/** Call it when the pairing is released: nothing of that computer's chats may stay behind. */
export function forgetConversations(): void {
  builders.clear()
  clearSideTables()
}

/** What a turn shows beyond its own messages and activities. */
interface TurnSetting {
  live: boolean
  /** The desktop's turn has ended, also for messages that steered it. */
  isOver: boolean
  outcome: TurnOutcome | null
  /** The desktop's word on how the turn stands, for its latest one. */
  standing: string | undefined
  /** The user's next message took over. */
  steeredAway: boolean
  /** A stop came first, and nothing will answer the message any more. */
  unread: boolean
  stampAt: number | undefined
  /** The agent's name, when another one worked before. */
  agent: string | undefined
  waitingFor: LiveHeaderItem['waitingFor']
}

interface BuiltTurn extends TurnSetting {
  group: TurnGroup
  /** The last agent known to have worked, up to this turn. */
  provider: string | undefined
  turn: Turn
}

/** Builds one thread again and again, and keeps every turn whose inputs stayed the same. */
export class ConversationBuilder {
  private readonly grouping = new ThreadGrouping()
  private groups: readonly TurnGroup[] = []
  private readonly built: BuiltTurn[] = []
  private turns: readonly Turn[] = []
  private surroundings = ''
  private latestTurnId: string | undefined
  private livePlace = -1
  /** Where each of the desktop's turns first shows. */
  private firstPlaces = new Map<string, number>()

  build(thread: Thread, now: number): Conversation {
    const surroundings = surroundingsOf(thread, now)
    if (surroundings !== this.surroundings) {
      this.groups = []
      this.firstPlaces.clear()
    }
    this.surroundings = surroundings

    const busy = isThreadBusy(thread, now)
    const question = pendingQuestion(thread)
    const told = this.grouping.update(thread)
    const atWork = busy ? groupAtWork(thread, told, this.grouping.next) : undefined
    const groups = atWork ? withGroup(told, atWork) : told
    const livePlace = atWork ? groups.indexOf(atWork) : -1
    const last = groups.at(-1)
    const end =
      last && livePlace !== groups.length - 1 ? turnOutcome(thread, last.turnId, last.activities, now) : null

    const start = this.firstInPlay(groups, livePlace, thread.latestTurn?.turnId)
    const steering = steeringPlaces(groups, start)
    const turns = this.turns.slice(0, start)
    for (let place = start; place < groups.length; place++) {
      const group = groups[place]!
      const isLast = place === groups.length - 1
      const live = place === livePlace
      const before = this.built[place - 1]
      const provides = providerOf(group.activities)
      const isOther = provides !== undefined && before?.provider !== undefined && provides !== before.provider
      const setting: TurnSetting = {
        live,
        isOver: !live && (group.turnId === null || group.turnId !== atWork?.turnId),
        outcome: isLast && end?.state !== 'limit' ? end : null,
        standing: standingOf(thread, group),
        steeredAway: group.turnId !== null && (steering.get(group.turnId) ?? -1) > place,
        unread: !live && isUnread(group, busy),
        stampAt: needsTimeStamp(before?.group.startedAt ?? null, group.startedAt)
          ? group.startedAt
          : undefined,
        agent: isOther ? (PROVIDER_LABELS.get(provides) ?? provides) : undefined,
        waitingFor: question && live ? waitOf(question) : undefined,
      }
      const provider = provides ?? before?.provider
      const known = this.groups[place] === group ? this.built[place] : undefined
      const isKept = known !== undefined && isSameSetting(known, setting)
      const build = () => turnIn(setting, thread, group)
      const turn = isKept ? known.turn : live || isLast ? build() : lateTurn(knownOf(group), build)
      this.built[place] = { ...setting, group, provider, turn }
      turns.push(turn)
      const { turnId } = group
      if (turnId !== null && !((this.firstPlaces.get(turnId) ?? place) < place))
        this.firstPlaces.set(turnId, place)
    }

    this.built.length = groups.length
    this.groups = groups
    this.turns = turns
    this.latestTurnId = thread.latestTurn?.turnId
    this.livePlace = livePlace
    return {
      turns,
      busy,
      question,
      usageLimit: last && end?.state === 'limit' ? usageLimitOf(last, end) : null,
      ...(thread.archivedAt && { archived: true }),
    }
  }

  /**
   * Before this place nothing changed, and none of the turns there is one that the desktop works on, has just
   * left, or was steered away from.
   */
  private firstInPlay(
    groups: readonly TurnGroup[],
    livePlace: number,
    latestTurnId: string | undefined,
  ): number {
    let first = 0
    while (first < groups.length && groups[first] === this.groups[first]) first++
    // The last turn depends on being the last.
    first = Math.max(0, Math.min(first, groups.length - 1, this.groups.length - 1))
    for (const place of [livePlace, this.livePlace]) if (place >= 0) first = Math.min(first, place)
    const inPlay = [latestTurnId, this.latestTurnId]
    for (const list of [groups, this.groups])
      for (let place = first; place < list.length; place++) inPlay.push(list[place]?.turnId ?? undefined)
    for (const turnId of inPlay)
      if (turnId !== undefined) first = Math.min(first, this.firstPlaces.get(turnId) ?? first)
    // Whether these seem unread depends on whether the computer works.
    const hasChanged = livePlace < 0 !== this.livePlace < 0
    const doubtful = hasChanged ? groups.findIndex(({ passedOver }) => passedOver === 'perhaps') : -1
    return doubtful >= 0 ? Math.min(first, doubtful) : first
  }
}

/** What every turn of the thread depends on. */
function surroundingsOf({ id, projectId, worktreePath, modelSelection }: Thread, now: number): string {
  const { provider, model } = modelSelection
  const zone = new Date(now).getTimezoneOffset()
  return JSON.stringify([id, projectId, worktreePath, provider, model, getLanguage(), zone])
}

function isSameSetting(a: TurnSetting, b: TurnSetting): boolean {
  return (
    a.live === b.live &&
    a.isOver === b.isOver &&
    a.standing === b.standing &&
    a.steeredAway === b.steeredAway &&
    a.unread === b.unread &&
    a.stampAt === b.stampAt &&
    a.agent === b.agent &&
    a.waitingFor === b.waitingFor &&
    structuralEqual(a.outcome, b.outcome)
  )
}

function groupAtWork(
  { session, latestTurn }: Thread,
  groups: readonly TurnGroup[],
  next: TurnGroup | undefined,
): TurnGroup | undefined {
  const isBegun = latestTurn && ['requested', 'running', 'starting'].includes(latestTurn.state)
  const turnId = session?.activeTurnId ?? (isBegun ? latestTurn.turnId : undefined)
  const active = turnId ? groups.findLast(group => group.turnId === turnId) : undefined
  return active ?? next ?? groups.at(-1)
}

/** An agent that woke up shows before it reports anything. Its last answer would seem to be at work again instead. */
function withGroup(groups: readonly TurnGroup[], atWork: TurnGroup): readonly TurnGroup[] {
  if (groups.includes(atWork)) return groups
  const place = groups.findLastIndex(({ startedAt }) => startedAt <= atWork.startedAt) + 1
  return [...groups.slice(0, place), atWork, ...groups.slice(place)]
}

const isEmpty = ({ assistant, activities }: TurnGroup) => assistant.length + activities.length === 0

function standingOf({ latestTurn }: Thread, { turnId }: TurnGroup): string | undefined {
  return latestTurn?.turnId === turnId ? `${latestTurn?.state} ${latestTurn?.completedAt}` : undefined
}

/** While the computer works, what waited behind the stopped turn may be next. */
const isUnread = (group: TurnGroup, busy: boolean) =>
  isEmpty(group) && (group.passedOver === 'surely' || (group.passedOver === 'perhaps' && !busy))

/** Where the last message that steered a turn stands, by the turn's id. */
function steeringPlaces(groups: readonly TurnGroup[], start: number): ReadonlyMap<string, number> {
  const places = new Map<string, number>()
  for (let place = start; place < groups.length; place++) {
    const { user, turnId } = groups[place]!
    if (user?.startsNewTurn === false && turnId !== null) places.set(turnId, place)
  }
  return places
}

function waitOf(prompt: QuestionPrompt): LiveHeaderItem['waitingFor'] {
  return isApproval(prompt) ? 'approval' : 'question'
}

const providerOf = oncePer((activities: readonly ThreadActivity[]): string | undefined => {
  const started = activities.findLast(({ kind }) => kind === 'turn.started')
  const { provider } = recordOf(started?.payload)
  return typeof provider === 'string' && provider ? provider : undefined
})

function turnIn(setting: TurnSetting, thread: Thread, group: TurnGroup): Turn {
  const { steeredAway, unread, stampAt, agent, waitingFor } = setting
  recordSideFacts(thread, group)
  const turn = buildTurn(thread, group, setting)
  const answer = agent === undefined ? undefined : turn.items.find(item => item.type === 'text')
  const items: TurnItem[] = turn.items.map(item => {
    if (item === answer && item.type === 'text') return { ...item, agent }
    return waitingFor && item.type === 'header' && item.live ? { ...item, waitingFor } : item
  })
  if (steeredAway) items.push({ type: 'notice', id: `${group.id}:steered`, text: copy.steeredAway })
  if (unread) items.push({ type: 'notice', id: `${group.id}:unread`, text: copy.unread, unread: true })
  return { ...turn, ...knownOf(group), items, ...(stampAt !== undefined && { stampAt }) }
}

const MANY = 200

/** What a turn tells before it is built. */
const knownOf = ({ id, assistant, activities }: TurnGroup): Pick<Turn, 'id' | 'isLong'> =>
  assistant.length + activities.length > MANY ? { id, isLong: true } : { id }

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
