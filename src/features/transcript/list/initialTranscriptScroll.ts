// Decides where a conversation opens, and which turns are rendered first. No row has been measured at this time, so
// heights are estimated.

import type { Turn, TurnItem } from '@/tarn/conversation/conversationTypes'
import { isFromUser } from '@/tarn/conversation/userMessageDisplay'
import { isOnComputer } from '../menus/messageToRetryOrFork'

/** A scroll position relative to a turn. It stays valid when other turns are added or change their height. */
export interface TurnScrollOffset {
  turnId: string
  /** Distance from the top edge of the turn to the top edge of the list, in points. */
  offset: number
}

export interface RememberedScroll {
  /** True if the whole conversation fitted on the screen. */
  short: boolean
  /** True if the list was at its end and followed new content. */
  following: boolean
  /** Signature of the last turn. If it has changed, the conversation has new content. */
  tailSig: string
  turnOffset: TurnScrollOffset | null
}

/**
 * The message that the list scrolls to when it is new: the user's newest one, or the newest turn in a Tarnbot's chat.
 */
export interface ScrollAnchorMessage {
  id: string
  turnId: string
  text: string
}

/**
 * A line within a turn. `down` measures how far the line is below the turn's top edge. It is called after the turn has
 * been rendered.
 */
interface TurnLineOffset extends TurnScrollOffset {
  down: () => number
}

export type TranscriptScrollTarget = 'end' | 'top' | TurnScrollOffset | TurnLineOffset

export interface OpenMode {
  to: TranscriptScrollTarget
  /** The conversation fits on the screen and hasn't changed, so it can appear without scrolling or fading in. */
  instantShort: boolean
}

export interface InitialScrollOptions {
  busy: boolean
  /** True in a Tarnbot's chat and in a room. These lists always open at the end. */
  agent: boolean
}

/**
 * A range of turns, including the turns with the ids `from` and `to`. Without `to`, it also includes turns that are
 * added later.
 */
export interface TurnIdRange {
  from: string
  to?: string
}

export type HistoryDirection = 'older' | 'newer'

// ---- Estimated heights

/** About the height of one screen. A "weight" is an estimated height in points. */
const FIRST_PAINT_WEIGHT = 720

/**
 * Maximum estimated height of the turns that are rendered first, in points. A reply that is still being written can be
 * much longer than the screen.
 */
const MAX_INITIAL_WEIGHT = 10 * FIRST_PAINT_WEIGHT

/**
 * Estimates the height of a turn in points, mainly from the length of its texts. This must be fast, because it runs
 * before the first frame.
 */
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

// ---- The turns to render first

function lastUserTurnIndex(turns: readonly Turn[]): number {
  return turns.findLastIndex(({ items }) => items.some(isFromUser))
}

export function findNewestUserMessage(turns: readonly Turn[]): ScrollAnchorMessage | undefined {
  const turn = turns[lastUserTurnIndex(turns)]
  const message = turn?.items.findLast(isFromUser)
  return turn && message && { id: message.id, turnId: turn.id, text: 'text' in message ? message.text : '' }
}

/**
 * Returns the index of the first turn to render, so that the turns from there to the end fill the screen. While the
 * agent is answering, the user's newest message is included, too.
 */
export function initialVisibleTurnStart(
  turns: readonly Turn[],
  { busy, agent }: InitialScrollOptions,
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
  options: InitialScrollOptions,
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

// ---- The scroll position to open at

/** Returns a text that changes when the conversation gets a new turn, or when its last turn changes. */
export function tailSignature(turns: readonly Turn[]): string {
  const last = turns.at(-1)
  if (!last) return '0'
  const length = last.items.reduce((sum, item) => sum + ('text' in item ? item.text.length : 0), 0)
  return [turns.length, last.id, last.items.length, length].join(':')
}

export function resolveOpenMode(
  remembered: RememberedScroll | undefined,
  turns: readonly Turn[],
  { busy, agent }: InitialScrollOptions,
): OpenMode {
  // While an agent is working, its new output is more important than the last scroll position.
  const lastScroll = busy || agent ? undefined : remembered
  if (lastScroll?.short && lastScroll.tailSig === tailSignature(turns))
    return { to: 'top', instantShort: true }
  if (lastScroll?.turnOffset && !lastScroll.following && !lastScroll.short) {
    const { turnOffset } = lastScroll
    if (turns.some(({ id }) => id === turnOffset.turnId)) return { to: turnOffset, instantShort: false }
  }
  const startsAtTop = !agent && lastUserTurnIndex(turns) < 0
  return { to: startsAtTop ? 'top' : 'end', instantShort: false }
}

// ---- Scroll positions, remembered until the app is closed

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
