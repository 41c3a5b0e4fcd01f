// Upload progress as a ring that fills clockwise from the top.
import { View } from 'react-native'
import { t } from '@/i18n'
import { Circle, Svg } from '@/platform/svg'
import { useColors } from '@/ui/theme/theme'

/** Lengths of the filled part and the gap, for `strokeDasharray`. */
export function ringDash(radius: number, progressRatio: number): [drawn: number, gap: number] {
  // A radius of 10 gives a circumference of about 62.8; at a progress of 0.25 about 15.7 of it is
  // drawn and 47.1 is gap.
  const circumference = 2 * Math.PI * radius
  // Progress below 0 counts as empty and above 1 as full. Without the limits one of the two
  // lengths would turn negative, which a dash pattern doesn't allow.
  const drawn = circumference * Math.min(1, Math.max(0, progressRatio))
  return [drawn, circumference - drawn]
}

export function UploadRing({
  size,
  progress,
  stroke = 3,
}: {
  size: number
  progress: number
  stroke?: number
}) {
  const colors = useColors()
  // A stroke lies half on either side of its path, so the radius gives up half of it. With size 24
  // and stroke 3 the radius is 10.5, and the outer edge reaches 12, just inside the box.
  const radius = (size - stroke) / 2
  const circle = { cx: size / 2, cy: size / 2, r: radius, strokeWidth: stroke, fill: 'none' }
  return (
    <View
      role="progressbar"
      aria-label={t('Uploading')}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={Math.round(100 * progress)}
    >
      <Svg width={size} height={size}>
        <Circle {...circle} stroke={colors.stroke} />
        <Circle
          {...circle}
          stroke={colors.accent}
          strokeLinecap="round"
          strokeDasharray={ringDash(radius, progress)}
          transform={`rotate(-90 ${size / 2} ${size / 2})`}
        />
      </Svg>
    </View>
  )
}
