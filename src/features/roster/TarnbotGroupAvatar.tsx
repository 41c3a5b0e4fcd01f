// The faces of a room's first members, in one square.
import { View } from 'react-native'
import type { RoomMember } from '@/tarn/adapter/records'
import type { TarnbotDot } from '@/tarn/tarnbots/signals'
import { useColors } from '@/ui/theme/theme'
import { StatusDotBadge, TarnbotAvatar } from './TarnbotAvatar'

interface TarnbotGroupAvatarProps {
  members: readonly RoomMember[]
  /** Default 40. */
  size?: number
  /** The colour of the ground behind it. Default the page's. */
  cutout?: string
  /** Default "none". */
  dotStatus?: TarnbotDot
}

/** In shares of the room beside a face, by how many faces there are. */
const PLACES: readonly (readonly (readonly [left: number, top: number])[])[] = [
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
const FACE = 0.52

export function TarnbotGroupAvatar({
  members,
  size = 40,
  dotStatus = 'none',
  ...ground
}: TarnbotGroupAvatarProps) {
  const { paper } = useColors()
  const { cutout = paper } = ground
  const places = PLACES[Math.min(members.length, PLACES.length) - 1] ?? []
  const face = places.length > 1 ? size * FACE : size
  const beside = size - face
  return (
    <View aria-hidden style={{ width: size, height: size }}>
      {places.map(([left, top], i) => {
        const member = members[i]
        return member ? (
          <View key={member.id} style={{ position: 'absolute', left: left * beside, top: top * beside }}>
            <TarnbotAvatar icon={member.icon} color={member.color} size={face} cutout={cutout} />
          </View>
        ) : null
      })}
      <StatusDotBadge dot={dotStatus} {...{ size, cutout }} />
    </View>
  )
}
