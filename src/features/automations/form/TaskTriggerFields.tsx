// Form fields for when a task runs: on a schedule, or when something changes.
import { View } from 'react-native'
import { type TextKey, useLanguage, useT } from '@/i18n'
import { formatRepeatInterval, scheduleWords, weekdayWord } from '@/tarn/words/formatScheduledTasks'
import { formatWatchSourceHuman } from '@/tarn/words/taskWatchDescriptions'
import { Segments } from '@/ui/choices/Segments'
import { DeferredChangeFormField } from '@/ui/forms/FormField'
import { haptics } from '@/ui/haptics'
import { SettingsCard } from '@/ui/settings/SettingsKit'
import { SettingsRow } from '@/ui/settings/SettingsPage'
import { space } from '@/ui/theme/theme'
import { CronEditor } from './CronEditor'
import { TimeRow } from './TimeRow'
import { TASK_FIELD_TITLES, type TaskOptionField } from './taskFields'
import type { TaskForm, WatchSourceKind } from './taskForm'
import { formProblem, isWatchSourceReadOnly, scheduleFromForm } from './taskSaveInput'
import {
  dayChoices,
  findSensitivityPreset,
  isDailyOrWeekly,
  SCHEDULE_KINDS,
  scheduleUsesTimeZone,
  WATCH_SENSITIVITY_PRESETS,
  WATCH_SOURCE_KINDS,
} from './taskScheduleChoices'

/**
 * The form's values belong to the parent. A section reads `form` and sends back only the fields
 * that changed, so the parent has to merge each change into the form it already has.
 */
export interface TaskFormSectionProps {
  form: TaskForm
  onChange: (change: Partial<TaskForm>) => void
  /** Opens the list of options for a field. */
  onPick: (field: TaskOptionField) => void
}

/** Returns what is wrong with the form, except for a cron expression: the cron editor shows its own errors. */
export function findTaskFormErrorExceptCron(taskForm: TaskForm): string | null {
  // Both checks are needed because the trigger mode and the kind are separate fields. A form in
  // watch mode can still hold the kind 'cron', and it then goes to `formProblem` as it is.
  const isCron = taskForm.triggerMode === 'schedule' && taskForm.kind === 'cron'
  // The check runs on a copy with the kind 'manual', so the cron expression isn't judged here, but
  // a problem in another field is still reported. The form itself keeps its kind.
  return formProblem(isCron ? { ...taskForm, kind: 'manual' } : taskForm)
}

interface TaskFieldRowProps {
  field: TaskOptionField
  /** Default: the title of the field. */
  label?: string
  /**
   * Text as it is displayed. The row doesn't translate it, so callers pass words that are already
   * in the user's language.
   */
  value: string
  onPick: (field: TaskOptionField) => void
}

/**
 * Shows the current value of a field that is set from a list. The row doesn't change the form: a
 * press only passes the field's name to `onPick`, and the caller opens the list.
 */
export function TaskFieldRow({ field, label, value, onPick }: TaskFieldRowProps) {
  const t = useT()
  return (
    <SettingsRow
      label={label ?? t(TASK_FIELD_TITLES[field])}
      value={value}
      onPress={() => {
        haptics.selection()
        onPick(field)
      }}
    />
  )
}

interface TaskTriggerFieldsProps extends TaskFormSectionProps {
  /** Shows a title above each text field. */
  showsFieldTitles?: boolean
  /** Adds a row for the time zone. */
  showsTimezone?: boolean
}

/**
 * The trigger mode decides which group of fields is rendered. Both groups get all the props and
 * take the flag that concerns them: `showsTimezone` for schedules, `showsFieldTitles` for watches.
 * Switching the mode sends only `triggerMode`, so this change doesn't clear what was entered for
 * the other mode.
 */
export function TaskTriggerFields(props: TaskTriggerFieldsProps) {
  const { form, onChange } = props
  const t = useT()
  return (
    <View style={{ gap: space.lg }}>
      <Segments
        fitToLabels
        options={[
          { value: 'schedule', label: t('Schedule') },
          { value: 'watch', label: t('When something happens') },
        ]}
        value={form.triggerMode}
        onChange={triggerMode => onChange({ triggerMode })}
      />
      {form.triggerMode === 'watch' ? <WatchFields {...props} /> : <ScheduleFields {...props} />}
    </View>
  )
}

/**
 * The kind decides which rows appear. For example, 'weekly' shows the weekday and the time, 'once'
 * shows the day and the time, and 'cron' shows neither but adds the editor below the card.
 */
function ScheduleFields({ form, onChange, onPick, showsTimezone = false }: TaskTriggerFieldsProps) {
  const t = useT()
  const { kind, onceDate, timezone } = form
  // Undefined if the task has a kind that the list doesn't offer. The row then describes the
  // schedule itself, using `scheduleWords`.
  const label = SCHEDULE_KINDS.find(choice => choice.kind === kind)?.label
  // A function, so that the list of days is built only for a task that runs once. If the saved
  // date isn't among the offered days, the date is displayed as it is stored.
  const dayLabel = () => dayChoices().find(({ value }) => value === onceDate)?.label ?? onceDate
  return (
    <>
      <SettingsCard inset={space.xl}>
        <TaskFieldRow
          field="kind"
          value={label ? t(label) : scheduleWords(scheduleFromForm(form))}
          onPick={onPick}
        />
        {kind === 'weekly' && (
          <TaskFieldRow field="weekday" value={weekdayWord(form.dayOfWeek)} onPick={onPick} />
        )}
        {kind === 'interval' && (
          <TaskFieldRow field="interval" value={formatRepeatInterval(form.intervalSeconds)} onPick={onPick} />
        )}
        {kind === 'once' && <TaskFieldRow field="day" value={dayLabel()} onPick={onPick} />}
        {(isDailyOrWeekly(kind) || kind === 'once') && (
          <TimeRow
            value={form.timeOfDay}
            onChange={timeOfDay => onChange({ timeOfDay })}
            // A task that runs once uses the phone's time zone.
            zone={kind === 'once' ? undefined : timezone}
          />
        )}
        {showsTimezone && scheduleUsesTimeZone(kind) && (
          <TaskFieldRow field="timezone" value={timezone} onPick={onPick} />
        )}
      </SettingsCard>
      {kind === 'cron' && (
        <CronEditor value={form.cron} timezone={timezone} onChange={cron => onChange({ cron })} />
      )}
    </>
  )
}

interface WatchTextField {
  /**
   * Names a text field of the form. The same name is used to read the value and as the key of the
   * change, so it must match a key of `TaskForm` exactly.
   */
  name: 'watchFolderPath' | 'watchWebUrl' | 'watchGithubRepo'
  title: TextKey
  placeholder: TextKey
}

/**
 * The record type requires an entry for each kind of source, so a new kind doesn't compile until
 * it is added here. Null means that the kind has nothing to type, and no text field is rendered.
 */
const WATCH_TEXT_FIELDS: Readonly<Record<WatchSourceKind, WatchTextField | null>> = {
  folder: { name: 'watchFolderPath', title: 'Folder path', placeholder: 'e.g. /Users/me/Downloads' },
  web: { name: 'watchWebUrl', title: 'Webpage URL', placeholder: 'e.g. https://example.com/pricing' },
  github: {
    name: 'watchGithubRepo',
    title: 'Repository (owner/name)',
    placeholder: 'e.g. acme/webapp',
  },
  tarn: null,
}

/**
 * The sensitivity row depends on the notify condition: it appears only if the condition has text
 * other than spaces. Clearing the condition hides the row, but the change contains only the text,
 * not the stored confidence.
 */
function WatchFields({ form, onChange, onPick, showsFieldTitles = false }: TaskTriggerFieldsProps) {
  const t = useT()
  const language = useLanguage()
  // Only the first source of the original watch is described. It is undefined for a form without
  // an original watch, and the read-only row then points to the computer.
  const source = form.originalWatch?.sources[0]
  const isReadOnlySource = isWatchSourceReadOnly(form)
  // Null in two cases: the source is read-only, or its kind needs no text. In both cases the "What
  // to watch" field is left out.
  const textField = isReadOnlySource ? null : WATCH_TEXT_FIELDS[form.watchSourceKind]
  // Each source kind that a form can hold must be listed in `WATCH_SOURCE_KINDS`. Otherwise,
  // reading the label for an editable source would throw.
  const sourceChoice = WATCH_SOURCE_KINDS.find(choice => choice.kind === form.watchSourceKind)!
  // If no preset is found for the stored confidence, the row shows the label of the second preset.
  // This affects only the display: the number in the form stays until the user picks an option.
  const sensitivity = findSensitivityPreset(form.watchMinConfidence) ?? WATCH_SENSITIVITY_PRESETS[1]!
  return (
    <>
      <SettingsCard inset={space.xl}>
        {isReadOnlySource ? (
          // This source can only be changed at the computer, so it is read-only here.
          <SettingsRow
            label={t('Watch source')}
            value={(source && formatWatchSourceHuman(source, language)) ?? t('See details on your computer')}
          />
        ) : (
          <TaskFieldRow field="watchSource" value={t(sourceChoice.label)} onPick={onPick} />
        )}
        <TaskFieldRow
          field="watchInterval"
          value={formatRepeatInterval(form.watchIntervalSeconds)}
          onPick={onPick}
        />
        {form.watchClassifyFire.trim() !== '' && (
          <TaskFieldRow field="watchSensitivity" value={t(sensitivity.label)} onPick={onPick} />
        )}
      </SettingsCard>
      {textField && (
        <DeferredChangeFormField
          label={t('What to watch')}
          title={showsFieldTitles ? t(textField.title) : ''}
          placeholder={t(textField.placeholder)}
          value={form[textField.name]}
          onChangeText={text => onChange({ [textField.name]: text })}
        />
      )}
      <DeferredChangeFormField
        prose
        // The placeholder needs two lines.
        lines={2}
        label={t('Notify condition (optional)')}
        title={showsFieldTitles ? undefined : ''}
        placeholder={t('e.g. Only notify when a crash or price drop appears')}
        value={form.watchClassifyFire}
        onChangeText={watchClassifyFire => onChange({ watchClassifyFire })}
      />
    </>
  )
}
