// Texts for the line that summarizes a turn's work. While a turn is running, `liveStatus.ts` formats that line.
import { getLanguage, t } from '@/i18n'
import type { WorkEntry, WorkStep } from '@/tarn/conversation/conversationTypes'
import { turnWorkMessage } from './agentProgress'
import { approvalMessage } from './approvalCardTexts'
import { formatElapsed } from './formatTimesAndDurations'
import { omitThoughtsAndDeclinedSteps, workSteps } from './stepAndGroupIcons'

export interface CollapsedTurnWork {
  live: boolean
  entries: readonly WorkEntry[]
  elapsedMs?: number | null
  waitingFor?: 'question' | 'approval'
  summaryLine?: string
}

/**
 * Returns the text of the line above a turn's collapsed steps. `live` is only true for work that the desktop sent
 * ready-made.
 */
export function foldLabel({ live, entries, elapsedMs, waitingFor, summaryLine }: CollapsedTurnWork): string {
  if (live && waitingFor === 'question') return t('Waiting for your answer')
  const time = formatElapsed(elapsedMs)
  const worked = time && turnWorkMessage(getLanguage(), 'localConversation.workedFor', { time })
  if (!live) return summaryLine || worked || t('Done')
  const steps = omitThoughtsAndDeclinedSteps(workSteps(entries))
  if (steps.length === 0 && !waitingFor) return t('Thinking…')
  if (waitingFor) {
    const awaiting = approvalMessage(getLanguage(), 'chat.timeline.awaitingApproval')
    return [awaiting, worked, latestNarration(entries)].filter(Boolean).join(' · ')
  }
  const head = worked ?? t('Working…')
  const line = liveActivity(steps)
  return line ? `${head} · ${line}` : head
}

function latestNarration(entries: readonly WorkEntry[]): string | undefined {
  for (const entry of [...entries].reverse()) {
    if (entry.type === 'narration') return entry.line
    const thought =
      entry.type === 'phase' && entry.steps.findLast(step => step.action === 'think' && step.tarnLabel)
    if (thought) return thought.tarnLabel
  }
}

/**
 * Says what a running turn is doing, such as "reading 3 files". Counts the latest consecutive steps of the same kind.
 */
export function liveActivity(stepsOfRunningTurn: readonly WorkStep[]): string | undefined {
  const counted = omitThoughtsAndDeclinedSteps(stepsOfRunningTurn)
  const action = counted.at(-1)?.action
  const n = counted.length - 1 - counted.findLastIndex(step => step.action !== action)
  switch (action) {
    case 'run':
      return t('running {n} commands', { n })
    case 'read':
      return t('reading {n} files', { n })
    case 'search':
      return t('searching the files')
    case 'web':
    case 'fetch':
      return t('looking on the web')
    case 'browser':
      return t('using browser')
    case 'computer':
      return t('controlling computer')
    case 'edit':
    case 'write':
      return t('editing {n} files', { n })
    case 'agent':
    case 'task':
      return t('working with {n} helpers', { n })
    case 'skill':
      return t('using a skill')
    case 'plan':
      return t('planning')
    case 'app':
      return t('using apps')
    case 'image':
      return t('making an image')
    case 'video':
      return t('making a video')
  }
}

type StepListRow =
  | { kind: 'step'; step: WorkStep }
  | { kind: 'read-group'; id: string; steps: WorkStep[]; failedCount: number }

const READ_GROUP_MIN_STEPS = 3

/** Groups three or more consecutive finished reads into one row. The list of steps doesn't do this yet. */
export function groupConsecutiveReadSteps(steps: readonly WorkStep[]): StepListRow[] {
  const rows: StepListRow[] = []
  let reads: WorkStep[] = []
  const flushReads = () => {
    const [first] = reads
    if (first && reads.length >= READ_GROUP_MIN_STEPS) {
      const failedCount = reads.filter(step => step.failed).length
      rows.push({ kind: 'read-group', id: `read-group:${first.id}`, steps: reads, failedCount })
    } else rows.push(...reads.map(step => ({ kind: 'step', step }) as const))
    reads = []
  }
  for (const step of steps) {
    if (step.action === 'read' && !step.running && !step.declined) {
      reads.push(step)
      continue
    }
    flushReads()
    rows.push({ kind: 'step', step })
  }
  flushReads()
  return rows
}
