// The pages that the rows of a model picker open. After a choice, the picker returns to the main page, except from the
// page with several settings.
import { View } from 'react-native'
import { useT } from '@/i18n'
import { joinAccessibilityLabel } from '@/i18n/joinAccessibilityLabel'
import { ProviderLogo } from '@/ui/artwork/ProviderLogo'
import { ChoiceCard } from '@/ui/choices/ChoiceCard'
import { RadioRow } from '@/ui/choices/RadioRow'
import { LazyRows } from '@/ui/lists/LazyRows'
import { sizes, space } from '@/ui/theme/theme'
import { AccountPicker } from '../accounts/AccountPicker'
import type { AccountUsageResult } from '../accounts/useAccountUsage'
import type { AgentRow } from '../agentRows'
import { EffortChoiceList } from '../effort/EffortChoiceList'
import type { ModelPick } from '../modelSettings'
import { PermissionPicker } from '../PermissionPicker'
import type { ModelPickerState } from '../picker/useModelPicker'
import type { ModelPickerActions } from '../picker/useModelPickerActions'
import { ModelSettingCard } from './ModelSettingCard'
import { findEffortOption, type ModelPickerSubPanelId, optionsInMorePanel } from './modelPickerPanels'

/**
 * Maps `panel` to one page of choices and hands each pick to its owner: agent and permission go
 * through `actions`, the account through `picker`, and effort and the remaining settings through
 * the option's own `onPick`. The parent owns the open page, so a page that is finished after one
 * pick asks to be closed with `onDone`. The content is keyed by the chat's agent, so nothing that
 * a page remembers carries over to another agent.
 */
interface ModelPickerSubPanelProps {
  panel: ModelPickerSubPanelId
  picker: ModelPickerState
  actions: ModelPickerActions
  agents: readonly AgentRow[]
  choice: ModelPick
  usage: AccountUsageResult
  onDone: () => void
  testIdPrefix: string
}

/**
 * The test ID combines prefix and panel: "model-picker" and "effort" give
 * "model-picker-effort-panel".
 */
export function ModelPickerSubPanel(props: ModelPickerSubPanelProps) {
  return (
    <View style={{ gap: space.xl }} testID={`${props.testIdPrefix}-${props.panel}-panel`}>
      {/* Reset the content when the user chooses another agent. */}
      <Content key={props.choice.harness} {...props} />
    </View>
  )
}

/**
 * The cases cover every `ModelPickerSubPanelId`, so there is no default. A new panel ID needs its
 * own case here.
 */
function Content({
  panel,
  picker,
  actions,
  agents,
  choice,
  usage,
  onDone,
  testIdPrefix,
}: ModelPickerSubPanelProps) {
  switch (panel) {
    case 'effort': {
      const effort = findEffortOption(picker)
      // `availablePanelOrMain` falls back to the main page when there is no effort option. This
      // check narrows the type, and renders nothing if the panel is opened anyway.
      if (!effort) return null
      return (
        <EffortChoiceList
          options={effort.choices}
          value={effort.value}
          onChange={value => {
            effort.onPick(value)
            onDone()
          }}
          testID={`${testIdPrefix}-effort-list`}
        />
      )
    }
    case 'agents':
      return (
        <AgentList
          agents={agents}
          value={choice.harness}
          onChoose={agent => {
            // Closes the page right after the call, without looking at a result, unlike the
            // permissions page.
            actions.chooseAgent(agent)
            onDone()
          }}
        />
      )
    case 'permissions':
      return (
        <PermissionPicker
          value={picker.access}
          onChoose={async mode => {
            // The page closes only after the call has finished with a truthy result. Closing it
            // earlier would send the user back even when the mode wasn't accepted.
            if (await actions.choosePermission(mode)) onDone()
          }}
          testID={`${testIdPrefix}-permissions-list`}
        />
      )
    case 'accounts':
      return (
        <AccountPicker
          accounts={picker.providerAccounts}
          value={picker.accountId}
          usage={usage}
          onPick={account => {
            picker.selectAccount(account)
            onDone()
          }}
        />
      )
    case 'more':
      return (
        <LazyRows>
          {optionsInMorePanel(picker).map(option => (
            <ModelSettingCard key={option.id} option={option} onChange={option.onPick} />
          ))}
        </LazyRows>
      )
  }
}

interface AgentListProps {
  agents: readonly AgentRow[]
  value: string
  onChoose: (harness: string) => void
}

/**
 * Rows are compared by agent, so all rows of the chosen agent are checked together, and none is
 * checked if the chat's agent isn't in `agents`. Unavailable agents stay in the list, disabled and
 * with their reason.
 */
function AgentList({ agents, value, onChoose }: AgentListProps) {
  const t = useT()
  return (
    <ChoiceCard radio label={t('Agent')}>
      {agents.map(({ harness, name, line, available }) => {
        // `line` is shown only for an unavailable agent. The reason is also part of the row's key,
        // so rows of the same agent must differ in it.
        const reason = available ? '' : line
        return (
          <RadioRow
            // An agent has several rows if its accounts are unavailable for different reasons.
            key={`${harness}\n${reason}`}
            icon={
              <View style={{ width: sizes.icon, alignItems: 'center' }}>
                <ProviderLogo harness={harness} size={sizes.icon} />
              </View>
            }
            label={name}
            detail={reason}
            accessibilityLabel={joinAccessibilityLabel(t, name, reason)}
            checked={harness === value}
            disabled={!available}
            onPress={() => onChoose(harness)}
          />
        )
      })}
    </ChoiceCard>
  )
}
