// Shows one image, as large as the screen and the controls allow.
import { type ReactNode, useState } from 'react'
import { Pressable, View } from 'react-native'
import { useT } from '@/i18n'
import Animated, { useAnimatedStyle } from '@/platform/motion'
import { PinchPage } from '@/ui/gestures/PinchPage'
import { RemoteImage } from '../RemoteImage'
import { fitInside, moveIntoVisibleArea, type Rect, type Size } from './imagePlacement'
import type { PictureInViewer } from './pictureVersions'
import { usePreviewSource } from './usePreviewSource'
import type { AnimatedVisibleScreenArea } from './useVisibleArea'

interface ImageViewerPageProps {
  picture: PictureInViewer
  viewerSize: Size
  /** The part of the viewer that isn't covered by controls. */
  visibleArea: AnimatedVisibleScreenArea
  /** Natural size of the image. Undefined until the image has loaded. */
  size: Size | undefined
  onSize: (fileId: string, size: Size) => void
  /** True while the user is painting on the image. */
  disabled: boolean
  /** Shows or hides the controls. */
  onToggleChrome: () => void
  onSwipeDownClose: () => void
  /** Shown on top of the image. */
  children?: ReactNode
}

export function ImageViewerPage(props: ImageViewerPageProps) {
  const {
    picture,
    viewerSize,
    visibleArea,
    size,
    onSize,
    disabled,
    onToggleChrome,
    onSwipeDownClose,
    children,
  } = props
  const { file } = picture
  const t = useT()
  const preview = usePreviewSource(picture)
  const pictureRect = size && fitInside(size, viewerSize)
  const [hasLoaded, setHasLoaded] = useState(false)
  const style = useAnimatedStyle(() => {
    if (!pictureRect) return { transform: [{ translateX: 0 }, { translateY: 0 }, { scale: 1 }] }
    const [top, bottom, left, right] = [
      visibleArea.top.get(),
      visibleArea.bottom.get(),
      visibleArea.left.get(),
      visibleArea.right.get(),
    ]
    const visibleRect = moveIntoVisibleArea(pictureRect, { top, bottom, left, right })
    const offsetX = visibleRect.left + visibleRect.width / 2 - viewerSize.width / 2
    const offsetY = visibleRect.top + visibleRect.height / 2 - viewerSize.height / 2
    return {
      transform: [
        { translateX: offsetX },
        { translateY: offsetY },
        { scale: visibleRect.height / pictureRect.height },
      ],
    }
  })
  return (
    <Animated.View style={[viewerSize, style]}>
      <PinchPage
        {...viewerSize}
        content={pictureRect}
        disabled={disabled}
        onSwipeDownClose={onSwipeDownClose}
      >
        <Pressable
          role="button"
          // An accessible view hides its children from VoiceOver. Until the image has loaded, VoiceOver must be able to
          // reach the "Retry" button inside.
          accessible={size !== undefined}
          aria-label={t('Show or hide the controls')}
          disabled={disabled}
          style={viewerSize}
          onPress={onToggleChrome}
        >
          {pictureRect && hasLoaded && <View style={backdropStyle(pictureRect)} />}
          <RemoteImage
            {...(preview ? { directSource: preview } : { mediaRef: file.ref })}
            label={file.name}
            style={viewerSize}
            resizeMode="contain"
            variant="viewer"
            onSize={(width, height) => {
              setHasLoaded(true)
              onSize(file.id, { width, height })
            }}
          />
          {pictureRect && children && (
            <View style={{ position: 'absolute', pointerEvents: 'none', ...pictureRect }}>{children}</View>
          )}
        </Pressable>
      </PinchPage>
    </Animated.View>
  )
}

/**
 * Gray background for transparent images, on which both black and white lines are visible. It is slightly smaller than
 * the image, so that it never shows around an opaque one.
 */
const backdropStyle = ({ left, top, width, height }: Rect) =>
  ({
    position: 'absolute',
    left: left + 1,
    top: top + 1,
    width: width - 2,
    height: height - 2,
    backgroundColor: '#767676',
  }) as const
