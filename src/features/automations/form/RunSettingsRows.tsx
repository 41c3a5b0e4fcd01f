// Form rows for where a task runs, with which model, and with which permissions.
import { thinkingWords } from '@/features/models/effort/reasoningEffort'
import { effortSetting, settingValue } from '@/features/models/modelSettings'
import { permissionModeWords } from '@/features/sessions/choice/agentAccessModes'
import { tMaybe, useLanguage, useT } from '@/i18n'
import { SettingsCard } from '@/ui/settings/SettingsKit'
import { space } from '@/ui/theme/theme'
import { taskTargetKindLabel, toPermissionMode } from '../task/taskTexts'
import { TaskFieldRow, type TaskFormSectionProps } from './TaskTriggerFields'
import { findSelectedModel, type TaskFormChoices } from './taskFields'
import { scheduleUsesTimeZone } from './taskScheduleChoices'

/**
 * Shows the run settings of a task as rows, for both the edit page and the sheet. The form stores
 * ids and modes, which are turned into names with the help of `choices` on each render. The rows
 * don't change the form: a tap goes to `onPick`, and the caller decides how to show the options.
 */
interface RunSettingsRowsProps extends Pick<TaskFormSectionProps, 'form' | 'onPick'> {
  choices: TaskFormChoices
  /**
   * The sheet sets this for its advanced page. The edit page leaves it off, because it asks
   * `TaskTriggerFields` to show the timezone, which would otherwise appear twice.
   */
  showsTimezone?: boolean
}

export function RunSettingsRows({ form, onPick, choices, showsTimezone = false }: RunSettingsRowsProps) {
  const t = useT()
  const language = useLanguage()
  // The project id may match no target, for example before one is chosen. The row then shows
  // "Choose".
  const target = choices.targets.find(({ id }) => id === form.projectId)
  // Without a model there is no effort to choose, so the row is left out. The same goes for a
  // model without such a setting.
  const effort = choices.model ? effortSetting(findSelectedModel(choices)) : undefined
  const currentEffort = effort && settingValue(choices.model!, effort)
  // A current value of "high" with only "low" and "medium" as options finds nothing, and the row
  // shows an empty value.
  const effortOption = effort?.options.find(({ value }) => value === currentEffort)
  return (
    <SettingsCard inset={space.xl}>
      <TaskFieldRow
        field="target"
        label={taskTargetKindLabel(target?.kind, t('Tarnbot'))}
        value={target?.name ?? t('Choose')}
        onPick={onPick}
      />
      <TaskFieldRow field="model" value={choices.model?.name ?? t('Project default')} onPick={onPick} />
      {effort && (
        <TaskFieldRow
          field="effort"
          label={tMaybe(effort.label)}
          value={effortOption ? thinkingWords(effortOption.value, effortOption.label) : ''}
          onPick={onPick}
        />
      )}
      <TaskFieldRow
        field="access"
        value={permissionModeWords(toPermissionMode(form.runtimeMode), language).label}
        onPick={onPick}
      />
      <TaskFieldRow
        field="workspace"
        value={form.worktreeMode === 'local' ? t('The project folder') : t('Its own copy')}
        onPick={onPick}
      />
      {showsTimezone && form.triggerMode === 'schedule' && scheduleUsesTimeZone(form.kind) && (
        <TaskFieldRow field="timezone" value={form.timezone} onPick={onPick} />
      )}
    </SettingsCard>
  )
}
