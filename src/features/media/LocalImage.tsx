// Shows an image that is already on the phone. It is visible from the first frame on.
import { Image, type ImageProps } from 'expo-image'
import { Platform } from 'react-native'

interface LocalImageProps extends Pick<ImageProps, 'style' | 'contentFit' | 'onLoad' | 'onError'> {
  uri: string
  label?: string
}

export function LocalImage({ uri, label, contentFit = 'cover', ...rest }: LocalImageProps) {
  // Browsers show a new image after a short delay, but its placeholder immediately. Use the same image for both, so
  // that there is no gap.
  const webPlaceholder = Platform.OS === 'web' && { placeholder: { uri }, placeholderContentFit: contentFit }
  return (
    <Image
      {...rest}
      {...webPlaceholder}
      source={{ uri }}
      contentFit={contentFit}
      accessibilityLabel={label}
      loading="eager"
    />
  )
}
