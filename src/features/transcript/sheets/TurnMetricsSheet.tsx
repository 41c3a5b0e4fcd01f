// Statistics about a finished turn: how full the context window was, how fast the model wrote, and how many tokens were
// used.
import { useState } from 'react'
import { UsageMeterCard } from '@/features/usage/UsageMeterCard'
import { createMessageFormatter, useLanguage, useT } from '@/i18n'
import type { TurnMetrics } from '@/tarn/conversation/conversationTypes'
import type { TurnContextWindow } from '@/tarn/conversation/metrics'
import { formatClockTime } from '@/tarn/words/formatTimesAndDurations'
import { formatMetricCount, type MetricStat, turnMetricsSheet } from '@/tarn/words/formatTurnMetrics'
import { ChoiceCard } from '@/ui/choices/ChoiceCard'
import { DrillRow } from '@/ui/choices/DrillRow'
import { Section } from '@/ui/choices/Section'
import { haptics } from '@/ui/haptics'
import { ScrollView } from '@/ui/lists/ScrollView'
import { BackOrCloseButton } from '@/ui/navigation/BackOrCloseButton'
import { BottomSheet } from '@/ui/sheets/BottomSheet'
import { space } from '@/ui/theme/theme'
import { contextMeter, countTurnTokens } from './contextMeter'

// "Finished" is the label of a time here. The shared translation describes a state, for which Chinese uses a different
// word.
const getLabel = createMessageFormatter({
  context: { en: 'Context', zh: '上下文' },
  window: { en: 'Context window', zh: '上下文窗口' },
  finished: { en: 'Finished', zh: '完成时间' },
})

/**
 * The fields of the context window are passed next to the sheet's own props. The component
 * collects them with a rest pattern, so a prop that is added here must also be destructured by
 * name, or it ends up in `contextWindow`.
 */
interface TurnMetricsSheetProps extends TurnContextWindow {
  isPresented: boolean
  onDismiss: () => void
  metrics: TurnMetrics
  elapsedMs: number | null
  completedAt?: number
}

/**
 * Holds two pages in one sheet, the statistics and the token counts. `isTokensPage` switches the
 * title, the button on the left and the content together.
 */
export function TurnMetricsSheet({
  isPresented,
  onDismiss,
  metrics,
  elapsedMs,
  completedAt,
  ...contextWindow
}: TurnMetricsSheetProps) {
  const t = useT()
  const language = useLanguage()
  // Outlives a dismissal if the parent keeps the component mounted and only changes `isPresented`.
  const [isTokensPage, setTokensPage] = useState(false)
  // Goes back to the first page before the parent is told, so that the next opening doesn't start
  // with the tokens. Every way of closing the sheet has to use this function instead of
  // `onDismiss`.
  const close = () => {
    setTokensPage(false)
    onDismiss()
  }

  const { highlights, tokens } = turnMetricsSheet(metrics, elapsedMs)
  // Null if nothing is known about the context window, which hides the whole section.
  const meter = contextMeter(metrics, contextWindow, language)
  const totalTokens = countTurnTokens(metrics)
  // Copied because the finishing time is pushed below, which would otherwise change the array that
  // turnMetricsSheet returned.
  const stats = [...highlights]
  if (completedAt !== undefined) {
    stats.push({ label: getLabel(language, 'finished'), value: formatClockTime(completedAt) })
  }
  // Undefined if there are no token counts to show. The meter then has no press handler and the
  // row that leads to the second page is left out, so the page can't be opened empty.
  const openTokens = tokens.length > 0 ? () => setTokensPage(true) : undefined
  return (
    <BottomSheet
      open={isPresented}
      onClose={close}
      title={t(isTokensPage ? 'Tokens' : 'Turn metrics')}
      maxHeight="80%"
      testID="turn-metrics-sheet"
      headerLeft={
        <BackOrCloseButton back={isTokensPage} onPress={isTokensPage ? () => setTokensPage(false) : close} />
      }
    >
      <ScrollView
        style={{ flexGrow: 0 }}
        contentContainerStyle={content}
        showsVerticalScrollIndicator={false}
      >
        {isTokensPage && <StatCard stats={tokens} />}
        {!isTokensPage && meter && (
          <Section title={getLabel(language, 'context')}>
            <UsageMeterCard
              meters={[
                { id: 'turn-context', label: getLabel(language, 'window'), ...meter, onPress: openTokens },
              ]}
            />
          </Section>
        )}
        {!isTokensPage && stats.length > 0 && <StatCard stats={stats} />}
        {!isTokensPage && openTokens && (
          <ChoiceCard>
            <DrillRow
              label={t('Tokens')}
              value={totalTokens > 0 ? formatMetricCount(totalTokens) : undefined}
              onPress={() => {
                // The meter above receives `openTokens` itself, so this haptic belongs to the row
                // alone.
                haptics.selection()
                openTokens()
              }}
            />
          </ChoiceCard>
        )}
      </ScrollView>
    </BottomSheet>
  )
}

/**
 * Borrows the look of the usage card by passing it lines and no meters.
 */
export function StatCard({ stats }: { stats: readonly MetricStat[] }) {
  const lines = stats.map(({ label, value, unit }) => {
    // A percent sign follows its number directly, as in 81%, while other units are set off by a
    // space, as in 12 s.
    const gap = unit === '%' ? '' : ' '
    return { label, value: unit ? value + gap + unit : value }
  })
  return <UsageMeterCard meters={[]} lines={lines} />
}

const content = { paddingHorizontal: space.xl, paddingBottom: space.xxl, gap: space.lg } as const
