// The faces of a room's first members, in one square.
import { View } from 'react-native'
import type { RoomMember } from '@/tarn/adapter/workspaceCatalog'
import type { StatusDotKind } from '@/tarn/tarnbots/tarnbotStatusDotsAndAlerts'
import { useColors } from '@/ui/theme/theme'
import { StatusDotBadge, TarnbotAvatar } from './TarnbotAvatar'

interface TarnbotGroupAvatarProps {
  members: readonly RoomMember[]
  /** Default 40. */
  size?: number
  /** Background color behind the avatar. Default: the color of the page. */
  cutout?: string
  /** Default "none". */
  dotStatus?: StatusDotKind
}

/** Positions for one to four faces. 0 is the left or top edge of the square, and 1 the right or bottom edge. */
const FACE_POSITIONS: readonly (readonly (readonly [left: number, top: number])[])[] = [
  [[0, 0]],
  [
    [0, 0],
    [1, 1],
  ],
  [
    [0, 0],
    [1, 0],
    [0.5, 1],
  ],
  [
    [0, 0],
    [1, 0],
    [0, 1],
    [1, 1],
  ],
]
const FACE_SHARE = 0.52

export function TarnbotGroupAvatar({
  members,
  size = 40,
  dotStatus = 'none',
  ...background
}: TarnbotGroupAvatarProps) {
  const { paper } = useColors()
  const { cutout = paper } = background
  const positions = FACE_POSITIONS[Math.min(members.length, FACE_POSITIONS.length) - 1] ?? []
  const faceSize = positions.length > 1 ? size * FACE_SHARE : size
  const freeSpace = size - faceSize
  return (
    <View aria-hidden style={{ width: size, height: size }}>
      {positions.map(([left, top], i) => {
        const member = members[i]
        return member ? (
          <View
            key={member.id}
            style={{ position: 'absolute', left: left * freeSpace, top: top * freeSpace }}
          >
            <TarnbotAvatar icon={member.icon} color={member.color} size={faceSize} cutout={cutout} />
          </View>
        ) : null
      })}
      <StatusDotBadge dot={dotStatus} {...{ size, cutout }} />
    </View>
  )
}
