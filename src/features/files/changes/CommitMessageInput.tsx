// Input for the commit message, with a button that lets the computer write one.
import { ActivityIndicator, Pressable, View } from 'react-native'
import { t, useLanguage } from '@/i18n'
import { Icon } from '@/ui/icons/Icon'
import { AppTextInput } from '@/ui/text/AppTextInput'
import { RADIUS_CURVE, radii, sizes, space, themedStyles, typography, useColors } from '@/ui/theme/theme'
import type { GitCommitFormAction } from './useGitCommitForm'

/**
 * Draws the message field and its write button in one bordered box, and keeps no state of its own:
 * the text, the running action and the number of staged files come in as props. With nothing
 * staged, the field can't be edited and the button is disabled.
 */
const PLACEHOLDER = { en: 'Commit message', zh: '提交说明（可留空）' }

interface CommitMessageInputProps {
  message: string
  onMessageChange: (text: string) => void
  busy: GitCommitFormAction | null
  stagedCount: number
  generate: () => Promise<void>
}

export function CommitMessageInput({
  message,
  onMessageChange,
  busy,
  stagedCount,
  generate,
}: CommitMessageInputProps) {
  const styles = useStyles()
  const language = useLanguage()
  const { ink, inkSecondary } = useColors()
  const isGenerating = busy === 'generate'
  // The button stays enabled during its own action, because a second press calls `generate` again
  // under the label "Stop writing". With 2 staged files, `busy` of null or 'generate' allows a
  // press and 'commit' doesn't; with 0 staged files nothing does. The field is stricter and is
  // locked during generation too.
  const canGenerate = stagedCount > 0 && (busy === null || isGenerating)
  return (
    <View style={[styles.box, stagedCount === 0 && styles.dimmed]}>
      <AppTextInput
        multiline
        value={message}
        onChangeText={onMessageChange}
        editable={stagedCount > 0 && busy === null}
        placeholder={stagedCount > 0 ? PLACEHOLDER[language] : t('Nothing to commit')}
        accessibilityLabel={PLACEHOLDER[language]}
        textAlignVertical="top"
        style={styles.field}
      />
      <Pressable
        role="button"
        aria-label={isGenerating ? t('Stop writing') : t('Write a message')}
        disabled={!canGenerate}
        onPress={() => void generate()}
        style={({ pressed }) => [styles.write, (pressed || !canGenerate) && styles.dimmed]}
      >
        {isGenerating ? (
          <ActivityIndicator size="small" color={inkSecondary} />
        ) : (
          <Icon name="sparkle" size={sizes.icon} color={ink} />
        )}
      </Pressable>
    </View>
  )
}

/**
 * `dimmed` applies to the box and to the button inside it. With nothing staged both are dimmed, so
 * the button appears at 0.5 × 0.5 = 0.25 opacity.
 */
const useStyles = themedStyles(colors => ({
  box: {
    flexDirection: 'row',
    alignItems: 'flex-end',
    borderWidth: 1,
    borderColor: colors.hairline,
    borderRadius: radii.card,
    backgroundColor: colors.panel,
    ...RADIUS_CURVE,
  },
  field: {
    ...typography.ui,
    flex: 1,
    minWidth: 0,
    minHeight: 96,
    padding: space.lg,
    // Browsers would outline only the text field, not the whole box.
    outlineStyle: 'solid',
    outlineWidth: 0,
  },
  write: { width: sizes.touch, height: sizes.touch, alignItems: 'center', justifyContent: 'center' },
  dimmed: { opacity: 0.5 },
}))
