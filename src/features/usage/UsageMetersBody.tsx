// All usage that the computer reports: the chat's context, the Tarn account, and the limits of every agent.

import { ActivityIndicator, View } from 'react-native'
import { MissingContentNotice } from '@/features/connection/MissingContentNotice'
import { useLanguage, useT } from '@/i18n'
import type { UsageCard } from '@/tarn/usage/accountUsageRows'
import { type TarnUsageState, tarnUsageMessage, tarnUsageStatusKey } from '@/tarn/usage/tarnAccountStatus'
import { formatAvailableModelCount } from '@/tarn/usage/usagePercent'
import { TarnMark } from '@/ui/artwork/TarnMark'
import { ChoiceCard } from '@/ui/choices/ChoiceCard'
import { Section } from '@/ui/choices/Section'
import { LazyRows } from '@/ui/lists/LazyRows'
import { AppText } from '@/ui/text/AppText'
import { radii, sizes, space, useColors } from '@/ui/theme/theme'
import { type UsageDetailLine, type UsageMeter, UsageMeterCard } from './UsageMeterCard'
import {
  highUsageWarning,
  toUsageMeter,
  translateUsageLabel,
  usageCardTitle,
  usageResetTimeLines,
} from './usageLabels'

interface UsageMetersBodyProps {
  /** How much of the model's context window the chat has used. */
  contextMeter?: UsageMeter
  cards: readonly UsageCard[]
  tarnState?: TarnUsageState
  tarnModelCount?: number
  loading?: boolean
  error?: string | null
  /**
   * Offered only with the notice that replaces missing cards, not with an error shown below
   * existing ones.
   */
  onRetry?: () => void
  /** Default: derived from the meters. Null shows no warning. */
  warning?: string | null
  showResetSection?: boolean
  /** Default: derived from the cards. */
  resets?: readonly UsageDetailLine[]
  /** Called when the user presses a meter to see its details. Without this, meters of accounts can't be pressed. */
  onSelectMeter?: (meter: UsageMeter, groupTitle?: string) => void
}

/**
 * Shows whatever is known at the moment. Cards that are passed in stay visible during loading and
 * after an error, which then appears below them.
 */
export function UsageMetersBody(props: UsageMetersBodyProps) {
  const {
    contextMeter,
    cards,
    tarnState,
    tarnModelCount,
    loading = false,
    error,
    onRetry,
    onSelectMeter,
  } = props
  // Defaults apply only to undefined, so an empty list given as `resets` stays empty and leads to
  // the note that there are none.
  const { showResetSection = false, resets = usageResetTimeLines(cards) } = props
  // Because null isn't replaced by the default, a caller can use it to turn the warning off. The
  // default counts the context as well: a chat at 95 percent warns even if the limits are low.
  const { warning = highUsageWarning(cards, contextMeter) } = props
  const language = useLanguage()
  const { inkSecondary } = useColors()
  // The Tarn state doesn't count here, so the text for no usage can appear below the Tarn card.
  const isEmpty = !contextMeter && cards.length === 0
  // The spinner stands alone only while there is nothing else to show. With a known Tarn state,
  // loading without cards shows the Tarn card instead.
  if (loading && isEmpty && !tarnState) {
    return <ActivityIndicator color={inkSecondary} style={{ paddingVertical: space.xxxl }} />
  }
  // Cards prove that data has arrived, even while it is loaded again or after a failed refresh.
  // Without cards, only a finished request without an error counts; otherwise the reset section
  // would claim that there are no resets before this is known.
  const hasLoaded = cards.length > 0 || (!loading && !error)
  return (
    <View style={{ gap: space.xl }}>
      {contextMeter && <ContextSection meter={contextMeter} onSelect={onSelectMeter} />}
      {warning !== null && (
        <AppText variant="secondary" tone="warning" role="status" style={{ marginHorizontal: space.xl }}>
          {warning}
        </AppText>
      )}
      {tarnState && <TarnCard state={tarnState} modelCount={tarnModelCount} />}
      <LazyRows>
        {cards.map(card => {
          // Also passed to `onSelectMeter`, so that the details can appear under the same heading
          // as the meter did here.
          const title = usageCardTitle(card, cards.length === 1)
          return (
            <Section key={card.id} title={title}>
              <UsageMeterCard
                meters={card.rows.map(row => {
                  const meter = toUsageMeter(card, row)
                  // The handler passes on `meter` itself, not the copy with `onPress`, so what
                  // gets selected holds only data.
                  return onSelectMeter ? { ...meter, onPress: () => onSelectMeter(meter, title) } : meter
                })}
                lines={card.lines}
                note={card.note}
              />
            </Section>
          )
        })}
      </LazyRows>
      {showResetSection && hasLoaded && (
        <Section title={translateUsageLabel('resets')}>
          <UsageMeterCard
            meters={[]}
            lines={resets}
            note={resets.length === 0 ? translateUsageLabel('noResets') : null}
          />
        </Section>
      )}
      {hasLoaded && isEmpty && !showResetSection && (
        <AppText tone="inkSecondary" style={{ textAlign: 'center' }}>
          {tarnUsageMessage(language, 'settings.usage.personal.emptyTitle')}
        </AppText>
      )}
      {error && cards.length === 0 && <MissingContentNotice reason={error} onRetry={onRetry} />}
      {error && cards.length > 0 && (
        <AppText variant="secondary" tone="danger" style={{ marginHorizontal: space.xl }}>
          {error}
        </AppText>
      )}
    </View>
  )
}

interface ContextSectionProps {
  meter: UsageMeter
  onSelect: UsageMetersBodyProps['onSelectMeter']
}

function ContextSection({ meter, onSelect }: ContextSectionProps) {
  const title = translateUsageLabel('context')
  // Without detail lines the details would only repeat the meter, so there is no reason to open
  // them.
  const canOpenDetails = onSelect && (meter.detailLines?.length ?? 0) > 0
  // The meter's own handler comes first. If neither applies, `onPress` is undefined and
  // `UsageMeterCard` draws a plain row.
  const onPress = meter.onPress ?? (canOpenDetails ? () => onSelect(meter, title) : undefined)
  return (
    <Section title={title}>
      <UsageMeterCard meters={[{ ...meter, onPress }]} />
    </Section>
  )
}

/**
 * A missing count is treated as 0, which hides the line about available models.
 */
function TarnCard({ state, modelCount = 0 }: { state: TarnUsageState; modelCount?: number }) {
  const t = useT()
  const language = useLanguage()
  const { accent, inkHint } = useColors()
  // These two states color the dot and the status text with the accent, and allow the model count
  // to appear. Other states stay neutral.
  const isAvailable = state === 'ready' || state === 'enterprise'
  return (
    <ChoiceCard>
      <View style={{ gap: space.xs, paddingHorizontal: space.xl, paddingVertical: space.lg }}>
        <View style={{ flexDirection: 'row', alignItems: 'center', gap: space.md }}>
          <TarnMark size={20} />
          <AppText variant="uiMedium" tone="ink" style={{ flex: 1 }}>
            {t('Tarn')}
          </AppText>
          <View
            style={{
              width: sizes.dot,
              height: sizes.dot,
              borderRadius: radii.pill,
              backgroundColor: isAvailable ? accent : inkHint,
            }}
          />
          <AppText variant="secondary" tone={isAvailable ? 'accent' : 'inkSecondary'}>
            {tarnUsageMessage(language, tarnUsageStatusKey(state))}
          </AppText>
        </View>
        {isAvailable && modelCount > 0 && (
          <AppText variant="secondary" tone="inkSecondary">
            {formatAvailableModelCount(modelCount, language)}
          </AppText>
        )}
      </View>
    </ChoiceCard>
  )
}
