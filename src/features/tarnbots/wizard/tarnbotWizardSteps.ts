// Steps of the wizard for a new Tarnbot.

import type { TarnbotMood } from '@/features/roster/faces/TarnbotMascot'
import type { TextKey } from '@/i18n'

export const WIZARD_STEPS = ['meet', 'work', 'team', 'name', 'purpose', 'model', 'create'] as const
export type TarnbotWizardStep = (typeof WIZARD_STEPS)[number]

/** The steps before this one only explain what a Tarnbot is. */
export const FIRST_QUESTION_STEP_INDEX = WIZARD_STEPS.indexOf('name')

export const WORK_ROWS: readonly TextKey[] = [
  'Find sources and check them',
  'Write a short summary',
  'Turn it into to-dos',
  'Ask you before sending',
]
export const WORK_REVEAL_MS = 650

export const TEAM_EXAMPLES: readonly { tone: string; job: TextKey }[] = [
  { tone: 'jade', job: 'Writes the weekly report every Friday' },
  { tone: 'lake', job: 'Looks things up for you' },
  { tone: 'ochre', job: 'Keeps an eye on your projects' },
  { tone: 'plum', job: 'Sorts your to-dos every morning' },
]

const MOOD_BY_STEP: Readonly<Record<Exclude<TarnbotWizardStep, 'work' | 'create'>, TarnbotMood>> = {
  meet: 'greeting',
  team: 'idle',
  name: 'idle',
  purpose: 'listening',
  model: 'thinking',
}

interface WizardProgress {
  /** Number of rows that are shown as done in the step "work". */
  revealedRowCount: number
  creation: 'running' | 'done' | 'failed'
}

export function mascotMoodForStep(
  step: TarnbotWizardStep,
  { revealedRowCount, creation }: WizardProgress,
): TarnbotMood {
  if (step === 'work') return revealedRowCount < WORK_ROWS.length ? 'working' : 'waiting'
  if (step === 'create') return ({ running: 'working', done: 'done', failed: 'error' } as const)[creation]
  return MOOD_BY_STEP[step]
}
