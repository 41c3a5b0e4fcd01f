// Lets the user choose one of an agent's accounts. Shows how much of its limits each account has used.
import { StyleSheet, View } from 'react-native'
import { RefreshButton } from '@/features/usage/RefreshButton'
import { textToneForUsage, UsageMeterBar } from '@/features/usage/UsageMeterBar'
import { tMaybe, useLanguage, useT } from '@/i18n'
import { joinAccessibilityLabel } from '@/i18n/joinAccessibilityLabel'
import type { ProviderAccount } from '@/tarn/models/modelSelectionResolver'
import type { AccountUsage, AccountUsageMeter } from '@/tarn/usage/accountUsage'
import { formatCompactUsageReset } from '@/tarn/usage/usageLimitTimeWindows'
import { clampUsagePercent, formatUsedPercent, usageToneFromUsed } from '@/tarn/usage/usagePercent'
import { useAccessibilityValue } from '@/ui/accessibilityValue'
import { ChoiceCard } from '@/ui/choices/ChoiceCard'
import { RadioRow } from '@/ui/choices/RadioRow'
import { haptics } from '@/ui/haptics'
import { LazyRows } from '@/ui/lists/LazyRows'
import { AppText } from '@/ui/text/AppText'
import { space, tabularNums } from '@/ui/theme/theme'
import type { AccountUsageResult } from './useAccountUsage'

interface AccountPickerProps {
  /**
   * Only the id and the label are needed, so callers can pass less than a full account.
   */
  accounts: readonly Pick<ProviderAccount, 'id' | 'label'>[]
  value: string
  onPick: (accountId: string) => void
  usage: AccountUsageResult
}

/**
 * The refresh state and the error belong to the whole list, not to one account, so each row gets
 * the same `loading` and `failed`. Usage is looked up by account id, and an account without an
 * entry still gets a row, with a text in place of its meters.
 */
export function AccountPicker({ accounts, value, onPick, usage }: AccountPickerProps) {
  const t = useT()
  // Unlike indexing the plain object, a map finds only the object's own entries, so an id that
  // equals an inherited property name yields undefined.
  const usageByAccount = new Map(Object.entries(usage.accounts))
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
          <Account
            key={id}
            label={label}
            checked={id === value}
            onPress={() => {
              // A tap on the current account neither vibrates nor calls `onPick`, so the owner
              // hears of real changes only.
              if (id === value) return
              haptics.selection()
              onPick(id)
            }}
            usage={usageByAccount.get(id)}
            loading={usage.refreshing}
            failed={usage.error !== null}
          />
        ))}
      </ChoiceCard>
    </View>
  )
}

/**
 * `loading` and `failed` matter only while `usage` is missing. Known usage stays on display during
 * a refresh and after a failed one.
 */
interface AccountProps {
  label: string
  checked: boolean
  onPress: () => void
  usage?: AccountUsage
  loading: boolean
  failed: boolean
}

/**
 * Shows one of two things under the label: the meters, or a single line of text if there are none.
 * The accessibility value is built from the same choice, so a screen reader gets what is on the
 * screen.
 */
function Account({ label, checked, onPress, usage, loading, failed }: AccountProps) {
  const t = useT()
  const language = useLanguage()
  const meters = usage?.meters ?? []
  // Loading is tested first, so a row without data says that it is being checked before it can say
  // that usage is unavailable. "No usage data" is left for a request that has ended without an
  // error but brought nothing for this account.
  const missingUsageText = loading
    ? t('Checking usage…')
    : failed
      ? t('Usage unavailable')
      : t('No usage data')
  // The status label wins over the fallback, so an account with a status but no meters shows that
  // label even while loading.
  const summary = usage?.status.label ?? missingUsageText
  // Each meter adds three parts in a fixed order: title, reset and used percentage. Two meters
  // therefore give six parts to join. The percentage is clamped as in `Meter`, so the spoken and
  // the visible number agree.
  const accessibility = useAccessibilityValue(
    meters.length > 0
      ? joinAccessibilityLabel(
          t,
          ...meters.flatMap(({ title, reset, usedPercent }) => [
            tMaybe(title),
            reset,
            formatUsedPercent(clampUsagePercent(usedPercent), language),
          ]),
        )
      : summary,
  )
  return (
    <RadioRow
      label={label}
      checked={checked}
      onPress={onPress}
      trailing={<AccountWarning usage={usage} />}
      childrenAccessibilityValue={accessibility}
    >
      {meters.length > 0 ? (
        <View {...accessibility.valueProps} style={styles.meters}>
          <LazyRows>
            {meters.map(meter => (
              <Meter key={meter.title} {...meter} />
            ))}
          </LazyRows>
        </View>
      ) : (
        <AppText {...accessibility.valueProps} variant="caption" tone="inkSecondary">
          {summary}
        </AppText>
      )}
    </RadioRow>
  )
}

/**
 * Only the tones `low` and `exhausted` show a label beside the account. Without usage, the empty
 * object leaves `tone` undefined, which also ends in null.
 */
function AccountWarning({ usage }: { usage?: AccountUsage }) {
  const { tone, label } = usage?.status ?? {}
  if (tone !== 'low' && tone !== 'exhausted') return null
  // Must not shrink, or a long account label could squeeze the warning.
  return (
    <AppText variant="caption" tone={tone === 'low' ? 'warning' : 'danger'} style={{ flexShrink: 0 }}>
      {label}
    </AppText>
  )
}

/**
 * The percentage is clamped once, and the tone, the text and the bar all derive from that value,
 * so they cannot contradict each other.
 */
function Meter({ title: windowName, usedPercent, reset }: AccountUsageMeter) {
  const t = useT()
  const title = tMaybe(windowName)
  const language = useLanguage()
  const used = clampUsagePercent(usedPercent)
  const tone = usageToneFromUsed(used)
  const valueText = formatUsedPercent(used, language)
  // The short form is for the eye only, and the title stands alone if there is none. The
  // `aria-label` below carries the full `reset` text instead.
  const compactReset = formatCompactUsageReset(reset, language)
  return (
    <View style={styles.meter}>
      <View style={styles.meterLine}>
        <AppText
          variant="caption"
          tone="inkSecondary"
          numberOfLines={1}
          aria-label={joinAccessibilityLabel(t, title, reset)}
          style={styles.meterTitle}
        >
          {compactReset ? `${title} · ${compactReset}` : title}
        </AppText>
        <AppText variant="caption" tone={textToneForUsage(tone)} style={tabularNums}>
          {valueText}
        </AppText>
      </View>
      {/* Hide the bar from screen readers, because the line above it already says the same. */}
      <View aria-hidden>
        <UsageMeterBar
          usedPercent={used}
          tone={tone}
          label={t('{title} usage', { title })}
          valueText={valueText}
        />
      </View>
    </View>
  )
}

/**
 * In the toolbar, `error` takes all the free width, which keeps the refresh button at the right
 * edge with or without a message. The negative top margin pulls the toolbar up towards what
 * precedes the picker.
 */
const styles = StyleSheet.create({
  picker: { gap: space.xs, marginTop: -space.lg },
  toolbar: { flexDirection: 'row', alignItems: 'center', justifyContent: 'flex-end', gap: space.md },
  error: { flex: 1, marginLeft: space.lg },
  meters: { gap: space.md, marginTop: space.xs },
  meter: { gap: space.xs },
  meterLine: { flexDirection: 'row', gap: space.md },
  meterTitle: { flex: 1 },
})
