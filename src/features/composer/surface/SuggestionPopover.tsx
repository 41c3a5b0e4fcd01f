// The panel above the text field that shows suggestions while the user types.
import type { ReactNode } from 'react'
import { Pressable, useWindowDimensions, View } from 'react-native'
import { useHighlightedRowProps } from '@/platform/highlightedRow'
import { useKeyboardHeight } from '@/platform/keyboard'
import { useAccessibilityValue } from '@/ui/accessibilityValue'
import { RowButton } from '@/ui/choices/RowButton'
import { haptics } from '@/ui/haptics'
import { Icon, type IconName } from '@/ui/icons/Icon'
import { ScrollView } from '@/ui/lists/ScrollView'
import { PRESSED_STYLE } from '@/ui/pressedStyle'
import { AppText } from '@/ui/text/AppText'
import {
  centeredSquareStyle,
  RADIUS_CURVE,
  radii,
  sizes,
  space,
  themedStyles,
  useColors,
  useElevation,
} from '@/ui/theme/theme'

interface SuggestionPopoverProps {
  icon: IconName
  title: string
  closeLabel: string
  onClose: () => void
  /**
   * Maximum height of the scrollable list. The list is shorter if the window has less space, for example in landscape.
   */
  maxHeight: number
  testID: string
  children: ReactNode
}

/**
 * Height of everything above and below the list: the page header, the panel's header, the text field and the tab bar.
 */
const RESERVED_HEIGHT = 264

export function SuggestionPopover({
  icon,
  title,
  closeLabel,
  onClose,
  maxHeight,
  testID,
  children,
}: SuggestionPopoverProps) {
  const styles = useStyles()
  const { inkSecondary } = useColors()
  const availableHeight = useWindowDimensions().height - useKeyboardHeight() - RESERVED_HEIGHT
  return (
    <View {...KEEP_FOCUS_PROPS} testID={testID} style={[styles.panel, useElevation().popover]}>
      <View style={styles.header}>
        <Icon name={icon} size={sizes.iconSm} color={inkSecondary} />
        <AppText variant="secondary" tone="muted" numberOfLines={1} style={{ flex: 1 }}>
          {title}
        </AppText>
        <Pressable
          role="button"
          aria-label={closeLabel}
          hitSlop={12}
          onPress={onClose}
          style={({ pressed }) => pressed && PRESSED_STYLE}
        >
          <Icon name="close" size={sizes.iconSm} color={inkSecondary} />
        </Pressable>
      </View>
      <ScrollView
        style={{ maxHeight: Math.max(sizes.touch, Math.min(maxHeight, availableHeight)), flexGrow: 0 }}
        showsVerticalScrollIndicator={false}
        keyboardShouldPersistTaps="always"
      >
        {children}
      </ScrollView>
    </View>
  )
}

/** Keeps the focus in the text field when the user clicks the panel. Browsers would otherwise move the focus. */
const KEEP_FOCUS_PROPS = {
  onMouseDown: (event: { preventDefault(): void }) => event.preventDefault(),
} as object

interface SuggestionRowProps {
  /** Enter selects this row. */
  highlighted: boolean
  accessibilityLabel: string
  icon: ReactNode
  title: string
  /** The arguments that the user can add, shown after the title. */
  argumentHint?: string
  subtitle?: string
  tag?: string | false
  testID?: string
  onPress: () => void
}

export function SuggestionRow(props: SuggestionRowProps) {
  const { highlighted, accessibilityLabel, icon, title, argumentHint, subtitle, tag, testID, onPress } = props
  const styles = useStyles()
  // The accessibility label of a command already ends with its subtitle, so don't announce the subtitle again.
  const isInLabel = subtitle !== undefined && accessibilityLabel.endsWith(subtitle)
  const accessibility = useAccessibilityValue(isInLabel ? undefined : subtitle)
  return (
    <RowButton
      {...useHighlightedRowProps(highlighted)}
      role="button"
      aria-label={accessibilityLabel}
      {...accessibility.rowProps}
      testID={testID}
      onPress={() => {
        haptics.selection()
        onPress()
      }}
      highlight={highlighted ? 'fillActive' : undefined}
      style={[styles.row, highlighted && styles.highlighted]}
    >
      <View style={styles.mark}>{icon}</View>
      <View style={{ flex: 1 }}>
        <AppText numberOfLines={1}>
          {title}
          {argumentHint ? <AppText tone="faint">{` ${argumentHint}`}</AppText> : null}
        </AppText>
        {subtitle ? (
          <AppText {...accessibility.valueProps} variant="caption" tone="muted" numberOfLines={1}>
            {subtitle}
          </AppText>
        ) : null}
      </View>
      {tag ? (
        <View style={styles.tag}>
          <AppText variant="caption" tone="muted">
            {tag}
          </AppText>
        </View>
      ) : null}
    </RowButton>
  )
}

const useStyles = themedStyles(colors => ({
  panel: {
    marginHorizontal: space.lg,
    marginBottom: space.md,
    paddingVertical: space.md,
    borderRadius: radii.popover,
    backgroundColor: colors.popoverSolid,
    ...RADIUS_CURVE,
  },
  header: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.md,
    paddingHorizontal: space.xl,
    paddingBottom: space.md,
  },
  row: {
    minHeight: sizes.touch,
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.lg,
    paddingHorizontal: space.xl,
    paddingVertical: space.sm,
  },
  /**
   * The margin keeps the highlight inside the panel's rounded corners. The smaller padding keeps the text in the same
   * position.
   */
  highlighted: {
    marginHorizontal: space.md,
    paddingHorizontal: space.xl - space.md,
    borderRadius: radii.control,
    backgroundColor: colors.fillActive,
  },
  mark: { ...centeredSquareStyle(28), borderRadius: radii.control, backgroundColor: colors.fillSecondary },
  tag: {
    paddingHorizontal: space.md,
    paddingVertical: space.xxs,
    borderRadius: radii.pill,
    backgroundColor: colors.fillSecondary,
  },
}))
