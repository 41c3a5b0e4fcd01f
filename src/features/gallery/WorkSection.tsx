// An agent's work in a transcript: while it runs, once it is done, and step by step.
import { type ReactNode, useState } from 'react'
import { View } from 'react-native'
import { FileOpener } from '@/features/markdown/contexts'
import { TranscriptViewChanges } from '@/features/transcript/contexts'
import { StepSheet } from '@/features/transcript/sheets/StepSheet'
import { FoldLine } from '@/features/transcript/steps/FoldLine'
import { TarnbotHeader } from '@/features/transcript/steps/TarnbotHeader'
import type { WorkPhase, WorkStep } from '@/tarn/conversation/types'
import { stepText } from '@/tarn/words/steps'
import { PillButton } from '@/ui/forms/PillButton'
import { sizes, space } from '@/ui/theme/theme'
import { Specimen } from './Specimen'
import { liveHeader, SAMPLE_STEPS, SAMPLE_WORK } from './workSamples'

/**
 * Fills both contexts around the specimens, so opening a file or reporting a change of the view
 * has no effect in the gallery.
 */
const nothing = () => {}

/** Rows keep the screen's margin themselves. */
export function TranscriptRows({ children }: { children: ReactNode }) {
  // Takes back exactly one screen padding on either side. It suits a parent that has this padding;
  // in one without it, the rows would stick out by the same amount.
  return <View style={{ marginHorizontal: -sizes.screenPadding, gap: space.md }}>{children}</View>
}

/**
 * A phase in the middle of its work, made from the first four sample steps. They are picked by
 * position, so reordering the samples changes what is shown here. The steps that change are
 * copied, which leaves the shared samples as they are for the "Steps" specimen.
 */
const BUSY: WorkPhase = {
  type: 'phase',
  id: 'busy',
  kind: 'run',
  title: '',
  steps: SAMPLE_STEPS.slice(0, 4).map((step, i): WorkStep => {
    // The fourth step keeps its own action and is only marked as running.
    if (i === 3) return { ...step, running: true }
    // The third step becomes the background task: action, target and task id are replaced, while
    // its id and other fields stay. The first two steps pass through unchanged, as finished work.
    return i === 2
      ? { ...step, action: 'task', target: 'Build the app', running: true, taskId: 'build' }
      : step
  }),
}
const FERN = { name: 'Fern', mascot: 'tarnbot-pebble', color: 'jade' }

/**
 * Several specimens are variations of one live header: each spreads it and replaces the entries,
 * the label or what it waits for. The "Done" specimen is written out in full, so nothing of the
 * live header can leak into it.
 */
export function WorkSection() {
  // Created once on mount and then kept, so a new render doesn't give the specimens another
  // header.
  const [header] = useState(() => liveHeader())
  return (
    <FileOpener value={nothing}>
      <TranscriptViewChanges value={nothing}>
        <Specimen name="A turn that begins">
          <TranscriptRows>
            <FoldLine item={header} />
          </TranscriptRows>
        </Specimen>
        <Specimen name="At work, with a task in the background">
          <TranscriptRows>
            <FoldLine item={{ ...header, entries: [BUSY] }} />
          </TranscriptRows>
        </Specimen>
        <Specimen name="Waiting for an approval: no time passes">
          <TranscriptRows>
            <FoldLine item={{ ...header, waitingFor: 'approval', entries: [...SAMPLE_WORK.slice(0, 1)] }} />
          </TranscriptRows>
        </Specimen>
        <Specimen name="Done">
          <TranscriptRows>
            <FoldLine
              item={{
                type: 'header',
                id: 'done',
                live: false,
                startedAt: 0,
                durationMs: 0,
                model: '',
                harness: '',
                entries: [...SAMPLE_WORK],
              }}
            />
          </TranscriptRows>
        </Specimen>
        <Specimen name="A Tarnbot">
          <TranscriptRows>
            <TarnbotHeader item={header} agent={FERN} />
            <TarnbotHeader
              item={{ ...header, label: 'Reading this morning’s mail and sorting it by who waits longest' }}
              agent={FERN}
            />
          </TranscriptRows>
        </Specimen>
        <Specimen name="Steps">
          <View style={{ flexDirection: 'row', flexWrap: 'wrap', gap: space.md }}>
            {SAMPLE_STEPS.map(step => (
              <StepSpecimen key={step.id} step={step} />
            ))}
          </View>
        </Specimen>
      </TranscriptViewChanges>
    </FileOpener>
  )
}

/**
 * One button and one sheet for a single step. Each instance holds its own open state, so opening
 * one step doesn't touch the others. The step's id is the button's label and, after "step-", its
 * test id, so changing a sample's id also changes how tests find it.
 */
function StepSpecimen({ step }: { step: WorkStep }) {
  const [open, setOpen] = useState(false)
  return (
    <>
      <PillButton label={step.id} testID={`step-${step.id}`} onPress={() => setOpen(true)} />
      <StepSheet open={open} step={step} title={stepText(step)} onClose={() => setOpen(false)} />
    </>
  )
}
