// A bar that is filled as far as a limit is used, in the colour of how urgent that is.
import { View } from 'react-native'
import type { UsageTone } from '@/tarn/usage/usagePercent'
import { type Palette, radii, useColors, withAlpha } from '@/ui/theme/theme'

/** The palette's role for each tone. */
const TONE_COLORS = {
  danger: 'danger',
  warning: 'warning',
  healthy: 'accent',
} as const satisfies Record<UsageTone, keyof Palette>

/** For words beside the bar: quiet until there is reason to look. */
export const textToneForUsage = (usageTone: UsageTone) =>
  usageTone === 'healthy' ? 'inkSecondary' : TONE_COLORS[usageTone]

interface UsageMeterBarProps {
  /** Whole percent. */
  usedPercent: number
  tone: UsageTone
  label: string
  /** The share in words. */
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
