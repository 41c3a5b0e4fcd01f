// What fills a settings page besides its rows.
import { Children, Fragment, type ReactNode } from 'react'
import { Pressable, type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native'
import { RowBoundary } from '@/ui/faults/FaultRow'
import { Icon, type IconName } from '@/ui/icons/Icon'
import { AppText } from '@/ui/text/AppText'
import { textColor } from '@/ui/text/textColor'
import { RADIUS_CURVE, radii, sizes, space, themedStyles, useColors } from '@/ui/theme/theme'

export function SettingsHeading({ children, first = false }: { children: string; first?: boolean }) {
  return (
    <AppText
      variant="captionMedium"
      tone="inkHint"
      accessibilityRole="header"
      style={{ marginTop: first ? space.md : space.xxl, marginBottom: space.md, marginLeft: space.lg }}
    >
      {children}
    </AppText>
  )
}

export interface SettingsCardProps {
  children?: ReactNode
  /** Where dividers begin: past the icons of its rows, unless given. */
  inset?: number
  style?: StyleProp<ViewStyle>
}

export function SettingsCard({ children, inset = 40, style }: SettingsCardProps) {
  const styles = useStyles()
  return (
    <View style={[styles.card, style]}>
      {Children.toArray(children).map((row, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the rows carry their own keys
        <Fragment key={index}>
          {index > 0 && <View style={[styles.divider, { marginLeft: inset }]} />}
          <RowBoundary>{row}</RowBoundary>
        </Fragment>
      ))}
    </View>
  )
}

export function SettingsNote({ children, tone }: { children: ReactNode; tone?: 'error' }) {
  return (
    <AppText
      variant="caption"
      tone={tone === 'error' ? 'deletions' : 'inkSecondary'}
      style={{ marginTop: space.md, marginHorizontal: space.lg }}
    >
      {children}
    </AppText>
  )
}

export interface SettingsChoiceRowProps {
  label: string
  hint?: string
  icon?: IconName
  selected?: boolean
  /** The choice has a price that the user should see. */
  warns?: boolean
  onPress: () => void
}

export function SettingsChoiceRow({
  label,
  hint,
  icon,
  selected = false,
  warns = false,
  onPress,
}: SettingsChoiceRowProps) {
  const styles = useStyles()
  const colors = useColors()
  const tone = warns ? 'warning' : 'ink'
  return (
    <Pressable
      role="radio"
      aria-label={label}
      aria-checked={selected}
      onPress={onPress}
      style={({ pressed }) => [styles.choice, pressed && styles.dimmed]}
    >
      {icon && (
        <View style={styles.choiceIcon}>
          <Icon name={icon} size={18} color={colors[tone]} />
        </View>
      )}
      <View style={styles.choiceTexts}>
        <AppText tone={tone}>{label}</AppText>
        {hint ? (
          <AppText variant="secondary" tone="inkSecondary">
            {hint}
          </AppText>
        ) : null}
      </View>
      {selected && <Icon name="check" size={18} color={colors.accent} />}
    </Pressable>
  )
}

export interface SettingsButtonProps {
  label: string
  icon?: IconName
  onPress: () => void
  tone?: 'primary' | 'destructive'
  disabled?: boolean
}

export function SettingsButton({ label, icon, onPress, tone, disabled = false }: SettingsButtonProps) {
  const styles = useStyles()
  const colors = useColors()
  const content = tone === 'primary' ? 'paper' : tone === 'destructive' ? 'deletions' : 'ink'
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={label}
      disabled={disabled}
      onPress={onPress}
      style={({ pressed }) => [
        styles.button,
        tone === 'primary' && styles.primary,
        (pressed || disabled) && styles.dimmed,
      ]}
    >
      {icon && <Icon name={icon} size={18} color={textColor(colors, content)} />}
      <AppText variant="uiMedium" tone={content}>
        {label}
      </AppText>
    </Pressable>
  )
}

const useStyles = themedStyles(colors => ({
  card: {
    paddingHorizontal: 10,
    paddingVertical: space.xs,
    borderWidth: StyleSheet.hairlineWidth,
    borderColor: colors.hairline,
    borderRadius: radii.popover,
    backgroundColor: colors.panel,
    ...RADIUS_CURVE,
  },
  divider: { height: StyleSheet.hairlineWidth, backgroundColor: colors.hairline },
  dimmed: { opacity: 0.68 },
  choice: {
    flexDirection: 'row',
    alignItems: 'center',
    minHeight: sizes.row,
    paddingVertical: 10,
    paddingHorizontal: space.sm,
  },
  choiceIcon: { width: 30, marginRight: space.xs, alignItems: 'center' },
  choiceTexts: { flex: 1, marginRight: space.md, gap: 2 },
  button: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: space.md,
    minHeight: sizes.touch + 4,
    marginTop: space.xxl,
    borderWidth: StyleSheet.hairlineWidth,
    borderColor: colors.hairline,
    borderRadius: radii.control,
    backgroundColor: colors.panel,
    ...RADIUS_CURVE,
  },
  primary: { backgroundColor: colors.ink, borderColor: colors.ink },
}))
