// The numbers of a finished turn: how full the model's memory was, how fast it wrote, what it took.
import { useState } from 'react'
import { Pressable, ScrollView, View } from 'react-native'
import { UsageMeterCard } from '@/features/usage/UsageMeterCard'
import { useLanguage, useT } from '@/i18n'
import type { TurnContextWindow } from '@/tarn/conversation/metrics'
import type { TurnMetrics } from '@/tarn/conversation/types'
import { messagesFrom } from '@/tarn/words/messages'
import { formatMetricCount, type MetricStat, turnMetricsSheet } from '@/tarn/words/metrics'
import { formatClockTime } from '@/tarn/words/times'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { BottomSheet } from '@/ui/sheets/BottomSheet'
import { AppText } from '@/ui/text/AppText'
import { RADIUS_CURVE, radii, sizes, space, tabularNums, themedStyles, useColors } from '@/ui/theme/theme'
import { SheetIconButton } from './SheetIconButton'
import { contextMeter, totalTokens } from './turnMetrics'

// "Finished" elsewhere is a state; here it is a time, which Chinese says differently.
const words = messagesFrom({
  context: ['Context', '上下文'],
  window: ['Context window', '上下文窗口'],
  finished: ['Finished', '完成时间'],
})

export interface TurnMetricsSheetProps extends TurnContextWindow {
  isPresented: boolean
  onDismiss: () => void
  metrics: TurnMetrics
  elapsedMs: number | null
  completedAt?: number
}

export function TurnMetricsSheet({
  isPresented,
  onDismiss,
  metrics,
  elapsedMs,
  completedAt,
  ...window
}: TurnMetricsSheetProps) {
  const t = useT()
  const language = useLanguage()
  const styles = useStyles()
  const { inkHint } = useColors()
  const [onTokens, setOnTokens] = useState(false)
  const close = () => {
    setOnTokens(false)
    onDismiss()
  }

  const { highlights, tokens } = turnMetricsSheet(metrics, elapsedMs)
  const meter = contextMeter(metrics, window, language)
  const total = totalTokens(metrics)
  const stats = [...highlights]
  if (completedAt !== undefined) {
    stats.push({ label: words(language, 'finished'), value: formatClockTime(completedAt) })
  }
  const openTokens = tokens.length > 0 ? () => setOnTokens(true) : undefined
  return (
    <BottomSheet
      open={isPresented}
      onClose={close}
      title={t(onTokens ? 'Tokens' : 'Turn metrics')}
      maxHeight="80%"
      testID="turn-metrics-sheet"
      headerLeft={
        onTokens ? (
          <SheetIconButton icon="back" label={t('Back')} onPress={() => setOnTokens(false)} />
        ) : (
          <SheetIconButton icon="close" label={t('Close')} onPress={close} />
        )
      }
    >
      <ScrollView
        style={{ flexGrow: 0 }}
        contentContainerStyle={styles.content}
        showsVerticalScrollIndicator={false}
      >
        {onTokens && <StatCard stats={tokens} />}
        {!onTokens && meter && (
          <View style={styles.context}>
            <AppText variant="captionMedium" tone="inkSecondary">
              {words(language, 'context')}
            </AppText>
            <UsageMeterCard
              meters={[
                { id: 'turn-context', label: words(language, 'window'), ...meter, onPress: openTokens },
              ]}
            />
          </View>
        )}
        {!onTokens && stats.length > 0 && <StatCard stats={stats} />}
        {!onTokens && openTokens && (
          <Pressable
            role="button"
            onPress={() => {
              haptics.selection()
              openTokens()
            }}
            style={({ pressed }) => [styles.card, styles.stat, pressed && styles.pressed]}
          >
            <AppText style={styles.label}>{t('Tokens')}</AppText>
            {total > 0 && (
              <AppText tone="inkSecondary" style={tabularNums}>
                {formatMetricCount(total)}
              </AppText>
            )}
            <Icon name="chevronRight" size={sizes.iconSm} color={inkHint} />
          </Pressable>
        )}
      </ScrollView>
    </BottomSheet>
  )
}

export function StatCard({ stats }: { stats: readonly MetricStat[] }) {
  const styles = useStyles()
  return (
    <View style={styles.card}>
      {stats.map(({ label, value, unit }, i) => (
        <View key={label} style={[styles.stat, i > 0 && styles.next]}>
          <AppText style={styles.label}>{label}</AppText>
          <AppText tone="inkSecondary" style={tabularNums}>
            {unit === '%' ? `${value}%` : unit ? `${value} ${unit}` : value}
          </AppText>
        </View>
      ))}
    </View>
  )
}

const useStyles = themedStyles(colors => ({
  content: { paddingHorizontal: space.xl, paddingBottom: space.xxl, gap: space.lg },
  context: { gap: space.md },
  card: {
    overflow: 'hidden',
    borderWidth: 1,
    borderColor: colors.hairline,
    borderRadius: radii.card,
    ...RADIUS_CURVE,
    backgroundColor: colors.panel,
  },
  stat: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.md,
    minHeight: sizes.row,
    paddingHorizontal: space.lg,
  },
  next: { borderTopWidth: 1, borderTopColor: colors.hairline },
  label: { flex: 1 },
  pressed: { backgroundColor: colors.fillHover },
}))
