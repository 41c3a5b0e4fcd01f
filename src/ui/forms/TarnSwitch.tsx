// The platform's switch in the app's colours.
import { Switch, type SwitchProps } from 'react-native'
import { useColors, useScheme } from '@/ui/theme/theme'

export type TarnSwitchProps = Pick<
  SwitchProps,
  'value' | 'onValueChange' | 'disabled' | 'accessibilityLabel' | 'accessibilityHint' | 'style' | 'testID'
>

export function TarnSwitch(props: TarnSwitchProps) {
  const colors = useColors()
  const on = useScheme() === 'dark' ? colors.accent : colors.ink
  return (
    <Switch
      {...props}
      trackColor={{ false: colors.fillActive, true: on }}
      thumbColor={colors.onColor}
      ios_backgroundColor={colors.fillActive}
    />
  )
}
