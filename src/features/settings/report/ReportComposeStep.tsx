// First step of a problem report: the user chooses a category and describes the problem.
import { View } from 'react-native'
import { type TextKey, useT } from '@/i18n'
import { Chip } from '@/ui/choices/Chip'
import { PrimaryButton } from '@/ui/forms/PrimaryButton'
import { AppText } from '@/ui/text/AppText'
import { AppTextInput } from '@/ui/text/AppTextInput'
import { panelBoxStyle, space, themedStyles, typography } from '@/ui/theme/theme'
import { ProblemReportFormHint } from './ProblemReportFormHint'

/**
 * Renders the form in which a report is written, with all values owned by ReportProblemSheet.
 * Edits go up through the callbacks into the sheet's stored draft and come back as props. The
 * review button starts the sheet's preparation of the report, which moves on to the review step if
 * it succeeds or sends an error back here.
 */
export type ProblemReportCategory = 'bug' | 'session' | 'ui' | 'performance' | 'idea' | 'other'

/**
 * Besides giving the chips and their order, these ids build the shape of the stored draft in
 * ReportProblemSheet. A category that is added only to the type would have no chip and would be
 * missing from that shape.
 */
export const PROBLEM_REPORT_CATEGORIES: readonly (readonly [id: ProblemReportCategory, label: TextKey])[] = [
  ['bug', 'Bug'],
  ['session', 'Chat issue'],
  ['ui', 'Interface'],
  ['performance', 'Performance'],
  ['idea', 'Suggestion'],
  ['other', 'Other'],
]

const MAX_DESCRIPTION_LENGTH = 5000

interface ReportComposeStepProps {
  category: ProblemReportCategory
  onChangeCategory: (category: ProblemReportCategory) => void
  description: string
  /**
   * Gets the text exactly as typed. The sheet trims it only when it prepares the report, so spaces
   * don't vanish while the user is typing.
   */
  onChangeDescription: (description: string) => void
  error: string | null
  /**
   * The fields stay editable while this is true. If the draft changes during preparation, the
   * sheet waits for a pause in typing and prepares the report again.
   */
  busy: boolean
  onReview: () => void
}

/**
 * The button stays disabled while the description is only whitespace, which matches the sheet: it
 * prepares nothing for an empty trimmed text.
 */
export function ReportComposeStep(props: ReportComposeStepProps) {
  const { category, onChangeCategory, description, onChangeDescription, error, busy, onReview } = props
  const t = useT()
  const styles = useStyles()
  return (
    <>
      <ProblemReportFormHint icon="shield">
        {t(
          'Tell us what happened. Your description, app version, and a redacted diagnostic summary are sent to the Tarn team. Passwords, keys, and tokens are never included.',
        )}
      </ProblemReportFormHint>
      <View style={styles.part}>
        <AppText variant="uiMedium" tone="ink">
          {t('Category')}
        </AppText>
        <View role="radiogroup" aria-label={t('Category')} style={styles.chips}>
          {PROBLEM_REPORT_CATEGORIES.map(([id, label]) => (
            <Chip
              key={id}
              role="radio"
              label={t(label)}
              selected={id === category}
              onPress={() => onChangeCategory(id)}
            />
          ))}
        </View>
      </View>
      <View style={styles.part}>
        <AppText variant="uiMedium" tone="ink">
          {t('Describe the problem')}
        </AppText>
        <AppTextInput
          multiline
          value={description}
          onChangeText={onChangeDescription}
          maxLength={MAX_DESCRIPTION_LENGTH}
          placeholder={t('What were you doing, and what happened instead?')}
          accessibilityLabel={t('Describe the problem')}
          textAlignVertical="top"
          style={styles.field}
        />
      </View>
      {error && <AppText tone="danger">{error}</AppText>}
      <PrimaryButton
        label={t('Review before sending')}
        busy={busy}
        disabled={description.trim() === ''}
        onPress={onReview}
      />
    </>
  )
}

/**
 * The minimum height leaves room for several lines from the start.
 */
const useStyles = themedStyles(colors => ({
  part: { gap: space.md },
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: space.md },
  field: { ...typography.ui, minHeight: 132, padding: space.lg, ...panelBoxStyle(colors) },
}))
