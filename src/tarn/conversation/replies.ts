// Decides which of the agent's replies are shown as the answer of a turn, and which are folded into its work log.
import type { ThreadActivity, ThreadMessage } from '../live/projectAndThreadRecords'
import { parseIsoTime } from '../tools/payloadValues'
import type { ToolCall } from './conversationTypes'

/** Matches the kinds of activities that report work. If one of them follows a reply, the reply wasn't the final one. */
const WORK_KIND = /^(?:tool|task)\./

/**
 * Returns the reply that is shown as the answer. Null while the agent is working and has continued after its last
 * reply. If `isWaiting` is true, the last reply always stays visible, because the user may need it to decide.
 */
export function shownReply(
  replies: readonly ThreadMessage[],
  live: boolean,
  activities: readonly ThreadActivity[],
  isWaiting = false,
): ThreadMessage | null {
  const last = replies.at(-1)
  if (!last) return null
  if (!live || isWaiting || last.streaming) return last
  const repliedAt = parseIsoTime(last.updatedAt)
  return activities.some(({ kind, createdAt }) => WORK_KIND.test(kind) && parseIsoTime(createdAt) > repliedAt)
    ? null
    : last
}

const MAX_BRIEF_CHARS = 260
const MIN_FULL_REPLY_CHARS = 180
const MAX_INTERIM_CHARS = 320
const MAX_HOUSEKEEPING_CALLS = 4
/** An earlier reply stays visible only if it is this many times as long as the last one. */
const MIN_LENGTH_RATIO = 1.5

const HEADING_CODE_OR_TABLE = /^(?:#{1,6}[^\S\n]+\S|```|\|.*\|[^\S\n]*$)/m
const LIST_ITEM = /^[^\S\n]*(?:[-*+]|\d+\.)[^\S\n]+\S/gm
const QUESTION_TOOL = /(?:^|[._:/-])(?:askuserquestion|ask_question)$/i
/** Matches tools that an agent may still call between its full answer and a short "Done.". */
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
/** Matches interim remarks such as "Let me check the tests". They are useless once the work is done. */
const INTERIM_OPENING = new RegExp(
  `^(?:now\\s)?(?:let me\\b(?!\\s+know\\b)|i(?:['’]ll| will| am|['’]m) (?:now |going to )?(?:${VERBS})\\b|i(?:['’]m| am) (?:now |still |currently )?(?:${VERBS_ING})\\b)`,
  'i',
)

type TimelineEntry = { at: number; rank: number } & (
  | { kind: 'reply'; id: string; text: string }
  | { kind: 'thought' | 'pause' | 'answer' }
  | { kind: 'work'; tool: string }
)

/**
 * Returns the ids of earlier replies that stay visible: each reply before a question that the user answered, and a full
 * answer that is followed only by a short "Done.".
 */
export function selectRetainedReplyIds(
  replies: readonly ThreadMessage[],
  calls: Iterable<ToolCall>,
  activities: readonly ThreadActivity[],
): Set<string> {
  const timeline = timelineOf(replies, calls, activities)
  const retained = new Set<string>()
  for (const [index, entry] of timeline.entries()) {
    if (entry.kind !== 'answer') continue
    const question = replyBefore(
      timeline,
      index,
      between => between.kind === 'pause' || (between.kind === 'work' && QUESTION_TOOL.test(between.tool)),
    )
    if (question) retained.add(question.id)
  }

  const lastIndex = timeline.findLastIndex(({ kind }) => kind === 'reply')
  const last = timeline[lastIndex]
  if (last?.kind !== 'reply' || !isBrief(last.text)) return retained
  let housekeepingCalls = 0
  const fullReply = replyBefore(timeline, lastIndex, between => {
    if (between.kind === 'reply') return between.text.length < MIN_FULL_REPLY_CHARS
    return (
      between.kind === 'work' &&
      HOUSEKEEPING_TOOL.test(between.tool) &&
      ++housekeepingCalls <= MAX_HOUSEKEEPING_CALLS
    )
  })
  if (fullReply && fullReply.text.length >= MIN_LENGTH_RATIO * last.text.length && !isInterim(fullReply.text))
    retained.add(fullReply.id)
  return retained
}

function timelineOf(
  replies: readonly ThreadMessage[],
  calls: Iterable<ToolCall>,
  activities: readonly ThreadActivity[],
): TimelineEntry[] {
  const timeline: TimelineEntry[] = replies.map(({ id, text, createdAt }) => ({
    at: parseIsoTime(createdAt),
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
    if (kind === 'user-input.resolved')
      timeline.push({ at: parseIsoTime(createdAt), rank: 4, kind: 'answer' })
    else if (/^(?:user-input|approval|secret)\.requested$/.test(kind))
      timeline.push({ at: parseIsoTime(createdAt), rank: 3, kind: 'pause' })
  return timeline.sort((a, b) => a.at - b.at || a.rank - b.rank)
}

/**
 * Returns the reply before the entry at `index`, or undefined if another entry is in between. Thoughts and entries that
 * `canSkip` accepts are skipped.
 */
function replyBefore(
  timeline: readonly TimelineEntry[],
  index: number,
  canSkip: (between: TimelineEntry) => boolean,
): { id: string; text: string } | undefined {
  for (let position = index - 1; position >= 0; position--) {
    const entry = timeline[position]!
    if (entry.kind === 'thought' || canSkip(entry)) continue
    return entry.kind === 'reply' ? entry : undefined
  }
  return undefined
}

function isBrief(text: string): boolean {
  return (
    text.length <= MAX_BRIEF_CHARS &&
    !HEADING_CODE_OR_TABLE.test(text) &&
    (text.match(LIST_ITEM)?.length ?? 0) < 2
  )
}

function isInterim(text: string): boolean {
  return (
    text.length < MAX_INTERIM_CHARS &&
    !text.includes('\n\n') &&
    !HEADING_CODE_OR_TABLE.test(text) &&
    !text.match(LIST_ITEM) &&
    INTERIM_OPENING.test(text)
  )
}
