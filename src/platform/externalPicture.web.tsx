// The app's Content Security Policy blocks pictures from other servers, so that no reply can load them. If the user
// asks for such a picture, it is shown in an iframe without access to the app.
import { addressPart } from '@tarn/shared/addressPart'
import { useEffect, useRef } from 'react'
import { View } from 'react-native'
import type { ExternalPictureProps } from './externalPicture'

export function ExternalPicture({ uri, style, resizeMode = 'cover', onSize, onError }: ExternalPictureProps) {
  const frame = useRef<HTMLIFrameElement>(null)
  useEffect(() => {
    const onMessage = ({ source, data }: MessageEvent) => {
      if (!frame.current || source !== frame.current.contentWindow || !Array.isArray(data)) return
      const [width, height] = data.map(Number)
      if (width && height) onSize(width, height)
      else onError()
    }
    window.addEventListener('message', onMessage)
    return () => window.removeEventListener('message', onMessage)
  }, [onSize, onError])
  return (
    <View style={[style, { overflow: 'hidden' }]}>
      <iframe
        ref={frame}
        title={uri}
        tabIndex={-1}
        src={`/picture.html#${resizeMode},${addressPart(uri)}`}
        sandbox="allow-scripts"
        referrerPolicy="no-referrer"
        // Taps are handled by the button around the picture.
        style={{ width: '100%', height: '100%', border: 0, pointerEvents: 'none' }}
      />
    </View>
  )
}
