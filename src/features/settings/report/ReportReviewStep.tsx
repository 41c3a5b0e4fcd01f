// Second step of a problem report: shows all data that will be sent.
import { View } from 'react-native'
import { useT } from '@/i18n'
import type { ProblemReportPreview } from '@/tarn/methods/problemReportMethods'
import { ChoiceCard } from '@/ui/choices/ChoiceCard'
import { Section } from '@/ui/choices/Section'
import { PrimaryButton } from '@/ui/forms/PrimaryButton'
import { AppText } from '@/ui/text/AppText'
import { MONO_FONT } from '@/ui/text/fonts'
import { space } from '@/ui/theme/theme'
import { ProblemReportFormHint } from './ProblemReportFormHint'

/**
 * The parent owns the report and the request. This step only displays what it gets and reports the
 * two button presses.
 */
interface ReportReviewStepProps {
  preview: ProblemReportPreview
  /**
   * Shown above the buttons in the danger tone, or left out when null. The buttons are rendered
   * either way, so the user can submit again or go back to the description.
   */
  error: string | null
  /**
   * While true, the edit button is disabled, so the user can't return to the text from here. The
   * submit button gets the flag as its own `busy` prop.
   */
  busy: boolean
  onEdit: () => void
  onSubmit: () => void
}

/**
 * Both texts come straight from `preview` and are selectable, so the user can read and copy
 * exactly what the preview holds. The diagnostic block depends on the trimmed `context`, but shows
 * it untrimmed: a context of two spaces hides the block with its caption, while one that starts
 * with a line break keeps that break.
 */
export function ReportReviewStep({ preview, error, busy, onEdit, onSubmit }: ReportReviewStepProps) {
  const t = useT()
  const { description, context, processedOutsideMainlandChina } = preview
  return (
    <>
      <Section title={t('What will be sent')}>
        <ChoiceCard>
          <AppText tone="ink" selectable style={{ padding: space.xl }}>
            {description}
          </AppText>
          {context.trim() !== '' && (
            <View style={{ gap: space.sm, padding: space.xl }}>
              <AppText variant="captionMedium" tone="inkSecondary">
                {t('Diagnostic summary')}
              </AppText>
              <AppText variant="code" tone="inkSecondary" selectable style={{ fontFamily: MONO_FONT }}>
                {context}
              </AppText>
            </View>
          )}
        </ChoiceCard>
      </Section>
      {processedOutsideMainlandChina && (
        <ProblemReportFormHint icon="info">
          {t('This report will be processed by the Tarn developer service outside mainland China.')}
        </ProblemReportFormHint>
      )}
      {error && <AppText tone="danger">{error}</AppText>}
      <View style={{ flexDirection: 'row', gap: space.md }}>
        <View style={{ flex: 1 }}>
          <PrimaryButton quiet label={t('Edit description')} disabled={busy} onPress={onEdit} />
        </View>
        <View style={{ flex: 1 }}>
          <PrimaryButton label={t('Submit feedback')} busy={busy} onPress={onSubmit} />
        </View>
      </View>
    </>
  )
}
