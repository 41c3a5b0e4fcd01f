// The platform's switch in the app's colors.
import { Switch, type SwitchProps } from 'react-native'
import { wasLastTouchRejected } from '@/ui/consent/accidentalTapFilter'
import { useColors, useScheme } from '@/ui/theme/theme'

export type TarnSwitchProps = Pick<
  SwitchProps,
  'value' | 'onValueChange' | 'disabled' | 'accessibilityLabel' | 'accessibilityHint' | 'style' | 'testID'
>

export function TarnSwitch({ onValueChange, ...props }: TarnSwitchProps) {
  const colors = useColors()
  const activeColor = useScheme() === 'dark' ? colors.accent : colors.ink
  return (
    <Switch
      {...props}
      // Ignore the change if the touch was rejected. The system then moves the switch back, because its value stays the
      // same.
      onValueChange={value => {
        if (!wasLastTouchRejected()) onValueChange?.(value)
      }}
      trackColor={{ false: colors.fillActive, true: activeColor }}
      thumbColor={colors.onColor}
      ios_backgroundColor={colors.fillActive}
    />
  )
}
