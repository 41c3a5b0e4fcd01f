// Options of the default model, such as effort and fast mode. An option with several values opens a sheet.
import { useState } from 'react'
import { EffortChoiceList } from '@/features/models/effort/EffortChoiceList'
import { thinkingWords } from '@/features/models/effort/reasoningEffort'
import {
  effortSetting,
  fastSetting,
  type ModelPick,
  otherSettings,
  settingValue,
} from '@/features/models/modelSettings'
import { tMaybe, useLanguage, useT } from '@/i18n'
import type { ModelEntry, ModelSetting } from '@/tarn/models/modelCatalog'
import { ChoiceCard } from '@/ui/choices/ChoiceCard'
import { DrillRow } from '@/ui/choices/DrillRow'
import { RadioRow } from '@/ui/choices/RadioRow'
import { SwitchRow } from '@/ui/choices/SwitchRow'
import { haptics } from '@/ui/haptics'
import { ScrollableSheet } from '@/ui/sheets/ScrollableSheet'

/**
 * Edits the settings of one model pick without storing them: values are read from the pick, and
 * each change goes to onChange as a new pick that the parent has to pass back. The effort setting
 * and the other settings become rows that open a shared sheet, while fast mode is a switch in the
 * card itself. The only local state is which setting's sheet is open.
 */
interface ModelOptionsCardProps {
  model: ModelEntry
  pick: ModelPick
  onChange: (pick: ModelPick) => void
}

export function ModelOptionsCard({ model, pick, onChange }: ModelOptionsCardProps) {
  const t = useT()
  const language = useLanguage()
  // Holds an id instead of the setting itself, so the setting is looked up again in the current
  // model on every render. If the model changes to one without that id, the lookup finds nothing
  // and the sheet closes.
  const [openSettingId, setOpenSettingId] = useState<string | null>(null)
  const effort = effortSetting(model)
  // Pairs a setting with its on and off values. The switch shows as on only if the picked value
  // equals fast.on; any other value shows as off.
  const fast = fastSetting(model)
  const others = otherSettings(model)
  // Fast mode is left out because it has no sheet. The same effort object goes into this list,
  // which the identity checks against effort below rely on.
  const settingsWithSheet = effort ? [effort, ...others] : others
  // Has to stay below the hooks, which must run in the same order on every render.
  if (settingsWithSheet.length === 0 && !fast) return null

  // Copies the pick and replaces one entry, so the other settings survive: { a: '1', b: '2' } with
  // b set to '3' becomes { a: '1', b: '3' }.
  const changeSetting = ({ id }: ModelSetting, value: string) =>
    onChange({ ...pick, modelSettings: { ...pick.modelSettings, [id]: value } })
  const labelOf = (setting: ModelSetting) =>
    // In Chinese, the effort setting always has the same label, no matter what the computer calls it.
    setting === effort
      ? { en: tMaybe(setting.label), zh: t('How hard to think') }[language]
      : tMaybe(setting.label)
  const row = (setting: ModelSetting) => {
    const value = settingValue(pick, setting)
    // Undefined if the picked value is not among the options; the row then shows its label without
    // a value.
    const option = setting.options.find(each => each.value === value)
    return (
      <DrillRow
        key={setting.id}
        label={labelOf(setting)}
        value={option && thinkingWords(option.value, option.label)}
        onPress={() => {
          haptics.selection()
          setOpenSettingId(setting.id)
        }}
      />
    )
  }
  const openSetting = settingsWithSheet.find(({ id }) => id === openSettingId)
  const close = () => setOpenSettingId(null)
  return (
    <>
      <ChoiceCard>
        {effort && row(effort)}
        {fast && (
          <SwitchRow
            label={t('Fast mode')}
            value={settingValue(pick, fast.setting) === fast.on}
            onChange={on => changeSetting(fast.setting, on ? fast.on : fast.off)}
          />
        )}
        {others.map(row)}
      </ChoiceCard>
      <ScrollableSheet
        open={openSetting !== undefined}
        onClose={close}
        maxHeight="70%"
        title={openSetting && labelOf(openSetting)}
        testID="model-option-sheet"
      >
        {openSetting && (
          <OptionValueList
            setting={openSetting}
            isEffort={openSetting === effort}
            value={settingValue(pick, openSetting)}
            onChoose={value => {
              // One tap both reports the value and closes the sheet; there is no separate confirm
              // step.
              changeSetting(openSetting, value)
              close()
            }}
          />
        )}
      </ScrollableSheet>
    </>
  )
}

interface OptionValueListProps {
  setting: ModelSetting
  isEffort: boolean
  value: string
  onChoose: (value: string) => void
}

/**
 * Effort values get their own list component; any other setting gets plain radio rows, of which
 * the one equal to value is checked.
 */
function OptionValueList({ setting: { label, options }, isEffort, value, onChoose }: OptionValueListProps) {
  if (isEffort) return <EffortChoiceList options={options} value={value} onChange={onChoose} />
  return (
    <ChoiceCard radio label={tMaybe(label)}>
      {options.map(option => (
        <RadioRow
          key={option.value}
          label={thinkingWords(option.value, option.label)}
          checked={option.value === value}
          onPress={() => {
            haptics.selection()
            onChoose(option.value)
          }}
        />
      ))}
    </ChoiceCard>
  )
}
