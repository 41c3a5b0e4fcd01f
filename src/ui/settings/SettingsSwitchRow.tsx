// A row with a switch that can be toggled by pressing anywhere on the row.
import { Pressable } from 'react-native'
import { TarnSwitch } from '@/ui/forms/TarnSwitch'
import { SettingsRow, type SettingsRowProps } from './SettingsPage'

interface SettingsSwitchRowProps extends Pick<SettingsRowProps, 'icon' | 'label'> {
  value: boolean
  onChange: (on: boolean) => void
}

export function SettingsSwitchRow({ value, onChange, ...row }: SettingsSwitchRowProps) {
  return (
    // The whole row can be pressed, but only the switch is accessible. Otherwise, screen readers would announce two
    // controls with the same name.
    <Pressable accessible={false} tabIndex={-1} onPress={() => onChange(!value)}>
      <SettingsRow
        {...row}
        accessory={<TarnSwitch accessibilityLabel={row.label} value={value} onValueChange={onChange} />}
      />
    </Pressable>
  )
}
