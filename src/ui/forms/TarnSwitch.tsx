// The platform's switch in the app's colours.
import { Switch, type SwitchProps } from 'react-native'
import { wasLastTouchRejected } from '@/ui/consent/touchHandlers'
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
      // The system moves it under any finger; without a new value it goes back.
      onValueChange={value => {
        if (!wasLastTouchRejected()) onValueChange?.(value)
      }}
      trackColor={{ false: colors.fillActive, true: activeColor }}
      thumbColor={colors.onColor}
      ios_backgroundColor={colors.fillActive}
    />
  )
}
