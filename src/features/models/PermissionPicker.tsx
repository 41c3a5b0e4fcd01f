// Lets the user choose what an agent may do without asking.
import { View } from 'react-native'
import { type AccessMode, accessMode, accessModes } from '@/features/sessions/choice/agentAccessModes'
import { useLanguage, useT } from '@/i18n'
import { ChoiceCard } from '@/ui/choices/ChoiceCard'
import { RadioRow } from '@/ui/choices/RadioRow'
import { Icon } from '@/ui/icons/Icon'
import { centeredSquareStyle, radii, sizes, themedStyles, useColors, withAlpha } from '@/ui/theme/theme'

interface PermissionPickerProps {
  /** Runtime mode of the agent: what it may do without asking. Nothing is selected until the mode is known. */
  value?: string | null
  /** Also called if the user taps the current mode. */
  onChoose: (mode: AccessMode) => void
  testID?: string
}

/**
 * The picker keeps no selection of its own. A tap only reports the mode, and the mark moves once
 * the owner passes a new `value`, so a choice that the owner turns down leaves the old row
 * checked.
 */
export function PermissionPicker({ value, onChoose, testID }: PermissionPickerProps) {
  const t = useT()
  const language = useLanguage()
  // The runtime value is first resolved to one of the listed modes, so that ids can be compared.
  // An empty string counts as unknown, like null, and then no row is checked.
  const current = value ? accessMode(value, language).id : null
  return (
    <ChoiceCard radio label={t('Permissions')} testID={testID}>
      {accessModes(language).map(mode => (
        <RadioRow
          key={mode.id}
          label={mode.label}
          icon={<Badge mode={mode} checked={mode.id === current} />}
          warns={mode.destructive}
          checked={mode.id === current}
          onPress={() => onChoose(mode)}
          testID={`permission-option-${mode.id}`}
        />
      ))}
    </ChoiceCard>
  )
}

function Badge({ mode, checked }: { mode: AccessMode; checked: boolean }) {
  const styles = useStyles()
  const { warning, accent, inkSecondary } = useColors()
  // Destructive comes before checked: such a mode keeps the warning color even when it is
  // selected, and only a checked harmless mode gets the accent. The background below follows the
  // same order, so icon and tint match.
  const color = mode.destructive ? warning : checked ? accent : inkSecondary
  return (
    <View style={[styles.badge, mode.destructive ? styles.warning : checked && styles.current]}>
      <Icon name={mode.icon} size={sizes.iconSm + 2} color={color} />
    </View>
  )
}

const BADGE_SIZE = 34
const TINT_OPACITY = 0.14

/**
 * `current` and `warning` replace only the background of `badge`, which works because they come
 * after it in the style array.
 */
const useStyles = themedStyles(colors => ({
  badge: {
    ...centeredSquareStyle(BADGE_SIZE),
    borderRadius: radii.pill,
    backgroundColor: colors.fillSecondary,
  },
  current: { backgroundColor: withAlpha(colors.accent, TINT_OPACITY) },
  warning: { backgroundColor: withAlpha(colors.warning, TINT_OPACITY) },
}))
