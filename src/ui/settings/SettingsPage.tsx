// The scrolling page of all settings-style screens, and its basic row.

import { HeaderHeightContext } from 'expo-router/react-navigation'
import {
  type ComponentRef,
  createContext,
  type ReactElement,
  type ReactNode,
  useContext,
  useRef,
} from 'react'
import { View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { RefreshControl } from '@/platform/refreshControl'
import { type AccessibilityValueProps, useAccessibilityValue } from '@/ui/accessibilityValue'
import { RowButton } from '@/ui/choices/RowButton'
import { Icon, type IconName } from '@/ui/icons/Icon'
import { KeyboardAvoidScroll } from '@/ui/keyboard/KeyboardAvoid'
import { useOnSearchChange } from '@/ui/lists/useScrollToTopOnSearch'
import { GradualFade } from '@/ui/navigation/GradualFade'
import { AppText } from '@/ui/text/AppText'
import { readableTextColor } from '@/ui/text/readableTextColor'
import {
  centeredColumnStyle,
  maxContentWidths,
  sizes,
  space,
  themedStyles,
  useColors,
} from '@/ui/theme/theme'
import { toggleProps } from '@/ui/toggleProps'
import { SETTINGS_ROW_ICON_GAP, SETTINGS_ROW_ICON_STYLE } from './SettingsKit'

/** True if the page has an opaque header. The page then starts right below the header. */
export const SettingsOpaqueHeaderContext = createContext(false)

/** Content fades out over this height where it scrolls under an opaque header. */
const FADE_BELOW_HEADER = 20

/** The centered column of a page. Also for content outside of the page's scroll view. */
export const SETTINGS_PAGE_COLUMN_STYLE = {
  ...centeredColumnStyle(maxContentWidths.page + 2 * sizes.screenPadding),
  paddingHorizontal: sizes.screenPadding,
} as const

interface SettingsPageProps {
  children?: ReactNode
  /** Replaces the padding that keeps the content below the header. */
  top?: number
  onRefresh?: () => void
  refreshing?: boolean
  /** Text of a search field outside of the page. Whenever it changes, the page scrolls to its top. */
  searchText?: string
}

export function SettingsPage({
  children,
  top,
  onRefresh,
  refreshing = false,
  searchText = '',
}: SettingsPageProps) {
  const scrollView = useRef<ComponentRef<typeof KeyboardAvoidScroll>>(null)
  useOnSearchChange(searchText, () => scrollView.current?.scrollTo({ y: 0, animated: false }))
  const colors = useColors()
  const styles = useStyles()
  const { bottom } = useSafeAreaInsets()
  const opaqueHeader = useContext(SettingsOpaqueHeaderContext)
  const headerHeight = useContext(HeaderHeightContext) ?? 0
  const page = (
    <KeyboardAvoidScroll
      ref={scrollView}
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
  /** For values that the user copies or reads out: the value is selectable and can have several lines. */
  showFullValue?: boolean
  /** For rows that are selected by a press. The state is shown as a check mark and announced by screen readers. */
  selected?: boolean
  /** Replaces the chevron, for example with a switch, a spinner or a badge. */
  accessory?: ReactNode
  /**
   * Lets screen readers announce the state that the accessory shows. Pass the result of `useAccessibilityValue` for its
   * text.
   */
  accessoryAccessibilityValue?: AccessibilityValueProps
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
  accessoryAccessibilityValue,
  destructive = false,
}: SettingsRowProps) {
  const styles = useStyles()
  const colors = useColors()
  const accessibility = useAccessibilityValue(value)
  const canTruncateValue = value !== undefined && value.length > MAX_SHORT_VALUE_LENGTH
  const tone = destructive ? 'deletions' : 'ink'
  const chevron = showChevron && onPress && <Icon name="chevronRight" size={18} color={colors.inkHint} />
  const content = (
    <>
      {icon !== undefined && (
        <View style={SETTINGS_ROW_ICON_STYLE}>
          {typeof icon === 'string' ? (
            <Icon name={icon} size={18} color={readableTextColor(colors, tone)} />
          ) : (
            icon
          )}
        </View>
      )}
      <AppText tone={tone} numberOfLines={1} style={canTruncateValue ? styles.labelOfValue : styles.label}>
        {label}
      </AppText>
      {value ? (
        <AppText
          {...accessibility.valueProps}
          variant="secondary"
          tone="inkSecondary"
          numberOfLines={showFullValue ? undefined : 1}
          // With `false`, browsers would make the text impossible to select.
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
      {...(accessoryAccessibilityValue ?? accessibility).rowProps}
      {...toggleProps(selected)}
      onPress={onPress}
      style={styles.row}
    >
      {content}
    </RowButton>
  )
}

/** Values up to this length, such as a count or a time, are never truncated. */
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
  // For the label of a row with a long value: if there isn't enough room, the value is truncated first. Don't use this
  // with a short value, because only an ellipsis would be left of it.
  labelOfValue: { flexShrink: 0, maxWidth: '72%' },
  value: { flex: 1, textAlign: 'right' },
}))
