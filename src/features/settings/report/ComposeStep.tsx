// What happened, in the user's words.
import { View } from 'react-native'
import { type TextKey, useT } from '@/i18n'
import { Chip } from '@/ui/choices/Chip'
import { PrimaryButton } from '@/ui/forms/PrimaryButton'
import { AppText } from '@/ui/text/AppText'
import { AppTextInput } from '@/ui/text/AppTextInput'
import { panel, space, themedStyles, typography } from '@/ui/theme/theme'
import { ReportNotice } from './ReportNotice'

/**
 * Renders the category chips, the description field and the review button of a report form. It
 * holds no state: the chosen category and the text come in as props, and each tap or keystroke
 * goes back through a callback, so the parent must pass the new values down for the form to
 * change. Whether the text is good enough to continue is decided here; errors and progress come
 * from the parent.
 */
export type Category = 'bug' | 'session' | 'ui' | 'performance' | 'idea' | 'other'

/**
 * The array order is the order of the chips. Labels are translation keys and go through t only on
 * rendering, so they follow the current language. The type doesn't force the list to be complete:
 * a new Category also needs an entry here to get a chip.
 */
export const CATEGORIES: readonly (readonly [id: Category, label: TextKey])[] = [
  ['bug', 'Bug'],
  ['session', 'Chat issue'],
  ['ui', 'Interface'],
  ['performance', 'Performance'],
  ['idea', 'Suggestion'],
  ['other', 'Other'],
]

/**
 * Limits the raw text in the field, so spaces at either end count too.
 */
const LONGEST = 5000

interface ComposeStepProps {
  category: Category
  onCategory: (category: Category) => void
  description: string
  onDescription: (words: string) => void
  error: string | null
  /**
   * Affects only the button; the chips and the text field stay editable.
   */
  busy: boolean
  onReview: () => void
}

/**
 * Review needs at least one character that isn't whitespace: '   ' keeps the button disabled, ' a
 * ' enables it. The text itself is passed on untrimmed.
 */
export function ComposeStep(props: ComposeStepProps) {
  const { category, onCategory, description, onDescription, error, busy, onReview } = props
  const t = useT()
  const styles = useStyles()
  return (
    <>
      <ReportNotice icon="shield">
        {t(
          'Tell us what happened. Your description, app version, and a redacted diagnostic summary are sent to the Tarn team. Passwords, keys, and tokens are never included.',
        )}
      </ReportNotice>
      <View style={styles.part}>
        <AppText variant="uiMedium" tone="ink">
          {t('Category')}
        </AppText>
        <View role="radiogroup" aria-label={t('Category')} style={styles.chips}>
          {CATEGORIES.map(([id, label]) => (
            <Chip
              key={id}
              role="radio"
              label={t(label)}
              chosen={id === category}
              onPress={() => onCategory(id)}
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
          onChangeText={onDescription}
          maxLength={LONGEST}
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

const useStyles = themedStyles(colors => ({
  part: { gap: space.md },
  chips: { flexDirection: 'row', flexWrap: 'wrap', gap: space.md },
  field: { ...typography.ui, minHeight: 132, padding: space.lg, ...panel(colors) },
}))
