// Headings, cards, notes and buttons of settings pages. The basic row is `SettingsRow` in SettingsPage.tsx.
import type { ReactNode } from 'react'
import { Pressable, StyleSheet, View } from 'react-native'
import { useAccessibilityValue } from '@/ui/accessibilityValue'
import { ChoiceCard, type ChoiceCardProps } from '@/ui/choices/ChoiceCard'
import { RowButton } from '@/ui/choices/RowButton'
import { Icon, type IconName } from '@/ui/icons/Icon'
import { AppText } from '@/ui/text/AppText'
import { readableTextColor } from '@/ui/text/readableTextColor'
import { panelBoxStyle, radii, sizes, space, themedStyles, useColors } from '@/ui/theme/theme'

export function SettingsHeading({ children, first = false }: { children: string; first?: boolean }) {
  return (
    <AppText
      variant="captionMedium"
      tone="inkSecondary"
      accessibilityRole="header"
      style={{ marginTop: first ? space.md : space.xxl, marginBottom: space.md, marginLeft: space.xl }}
    >
      {children}
    </AppText>
  )
}

/** The box of the icon at the start of a row, and the gap between the icon and the label. */
export const SETTINGS_ROW_ICON_STYLE = { width: sizes.iconLg, alignItems: 'center' } as const
export const SETTINGS_ROW_ICON_GAP = space.lg

/**
 * A card for settings rows. By default, the lines between the rows start at the same position as the labels of rows
 * with icons.
 */
export function SettingsCard({
  inset = space.xl + SETTINGS_ROW_ICON_STYLE.width + SETTINGS_ROW_ICON_GAP,
  ...card
}: ChoiceCardProps) {
  return <ChoiceCard inset={inset} {...card} />
}

export function SettingsNote({ children, tone }: { children: ReactNode; tone?: 'error' }) {
  return (
    <AppText
      variant="caption"
      tone={tone === 'error' ? 'deletions' : 'inkSecondary'}
      style={{ marginTop: space.md, marginHorizontal: space.xl }}
    >
      {children}
    </AppText>
  )
}

interface SettingsChoiceRowProps {
  label: string
  hint?: string
  icon?: IconName
  selected?: boolean
  /** Shows the option in the warning color, because it has a cost or risk. */
  warns?: boolean
  onPress: () => void
}

/** Like `RadioRow`, in the style of settings pages and with a hint of any length. */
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
  const hintAccessibility = useAccessibilityValue(hint)
  return (
    <RowButton
      role="radio"
      aria-label={label}
      {...hintAccessibility.rowProps}
      aria-checked={selected}
      onPress={onPress}
      style={styles.choice}
    >
      {icon && (
        <View style={SETTINGS_ROW_ICON_STYLE}>
          <Icon name={icon} size={18} color={colors[tone]} />
        </View>
      )}
      <View style={styles.choiceTexts}>
        <AppText tone={tone}>{label}</AppText>
        {hint ? (
          <AppText {...hintAccessibility.valueProps} variant="secondary" tone="inkSecondary">
            {hint}
          </AppText>
        ) : null}
      </View>
      {selected && <Icon name="check" size={18} color={colors.accent} />}
    </RowButton>
  )
}

interface SettingsButtonProps {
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
      {icon && <Icon name={icon} size={18} color={readableTextColor(colors, content)} />}
      <AppText variant="uiMedium" tone={content}>
        {label}
      </AppText>
    </Pressable>
  )
}

const useStyles = themedStyles(colors => ({
  dimmed: { opacity: 0.68 },
  choice: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: SETTINGS_ROW_ICON_GAP,
    minHeight: sizes.row,
    paddingVertical: 10,
    paddingHorizontal: space.xl,
  },
  choiceTexts: { flex: 1, gap: 2 },
  button: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: space.md,
    minHeight: sizes.touch + 4,
    marginTop: space.xxl,
    ...panelBoxStyle(colors, radii.cardGroup),
    borderWidth: StyleSheet.hairlineWidth,
  },
  primary: { backgroundColor: colors.ink, borderColor: colors.ink },
}))
