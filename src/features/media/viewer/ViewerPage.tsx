// One picture, as large as the screen and what stands over it allow.
import { type ReactNode, useState } from 'react'
import { Pressable, View } from 'react-native'
import { useT } from '@/i18n'
import Animated, { useAnimatedStyle } from '@/platform/motion'
import { PinchPage } from '@/ui/gestures/PinchPage'
import { RemoteImage } from '../RemoteImage'
import { fitted, keptClear, type Rect, type Size } from './placement'
import type { GlidingRoom } from './useClearRoom'
import { usePreviewSource } from './usePreviewSource'
import type { ViewedPicture } from './versions'

interface ViewerPageProps {
  picture: ViewedPicture
  page: Size
  /** Nothing stands over the picture there. */
  room: GlidingRoom
  /** The picture's own, once it is known. */
  size: Size | undefined
  onSize: (fileId: string, size: Size) => void
  /** It is being painted over. */
  disabled: boolean
  onToggleChrome: () => void
  onSwipeDownClose: () => void
  /** What lies over the picture. */
  children?: ReactNode
}

export function ViewerPage(props: ViewerPageProps) {
  const { picture, page, room, size, onSize, disabled, onToggleChrome, onSwipeDownClose, children } = props
  const { file } = picture
  const t = useT()
  const preview = usePreviewSource(picture)
  const shown = size && fitted(size, page)
  const [isDrawn, setDrawn] = useState(false)
  const style = useAnimatedStyle(() => {
    if (!shown) return { transform: [{ translateX: 0 }, { translateY: 0 }, { scale: 1 }] }
    const [top, bottom, left, right] = [room.top.get(), room.bottom.get(), room.left.get(), room.right.get()]
    const clear = keptClear(shown, { top, bottom, left, right })
    const across = clear.left + clear.width / 2 - page.width / 2
    const down = clear.top + clear.height / 2 - page.height / 2
    return {
      transform: [{ translateX: across }, { translateY: down }, { scale: clear.height / shown.height }],
    }
  })
  return (
    <Animated.View style={[page, style]}>
      <PinchPage {...page} content={shown} disabled={disabled} onSwipeDownClose={onSwipeDownClose}>
        <Pressable
          role="button"
          // While there is no picture, VoiceOver has to get to "Retry" in it.
          accessible={size !== undefined}
          aria-label={t('Show or hide the controls')}
          disabled={disabled}
          style={page}
          onPress={onToggleChrome}
        >
          {shown && isDrawn && <View style={behind(shown)} />}
          <RemoteImage
            {...(preview ? { directSource: preview } : { mediaRef: file.ref })}
            label={file.name}
            style={page}
            resizeMode="contain"
            variant="viewer"
            onSize={(width, height) => {
              setDrawn(true)
              onSize(file.id, { width, height })
            }}
          />
          {shown && children && (
            <View style={{ position: 'absolute', pointerEvents: 'none', ...shown }}>{children}</View>
          )}
        </Pressable>
      </PinchPage>
    </Animated.View>
  )
}

/** Where a picture is clear, black ink and white ink are both seen on this. Behind others, no edge of it shows. */
const behind = ({ left, top, width, height }: Rect) =>
  ({
    position: 'absolute',
    left: left + 1,
    top: top + 1,
    width: width - 2,
    height: height - 2,
    backgroundColor: '#767676',
  }) as const
