// The fields of a task's form that are set from a list, and what each list holds.

import { thinkingWords } from '@/features/models/effort/effort'
import { effortSetting, type NamedModel, settingsFor, settingValue } from '@/features/models/modelSettings'
import { accessModes } from '@/features/sessions/choice/accessModes'
import { type TextKey, t } from '@/i18n'
import type { TaskTarget } from '@/tarn/methods/automations'
import type { ModelCatalog } from '@/tarn/models/modelCatalog'
import { intervalWords, weekdayWord } from '@/tarn/words/tasks'
import type { IconName } from '@/ui/icons/Icon'
import { accessOf } from '../task/taskWords'
import {
  dayChoices,
  intervalChoices,
  SCHEDULE_KINDS,
  sensitivityOf,
  timezoneChoices,
  WATCH_INTERVAL_SECONDS,
  WATCH_SENSITIVITY_PRESETS,
  WATCH_SOURCE_KINDS,
  withKind,
} from './choices'
import type { TaskForm } from './taskForm'

/**
 * The keys define `TaskField`, and the values are text keys that are translated where they are
 * displayed. `satisfies` checks the titles without widening the keys to `string`.
 */
export const TASK_FIELD_TITLES = {
  target: 'Where it runs',
  model: 'Model',
  effort: 'Effort',
  access: 'Permissions',
  workspace: 'Works in',
  kind: 'Repeats',
  weekday: 'Weekday',
  interval: 'How often',
  day: 'Day',
  timezone: 'Time zone',
  watchSource: 'Watch source',
  watchInterval: 'Check every',
  watchSensitivity: 'Sensitivity',
} as const satisfies Record<string, TextKey>

export type TaskField = keyof typeof TASK_FIELD_TITLES

/**
 * `Object.hasOwn` accepts only the keys listed above. With the `in` operator, an inherited name
 * such as "toString" would pass as a field.
 */
export const isTaskField = (name: unknown): name is TaskField =>
  typeof name === 'string' && Object.hasOwn(TASK_FIELD_TITLES, name)

/** What the lists are made of besides the form. */
export interface FormSurroundings {
  targets: readonly TaskTarget[]
  /**
   * The reason to show when there is no target to pick. `whyEmpty` returns it unchanged for the
   * field 'target'.
   */
  whyNone: string | null
  catalog: ModelCatalog | null
  catalogError: string | null
  readCatalog: () => void
  /** The form's, the task's or the project's; null while none can be known. */
  model: NamedModel | null
  /** A page of its own explains more than a sheet does. */
  hasRoom?: boolean
}

interface FieldOption {
  id: string
  label: string
  icon?: IconName
  hint?: string
  chosen: boolean
  warns?: boolean
  /** What the choice changes in the form. */
  change: Partial<TaskForm>
}

/**
 * The lists of targets and models have titled groups. The other lists are a single group without a
 * title.
 */
interface OptionGroup {
  title?: string
  options: FieldOption[]
}

/** Empty while the computer hasn't said what there is. */
export function optionsOf(field: TaskField, form: TaskForm, around: FormSurroundings): OptionGroup[] {
  // These three lists are built from the targets or the model catalog. The rest go to
  // `simpleOptions`, and the default branch narrows the type to exactly the fields that it
  // handles. A new field in `TASK_FIELD_TITLES` therefore needs a case there, or one here.
  switch (field) {
    case 'target':
      return targetGroups(form, around.targets)
    case 'model':
      return modelGroups(around)
    case 'effort':
      return effortGroups(around)
    default:
      return [{ options: simpleOptions(field, form, around) }]
  }
}

/** Null while the computer may still tell of some. */
export function whyEmpty(
  field: TaskField,
  { projectId }: Pick<TaskForm, 'projectId'>,
  { whyNone, catalog }: Pick<FormSurroundings, 'whyNone' | 'catalog'>,
): string | null {
  if (field === 'target') return whyNone
  // Only targets and models can have a reason for an empty list. For 'effort' and the simple
  // fields the answer is null.
  if (field !== 'model') return null
  // The models are those of its project.
  if (!projectId) return t('Pick where the task runs.')
  // While the catalog is null, the result is null as well, so an unloaded catalog isn't mistaken
  // for one without models.
  return catalog && t('No models from this agent yet.')
}

/**
 * Targets that aren't offered are filtered out, even the one the form has now. In that case no
 * option is marked as chosen.
 */
function targetGroups({ projectId }: TaskForm, targets: readonly TaskTarget[]): OptionGroup[] {
  const group = (title: string, wanted: TaskTarget['kind'], icon: IconName): OptionGroup => ({
    title,
    options: targets
      .filter(({ kind, offered }) => kind === wanted && offered)
      .map(({ id, name }) => ({
        id,
        label: name,
        icon,
        chosen: id === projectId,
        change: { projectId: id },
      })),
  })
  // Groups without options are dropped, so that no title stands alone. With no offered targets at
  // all, the result is an empty array.
  return [group(t('Tarnbots'), 'tarnbot', 'bot'), group(t('Projects'), 'project', 'folder')].filter(
    ({ options }) => options.length > 0,
  )
}

/**
 * Makes one group for each harness in the catalog, and none while the catalog is null. An option
 * counts as chosen only if both model and harness match. Its change replaces the whole `model`
 * object, so the current settings are passed through `settingsFor` for the new entry instead of
 * being merged by the form.
 */
function modelGroups({ catalog, model: now }: FormSurroundings): OptionGroup[] {
  return (catalog?.harnesses ?? []).map(harness => ({
    title: harness.label,
    options: catalog!.models
      .filter(entry => entry.harness === harness.id)
      .map(entry => ({
        id: entry.id,
        label: entry.name,
        chosen: now?.model === entry.id && now.harness === entry.harness,
        change: {
          model: {
            harness: entry.harness,
            model: entry.id,
            modelSettings: settingsFor(entry, now?.modelSettings),
            name: entry.name,
          },
        },
      })),
  }))
}

/**
 * Finds the catalog entry of the current model. The id alone isn't enough, because entries of
 * different harnesses are told apart by the harness. Undefined if the catalog or the model is
 * null, or if the catalog doesn't have the model.
 */
export const entryOf = ({ catalog, model }: FormSurroundings) =>
  catalog?.models.find(entry => entry.id === model?.model && entry.harness === model.harness)

/**
 * Effort is a setting of the model, not a field of the form. Without a model, its catalog entry or
 * an effort setting in that entry, there is nothing to choose and the list is empty.
 */
function effortGroups(around: FormSurroundings): OptionGroup[] {
  const { model } = around
  const entry = entryOf(around)
  const setting = effortSetting(entry)
  if (!model || !entry || !setting) return []
  const now = settingValue(model, setting)
  // Each option carries a complete model, because a change replaces `model` as a whole. The picked
  // value is spread in last, so it overrides the earlier effort while the other settings are kept
  // as `settingsFor` returns them.
  const options = setting.options.map(({ value, label }) => ({
    id: value,
    label: thinkingWords(value, label),
    chosen: value === now,
    change: {
      model: { ...model, modelSettings: { ...settingsFor(entry, model.modelSettings), [setting.id]: value } },
    },
  }))
  return [{ options }]
}

type SimpleField = Exclude<TaskField, 'target' | 'model' | 'effort'>

function simpleOptions(field: SimpleField, form: TaskForm, around: FormSurroundings): FieldOption[] {
  /** Most lists set one field to one of a few values. */
  const values = <Name extends keyof TaskForm>(
    name: Name,
    choices: readonly { value: TaskForm[Name]; label: string }[],
  ): FieldOption[] =>
    choices.map(({ value, label }) => {
      // The id is the value as text, so weekday 0 gets "0", but the change keeps the original
      // type. `chosen` uses strict equality, so the choices must have the same type as the form's
      // field.
      return { id: String(value), label, chosen: form[name] === value, change: { [name]: value } }
    })

  switch (field) {
    case 'access': {
      // The stored mode is first converted with `accessOf`, and the options are compared with the
      // result, not with the raw text in the form.
      const now = accessOf(form.runtimeMode)
      return accessModes().map(({ mode, label, icon, destructive }) => {
        return {
          id: mode,
          label,
          icon,
          warns: destructive,
          chosen: mode === now,
          change: { runtimeMode: mode },
        }
      })
    }
    case 'workspace':
      // Any `worktreeMode` other than 'local' counts as a separate copy, so exactly one of the two
      // options is chosen, even for a value that isn't listed here.
      return [
        {
          id: 'auto',
          label: t('Its own copy'),
          hint: around.hasRoom
            ? t(
                'Each run gets a separate working copy of the project, so it never touches your open files. A folder without Git is used as it is.',
              )
            : t('Keeps your open files untouched.'),
          chosen: form.worktreeMode !== 'local',
          change: { worktreeMode: 'auto' },
        },
        {
          id: 'local',
          label: t('The project folder'),
          hint: t("Runs edit the project's own files, alongside your work."),
          chosen: form.worktreeMode === 'local',
          change: { worktreeMode: 'local' },
        },
      ]
    case 'kind':
      // Doesn't use `values`, because the change comes from `withKind`, which gets the current
      // form and can set more than the kind.
      return SCHEDULE_KINDS.map(({ kind, label }) => {
        return { id: kind, label: t(label), chosen: kind === form.kind, change: withKind(form, kind) }
      })
    case 'weekday':
      // The order of display differs from the numbers: 0 comes last. The number is what is stored
      // in `dayOfWeek`, not the position in the list.
      return values(
        'dayOfWeek',
        [1, 2, 3, 4, 5, 6, 0].map(value => ({ value, label: weekdayWord(value) })),
      )
    case 'interval':
      return values('intervalSeconds', intervalChoices(form.intervalSeconds).map(intervalChoice))
    case 'day':
      return values('onceDate', dayChoices())
    case 'timezone':
      return values(
        'timezone',
        timezoneChoices(form.timezone).map(value => ({ value, label: value })),
      )
    case 'watchSource':
      return values(
        'watchSourceKind',
        WATCH_SOURCE_KINDS.map(({ kind, label }) => ({ value: kind, label: t(label) })),
      )
    case 'watchInterval':
      return values('watchIntervalSeconds', WATCH_INTERVAL_SECONDS.map(intervalChoice))
    case 'watchSensitivity':
      // Compares preset objects, not numbers. `sensitivityOf` must therefore return an element of
      // `WATCH_SENSITIVITY_PRESETS` itself: a copy with the same value would never be marked as
      // chosen.
      return WATCH_SENSITIVITY_PRESETS.map(preset => ({
        id: String(preset.value),
        label: t(preset.label),
        chosen: sensitivityOf(form.watchMinConfidence) === preset,
        change: { watchMinConfidence: preset.value },
      }))
  }
}

/**
 * Declared after its users, which works because they run only once the module has loaded. Building
 * an interval list while this module is still being evaluated would throw.
 */
const intervalChoice = (value: number) => ({ value, label: intervalWords(value) })
