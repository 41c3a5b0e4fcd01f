// The accounts of an agent to choose from, each with what is left of its limits.
import { StyleSheet, View } from 'react-native'
import { MeterBar, toneOfWords } from '@/features/usage/MeterBar'
import { RefreshButton } from '@/features/usage/RefreshButton'
import { tMaybe, useLanguage, useT } from '@/i18n'
import { spokenTogether } from '@/i18n/spokenTogether'
import type { ProviderAccount } from '@/tarn/models/modelChoices'
import type { AccountUsage, UsageMeter } from '@/tarn/usage/accountUsage'
import { clampUsagePercent, formatUsedPercent, usageToneFromUsed } from '@/tarn/usage/percent'
import { formatCompactUsageReset } from '@/tarn/usage/windows'
import { ChoiceCard } from '@/ui/choices/ChoiceCard'
import { RadioRow } from '@/ui/choices/RadioRow'
import { haptics } from '@/ui/haptics'
import { Rows } from '@/ui/lists/Rows'
import { AppText } from '@/ui/text/AppText'
import { space, tabularNums } from '@/ui/theme/theme'
import type { AccountUsageView } from './useAccountUsage'

interface AccountPickerProps {
  accounts: readonly Pick<ProviderAccount, 'id' | 'label'>[]
  value: string
  onPick: (accountId: string) => void
  usage: AccountUsageView
}

export function AccountPicker({ accounts, value, onPick, usage }: AccountPickerProps) {
  const t = useT()
  const used = new Map(Object.entries(usage.accounts))
  return (
    <View style={styles.picker}>
      <View style={styles.toolbar}>
        {usage.error !== null && (
          <AppText variant="caption" tone="danger" style={styles.error}>
            {usage.error}
          </AppText>
        )}
        <RefreshButton
          small
          label={t('Refresh account usage')}
          busy={usage.refreshing}
          onPress={usage.refresh}
        />
      </View>
      <ChoiceCard radio label={t('Account')}>
        {accounts.map(({ id, label }) => (
          <RadioRow
            key={id}
            label={label}
            checked={id === value}
            onPress={() => {
              if (id === value) return
              haptics.selection()
              onPick(id)
            }}
            aside={<AccountWarning usage={used.get(id)} />}
          >
            <UsageBlock usage={used.get(id)} loading={usage.refreshing} failed={usage.error !== null} />
          </RadioRow>
        ))}
      </ChoiceCard>
    </View>
  )
}

function AccountWarning({ usage }: { usage?: AccountUsage }) {
  const { tone, label } = usage?.status ?? {}
  if (tone !== 'low' && tone !== 'exhausted') return null
  return (
    <AppText variant="caption" tone={tone === 'low' ? 'warning' : 'danger'} style={{ flexShrink: 0 }}>
      {label}
    </AppText>
  )
}

interface UsageBlockProps {
  usage?: AccountUsage
  loading: boolean
  failed: boolean
}

function UsageBlock({ usage, loading, failed }: UsageBlockProps) {
  const t = useT()
  if (usage?.meters.length) {
    return (
      <View style={styles.meters}>
        <Rows>
          {usage.meters.map(meter => (
            <Meter key={meter.title} {...meter} />
          ))}
        </Rows>
      </View>
    )
  }
  const unknown = loading ? t('Checking usage…') : failed ? t('Usage unavailable') : t('No usage data')
  return (
    <AppText variant="caption" tone="inkSecondary">
      {usage?.status.label ?? unknown}
    </AppText>
  )
}

function Meter({ title: windowName, usedPercent, reset }: UsageMeter) {
  const t = useT()
  const title = tMaybe(windowName)
  const language = useLanguage()
  const used = clampUsagePercent(usedPercent)
  const tone = usageToneFromUsed(used)
  const valueText = formatUsedPercent(used, language)
  const compactReset = formatCompactUsageReset(reset, language)
  return (
    <View style={styles.meter}>
      <View style={styles.meterLine}>
        <AppText
          variant="caption"
          tone="inkSecondary"
          numberOfLines={1}
          aria-label={spokenTogether(t, title, reset)}
          style={styles.meterTitle}
        >
          {compactReset ? `${title} · ${compactReset}` : title}
        </AppText>
        <AppText variant="caption" tone={toneOfWords(tone)} style={tabularNums}>
          {valueText}
        </AppText>
      </View>
      <MeterBar usedPercent={used} tone={tone} label={t('{title} usage', { title })} valueText={valueText} />
    </View>
  )
}

const styles = StyleSheet.create({
  picker: { gap: space.xs, marginTop: -space.lg },
  toolbar: { flexDirection: 'row', alignItems: 'center', justifyContent: 'flex-end', gap: space.md },
  error: { flex: 1, marginLeft: space.lg },
  meters: { gap: space.md, marginTop: space.xs },
  meter: { gap: space.xs },
  meterLine: { flexDirection: 'row', gap: space.md },
  meterTitle: { flex: 1 },
})
