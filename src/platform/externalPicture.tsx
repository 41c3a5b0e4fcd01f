// A picture from another server, which is loaded only if the user asks for it.
import { Image, type ImageStyle } from 'expo-image'
import type { StyleProp } from 'react-native'

export interface ExternalPictureProps {
  uri: string
  style: StyleProp<ImageStyle>
  /** Default "cover". */
  resizeMode?: 'cover' | 'contain'
  onSize(width: number, height: number): void
  onError(): void
}

export function ExternalPicture({ uri, style, resizeMode = 'cover', onSize, onError }: ExternalPictureProps) {
  return (
    <Image
      source={uri}
      style={style}
      contentFit={resizeMode}
      onLoad={({ source: { width, height } }) => onSize(width, height)}
      onError={onError}
    />
  )
}
