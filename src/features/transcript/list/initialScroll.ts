// Where a conversation opens, and which of its turns are drawn first: those that fill the first screen. All
// before anything is measured.

import type { Turn, TurnItem } from '@/tarn/conversation/types'
import { isFromUser } from '@/tarn/conversation/userText'
import { isOnComputer } from '../menus/messageRules'

/** A point in a conversation that stays true when turns are added or change around it. */
export interface TurnScrollOffset {
  turnId: string
  /** Points from the turn's top edge down to the list's. */
  offset: number
}

export interface RememberedScroll {
  /** The whole conversation fitted on the screen. */
  short: boolean
  /** The reader was with the newest words. */
  following: boolean
  /** Tells whether something was added since. */
  tailSig: string
  place: TurnScrollOffset | null
}

/** The newest message of the user's; in a Tarnbot's chat the newest turn. */
export interface ScrollAnchorMessage {
  id: string
  turnId: string
  text: string
}

/** A line of a turn that may not be drawn yet: how far down it stands is asked on arrival. */
interface TurnLineOffset extends TurnScrollOffset {
  down: () => number
}

export type TranscriptScrollTarget = 'end' | 'top' | TurnScrollOffset | TurnLineOffset

export interface OpenMode {
  to: TranscriptScrollTarget
  /** Nothing has to be found first: it shows at once. */
  instantShort: boolean
}

export interface ChatScrollConditions {
  busy: boolean
  /** In a Tarnbot's chat. */
  agent: boolean
}

/** The drawn turns, by the ids of the first and the last. Without `to`, turns that are added are drawn. */
export interface TurnIdRange {
  from: string
  to?: string
}

export type HistoryDirection = 'older' | 'newer'

// ---- Weight

/** About one screen, in points. */
const FIRST_PAINT_WEIGHT = 720

/** Whoever follows an answer sees nothing of what is further up. */
const MAX_INITIAL_WEIGHT = 10 * FIRST_PAINT_WEIGHT

/** A rough height. Adding up a few lengths has to do: it is asked before the first frame. */
export function estimateTurnWeight({ items, stampAt, editedFiles, footer }: Turn): number {
  let weight = 120
  if (stampAt !== undefined) weight += 44
  if (editedFiles?.length) weight += 56 + 40 * editedFiles.length
  if (footer) weight += 44
  for (const item of items) weight += estimateItemWeight(item)
  return weight
}

function estimateItemWeight(item: TurnItem): number {
  switch (item.type) {
    case 'user':
      return 64 + Math.min(180, Math.ceil(item.text.length / 2.5))
    case 'text': {
      const code = item.text.includes('```') ? 160 : 0
      const table = item.text.includes('\n|') ? 140 : 0
      return 48 + Math.ceil(item.text.length / 1.8) + code + table
    }
    case 'header':
      return 36 + 44 * item.entries.length
    case 'notice':
    case 'outcome':
      return 72
    default:
      return 80
  }
}

// ---- The first turns

function lastUserTurnIndex(turns: readonly Turn[]): number {
  return turns.findLastIndex(({ items }) => items.some(isFromUser))
}

export function findNewestUserMessage(turns: readonly Turn[]): ScrollAnchorMessage | undefined {
  const turn = turns[lastUserTurnIndex(turns)]
  const message = turn?.items.findLast(isFromUser)
  return turn && message && { id: message.id, turnId: turn.id, text: 'text' in message ? message.text : '' }
}

/** A screen from the end, but as far back as the message that is being answered. */
export function initialVisibleTurnStart(
  turns: readonly Turn[],
  { busy, agent }: ChatScrollConditions,
): number {
  const userTurnIndex = agent ? -1 : lastUserTurnIndex(turns)
  const message = turns[userTurnIndex]?.items.findLast(isFromUser)
  const hasAnswer = message !== undefined && !busy && isOnComputer(message.id)
  let weight = 0
  for (let i = turns.length - 1; i > 0; i--) {
    weight += estimateTurnWeight(turns[i]!)
    if (weight >= FIRST_PAINT_WEIGHT && (hasAnswer || userTurnIndex < 0 || i <= userTurnIndex)) return i
    if (weight >= MAX_INITIAL_WEIGHT) return i
  }
  return 0
}

export function initialTurnRange(
  turns: readonly Turn[],
  to: TranscriptScrollTarget,
  options: ChatScrollConditions,
): TurnIdRange | null {
  const first = turns[0]
  if (!first) return null
  if (to === 'end') return { from: turns[initialVisibleTurnStart(turns, options)]!.id }
  if (to === 'top') return turnRangeFrom(turns, 0, FIRST_PAINT_WEIGHT)
  const index = turns.findIndex(({ id }) => id === to.turnId)
  return turnRangeFrom(turns, Math.max(0, index), FIRST_PAINT_WEIGHT + to.offset)
}

function turnRangeFrom(turns: readonly Turn[], index: number, weight: number): TurnIdRange {
  let end = index
  for (let remainingWeight = weight; end < turns.length; end++) {
    remainingWeight -= estimateTurnWeight(turns[end]!)
    if (remainingWeight <= 0) break
  }
  const from = turns[index]!.id
  return end >= turns.length - 1 ? { from } : { from, to: turns[end]!.id }
}

// ---- Where it opens

export function tailSignature(turns: readonly Turn[]): string {
  const last = turns.at(-1)
  if (!last) return '0'
  const length = last.items.reduce((sum, item) => sum + ('text' in item ? item.text.length : 0), 0)
  return [turns.length, last.id, last.items.length, length].join(':')
}

export function resolveOpenMode(
  remembered: RememberedScroll | undefined,
  turns: readonly Turn[],
  { busy, agent }: ChatScrollConditions,
): OpenMode {
  // What an agent says right now matters more than where the reader was.
  const lastScroll = busy || agent ? undefined : remembered
  if (lastScroll?.short && lastScroll.tailSig === tailSignature(turns))
    return { to: 'top', instantShort: true }
  if (lastScroll?.place && !lastScroll.following && !lastScroll.short) {
    const { place } = lastScroll
    if (turns.some(({ id }) => id === place.turnId)) return { to: place, instantShort: false }
  }
  const startsAtTop = !agent && lastUserTurnIndex(turns) < 0
  return { to: startsAtTop ? 'top' : 'end', instantShort: false }
}

// ---- What is remembered while the app runs

const SCROLL_MEMORY_LIMIT = 32
const scrollMemory = new Map<string, RememberedScroll>()

export function rememberSessionScroll(sessionId: string, scroll: RememberedScroll): void {
  scrollMemory.delete(sessionId)
  const [oldest] = scrollMemory.keys()
  if (scrollMemory.size >= SCROLL_MEMORY_LIMIT && oldest !== undefined) scrollMemory.delete(oldest)
  scrollMemory.set(sessionId, scroll)
}

export function getRememberedScrollPosition(sessionId: string | undefined): RememberedScroll | undefined {
  return sessionId === undefined ? undefined : scrollMemory.get(sessionId)
}
