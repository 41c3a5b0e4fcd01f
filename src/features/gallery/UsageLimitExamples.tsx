/*
 * Shows how usage looks in three situations: in a sheet that a button opens, on a card of meters,
 * and in a chat that has reached its limit. The figures are fixed samples passed straight to the
 * components, except for one reset time, which is counted from the current time. The only state is
 * whether the sheet is open.
 */
import { useState } from 'react'
import { UsageLimitCard } from '@/features/usage/UsageLimitCard'
import { UsageMeterCard } from '@/features/usage/UsageMeterCard'
import { UsageSheet } from '@/features/usage/UsageSheet'
import type { UsageLimit } from '@/tarn/conversation/conversationTypes'
import { PrimaryButton } from '@/ui/forms/PrimaryButton'
import { ComponentExample } from './ComponentExample'

/**
 * The base for both limit cards, with no reset time and every ability switched off. Each card
 * spreads it first and then sets its own fields; with the spread last, these values would win.
 */
const USAGE_LIMIT: UsageLimit = {
  token: 'limit',
  resetsAt: null,
  resumeAtReset: false,
  canResume: false,
  canAutoResume: false,
  resetLabel: '',
  limitation: '',
}

export function UsageLimitExamples() {
  const [open, setOpen] = useState(false)
  // The meter ids are made from the percentages, so 74 becomes the id "74" and the label "Limit
  // 74", and the same percentage twice would repeat an id. The first limit card resets 3,600,000
  // ms, one hour, after the render; the second keeps the null reset time and allows resuming
  // instead.
  return (
    <>
      <ComponentExample name="From the paired computer">
        <PrimaryButton label="Usage" onPress={() => setOpen(true)} />
        <UsageSheet
          open={open}
          onClose={() => setOpen(false)}
          contextMeter={{
            id: 'context',
            label: 'claude-opus-5-5',
            usedPercent: 41,
            subtitle: '82k / 200k',
            detailLines: [{ label: 'Window', value: '200k' }],
          }}
        />
      </ComponentExample>
      <ComponentExample name="Thresholds">
        <UsageMeterCard
          meters={[74, 75, 90, 100].map(used => ({
            id: String(used),
            label: `Limit ${used}`,
            usedPercent: used,
            subtitle: 'Resets in 2h 11m',
          }))}
          lines={[{ label: 'Requests', value: '1,204' }]}
          note="A note below"
        />
      </ComponentExample>
      <ComponentExample name="A chat at its limit">
        <UsageLimitCard conversationId="a" state={{ ...USAGE_LIMIT, resetsAt: Date.now() + 3_600_000 }} />
        <UsageLimitCard
          conversationId="b"
          state={{
            ...USAGE_LIMIT,
            limitation: 'The five-hour limit of the Max plan',
            canAutoResume: true,
            canResume: true,
          }}
        />
      </ComponentExample>
    </>
  )
}
