// The scrolling page of every settings-style screen, and its rows.

import { HeaderHeightContext } from 'expo-router/react-navigation'
import { createContext, type ReactElement, type ReactNode, useContext } from 'react'
import { View } from 'react-native'
import { useSafeAreaInsets } from 'react-native-safe-area-context'
import { RefreshControl } from '@/platform/refreshControl'
import { RowButton } from '@/ui/choices/RowButton'
import { Icon, type IconName } from '@/ui/icons/Icon'
import { KeyboardAvoidScroll } from '@/ui/keyboard/KeyboardAvoid'
import { GradualFade } from '@/ui/navigation/GradualFade'
import { type Spoken, useSpokenValue } from '@/ui/spokenValue'
import { AppText } from '@/ui/text/AppText'
import { textColor } from '@/ui/text/textColor'
import { inMiddle, sizes, space, themedStyles, useColors, widths } from '@/ui/theme/theme'
import { toggleState } from '@/ui/toggleState'
import { ROW_GAP, ROW_ICON } from './SettingsKit'

/** True where the header is opaque: pages then start right below it. */
export const SettingsOpaqueHeaderContext = createContext(false)

/** Content that scrolls up to an opaque header fades out over this height. */
const FADE_BELOW_HEADER = 20

/** For whatever stands on a page besides its scrolling part. */
export const PAGE_COLUMN = {
  ...inMiddle(widths.page + 2 * sizes.screenPadding),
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
        ...PAGE_COLUMN,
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
  isWhole?: boolean
  /** For one that is chosen by its press: a check mark shows it, and screen readers hear it. */
  chosen?: boolean
  /** Takes the place of the chevron: a switch, a spinner, a badge. */
  accessory?: ReactNode
  /** For an accessory that shows the row's state: what `useSpokenValue` returned for its text. */
  spokenAccessory?: Spoken
  destructive?: boolean
}

export function SettingsRow({
  label,
  icon,
  value,
  valueColor,
  isWhole = false,
  onPress,
  showChevron = true,
  chosen,
  accessory,
  spokenAccessory,
  destructive = false,
}: SettingsRowProps) {
  const styles = useStyles()
  const colors = useColors()
  const spoken = useSpokenValue(value)
  const givesWay = value !== undefined && value.length > WHOLE_LETTERS
  const tone = destructive ? 'deletions' : 'ink'
  const chevron = showChevron && onPress && <Icon name="chevronRight" size={18} color={colors.inkHint} />
  const content = (
    <>
      {icon !== undefined && (
        <View style={ROW_ICON}>
          {typeof icon === 'string' ? <Icon name={icon} size={18} color={textColor(colors, tone)} /> : icon}
        </View>
      )}
      <AppText tone={tone} numberOfLines={1} style={givesWay ? styles.labelOfValue : styles.label}>
        {label}
      </AppText>
      {value ? (
        <AppText
          {...spoken.value}
          variant="secondary"
          tone="inkSecondary"
          numberOfLines={isWhole ? undefined : 1}
          // Browsers would let nobody select it if this were false.
          selectable={isWhole || undefined}
          style={[givesWay && styles.value, valueColor ? { color: valueColor } : null]}
        >
          {value}
        </AppText>
      ) : null}
      {chosen && <Icon name="check" size={18} color={colors.accent} />}
      {accessory ?? chevron}
    </>
  )
  if (!onPress) return <View style={styles.row}>{content}</View>
  return (
    <RowButton
      accessibilityRole="button"
      accessibilityLabel={label}
      {...(spokenAccessory ?? spoken).row}
      {...toggleState(chosen)}
      onPress={onPress}
      style={styles.row}
    >
      {content}
    </RowButton>
  )
}

/** A branch's name, a count or a time is read whole or not at all. */
const WHOLE_LETTERS = 10

const useStyles = themedStyles(() => ({
  page: { flex: 1 },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    minHeight: sizes.row,
    gap: ROW_GAP,
    paddingHorizontal: space.xl,
    paddingVertical: space.md,
  },
  label: { flex: 1 },
  // Where both are long, the value gives way. A short one would be nothing but dots.
  labelOfValue: { flexShrink: 0, maxWidth: '72%' },
  value: { flex: 1, textAlign: 'right' },
}))
