// The line of a working turn: "Working… · 2m 5s · Reading the tests". The row that shows it asks again each
// second, so that passing time draws nothing else anew.
import { getLanguage, t } from '@/i18n'
import type { LiveHeaderItem, WorkEntry, WorkStep } from '@/tarn/conversation/types'
import { approvalMessage } from './approval'
import { turnWorkMessage } from './plan'
import { stepRowParts } from './steps'
import { formatElapsed } from './times'
import { liveActivity } from './workFold'

/** Titles that only say that something goes on. */
const PLACEHOLDERS: ReadonlySet<string> = new Set(
  ['thinking', 'working', '思考中', '工作中']
    .flatMap(word => [word, `${word}…`, `${word}...`])
    .concat('thought it through', '想了想'),
)

export function formatLiveStatusLine(item: LiveHeaderItem, now = Date.now()): string {
  const { waitingFor, startedAt, workedMs } = item
  if (waitingFor === 'question') return t('Waiting for your answer')
  const title = extractActiveThinkingTitle(item)
  if (waitingFor) {
    const language = getLanguage()
    const time = workedMs > 0 && formatElapsed(workedMs)
    // The bare time would read as how long it has waited.
    const worked = time && turnWorkMessage(language, 'localConversation.workedFor', { time })
    return inParts(approvalMessage(language, 'chat.timeline.awaitingApproval'), worked, title)
  }
  const elapsed = Math.max(0, now - startedAt)
  return inParts(t('Working…'), elapsed >= 1000 && formatElapsed(elapsed), title)
}

const inParts = (...parts: (string | false | undefined)[]) => parts.filter(Boolean).join(' · ')

/** What the agent is busy with, in the newest words that say anything. */
export function extractActiveThinkingTitle(item: LiveHeaderItem): string | undefined {
  const tellsRunning = item.waitingFor !== 'approval'
  for (const entry of [...item.entries].reverse()) {
    const title = titleOfEntry(entry, tellsRunning)
    if (title) return title
  }
  // Else it names what waits to be allowed.
  return tellsRunning ? titleIn(item.label) : undefined
}

function titleOfEntry(entry: WorkEntry, tellsRunning: boolean): string | undefined {
  if (entry.type === 'narration') return titleIn(entry.line)
  if (entry.type !== 'phase') return undefined
  const thought = lastTitle(entry.steps, step =>
    step.action === 'think' ? titleIn(step.tarnLabel, step.target, step.label) : undefined,
  )
  if (thought || !tellsRunning) return thought
  return lastTitle(entry.steps, step =>
    step.running && !step.declined ? titleIn(step.tarnLabel, wordsOf(step)) : undefined,
  )
}

/** A label that only names the file, the command or the pattern says nothing without its verb. */
function wordsOf(step: WorkStep): string | undefined {
  if (step.label !== step.target) return step.label
  switch (step.action) {
    case 'run':
    case 'read':
    case 'edit':
    case 'write':
    case 'search': {
      const { verb, object } = stepRowParts(step)
      return step.description ?? (object ? `${verb} ${object}` : verb)
    }
    case 'web':
    case 'fetch':
    case 'image':
    case 'video':
      return liveActivity([step])
    default:
      return step.label
  }
}

function lastTitle(steps: readonly WorkStep[], titleOf: (step: WorkStep) => string | undefined) {
  for (let i = steps.length - 1; i >= 0; i--) {
    const step = steps[i]
    const title = step && titleOf(step)
    if (title) return title
  }
}

function titleIn(...candidates: (string | undefined)[]): string | undefined {
  for (const candidate of candidates) {
    const title = candidate?.replace(/\s+/g, ' ').trim()
    if (title && !PLACEHOLDERS.has(title.toLowerCase())) return title
  }
}
