// The search bar that floats over a transcript.
import { Pressable, View } from 'react-native'
import { useT } from '@/i18n'
import { haptics } from '@/ui/haptics'
import { Icon, type IconName } from '@/ui/icons/Icon'
import { AppText } from '@/ui/text/AppText'
import { AppTextInput } from '@/ui/text/AppTextInput'
import {
  centeredSquareStyle,
  radii,
  sizes,
  space,
  tabularNums,
  themedStyles,
  useColors,
  useElevation,
} from '@/ui/theme/theme'

/**
 * The bar is fully controlled: the owner keeps the query, runs the search and passes the results
 * back in.
 */
export interface InChatSearchBarProps {
  query: string
  onChangeQuery: (query: string) => void
  /** Zero-based index of the current match. */
  matchIndex: number
  /**
   * Zero disables both arrows and the return key, whatever `matchIndex` says.
   */
  matchCount: number
  /**
   * The arrows stay enabled at the first and last match, so the owner has to decide what `onPrev`
   * does at index 0 and `onNext` at the last index.
   */
  onPrev: () => void
  onNext: () => void
  onClose: () => void
}

/**
 * The return key works like the next button. `submitBehavior="submit"` keeps the input focused, so
 * pressing it repeatedly steps through the matches. The counter is hidden while the query is
 * blank, even if it contains spaces.
 */
export function InChatSearchBar({
  query,
  onChangeQuery,
  matchIndex,
  matchCount,
  onPrev,
  onNext,
  onClose,
}: InChatSearchBarProps) {
  const t = useT()
  const styles = useStyles()
  const elevation = useElevation()
  const { inkHint } = useColors()
  // Also chooses the counter's text. Index 2 of 7 matches reads "3 / 7", but with no matches an
  // index of 0 would read "1 / 0", hence the fixed "0 / 0".
  const hasMatches = matchCount > 0
  return (
    <View testID="in-chat-search-bar" accessibilityRole="search" style={[styles.bar, elevation.composer]}>
      <Icon name="search" size={sizes.iconSm} color={inkHint} />
      <AppTextInput
        testID="in-chat-search-input"
        style={styles.input}
        value={query}
        onChangeText={onChangeQuery}
        placeholder={t('Search in this chat…')}
        accessibilityLabel={t('Search in chat')}
        autoFocus
        autoCapitalize="none"
        autoCorrect={false}
        returnKeyType="search"
        submitBehavior="submit"
        onSubmitEditing={() => hasMatches && onNext()}
      />
      {query.trim() !== '' && (
        <AppText
          testID="in-chat-search-count"
          variant="caption"
          tone="inkSecondary"
          aria-live="polite"
          style={tabularNums}
        >
          {hasMatches ? `${matchIndex + 1} / ${matchCount}` : '0 / 0'}
        </AppText>
      )}
      <View style={styles.buttons}>
        <BarButton
          testID="in-chat-search-prev"
          icon="chevronDown"
          upwards
          label={t('Previous match')}
          disabled={!hasMatches}
          onPress={onPrev}
        />
        <BarButton
          testID="in-chat-search-next"
          icon="chevronDown"
          label={t('Next match')}
          disabled={!hasMatches}
          onPress={onNext}
        />
        <BarButton testID="in-chat-search-close" icon="close" label={t('Close')} onPress={onClose} />
      </View>
    </View>
  )
}

interface BarButtonProps {
  testID: string
  icon: IconName
  /**
   * Turns the whole button by 180 degrees, so that `chevronDown` serves for both directions.
   */
  upwards?: boolean
  label: string
  /**
   * Left out for the close button, which therefore works with or without matches.
   */
  disabled?: boolean
  onPress: () => void
}

/**
 * The touch area is extended only above and below. The buttons stand side by side without a gap,
 * so extending it sideways would make neighbours overlap.
 */
function BarButton({ testID, icon, upwards = false, label, disabled = false, onPress }: BarButtonProps) {
  const styles = useStyles()
  return (
    <Pressable
      testID={testID}
      role="button"
      aria-label={label}
      aria-disabled={disabled}
      disabled={disabled}
      hitSlop={{ top: space.md, bottom: space.md }}
      onPress={() => {
        // The haptic call comes before the handler, which may remove the bar, as closing does. A
        // disabled button runs neither.
        haptics.selection()
        onPress()
      }}
      style={({ pressed }) => [
        styles.button,
        pressed && styles.pressed,
        disabled && styles.disabled,
        upwards && styles.upwards,
      ]}
    >
      <Icon name={icon} size={sizes.iconSm} />
    </Pressable>
  )
}

/**
 * `minWidth: 0` on the input lets it shrink below its natural width in a browser, which leaves
 * room for the counter and the buttons on a narrow screen. The bar's height is only a minimum, so
 * larger text can make it grow.
 */
const useStyles = themedStyles(colors => ({
  bar: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.md,
    minHeight: sizes.touch,
    paddingLeft: space.xl,
    paddingRight: space.xs,
    borderRadius: radii.pill,
    backgroundColor: colors.panel,
  },
  input: {
    flex: 1,
    minWidth: 0,
    paddingVertical: space.md,
    // Browsers would draw a focus outline inside the bar. The caret is enough to show the focus.
    outlineStyle: 'solid',
    outlineWidth: 0,
  },
  buttons: { flexDirection: 'row' },
  button: { ...centeredSquareStyle(36), borderRadius: radii.pill },
  pressed: { backgroundColor: colors.fillHover },
  disabled: { opacity: 0.35 },
  upwards: { transform: [{ rotate: '180deg' }] },
}))
