// A row that turns something on or off, wherever it is pressed.
import { TarnSwitch } from '@/ui/forms/TarnSwitch'
import { SettingsRow, type SettingsRowProps } from '@/ui/settings/SettingsPage'

interface SwitchRowProps extends Pick<SettingsRowProps, 'icon' | 'label'> {
  value: boolean
  onChange: (on: boolean) => void
}

export function SwitchRow({ value, onChange, ...row }: SwitchRowProps) {
  return (
    <SettingsRow
      {...row}
      onPress={() => onChange(!value)}
      accessory={<TarnSwitch accessibilityLabel={row.label} value={value} onValueChange={onChange} />}
    />
  )
}
