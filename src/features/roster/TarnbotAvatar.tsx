// A Tarnbot's face, with a dot for its status. The avatar is hidden from screen readers, so the component around it has
// to say what it shows.
import { memo } from 'react'
import { View } from 'react-native'
import { Svg } from '@/platform/svg'
import { createMemo } from '@/tarn/memo'
import { resolveTarnbotDotStatus, type StatusDotKind } from '@/tarn/tarnbots/tarnbotStatusDotsAndAlerts'
import { useFrameToggle } from '@/ui/activity/twoFrameAnimation'
import { useReduceMotion } from '@/ui/theme/reduceMotion'
import { type Palette, useColors } from '@/ui/theme/theme'
import { drawTarnbotFace, type TarnbotFaceDrawing, type TarnbotFaceStyle } from './faces/drawTarnbotFace'

interface TarnbotAvatarProps {
  /** Key of the avatar's face, for example "tarnbot-fox". Default: the companion face. */
  icon?: string
  /** The name of a tone, or a CSS color. */
  color?: string
  /** The eyes blink for "working" and are closed for "sleeping". The dot shows other states. Default "idle". */
  status?: string
  /** Default 22. */
  size?: number
  /** Background color behind the avatar. Default: the color of the page. */
  cutout?: string
  unread?: boolean
  completedUnread?: boolean
  error?: boolean
  /** Overrides the dot that is otherwise derived from `status`, `unread`, `completedUnread` and `error`. */
  dotStatus?: StatusDotKind
  /** Leaves out the pinwheel that "kid" faces have above the head. */
  hidePinwheel?: boolean
}

export function TarnbotAvatar(props: TarnbotAvatarProps) {
  const { icon, color = '', status = 'idle', size = 22, hidePinwheel = false } = props
  const { paper } = useColors()
  const cutout = props.cutout ?? paper
  return (
    <View aria-hidden style={{ width: size, height: size }}>
      <FaceArt {...{ icon, color, size, cutout, hidePinwheel, status }} />
      <StatusDotBadge
        dot={props.dotStatus ?? resolveTarnbotDotStatus({ ...props, status })}
        {...{ size, cutout }}
      />
    </View>
  )
}

const drawingCache = createMemo<TarnbotFaceDrawing>(200)

interface FaceArtProps extends TarnbotFaceStyle {
  size: number
  status: string
}

const FaceArt = memo(function FaceArt({ size, status, ...faceStyle }: FaceArtProps) {
  const key = [faceStyle.icon, faceStyle.color, faceStyle.cutout, faceStyle.hidePinwheel].join('\n')
  const drawing = drawingCache(key, () => drawTarnbotFace(faceStyle))
  const overhang = size * (drawing.overhang ?? 0)
  return (
    <Svg width={size} height={size + overhang} viewBox={drawing.viewBox} style={{ marginTop: -overhang }}>
      {drawing.staticParts}
      <Eyes drawing={drawing} status={status} />
    </Svg>
  )
})

/** A separate component, so that a blink re-renders only the eyes. */
function Eyes({ drawing, status }: { drawing: TarnbotFaceDrawing; status: string }) {
  const { openEyes, closedEyes, sleepingEyes = closedEyes } = drawing
  const isMotionReduced = useReduceMotion()
  const isBlinking = useFrameToggle(status === 'working' && !isMotionReduced)
  if (status === 'sleeping') return sleepingEyes
  return isBlinking ? closedEyes : openEyes
}

const DOT_COLORS: Readonly<Record<Exclude<StatusDotKind, 'none'>, keyof Palette>> = {
  waiting: 'caution',
  error: 'danger',
  working: 'additions',
  completed_unread: 'accent',
  unread: 'accent',
}

interface StatusDotBadgeProps {
  dot: StatusDotKind
  /** Size of the avatar. */
  size: number
  cutout: string
}

export function StatusDotBadge({ dot, size, cutout }: StatusDotBadgeProps) {
  const colors = useColors()
  if (dot === 'none') return null
  const dotSize = size >= 40 ? 10 : Math.max(7, Math.round(size * 0.25))
  return (
    <View
      testID={`tarnbot-status-dot-${dot}`}
      style={{
        position: 'absolute',
        right: -1,
        bottom: -1,
        width: dotSize,
        height: dotSize,
        borderWidth: 2,
        borderColor: cutout,
        borderRadius: dotSize / 2,
        backgroundColor: colors[DOT_COLORS[dot]],
      }}
    />
  )
}
