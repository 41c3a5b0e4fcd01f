// One picture, as large as the screen allows.
import { Pressable } from 'react-native'
import { useT } from '@/i18n'
import type { MediaFile } from '@/tarn/files/mediaRef'
import { PinchPage } from '@/ui/gestures/PinchPage'
import { RemoteImage } from '../RemoteImage'
import { usePreviewSource } from './usePreviewSource'

export interface ViewerPageProps {
  file: MediaFile
  width: number
  height: number
  onToggleChrome: () => void
  onSwipeDownClose: () => void
}

export function ViewerPage({ file, width, height, onToggleChrome, onSwipeDownClose }: ViewerPageProps) {
  const t = useT()
  const size = { width, height }
  const preview = usePreviewSource(file)
  return (
    <PinchPage {...size} onSwipeDownClose={onSwipeDownClose}>
      <Pressable
        role="button"
        aria-label={t('Show or hide the controls')}
        style={size}
        onPress={onToggleChrome}
      >
        <RemoteImage
          {...(preview ? { directSource: preview } : { mediaRef: file.ref })}
          label={file.name}
          style={size}
          resizeMode="contain"
          variant="viewer"
        />
      </Pressable>
    </PinchPage>
  )
}
