// A picture that lies on the computer. Provisional: the phone can't fetch one yet, so its place stands for it.
import { View } from 'react-native'
import type { MediaImageProps } from '@/features/markdown/contexts'
import { Icon } from '@/ui/icons/Icon'
import { useColors } from '@/ui/theme/theme'

export type RemoteImageProps = Pick<MediaImageProps, 'mediaRef' | 'label' | 'style'> &
  Partial<MediaImageProps>

export function RemoteImage({ label, style }: RemoteImageProps) {
  const { faint, fillSecondary } = useColors()
  return (
    <View
      role="img"
      aria-label={label}
      style={[{ alignItems: 'center', justifyContent: 'center', backgroundColor: fillSecondary }, style]}
    >
      <Icon name="image" size={22} color={faint} />
    </View>
  )
}
