// A page with the settings of a chat's model and its account. The model itself is chosen on another page.
import { View } from 'react-native'
import { useLanguage, useT } from '@/i18n'
import { Section } from '@/ui/choices/Section'
import { haptics } from '@/ui/haptics'
import { LazyRows } from '@/ui/lists/LazyRows'
import { SettingsPage } from '@/ui/settings/SettingsPage'
import { space } from '@/ui/theme/theme'
import { usePullToRefresh } from '@/ui/usePullToRefresh'
import { AccountPicker } from '../accounts/AccountPicker'
import { useModelPickerAccountUsage } from '../accounts/useAccountUsage'
import { EffortChoiceList } from '../effort/EffortChoiceList'
import { ModelSettingCard } from '../panels/ModelSettingCard'
import { useModelPicker } from './useModelPicker'

/**
 * Shows all settings of the model on a single page, followed by the account picker if there are
 * accounts. `useModelPicker` supplies both the current values and the handlers that change them,
 * so the page itself stores no choice. The same picker feeds the account usage, which the user can
 * reload by pulling.
 */
export function ModelOptions({ projectId, sessionId }: { projectId?: string; sessionId?: string }) {
  const picker = useModelPicker(projectId, sessionId)
  const { choice, options, providerAccounts, accountId, selectAccount } = picker
  // Pulling reloads only the account usage. Without accounts, `false` is spread into the page
  // below, which adds no refresh props.
  const hasAccounts = providerAccounts.length > 0
  const usage = useModelPickerAccountUsage(picker)
  // Takes only `refresh` from the usage, not its `refreshing`. A refresh that the user didn't
  // start would otherwise show the indicator and move the rows.
  const pull = usePullToRefresh(usage.refresh)
  const t = useT()
  const language = useLanguage()
  return (
    <SettingsPage {...(hasAccounts && pull)}>
      <View style={{ gap: space.xxl }}>
        <LazyRows>
          {options.map(option =>
            option.control === 'slider' ? (
              <Section key={option.id} title={{ en: option.label, zh: t('How hard to think') }[language]}>
                <EffortChoiceList options={option.choices} value={option.value} onChange={option.onPick} />
              </Section>
            ) : (
              <ModelSettingCard
                key={option.id}
                option={option}
                onChange={value => {
                  // A setting without `control` is a list of values and gets its haptic feedback
                  // here. A switch is passed on without it.
                  if (!option.control) haptics.selection()
                  option.onPick(value)
                }}
              />
            ),
          )}
        </LazyRows>
        {choice && hasAccounts && (
          <Section title={t('Account')}>
            <AccountPicker
              key={choice.harness}
              accounts={providerAccounts}
              value={accountId}
              usage={usage}
              onPick={selectAccount}
            />
          </Section>
        )}
      </View>
    </SettingsPage>
  )
}
