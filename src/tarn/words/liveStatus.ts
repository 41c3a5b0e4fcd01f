// Formats the status line of a running turn: "Working… · 2m 5s · Reading the tests". The row that shows it calls this
// every second, so that nothing else has to be redrawn.
import { getLanguage, t } from '@/i18n'
import type { LiveTurnHeaderItem, WorkEntry, WorkStep } from '@/tarn/conversation/conversationTypes'
import { turnWorkMessage } from './agentProgress'
import { approvalMessage } from './approvalCardTexts'
import { liveActivity } from './collapsedWorkTexts'
import { formatElapsed } from './formatTimesAndDurations'
import { stepRowParts } from './stepTexts'

/** Titles that only say that the agent is busy. */
const PLACEHOLDERS: ReadonlySet<string> = new Set(
  ['thinking', 'working', '思考中', '工作中']
    .flatMap(word => [word, `${word}…`, `${word}...`])
    .concat('thought it through', '想了想'),
)

export function formatLiveStatusLine(item: LiveTurnHeaderItem, now = Date.now()): string {
  const { waitingFor, lastEventAt, workedMs } = item
  if (waitingFor === 'question') return t('Waiting for your answer')
  const title = extractActiveThinkingTitle(item)
  if (waitingFor) {
    const language = getLanguage()
    const time = workedMs > 0 && formatElapsed(workedMs)
    // Show "Worked for 5s", for example, and not only "5s". That would look like the time spent waiting.
    const worked = time && turnWorkMessage(language, 'localConversation.workedFor', { time })
    return joinParts(approvalMessage(language, 'chat.timeline.awaitingApproval'), worked, title)
  }
  const elapsed = Math.max(0, workedMs + now - lastEventAt)
  return joinParts(t('Working…'), elapsed >= 1000 && formatElapsed(elapsed), title)
}

const joinParts = (...parts: (string | false | undefined)[]) => parts.filter(Boolean).join(' · ')

/** The latest title that says what the agent is doing. */
export function extractActiveThinkingTitle(item: LiveTurnHeaderItem): string | undefined {
  const canNameRunningStep = item.waitingFor !== 'approval'
  for (const entry of [...item.entries].reverse()) {
    const title = titleOfEntry(entry, canNameRunningStep)
    if (title) return title
  }
  // While an approval is pending, don't use `item.label`, because it names the step that needs the approval.
  return canNameRunningStep ? firstMeaningfulTitle(item.label) : undefined
}

function titleOfEntry(entry: WorkEntry, canNameRunningStep: boolean): string | undefined {
  if (entry.type === 'narration') return firstMeaningfulTitle(entry.line)
  if (entry.type !== 'phase') return undefined
  const thought = lastTitle(entry.steps, step =>
    step.action === 'think' ? firstMeaningfulTitle(step.tarnLabel, step.target, step.label) : undefined,
  )
  if (thought || !canNameRunningStep) return thought
  return lastTitle(entry.steps, step =>
    step.running && !step.declined && !isBackgroundCommand(step)
      ? firstMeaningfulTitle(step.tarnLabel, stepDescription(step))
      : undefined,
  )
}

/** A development server, for example, keeps running while the agent does something else. */
const isBackgroundCommand = ({ taskId, action }: WorkStep) => taskId !== undefined && action === 'run'

/**
 * Returns the label of a step. If the label is only a file, a command or a search pattern, adds the verb: "Reading
 * notes.md".
 */
function stepDescription(step: WorkStep): string | undefined {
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

function firstMeaningfulTitle(...candidates: (string | undefined)[]): string | undefined {
  for (const candidate of candidates) {
    const title = candidate?.replace(/\s+/g, ' ').trim()
    if (title && !PLACEHOLDERS.has(title.toLowerCase())) return title
  }
}
