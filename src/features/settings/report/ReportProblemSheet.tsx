// Reporting a problem: it is written, read again with everything that would be sent, and only then sent.
import { useState } from 'react'
import { Platform } from 'react-native'
import { makeCommandId } from '@/features/connection/thisPhone'
import { useConnection } from '@/features/connection/useConnection'
import { useKeptWhileOpen } from '@/features/sessions/keptForms'
import { formatLocale, useT } from '@/i18n'
import { appInfo } from '@/platform/appInfo'
import type { ProblemReport, ReportPreview } from '@/tarn/methods/reports'
import { oneOf, or, record, type Shaped, text } from '@/tarn/shapes/shapes'
import { ask } from '@/ui/dialogs/dialogQueue'
import { useWritten } from '@/ui/forms/mayDiscard'
import { KeyboardAvoidScroll } from '@/ui/keyboard/KeyboardAvoid'
import { LeaveButton } from '@/ui/navigation/LeaveButton'
import { BottomSheet } from '@/ui/sheets/BottomSheet'
import { sheetContent } from '@/ui/sheets/sheetContent'
import { useOneAtATime } from '@/ui/useOneAtATime'
import { CATEGORIES, ComposeStep } from './ComposeStep'
import { ReviewStep } from './ReviewStep'
import { SubmittedStep } from './SubmittedStep'

interface ReportProblemSheetProps {
  open: boolean
  onClose: () => void
  /** The chat that it is about. */
  threadId?: string
}

export function ReportProblemSheet(props: ReportProblemSheetProps) {
  const { open } = props
  // Nothing of one report reaches the next, not even a late answer.
  const [opening, setOpening] = useState({ count: 0, open })
  if (opening.open !== open) setOpening({ count: opening.count + (open ? 1 : 0), open })
  return <Report key={opening.count} {...props} />
}

const reportShape = record({ category: or(oneOf(...CATEGORIES.map(([id]) => id)), 'bug'), description: text })
const NEW_REPORT: Shaped<typeof reportShape> = { category: 'bug', description: '' }

type Step =
  | { at: 'compose' }
  | { at: 'review'; report: ProblemReport; preview: ReportPreview }
  | { at: 'submitted'; id?: string }

function Report({ open, onClose, threadId }: ReportProblemSheetProps) {
  const t = useT()
  const { command } = useConnection()
  const { busy, run } = useOneAtATime()
  const [step, setStep] = useState<Step>({ at: 'compose' })
  const [written, words] = useKeptWhileOpen(`report:${threadId ?? ''}`, reportShape, open)
  const { category, description } = written ?? NEW_REPORT
  const [error, setError] = useState<string | null>(null)
  const said = description.trim()
  const isWritten = open && said !== '' && step.at !== 'submitted'
  useWritten(isWritten)

  const prepare = () => {
    setError(null)
    const report = reportOf(said, category, threadId)
    void run(
      () => setError(t("Couldn't prepare the report.")),
      async () =>
        setStep({ at: 'review', report, preview: await command('server.prepareDevsReport', report) }),
    )
  }
  const submit = async (report: ProblemReport) => {
    const confirmed = await ask({
      title: t('Confirm submission?'),
      message: t('Send this report to the Tarn team now?'),
      confirm: t('Confirm and submit'),
    })
    if (!confirmed) return
    setError(null)
    void run(
      () => setError(t("Couldn't submit the report.")),
      async () => {
        setStep({ at: 'submitted', ...(await command('server.submitDevsReport', report)) })
        words.write(null)
      },
    )
  }
  /** What was written goes with the sheet: only the user may say so. */
  const leave = async () => {
    const isOnItsWay = busy && step.at === 'review'
    if (isWritten) {
      const confirmed = await ask({
        title: isOnItsWay ? t('Close this report?') : t('Discard this report?'),
        message: isOnItsWay
          ? t('Your report is still being sent. If that fails, your text will be lost.')
          : t('Your text won’t be saved.'),
        confirm: isOnItsWay ? t('Close') : t('Discard'),
        destructive: true,
      })
      if (!confirmed) return
    }
    onClose()
  }
  return (
    <BottomSheet
      open={open}
      onClose={() => void leave()}
      headerLeft={<LeaveButton onPress={() => void leave()} />}
      title={t('Report a problem')}
      maxHeight="88%"
      testID="report-problem-sheet"
    >
      <KeyboardAvoidScroll style={sheetContent.scroll} contentContainerStyle={sheetContent.page}>
        {step.at === 'compose' && (
          <ComposeStep
            category={category}
            onCategory={next => words.write({ category: next, description })}
            description={description}
            onDescription={next => {
              words.write({ category, description: next })
              setError(null)
            }}
            error={error}
            busy={busy}
            onReview={prepare}
          />
        )}
        {step.at === 'review' && (
          <ReviewStep
            preview={step.preview}
            error={error}
            busy={busy}
            onEdit={() => {
              setError(null)
              setStep({ at: 'compose' })
            }}
            onSubmit={() => void submit(step.report)}
          />
        )}
        {step.at === 'submitted' && <SubmittedStep id={step.id} onDone={onClose} />}
      </KeyboardAvoidScroll>
    </BottomSheet>
  )
}

function reportOf(
  text: string,
  category: ProblemReport['feedbackContext']['category'],
  threadId?: string,
): ProblemReport {
  const system = [`mobile-${appInfo.platform}`, Platform.Version].filter(Boolean)
  return {
    id: makeCommandId(),
    text,
    ...(threadId && { threadId }),
    feedbackContext: {
      appVersion: appInfo.version || '1.0.0',
      platform: system.join(' '),
      language: formatLocale(),
      category,
      provider: null,
      model: null,
    },
  }
}
