// Examples of an agent's work in a transcript: running, finished, and as single steps.
import { type ReactNode, useState } from 'react'
import { View } from 'react-native'
import { FileOpener } from '@/features/markdown/markdownContexts'
import { StepSheet } from '@/features/transcript/sheets/StepSheet'
import { FoldLine } from '@/features/transcript/steps/FoldLine'
import { TarnbotHeader } from '@/features/transcript/steps/TarnbotHeader'
import { TranscriptViewChanges } from '@/features/transcript/transcriptContexts'
import type { ToolCallGroup, WorkStep } from '@/tarn/conversation/conversationTypes'
import { stepText } from '@/tarn/words/stepTexts'
import { PillButton } from '@/ui/forms/PillButton'
import { sizes, space } from '@/ui/theme/theme'
import { createSampleLiveTurnHeader, SAMPLE_WORK_ENTRIES, SAMPLE_WORK_STEPS } from './agentWorkSamples'
import { ComponentExample } from './ComponentExample'

/**
 * Given to both contexts below, so rows can call them without opening a file or changing anything
 * in the gallery.
 */
const noop = () => {}

/** Transcript rows have their own screen padding, so this removes the padding of the gallery. */
export function FullWidthTranscriptRows({ children }: { children: ReactNode }) {
  // The negative margin equals the padding that it cancels. Should the gallery stop using
  // `sizes.screenPadding`, this has to change with it, or the rows no longer meet the edges.
  return <View style={{ marginHorizontal: -sizes.screenPadding, gap: space.md }}>{children}</View>
}

/**
 * Uses the first four sample steps by position: "think", "read", "search" and "run". A step
 * inserted before them would shift which ones are changed below.
 */
const RUNNING_PHASE: ToolCallGroup = {
  type: 'phase',
  id: 'busy',
  kind: 'run',
  title: '',
  steps: SAMPLE_WORK_STEPS.slice(0, 4).map((step, i): WorkStep => {
    // The "run" step is shown as still running. The spread keeps its command and its sample
    // output, and only the flag is added.
    if (i === 3) return { ...step, running: true }
    // The "search" step is turned into a background task named "Build the app". Its id stays
    // "search", so ids within the phase remain distinct. "think" and "read" are returned as they
    // are, without a running flag, and so count as done.
    return i === 2
      ? { ...step, action: 'task', target: 'Build the app', running: true, taskId: 'build' }
      : step
  }),
}
/**
 * Both Tarnbot headers use the same agent, so they differ only in the label, which is short in the
 * first and long in the second.
 */
const TARNBOT = { name: 'Fern', mascot: 'tarnbot-pebble', color: 'jade' }

/**
 * Shows a turn's header from its start to its end. The live states are copies of one header with
 * different entries; waiting for an approval uses only the first sample entry, a narration line.
 * The finished header is built separately, with `live` off and all sample entries.
 */
export function WorkStepExamples() {
  // The header takes its start time from the clock when it is created. Creating it once on mount
  // keeps that time fixed; a call in the render body would move the start forward with every
  // render, and the elapsed time would never grow.
  const [header] = useState(() => createSampleLiveTurnHeader())
  return (
    <FileOpener value={noop}>
      <TranscriptViewChanges value={noop}>
        <ComponentExample name="A turn that begins">
          <FullWidthTranscriptRows>
            <FoldLine item={header} />
          </FullWidthTranscriptRows>
        </ComponentExample>
        <ComponentExample name="At work, with a task in the background">
          <FullWidthTranscriptRows>
            <FoldLine item={{ ...header, entries: [RUNNING_PHASE] }} />
          </FullWidthTranscriptRows>
        </ComponentExample>
        <ComponentExample name="Waiting for an approval: no time passes">
          <FullWidthTranscriptRows>
            <FoldLine
              item={{ ...header, waitingFor: 'approval', entries: [...SAMPLE_WORK_ENTRIES.slice(0, 1)] }}
            />
          </FullWidthTranscriptRows>
        </ComponentExample>
        <ComponentExample name="Done">
          <FullWidthTranscriptRows>
            <FoldLine
              item={{
                type: 'header',
                id: 'done',
                live: false,
                startedAt: 0,
                durationMs: 0,
                model: '',
                harness: '',
                entries: [...SAMPLE_WORK_ENTRIES],
              }}
            />
          </FullWidthTranscriptRows>
        </ComponentExample>
        <ComponentExample name="A Tarnbot">
          <FullWidthTranscriptRows>
            <TarnbotHeader item={header} agent={TARNBOT} />
            <TarnbotHeader
              item={{ ...header, label: 'Reading this morning’s mail and sorting it by who waits longest' }}
              agent={TARNBOT}
            />
          </FullWidthTranscriptRows>
        </ComponentExample>
        <ComponentExample name="Steps">
          <View style={{ flexDirection: 'row', flexWrap: 'wrap', gap: space.md }}>
            {SAMPLE_WORK_STEPS.map(step => (
              <StepExample key={step.id} step={step} />
            ))}
          </View>
        </ComponentExample>
      </TranscriptViewChanges>
    </FileOpener>
  )
}

/**
 * Pairs a step's button with its sheet. The state lives here and not in the parent, so every step
 * opens on its own and pressing one renders only that pair again.
 */
function StepExample({ step }: { step: WorkStep }) {
  const [open, setOpen] = useState(false)
  // For the step "read" the button is labelled "read" and has the test id "step-read". The sheet's
  // title isn't stored in the sample but worked out from the step by `stepText`.
  return (
    <>
      <PillButton label={step.id} testID={`step-${step.id}`} onPress={() => setOpen(true)} />
      <StepSheet open={open} step={step} title={stepText(step)} onClose={() => setOpen(false)} />
    </>
  )
}
