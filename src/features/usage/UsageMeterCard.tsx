// A card of limits, each with how much of it is used.
import { Pressable, View } from 'react-native'
import { useLanguage } from '@/i18n'
import { clampUsagePercent, formatUsedPercent, type UsageTone, usageToneFromUsed } from '@/tarn/usage/percent'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { AppText } from '@/ui/text/AppText'
import { RADIUS_CURVE, radii, sizes, space, tabularNums, themedStyles, useColors } from '@/ui/theme/theme'
import { MeterBar, toneOfWords } from './MeterBar'

export interface UsageMeter {
  /** Unique within the card. */
  id: string
  label: string
  usedPercent: number
  /** Default what the used share says. */
  tone?: UsageTone
  subtitle?: string
  /** Lines of the meter's own page. */
  detailLines?: readonly CardLine[]
  onPress?: () => void
}

export interface CardLine {
  label: string
  value: string
}

export interface UsageMeterCardProps {
  meters: readonly UsageMeter[]
  lines?: readonly CardLine[]
  note?: string
}

export function UsageMeterCard({ meters, lines = [], note }: UsageMeterCardProps) {
  const styles = useStyles()
  return (
    <View style={styles.card}>
      {meters.map((meter, i) => (
        <View key={meter.id} style={i > 0 && styles.next}>
          <Meter meter={meter} />
        </View>
      ))}
      {lines.map(({ label, value }, i) => (
        <View key={label} style={[styles.line, (i > 0 || meters.length > 0) && styles.next]}>
          <AppText variant="secondary" tone="inkSecondary">
            {label}
          </AppText>
          <AppText variant="secondary" style={styles.value}>
            {value}
          </AppText>
        </View>
      ))}
      {note && (
        <AppText variant="secondary" tone="inkSecondary" style={styles.note}>
          {note}
        </AppText>
      )}
    </View>
  )
}

function Meter({ meter: { label, usedPercent, tone, subtitle, onPress } }: { meter: UsageMeter }) {
  const styles = useStyles()
  const { inkHint } = useColors()
  const used = clampUsagePercent(usedPercent)
  const shownTone = tone ?? usageToneFromUsed(used)
  const valueText = formatUsedPercent(used, useLanguage())
  const content = (
    <>
      <View style={styles.top}>
        <AppText numberOfLines={1} style={styles.label}>
          {label}
        </AppText>
        <AppText variant="secondary" tone={toneOfWords(shownTone)} style={tabularNums}>
          {valueText}
        </AppText>
        {onPress && <Icon name="chevronRight" size={sizes.iconSm} color={inkHint} />}
      </View>
      <MeterBar usedPercent={used} tone={shownTone} label={label} valueText={valueText} />
      {subtitle && (
        <AppText variant="caption" tone="inkSecondary" numberOfLines={1} style={tabularNums}>
          {subtitle}
        </AppText>
      )}
    </>
  )
  if (!onPress) return <View style={styles.meter}>{content}</View>
  return (
    <Pressable
      role="button"
      aria-label={`${label}, ${valueText}`}
      onPress={() => {
        haptics.selection()
        onPress()
      }}
      style={({ pressed }) => [styles.meter, pressed && styles.pressed]}
    >
      {content}
    </Pressable>
  )
}

const useStyles = themedStyles(colors => ({
  card: {
    overflow: 'hidden',
    borderWidth: 1,
    borderColor: colors.hairline,
    borderRadius: radii.card,
    ...RADIUS_CURVE,
    backgroundColor: colors.panel,
  },
  next: { borderTopWidth: 1, borderTopColor: colors.hairline },
  meter: { padding: space.lg, gap: space.md },
  pressed: { backgroundColor: colors.fillHover },
  top: { flexDirection: 'row', alignItems: 'center', gap: space.md },
  label: { flex: 1 },
  line: { flexDirection: 'row', justifyContent: 'space-between', gap: space.lg, padding: space.lg },
  value: { flexShrink: 1, textAlign: 'right' },
  note: { padding: space.lg, paddingTop: space.md },
}))
