// A button that requests current data, with a spinner until the data arrives.
import { ActivityIndicator, Pressable } from 'react-native'
import { Icon } from '@/ui/icons/Icon'
import { centeredSquareStyle, sizes, useColors } from '@/ui/theme/theme'

interface RefreshButtonProps {
  label: string
  busy: boolean
  onPress: () => void
  /** For use next to the data instead of in a header. */
  small?: boolean
}

export function RefreshButton({ label, busy, onPress, small = false }: RefreshButtonProps) {
  const { ink, inkSecondary } = useColors()
  return (
    <Pressable
      role="button"
      aria-label={label}
      aria-busy={busy}
      aria-disabled={busy}
      disabled={busy}
      onPress={onPress}
      style={({ pressed }) => ({ ...centeredSquareStyle(sizes.touch), opacity: pressed ? 0.7 : 1 })}
    >
      {busy ? (
        <ActivityIndicator size="small" color={inkSecondary} />
      ) : (
        <Icon name="refresh" size={small ? sizes.iconSm : sizes.icon} color={small ? inkSecondary : ink} />
      )}
    </Pressable>
  )
}
