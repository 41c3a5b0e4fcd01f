// The policy of the app's page lets it load pictures from nowhere else, whatever a reply says. The one that was
// asked for stands in a page of its own, which can't reach the app and tells its host nothing of it.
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
        // Taps belong to the picture's button.
        style={{ width: '100%', height: '100%', border: 0, pointerEvents: 'none' }}
      />
    </View>
  )
}
