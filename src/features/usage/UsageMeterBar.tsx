// A bar that shows how much of a limit has been used. Its color shows how urgent that is.
import { View } from 'react-native'
import type { UsageTone } from '@/tarn/usage/usagePercent'
import { type Palette, radii, useColors, withAlpha } from '@/ui/theme/theme'

/** The palette color of each tone. */
const TONE_COLORS = {
  danger: 'danger',
  warning: 'warning',
  healthy: 'accent',
} as const satisfies Record<UsageTone, keyof Palette>

/** The tone of text next to the bar. It stays neutral until the usage is high. */
export const textToneForUsage = (usageTone: UsageTone) =>
  usageTone === 'healthy' ? 'inkSecondary' : TONE_COLORS[usageTone]

interface UsageMeterBarProps {
  /** A whole number from 0 to 100. */
  usedPercent: number
  tone: UsageTone
  label: string
  /** The percentage as text, for screen readers. */
  valueText: string
}

export function UsageMeterBar({ usedPercent, tone, label, valueText }: UsageMeterBarProps) {
  const color = useColors()[TONE_COLORS[tone]]
  return (
    <View
      role="progressbar"
      aria-label={label}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={usedPercent}
      aria-valuetext={valueText}
      style={{
        height: 4,
        overflow: 'hidden',
        borderRadius: radii.pill,
        backgroundColor: withAlpha(color, 0.16),
      }}
    >
      <View
        style={{
          width: `${usedPercent}%`,
          height: '100%',
          borderRadius: radii.pill,
          backgroundColor: color,
        }}
      />
    </View>
  )
}
