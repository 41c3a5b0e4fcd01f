// When a task runs: by the clock, or when something changes.
import { View } from 'react-native'
import { type TextKey, useLanguage, useT } from '@/i18n'
import { intervalWords, scheduleWords, weekdayWord } from '@/tarn/words/tasks'
import { formatWatchSourceHuman } from '@/tarn/words/watches'
import { Segments } from '@/ui/choices/Segments'
import { TypedField } from '@/ui/forms/FormField'
import { haptics } from '@/ui/haptics'
import { SettingsCard } from '@/ui/settings/SettingsKit'
import { SettingsRow } from '@/ui/settings/SettingsPage'
import { space } from '@/ui/theme/theme'
import { CronEditor } from './CronEditor'
import {
  dayChoices,
  hasTimezone,
  isClockKind,
  SCHEDULE_KINDS,
  sensitivityOf,
  WATCH_SENSITIVITY_PRESETS,
  WATCH_SOURCE_KINDS,
} from './choices'
import { TASK_FIELD_TITLES, type TaskField } from './fields'
import { formProblem, scheduleFromForm, watchesForeignSource } from './savedTask'
import { TimeRow } from './TimeRow'
import type { TaskForm, WatchSourceKind } from './taskForm'

/**
 * Props shared by the parts of the form. `onChange` takes only the fields that differ, and the
 * owner of the form merges them, since the parts keep no copy of their own.
 */
export interface FormPartProps {
  form: TaskForm
  onChange: (change: Partial<TaskForm>) => void
  /** Shows the list of a field. */
  onPick: (field: TaskField) => void
}

/** What is wrong, apart from what the cron editor says itself. */
export function unsaidProblem(form: TaskForm): string | null {
  // A form in watch mode may still carry the kind 'cron' from before. The mode is checked too, so
  // that only a cron schedule that is actually in use gets the special treatment.
  const isCron = form.triggerMode === 'schedule' && form.kind === 'cron'
  // Swapping the kind in a copy keeps `formProblem` from repeating what the cron editor already
  // says. Name, prompt and the other fields reach the check unchanged.
  return formProblem(isCron ? { ...form, kind: 'manual' } : form)
}

interface FieldRowProps {
  field: TaskField
  /** Default: the field's own name. */
  label?: string
  /**
   * Expected in the user's language already: only the label is looked up through `t` here.
   */
  value: string
  onPick: (field: TaskField) => void
}

/**
 * A press gives haptic feedback and hands the field's name to `onPick`. The new value doesn't come
 * back through this row: it arrives as a new `value` once the form has changed.
 */
export function FieldRow({ field, label, value, onPick }: FieldRowProps) {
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

interface WhenFieldsProps extends FormPartProps {
  /** Says above each field what it is for. */
  hasTitles?: boolean
  /** The time zone stands here too. */
  hasZone?: boolean
}

/**
 * Renders one of two sets of fields, depending on `form.triggerMode`. The props are passed on
 * whole, and each set reads its own flag: `hasZone` for schedules, `hasTitles` for watches. The
 * switch changes the mode alone, so the values of the hidden set aren't part of that change.
 */
export function WhenFields(props: WhenFieldsProps) {
  const { form, onChange } = props
  const t = useT()
  return (
    <View style={{ gap: space.lg }}>
      <Segments
        byWords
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
 * Rows follow the kind. An 'interval' task gets only the row for how often it runs, a 'weekly' one
 * gets weekday and time, and a 'cron' one gets its editor under the card. The time zone row needs
 * both `hasZone` and a kind that has a time zone.
 */
function ScheduleFields({ form, onChange, onPick, hasZone = false }: WhenFieldsProps) {
  const t = useT()
  const { kind, onceDate, timezone } = form
  // A kind outside `SCHEDULE_KINDS` gives no label. The first row then falls back to a description
  // of the whole schedule.
  const label = SCHEDULE_KINDS.find(choice => choice.kind === kind)?.label
  // Called only for the kind 'once', which spares the other kinds from building the list of days.
  // A date that isn't in that list is shown in its stored form.
  const day = () => dayChoices().find(({ value }) => value === onceDate)?.label ?? onceDate
  return (
    <>
      <SettingsCard inset={space.xl}>
        <FieldRow
          field="kind"
          value={label ? t(label) : scheduleWords(scheduleFromForm(form))}
          onPick={onPick}
        />
        {kind === 'weekly' && (
          <FieldRow field="weekday" value={weekdayWord(form.dayOfWeek)} onPick={onPick} />
        )}
        {kind === 'interval' && (
          <FieldRow field="interval" value={intervalWords(form.intervalSeconds)} onPick={onPick} />
        )}
        {kind === 'once' && <FieldRow field="day" value={day()} onPick={onPick} />}
        {(isClockKind(kind) || kind === 'once') && (
          <TimeRow
            value={form.timeOfDay}
            onChange={timeOfDay => onChange({ timeOfDay })}
            // One day is chosen by the phone's clocks.
            zone={kind === 'once' ? undefined : timezone}
          />
        )}
        {hasZone && hasTimezone(kind) && <FieldRow field="timezone" value={timezone} onPick={onPick} />}
      </SettingsCard>
      {kind === 'cron' && (
        <CronEditor value={form.cron} timezone={timezone} onChange={cron => onChange({ cron })} />
      )}
    </>
  )
}

interface Watched {
  /**
   * Serves both to read the current text and as the key in the change sent to `onChange`, so one
   * text field can handle all three sources.
   */
  name: 'watchFolderPath' | 'watchWebUrl' | 'watchGithubRepo'
  title: TextKey
  placeholder: TextKey
}

/**
 * Each source kind must have an entry, or the type check fails. Use null for a kind that has no
 * text to fill in: the field is then omitted.
 */
const WATCHED: Readonly<Record<WatchSourceKind, Watched | null>> = {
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
 * The fields for sources and intervals change the form through `onPick`, while the typed ones call
 * `onChange` directly. A condition that is empty or only spaces hides the sensitivity row, because
 * the confidence belongs to that condition.
 */
function WatchFields({ form, onChange, onPick, hasTitles = false }: WhenFieldsProps) {
  const t = useT()
  const language = useLanguage()
  // Stands for the whole watch in the read-only row, even if the watch has more sources. Without
  // an original watch it is undefined, and the row shows its fallback text.
  const source = form.originalWatch?.sources[0]
  const isForeign = watchesForeignSource(form)
  // A foreign source must not get a text field, whatever `watchSourceKind` says, since its row is
  // read-only.
  const watched = isForeign ? null : WATCHED[form.watchSourceKind]
  // Relies on the form's source kind being in the list. A kind that is missing there would fail as
  // soon as its label is read.
  const kind = WATCH_SOURCE_KINDS.find(choice => choice.kind === form.watchSourceKind)!
  // The second preset supplies the label when the confidence matches none. Nothing is written to
  // the form, so showing the row doesn't alter the task.
  const sensitivity = sensitivityOf(form.watchMinConfidence) ?? WATCH_SENSITIVITY_PRESETS[1]!
  return (
    <>
      <SettingsCard inset={space.xl}>
        {isForeign ? (
          // What only the computer can set is shown and stays as it is.
          <SettingsRow
            label={t('Watch source')}
            value={(source && formatWatchSourceHuman(source, language)) ?? t('See details on your computer')}
          />
        ) : (
          <FieldRow field="watchSource" value={t(kind.label)} onPick={onPick} />
        )}
        <FieldRow field="watchInterval" value={intervalWords(form.watchIntervalSeconds)} onPick={onPick} />
        {form.watchClassifyFire.trim() !== '' && (
          <FieldRow field="watchSensitivity" value={t(sensitivity.label)} onPick={onPick} />
        )}
      </SettingsCard>
      {watched && (
        <TypedField
          label={t('What to watch')}
          title={hasTitles ? t(watched.title) : ''}
          placeholder={t(watched.placeholder)}
          value={form[watched.name]}
          onChangeText={text => onChange({ [watched.name]: text })}
        />
      )}
      <TypedField
        prose
        // Its example needs two.
        lines={2}
        label={t('Notify condition (optional)')}
        title={hasTitles ? undefined : ''}
        placeholder={t('e.g. Only notify when a crash or price drop appears')}
        value={form.watchClassifyFire}
        onChangeText={watchClassifyFire => onChange({ watchClassifyFire })}
      />
    </>
  )
}
