// A row that turns something on or off, wherever it is pressed.
import { Pressable } from 'react-native'
import { TarnSwitch } from '@/ui/forms/TarnSwitch'
import { SettingsRow, type SettingsRowProps } from './SettingsPage'

interface SettingsSwitchRowProps extends Pick<SettingsRowProps, 'icon' | 'label'> {
  value: boolean
  onChange: (on: boolean) => void
}

export function SettingsSwitchRow({ value, onChange, ...row }: SettingsSwitchRowProps) {
  return (
    // Only the switch is spoken and focused: a second control of the same name would say nothing new.
    <Pressable accessible={false} tabIndex={-1} onPress={() => onChange(!value)}>
      <SettingsRow
        {...row}
        accessory={<TarnSwitch accessibilityLabel={row.label} value={value} onValueChange={onChange} />}
      />
    </Pressable>
  )
}
