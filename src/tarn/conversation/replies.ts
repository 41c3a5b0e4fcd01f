// Which of an agent's replies stand as the turn's answer, and which fold into the log of its work.
import type { ThreadActivity, ThreadMessage } from '../live/records'
import { timeOf } from '../tools/payload'
import type { ToolCall } from './types'

/** Work after a reply shows that the reply was not the last word. */
const GOES_ON = /^(?:tool|task)\./

/** While the agent `waits` for the user, who may need its last words to decide, they stay. */
export function shownReply(
  replies: readonly ThreadMessage[],
  live: boolean,
  activities: readonly ThreadActivity[],
  waits = false,
): ThreadMessage | null {
  const last = replies.at(-1)
  if (!last) return null
  if (!live || waits || last.streaming) return last
  const saidAt = timeOf(last.updatedAt)
  return activities.some(({ kind, createdAt }) => GOES_ON.test(kind) && timeOf(createdAt) > saidAt)
    ? null
    : last
}

const THIN_LENGTH = 260
const SHORT_LENGTH = 180
const INTERIM_LENGTH = 320
const MOST_HOUSEKEEPING = 4
/** How much more than the closing words an earlier reply must say to stay. */
const WORTH_KEEPING = 1.5

const STRUCTURE = /^(?:#{1,6}[^\S\n]+\S|```|\|.*\|[^\S\n]*$)/m
const LIST_ITEM = /^[^\S\n]*(?:[-*+]|\d+\.)[^\S\n]+\S/gm
const QUESTION_TOOL = /(?:^|[._:/-])(?:askuserquestion|ask_question)$/i
const HOUSEKEEPING_TOOL = new RegExp(
  `(?:^|[._:/-])(?:${[
    'watch_pull_request',
    'unwatch_pull_request',
    'link_pull_requests?',
    'link_issue',
    'qz_background_wait',
    'tarn_background_wait',
    'taskstop',
    'manage_task',
    'qz_preview_close',
    'preview_close',
    'device_close',
    'qz_thread_organize',
  ].join('|')})$`,
  'i',
)
const VERBS =
  'check|read|look|inspect|run|search|edit|update|fix|test|verify|start|open|create|write|build|investigate|fetch|pull|push|commit|wait|watch|review|compare|trace|find|grep|scan|query|continue|proceed|try|clean|kill|stop'
const VERBS_ING =
  'checking|reading|looking|inspecting|running|searching|editing|updating|fixing|testing|verifying|starting|opening|creating|writing|building|investigating|fetching|pulling|pushing|committing|waiting|watching|reviewing|comparing|tracing|finding|grepping|scanning|querying|continuing|proceeding|trying|cleaning|killing|stopping'
/** "Let me check the tests": said while working, of no use afterwards. */
const INTERIM_OPENING = new RegExp(
  `^(?:now\\s)?(?:let me\\b(?!\\s+know\\b)|i(?:['’]ll| will| am|['’]m) (?:now |going to )?(?:${VERBS})\\b|i(?:['’]m| am) (?:now |still |currently )?(?:${VERBS_ING})\\b)`,
  'i',
)

type Moment = { at: number; rank: number } & (
  | { kind: 'reply'; id: string; text: string }
  | { kind: 'thought' | 'pause' | 'answer' }
  | { kind: 'work'; tool: string }
)

/**
 * Earlier replies that stay visible: one that asked a question, and a full one that is followed only by a short
 * "Done.".
 */
export function selectRetainedReplyIds(
  replies: readonly ThreadMessage[],
  calls: Iterable<ToolCall>,
  activities: readonly ThreadActivity[],
): Set<string> {
  const timeline = timelineOf(replies, calls, activities)
  const kept = new Set<string>()
  for (const [place, moment] of timeline.entries()) {
    if (moment.kind !== 'answer') continue
    const question = replyBefore(
      timeline,
      place,
      between => between.kind === 'pause' || (between.kind === 'work' && QUESTION_TOOL.test(between.tool)),
    )
    if (question) kept.add(question.id)
  }

  const lastPlace = timeline.findLastIndex(({ kind }) => kind === 'reply')
  const last = timeline[lastPlace]
  if (last?.kind !== 'reply' || !isThin(last.text)) return kept
  let housekeeping = 0
  const fuller = replyBefore(timeline, lastPlace, between => {
    if (between.kind === 'reply') return between.text.length < SHORT_LENGTH
    return (
      between.kind === 'work' && HOUSEKEEPING_TOOL.test(between.tool) && ++housekeeping <= MOST_HOUSEKEEPING
    )
  })
  if (fuller && fuller.text.length >= WORTH_KEEPING * last.text.length && !isInterim(fuller.text))
    kept.add(fuller.id)
  return kept
}

function timelineOf(
  replies: readonly ThreadMessage[],
  calls: Iterable<ToolCall>,
  activities: readonly ThreadActivity[],
): Moment[] {
  const timeline: Moment[] = replies.map(({ id, text, createdAt }) => ({
    at: timeOf(createdAt),
    rank: 1,
    kind: 'reply',
    id,
    text: text.trim(),
  }))
  for (const { at, action, toolName, tarnTool } of calls)
    timeline.push(
      action === 'think'
        ? { at, rank: 2, kind: 'thought' }
        : { at, rank: 2, kind: 'work', tool: toolName ?? tarnTool ?? '' },
    )
  for (const { kind, createdAt } of activities)
    if (kind === 'user-input.resolved') timeline.push({ at: timeOf(createdAt), rank: 4, kind: 'answer' })
    else if (/^(?:user-input|approval|secret)\.requested$/.test(kind))
      timeline.push({ at: timeOf(createdAt), rank: 3, kind: 'pause' })
  return timeline.sort((a, b) => a.at - b.at || a.rank - b.rank)
}

/** The reply that stands before a place, with only thoughts and what `passesOver` accepts between. */
function replyBefore(
  timeline: readonly Moment[],
  place: number,
  passesOver: (between: Moment) => boolean,
): { id: string; text: string } | undefined {
  for (let at = place - 1; at >= 0; at--) {
    const moment = timeline[at]!
    if (moment.kind === 'thought' || passesOver(moment)) continue
    return moment.kind === 'reply' ? moment : undefined
  }
  return undefined
}

function isThin(text: string): boolean {
  return text.length <= THIN_LENGTH && !STRUCTURE.test(text) && (text.match(LIST_ITEM)?.length ?? 0) < 2
}

function isInterim(text: string): boolean {
  return (
    text.length < INTERIM_LENGTH &&
    !text.includes('\n\n') &&
    !STRUCTURE.test(text) &&
    !text.match(LIST_ITEM) &&
    INTERIM_OPENING.test(text)
  )
}
