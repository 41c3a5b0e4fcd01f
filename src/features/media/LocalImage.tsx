// A picture that lies on the phone already: it is there with the first frame.
import { Image, type ImageProps } from 'expo-image'
import { Platform } from 'react-native'

interface LocalImageProps extends Pick<ImageProps, 'style' | 'contentFit' | 'onLoad' | 'onError'> {
  uri: string
  label?: string
}

export function LocalImage({ uri, label, contentFit = 'cover', ...rest }: LocalImageProps) {
  // Browsers draw a new source a moment later, and its stand-in at once. Being the same, it becomes the picture.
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
