// Where a task runs, with which model, and how freely.
import { thinkingWords } from '@/features/models/effort/effort'
import { effortSetting, settingValue } from '@/features/models/modelSettings'
import { permissionModeWords } from '@/features/sessions/choice/accessModes'
import { tMaybe, useLanguage, useT } from '@/i18n'
import { SettingsCard } from '@/ui/settings/SettingsKit'
import { space } from '@/ui/theme/theme'
import { accessOf, placeWord } from '../task/taskWords'
import { hasTimezone } from './choices'
import { entryOf, type FormSurroundings } from './fields'
import { FieldRow, type FormPartProps } from './WhenFields'

/**
 * Lists where and how a task runs, with one row per setting. Each row shows the current value and
 * passes on `onPick`, so the rows themselves change nothing in the form. The names are looked up
 * in `around` on each render, because the form holds only ids and modes. Rows that don't apply to
 * the current model or schedule are left out.
 */
interface HowRowsProps extends Pick<FormPartProps, 'form' | 'onPick'> {
  around: FormSurroundings
  /**
   * Not enough by itself: the timezone row also needs the trigger mode "schedule" and a kind of
   * schedule that has a timezone.
   */
  hasZone?: boolean
}

export function HowRows({ form, onPick, around, hasZone = false }: HowRowsProps) {
  const t = useT()
  const language = useLanguage()
  // If no target matches, the row asks the user to choose one, and "Tarnbot" is passed along as
  // the fallback for its label.
  const target = around.targets.find(({ id }) => id === form.projectId)
  const effort = around.model ? effortSetting(entryOf(around)) : undefined
  // The `!` holds because `effort` is only set when there is a model.
  const effortNow = effort && settingValue(around.model!, effort)
  // If the current value isn't among the options, the row stays but shows an empty value.
  const effortOption = effort?.options.find(({ value }) => value === effortNow)
  return (
    <SettingsCard inset={space.xl}>
      <FieldRow
        field="target"
        label={placeWord(target?.kind, t('Tarnbot'))}
        value={target?.name ?? t('Choose')}
        onPick={onPick}
      />
      <FieldRow field="model" value={around.model?.name ?? t('Project default')} onPick={onPick} />
      {effort && (
        <FieldRow
          field="effort"
          label={tMaybe(effort.label)}
          value={effortOption ? thinkingWords(effortOption.value, effortOption.label) : ''}
          onPick={onPick}
        />
      )}
      <FieldRow
        field="access"
        value={permissionModeWords(accessOf(form.runtimeMode), language).label}
        onPick={onPick}
      />
      <FieldRow
        field="workspace"
        value={form.worktreeMode === 'local' ? t('The project folder') : t('Its own copy')}
        onPick={onPick}
      />
      {hasZone && form.triggerMode === 'schedule' && hasTimezone(form.kind) && (
        <FieldRow field="timezone" value={form.timezone} onPick={onPick} />
      )}
    </SettingsCard>
  )
}
