// A row of a card with a label and a switch. Only the switch can be pressed, while all of a `SettingsSwitchRow` can.
import { StyleSheet, View } from 'react-native'
import { TarnSwitch } from '@/ui/forms/TarnSwitch'
import { AppText } from '@/ui/text/AppText'
import { sizes, space } from '@/ui/theme/theme'

interface SwitchRowProps {
  label: string
  value: boolean
  onChange: (on: boolean) => void
}

export function SwitchRow({ label, value, onChange }: SwitchRowProps) {
  return (
    <View style={styles.row}>
      <AppText tone="ink" numberOfLines={1} style={{ flex: 1 }}>
        {label}
      </AppText>
      <TarnSwitch accessibilityLabel={label} value={value} onValueChange={onChange} />
    </View>
  )
}

const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.lg,
    minHeight: sizes.row,
    paddingHorizontal: space.xl,
    paddingVertical: space.md,
  },
})
