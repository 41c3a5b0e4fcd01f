// A Tarnbot's face. Provisional: every Tarnbot wears the same one in its own colour, awake and without a status.
import Svg, { Circle, G, Path } from 'react-native-svg'
import {
  TARNBOT_COMPANION_EYE,
  TARNBOT_COMPANION_LEAF_LEFT,
  TARNBOT_COMPANION_LEAF_RIGHT,
  TARNBOT_COMPANION_TONES,
} from '@/ui/theme/brandGeometry'

export interface TarnbotAvatarProps {
  /** The key of its face. */
  icon?: string
  /** The name of a tone, or a colour. */
  color?: string
  /** Default 22. */
  size?: number
}

const TONES: ReadonlyMap<string, { body: string }> = new Map(Object.entries(TARNBOT_COMPANION_TONES))

export function TarnbotAvatar({ color = '', size = 22 }: TarnbotAvatarProps) {
  const tone = TONES.get(color.trim().toLowerCase())
  const isColor = /^(?:#|rgb)/i.test(color.trim())
  const body = tone?.body ?? (isColor ? color.trim() : TARNBOT_COMPANION_TONES.tarn.body)
  return (
    <Svg aria-hidden width={size} height={size} viewBox="-53 -62 106 106">
      <G fill={body} transform="translate(0 -42.8) scale(1.25)">
        <Path d="M0 0V-9.5" stroke={body} strokeWidth={3.4} strokeLinecap="round" />
        <G transform="translate(0 -9.5)">
          <Path d={TARNBOT_COMPANION_LEAF_LEFT} />
          <Path d={TARNBOT_COMPANION_LEAF_RIGHT} transform="rotate(6)" />
        </G>
      </G>
      <Circle r={44} fill={body} />
      <Path
        d="M-13.6 -9.05V6.13M13.6 -9.05V6.13"
        stroke={TARNBOT_COMPANION_EYE}
        strokeWidth={12}
        strokeLinecap="round"
      />
    </Svg>
  )
}
