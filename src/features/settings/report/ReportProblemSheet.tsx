// Sheet for reporting a problem. The user writes the report, reviews all data that would be sent, and then submits it.
import { useEffect, useRef, useState } from 'react'
import { Platform } from 'react-native'
import { makeCommandId } from '@/features/connection/connectionDependencies'
import { useConnection } from '@/features/connection/useConnection'
import { useDraftWhileOpen } from '@/features/sessions/formDrafts'
import { formatLocale, useT } from '@/i18n'
import { appBuildInfo } from '@/platform/appBuildInfo'
import { delay, systemClock } from '@/tarn/clock'
import type { ProblemReport, ProblemReportPreview } from '@/tarn/methods/problemReportMethods'
import { oneOf, or, record, type ShapeValue, text } from '@/tarn/shapes/shapes'
import { structuralEqual } from '@/tarn/structuralEqual'
import { ask } from '@/ui/dialogs/dialogQueue'
import { useUnsavedInput } from '@/ui/forms/confirmDiscard'
import { KeyboardAvoidScroll } from '@/ui/keyboard/KeyboardAvoid'
import { BackOrCloseButton } from '@/ui/navigation/BackOrCloseButton'
import { BottomSheet } from '@/ui/sheets/BottomSheet'
import { sheetContentStyles } from '@/ui/sheets/sheetContentStyles'
import { useOneAtATime } from '@/ui/useOneAtATime'
import { PROBLEM_REPORT_CATEGORIES, ReportComposeStep } from './ReportComposeStep'
import { ReportReviewStep } from './ReportReviewStep'
import { ReportSubmittedStep } from './ReportSubmittedStep'

interface ReportProblemSheetProps {
  open: boolean
  onClose: () => void
  /** The chat that the report is about. */
  threadId?: string
}

export function ReportProblemSheet(props: ReportProblemSheetProps) {
  const { open } = props
  // Mount a new form each time the sheet opens, so that a late response to the previous report can't change it.
  const [openTracker, setOpenTracker] = useState({ count: 0, open })
  if (openTracker.open !== open) setOpenTracker({ count: openTracker.count + (open ? 1 : 0), open })
  return <ReportForm key={openTracker.count} {...props} />
}

const reportDraftShape = record({
  category: or(oneOf(...PROBLEM_REPORT_CATEGORIES.map(([id]) => id)), 'bug'),
  description: text,
})
const EMPTY_REPORT_DRAFT: ShapeValue<typeof reportDraftShape> = { category: 'bug', description: '' }

/** If the user types while the report is being prepared, it is prepared again after a pause of this length. */
const TYPING_PAUSE_MS = 1000

type Step =
  | { at: 'compose' }
  | { at: 'review'; report: ProblemReport; preview: ProblemReportPreview }
  | { at: 'submitted'; id?: string }

function ReportForm({ open, onClose, threadId }: ReportProblemSheetProps) {
  const t = useT()
  const { command } = useConnection()
  const { busy, run } = useOneAtATime()
  const [step, setStep] = useState<Step>({ at: 'compose' })
  const [storedDraft, draftStore] = useDraftWhileOpen(`report:${threadId ?? ''}`, reportDraftShape, open)
  const { category, description } = storedDraft ?? EMPTY_REPORT_DRAFT
  const [error, setError] = useState<string | null>(null)
  const trimmedDescription = description.trim()
  const hasUnsentText = open && trimmedDescription !== '' && step.at !== 'submitted'
  useUnsavedInput(hasUnsentText)

  const isMounted = useRef(false)
  useEffect(() => {
    isMounted.current = true
    return () => {
      isMounted.current = false
    }
  }, [])

  /** The report as the user has written it so far. Spaces around the description don't matter. */
  const readTrimmedDraft = () => {
    const draft = draftStore.read() ?? EMPTY_REPORT_DRAFT
    return { ...draft, description: draft.description.trim() }
  }
  const waitForTypingPause = async () => {
    for (;;) {
      const draft = readTrimmedDraft()
      await delay(systemClock, TYPING_PAUSE_MS)
      if (structuralEqual(readTrimmedDraft(), draft)) return draft
    }
  }
  const prepare = () => {
    setError(null)
    void run(
      () => setError(t("Couldn't prepare the report.")),
      async () => {
        // If the user changes the report in the meantime, prepare it again, because the review has to show everything
        // that will be sent. Another report that the user has started since has the same draft.
        for (let draft = readTrimmedDraft(); draft.description && isMounted.current; ) {
          const report = createReport(draft.description, draft.category, threadId)
          const preview = await command('server.prepareDevsReport', report)
          if (structuralEqual(readTrimmedDraft(), draft)) return setStep({ at: 'review', report, preview })
          draft = await waitForTypingPause()
        }
      },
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
    const sentDraft = draftStore.read()
    void run(
      () => setError(t("Couldn't submit the report.")),
      async () => {
        setStep({ at: 'submitted', ...(await command('server.submitDevsReport', report)) })
        // The user may have closed this report and started another one, which has the same draft.
        if (structuralEqual(draftStore.read(), sentDraft)) draftStore.write(null)
      },
    )
  }
  /** Closing the sheet deletes the text, so ask the user first. */
  const leave = async () => {
    const isSending = busy && step.at === 'review'
    if (hasUnsentText) {
      const confirmed = await ask({
        title: isSending ? t('Close this report?') : t('Discard this report?'),
        message: isSending
          ? t('Your report is still being sent. If that fails, your text will be lost.')
          : t('Your text won’t be saved.'),
        confirm: isSending ? t('Close') : t('Discard'),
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
      headerLeft={<BackOrCloseButton onPress={() => void leave()} />}
      title={t('Report a problem')}
      maxHeight="88%"
      testID="report-problem-sheet"
    >
      <KeyboardAvoidScroll style={sheetContentStyles.scroll} contentContainerStyle={sheetContentStyles.page}>
        {step.at === 'compose' && (
          <ReportComposeStep
            category={category}
            onChangeCategory={next => draftStore.write({ category: next, description })}
            description={description}
            onChangeDescription={next => {
              draftStore.write({ category, description: next })
              setError(null)
            }}
            error={error}
            busy={busy}
            onReview={prepare}
          />
        )}
        {step.at === 'review' && (
          <ReportReviewStep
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
        {step.at === 'submitted' && <ReportSubmittedStep id={step.id} onDone={onClose} />}
      </KeyboardAvoidScroll>
    </BottomSheet>
  )
}

function createReport(
  text: string,
  category: ProblemReport['feedbackContext']['category'],
  threadId?: string,
): ProblemReport {
  const platformAndVersion = [`mobile-${appBuildInfo.platform}`, Platform.Version].filter(Boolean)
  return {
    id: makeCommandId(),
    text,
    ...(threadId && { threadId }),
    feedbackContext: {
      appVersion: appBuildInfo.version || '1.0.0',
      platform: platformAndVersion.join(' '),
      language: formatLocale(),
      category,
      provider: null,
      model: null,
    },
  }
}
