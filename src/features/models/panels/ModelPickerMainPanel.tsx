// The main page of a model picker. Lists the models, with rows below them that open the pages for all other settings.
import { accessMode } from '@/features/sessions/choice/agentAccessModes'
import { useLanguage, useT } from '@/i18n'
import { PROVIDER_LABELS, providerOf } from '@/tarn/agentProviders'
import { ChoiceCard } from '@/ui/choices/ChoiceCard'
import { DrillRow } from '@/ui/choices/DrillRow'
import { Section } from '@/ui/choices/Section'
import { haptics } from '@/ui/haptics'
import { AppText } from '@/ui/text/AppText'
import { space } from '@/ui/theme/theme'
import type { AgentRow } from '../agentRows'
import { thinkingWords } from '../effort/reasoningEffort'
import type { ModelPick } from '../modelSettings'
import type { ModelRow } from '../picker/modelRows'
import type { ModelPickerState } from '../picker/useModelPicker'
import { ModelChoiceCard } from './ModelChoiceCard'
import {
  findEffortOption,
  type ModelPickerSubPanelId,
  optionsInMorePanel,
  PICKER_PANEL_TITLES,
} from './modelPickerPanels'

/**
 * Lays out the primary models, the rows for the other settings, and then the remaining models. The
 * parent has already filtered and split the models, and this code keeps no state: a tap goes up
 * through `onChoose` or `onOpen`, and the result comes back as new props. The setting rows are
 * derived from the same picker data that their pages read, so a row disappears together with the
 * content of its page.
 */
interface ModelPickerMainPanelProps {
  picker: ModelPickerState
  choice: ModelPick
  agents: readonly AgentRow[]
  /** True while the user searches. Only the matching models are shown then. */
  searching: boolean
  primary: readonly ModelRow[]
  other: readonly ModelRow[]
  /** The choices are visible, but the user can't change them yet. */
  disabled?: boolean
  onChoose: (row: ModelRow) => void
  onOpen: (panel: ModelPickerSubPanelId) => void
  testIdPrefix: string
}

/**
 * If `primary` is empty, a search without matches is reported before any problem with the agent.
 * The controls are hidden during a search and while `disabled`, since their pages would let the
 * user change settings. They stay visible next to the message about a missing agent, because that
 * is where the user can choose another one.
 */
export function ModelPickerMainPanel(props: ModelPickerMainPanelProps) {
  const { picker, choice, searching, primary, other, disabled, onChoose, testIdPrefix } = props
  const t = useT()
  // Counts as available while there is no catalog, so the agent is reported as missing only if a
  // loaded catalog doesn't list it.
  const isAgentAvailable = picker.catalog?.harnesses.some(({ id }) => id === choice.harness) ?? true
  return (
    <>
      {primary.length > 0 ? (
        <ModelChoiceCard
          showsDescriptions
          label={t('Choose model')}
          rows={primary}
          choice={choice}
          disabled={disabled}
          onChoose={onChoose}
          testID={`${testIdPrefix}-primary-card`}
        />
      ) : (
        <AppText tone="inkSecondary" style={{ textAlign: 'center', paddingVertical: space.xl }}>
          {searching
            ? t('No matching models.')
            : isAgentAvailable
              ? t('No models from this agent yet.')
              : t("{agent} isn't available on your computer. Choose another agent.", {
                  agent: agentName(choice.harness),
                })}
        </AppText>
      )}
      {!searching && !disabled && <Controls {...props} />}
      {other.length > 0 && (
        <Section title={t('Other models')} testID={`${testIdPrefix}-other-section`}>
          <ModelChoiceCard
            label={t('Other models')}
            rows={other}
            choice={choice}
            disabled={disabled}
            onChoose={onChoose}
          />
        </Section>
      )}
    </>
  )
}

/** Returns the display name of an agent, even if the agent isn't available on the computer. */
const agentName = (harness: string) => PROVIDER_LABELS.get(providerOf(harness)) ?? harness

/**
 * The effort gets a card of its own. The other rows are collected first, so that their card can be
 * left out if there are none; the order of the pushes is the order on the screen.
 */
function Controls({ picker, choice, agents, onOpen, testIdPrefix }: ModelPickerMainPanelProps) {
  const t = useT()
  const language = useLanguage()
  const createOpenHandler = (panel: ModelPickerSubPanelId) => () => {
    haptics.selection()
    onOpen(panel)
  }
  const effort = findEffortOption(picker)
  // Undefined if the current value isn't among the choices. The row then gets no value.
  const level = effort?.choices.find(({ value }) => value === effort.value)
  const agent = agents.find(({ harness }) => harness === choice.harness)
  const account = picker.providerAccounts.find(({ id }) => id === picker.accountId)
  const moreOptionCount = optionsInMorePanel(picker).length

  const rows: { panel: ModelPickerSubPanelId; value: string }[] = []
  // Looks for a different agent instead of counting rows. With codex as the only entry, a chat on
  // claude gets this row and a chat on codex doesn't. A count would also be misled by an agent
  // that has several rows.
  if (agents.some(({ harness }) => harness !== choice.harness))
    rows.push({ panel: 'agents', value: agent?.name ?? agentName(choice.harness) })
  if (picker.access) rows.push({ panel: 'permissions', value: accessMode(picker.access, language).label })
  // An account ID that matches no account is shown as the default.
  if (picker.providerAccounts.length > 0) {
    rows.push({ panel: 'accounts', value: account?.label ?? t('Default') })
  }
  // The value is the number of settings on the page. Effort and access aren't counted, as they
  // have their own rows.
  if (moreOptionCount > 0) rows.push({ panel: 'more', value: String(moreOptionCount) })
  return (
    <>
      {effort && (
        <ChoiceCard testID={`${testIdPrefix}-effort-row`}>
          <DrillRow
            label={t(PICKER_PANEL_TITLES.effort)}
            value={level && thinkingWords(level.value, level.label)}
            onPress={createOpenHandler('effort')}
          />
        </ChoiceCard>
      )}
      {rows.length > 0 && (
        <ChoiceCard testID={`${testIdPrefix}-controls-card`}>
          {rows.map(({ panel, value }) => (
            <DrillRow
              key={panel}
              label={t(PICKER_PANEL_TITLES[panel])}
              value={value}
              onPress={createOpenHandler(panel)}
            />
          ))}
        </ChoiceCard>
      )}
    </>
  )
}
