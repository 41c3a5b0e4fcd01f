// A card that shows how much of each limit has been used, with optional details below. Don't confuse it with
// `UsageCard`, which contains the data of one account.
import { StyleSheet, View } from 'react-native'
import { useLanguage, useT } from '@/i18n'
import { joinAccessibilityLabel } from '@/i18n/joinAccessibilityLabel'
import {
  clampUsagePercent,
  formatUsedPercent,
  type UsageTone,
  usageToneFromUsed,
} from '@/tarn/usage/usagePercent'
import { useAccessibilityValue } from '@/ui/accessibilityValue'
import { ChoiceCard } from '@/ui/choices/ChoiceCard'
import { RowButton } from '@/ui/choices/RowButton'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { AppText } from '@/ui/text/AppText'
import { sizes, space, tabularNums, useColors } from '@/ui/theme/theme'
import { textToneForUsage, UsageMeterBar } from './UsageMeterBar'

export interface UsageMeter {
  /** Unique among all cards, because `findUpdatedMeter` searches them for the meter. */
  id: string
  label: string
  /**
   * May lie outside 0 to 100, since `MeterRow` clamps it before use.
   */
  usedPercent: number
  /** Default: derived from `usedPercent`. */
  tone?: UsageTone
  subtitle?: string
  /** Shown when the user opens the details of the meter. */
  detailLines?: readonly UsageDetailLine[]
  /**
   * Its presence turns the row into a button with a chevron. Leave it out for a meter that leads
   * nowhere, as the detail view does.
   */
  onPress?: () => void
}

export interface UsageDetailLine {
  label: string
  value: string
}

interface UsageMeterCardProps {
  /**
   * May be empty: the section with the quota resets passes only lines and a note.
   */
  meters: readonly UsageMeter[]
  lines?: readonly UsageDetailLine[]
  /**
   * An empty text is treated like null and shows nothing.
   */
  note?: string | null
}

export function UsageMeterCard({ meters, lines = [], note }: UsageMeterCardProps) {
  return (
    <ChoiceCard>
      {meters.map(meter => (
        <MeterRow key={meter.id} meter={meter} />
      ))}
      {lines.map(({ label, value }, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: two accounts of one agent may have identical lines
        <View key={index} style={[styles.row, styles.line]}>
          <AppText tone="ink" style={{ flexShrink: 1 }}>
            {label}
          </AppText>
          <AppText tone="inkSecondary" style={styles.value}>
            {value}
          </AppText>
        </View>
      ))}
      {note ? (
        <AppText variant="secondary" tone="inkSecondary" style={styles.row}>
          {note}
        </AppText>
      ) : null}
    </ChoiceCard>
  )
}

/**
 * Draws the same content either in a plain view or in a button, depending on `onPress`.
 */
function MeterRow({ meter }: { meter: UsageMeter }) {
  const t = useT()
  const { inkHint } = useColors()
  const { label, subtitle, onPress } = meter
  // The derived tone, the text and the width of the bar all come from this clamped number, so they
  // can't disagree: a reading of 130 gives a full bar and the text for 100.
  const used = clampUsagePercent(meter.usedPercent)
  // A given tone wins, even if it doesn't match the percentage.
  const tone = meter.tone ?? usageToneFromUsed(used)
  const valueText = formatUsedPercent(used, useLanguage())
  // Called with or without a subtitle, and before the early return below, because hooks must run
  // in the same order in each render. `valueProps` go to the subtitle and `rowProps` to the
  // button, so a row that can't be pressed uses only the first.
  const accessibility = useAccessibilityValue(subtitle)
  const content = (
    <>
      <View style={styles.line}>
        <AppText tone="ink" numberOfLines={1} style={{ flex: 1 }}>
          {label}
        </AppText>
        <AppText variant="secondary" tone={textToneForUsage(tone)} style={tabularNums}>
          {valueText}
        </AppText>
        {onPress && <Icon name="chevronRight" size={sizes.iconSm} color={inkHint} />}
      </View>
      <UsageMeterBar usedPercent={used} tone={tone} label={label} valueText={valueText} />
      {subtitle ? (
        <AppText {...accessibility.valueProps} variant="caption" tone="inkSecondary" numberOfLines={1}>
          {subtitle}
        </AppText>
      ) : null}
    </>
  )
  // Without a handler there is no button role, so screen readers don't announce an action that
  // does nothing.
  if (!onPress) return <View style={styles.row}>{content}</View>
  return (
    <RowButton
      role="button"
      aria-label={joinAccessibilityLabel(t, label, valueText)}
      {...accessibility.rowProps}
      onPress={() => {
        haptics.selection()
        onPress()
      }}
      style={styles.row}
    >
      {content}
    </RowButton>
  )
}

const styles = StyleSheet.create({
  row: { gap: space.md, paddingHorizontal: space.xl, paddingVertical: space.lg },
  line: { flexDirection: 'row', alignItems: 'center', gap: space.md },
  value: { flex: 1, textAlign: 'right', ...tabularNums },
})
