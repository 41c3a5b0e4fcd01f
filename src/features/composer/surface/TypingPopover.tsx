// The panel above the field that offers what can be chosen while something is typed.
import type { ReactNode } from 'react'
import { Pressable, useWindowDimensions, View } from 'react-native'
import { useKeyboardHeight } from '@/platform/keyboard'
import { useLitRow } from '@/platform/litRow'
import { RowButton } from '@/ui/choices/RowButton'
import { haptics } from '@/ui/haptics'
import { Icon, type IconName } from '@/ui/icons/Icon'
import { ScrollView } from '@/ui/lists/ScrollView'
import { PRESSED } from '@/ui/pressed'
import { useSpokenValue } from '@/ui/spokenValue'
import { AppText } from '@/ui/text/AppText'
import {
  RADIUS_CURVE,
  radii,
  sizes,
  space,
  square,
  themedStyles,
  useColors,
  useElevation,
} from '@/ui/theme/theme'

interface TypingPopoverProps {
  icon: IconName
  title: string
  closeLabel: string
  onClose: () => void
  /** Of the list, which scrolls within itself; on a turned phone it gets less. */
  maxHeight: number
  testID: string
  children: ReactNode
}

/** Above and below the list: the page's header, the panel's own, the field and the tab bar. */
const ABOVE_AND_BELOW = 264

export function TypingPopover({
  icon,
  title,
  closeLabel,
  onClose,
  maxHeight,
  testID,
  children,
}: TypingPopoverProps) {
  const styles = useStyles()
  const { inkSecondary } = useColors()
  const room = useWindowDimensions().height - useKeyboardHeight() - ABOVE_AND_BELOW
  return (
    <View {...LEAVES_FOCUS} testID={testID} style={[styles.panel, useElevation().popover]}>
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
          style={({ pressed }) => pressed && PRESSED}
        >
          <Icon name="close" size={sizes.iconSm} color={inkSecondary} />
        </Pressable>
      </View>
      <ScrollView
        style={{ maxHeight: Math.max(sizes.touch, Math.min(maxHeight, room)), flexGrow: 0 }}
        showsVerticalScrollIndicator={false}
        keyboardShouldPersistTaps="always"
      >
        {children}
      </ScrollView>
    </View>
  )
}

/** In browsers a click would take the focus from the field. */
const LEAVES_FOCUS = { onMouseDown: (event: { preventDefault(): void }) => event.preventDefault() } as object

interface TypingRowProps {
  /** Enter takes it. */
  lit: boolean
  /** What is said of it aloud. */
  label: string
  mark: ReactNode
  title: string
  /** What the user may add to the title. */
  hint?: string
  subtitle?: string
  tag?: string | false
  testID?: string
  onPress: () => void
}

export function TypingRow(props: TypingRowProps) {
  const { lit, label, mark, title, hint, subtitle, tag, testID, onPress } = props
  const styles = useStyles()
  // The label of a command ends with its subtitle.
  const isInLabel = subtitle !== undefined && label.endsWith(subtitle)
  const spoken = useSpokenValue(isInLabel ? undefined : subtitle)
  return (
    <RowButton
      {...useLitRow(lit)}
      role="button"
      aria-label={label}
      {...spoken.row}
      testID={testID}
      onPress={() => {
        haptics.selection()
        onPress()
      }}
      light={lit ? 'fillActive' : undefined}
      style={[styles.row, lit && styles.lit]}
    >
      <View style={styles.mark}>{mark}</View>
      <View style={{ flex: 1 }}>
        <AppText numberOfLines={1}>
          {title}
          {hint ? <AppText tone="faint">{` ${hint}`}</AppText> : null}
        </AppText>
        {subtitle ? (
          <AppText {...spoken.value} variant="caption" tone="muted" numberOfLines={1}>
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
  /** Within the panel's round corners, with its words where they were. */
  lit: {
    marginHorizontal: space.md,
    paddingHorizontal: space.xl - space.md,
    borderRadius: radii.control,
    backgroundColor: colors.fillActive,
  },
  mark: { ...square(28), borderRadius: radii.control, backgroundColor: colors.fillSecondary },
  tag: {
    paddingHorizontal: space.md,
    paddingVertical: space.xxs,
    borderRadius: radii.pill,
    backgroundColor: colors.fillSecondary,
  },
}))
