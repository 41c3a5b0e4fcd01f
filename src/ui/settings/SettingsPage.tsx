// The scrolling page of every settings-style screen, and its rows.

import { HeaderHeightContext } from 'expo-router/react-navigation'
import { createContext, type ReactElement, type ReactNode, useContext } from 'react'
import { View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { RefreshControl } from '@/platform/refreshControl'
import { type AccessibilityValueProps, useAccessibilityValue } from '@/ui/accessibilityValue'
import { RowButton } from '@/ui/choices/RowButton'
import { Icon, type IconName } from '@/ui/icons/Icon'
import { KeyboardAvoidScroll } from '@/ui/keyboard/KeyboardAvoid'
import { GradualFade } from '@/ui/navigation/GradualFade'
import { AppText } from '@/ui/text/AppText'
import { textColor } from '@/ui/text/textColor'
import { centeredColumnStyle, sizes, space, themedStyles, useColors, widths } from '@/ui/theme/theme'
import { toggleProps } from '@/ui/toggleProps'
import { SETTINGS_ROW_ICON_GAP, SETTINGS_ROW_ICON_STYLE } from './SettingsKit'

/** True where the header is opaque: pages then start right below it. */
export const SettingsOpaqueHeaderContext = createContext(false)

/** Content that scrolls up to an opaque header fades out over this height. */
const FADE_BELOW_HEADER = 20

/** For whatever stands on a page besides its scrolling part. */
export const SETTINGS_PAGE_COLUMN_STYLE = {
  ...centeredColumnStyle(widths.page + 2 * sizes.screenPadding),
  paddingHorizontal: sizes.screenPadding,
} as const

interface SettingsPageProps {
  children?: ReactNode
  /** Replaces the space that the header asks for. */
  top?: number
  onRefresh?: () => void
  refreshing?: boolean
}

export function SettingsPage({ children, top, onRefresh, refreshing = false }: SettingsPageProps) {
  const colors = useColors()
  const styles = useStyles()
  const { bottom } = useSafeAreaInsets()
  const opaqueHeader = useContext(SettingsOpaqueHeaderContext)
  const headerHeight = useContext(HeaderHeightContext) ?? 0
  const page = (
    <KeyboardAvoidScroll
      style={styles.page}
      contentContainerStyle={{
        ...SETTINGS_PAGE_COLUMN_STYLE,
        paddingTop: top ?? (opaqueHeader ? FADE_BELOW_HEADER : headerHeight + space.lg),
        paddingBottom: bottom + 40,
      }}
      showsVerticalScrollIndicator={false}
      contentInsetAdjustmentBehavior="never"
      refreshControl={
        onRefresh && (
          <RefreshControl
            refreshing={refreshing}
            onRefresh={onRefresh}
            tintColor={colors.muted}
            colors={[colors.muted]}
          />
        )
      }
    >
      {children}
    </KeyboardAvoidScroll>
  )
  if (!opaqueHeader) return page
  return (
    <View style={styles.page}>
      {page}
      <GradualFade edge="top" height={FADE_BELOW_HEADER} color={colors.paper} />
    </View>
  )
}

export interface SettingsRowProps {
  label: string
  icon?: IconName | ReactElement
  value?: string
  valueColor?: string
  onPress?: () => void
  showChevron?: boolean
  /** The value is there to be copied or read out: it takes as many lines as it needs. */
  showFullValue?: boolean
  /** For one that is chosen by its press: a check mark shows it, and screen readers hear it. */
  selected?: boolean
  /** Takes the place of the chevron: a switch, a spinner, a badge. */
  accessory?: ReactNode
  /** For an accessory that shows the row's state: what `useAccessibilityValue` returned for its text. */
  spokenAccessory?: AccessibilityValueProps
  destructive?: boolean
}

export function SettingsRow({
  label,
  icon,
  value,
  valueColor,
  showFullValue = false,
  onPress,
  showChevron = true,
  selected,
  accessory,
  spokenAccessory,
  destructive = false,
}: SettingsRowProps) {
  const styles = useStyles()
  const colors = useColors()
  const accessibilityValue = useAccessibilityValue(value)
  const canTruncateValue = value !== undefined && value.length > MAX_SHORT_VALUE_LENGTH
  const tone = destructive ? 'deletions' : 'ink'
  const chevron = showChevron && onPress && <Icon name="chevronRight" size={18} color={colors.inkHint} />
  const content = (
    <>
      {icon !== undefined && (
        <View style={SETTINGS_ROW_ICON_STYLE}>
          {typeof icon === 'string' ? <Icon name={icon} size={18} color={textColor(colors, tone)} /> : icon}
        </View>
      )}
      <AppText tone={tone} numberOfLines={1} style={canTruncateValue ? styles.labelOfValue : styles.label}>
        {label}
      </AppText>
      {value ? (
        <AppText
          {...accessibilityValue.valueProps}
          variant="secondary"
          tone="inkSecondary"
          numberOfLines={showFullValue ? undefined : 1}
          // Browsers would let nobody select it if this were false.
          selectable={showFullValue || undefined}
          style={[canTruncateValue && styles.value, valueColor ? { color: valueColor } : null]}
        >
          {value}
        </AppText>
      ) : null}
      {selected && <Icon name="check" size={18} color={colors.accent} />}
      {accessory ?? chevron}
    </>
  )
  if (!onPress) return <View style={styles.row}>{content}</View>
  return (
    <RowButton
      accessibilityRole="button"
      accessibilityLabel={label}
      {...(spokenAccessory ?? accessibilityValue).rowProps}
      {...toggleProps(selected)}
      onPress={onPress}
      style={styles.row}
    >
      {content}
    </RowButton>
  )
}

/** A branch's name, a count or a time is read whole or not at all. */
const MAX_SHORT_VALUE_LENGTH = 10

const useStyles = themedStyles(() => ({
  page: { flex: 1 },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    minHeight: sizes.row,
    gap: SETTINGS_ROW_ICON_GAP,
    paddingHorizontal: space.xl,
    paddingVertical: space.md,
  },
  label: { flex: 1 },
  // Where both are long, the value gives way. A short one would be nothing but dots.
  labelOfValue: { flexShrink: 0, maxWidth: '72%' },
  value: { flex: 1, textAlign: 'right' },
}))
