// The fields of a task's form that are set from a list, and the options in each list.

import { thinkingWords } from '@/features/models/effort/reasoningEffort'
import { effortSetting, type NamedModel, settingsFor, settingValue } from '@/features/models/modelSettings'
import { accessModes } from '@/features/sessions/choice/agentAccessModes'
import { type TextKey, t } from '@/i18n'
import type { TaskTarget } from '@/tarn/methods/automationMethods'
import type { ModelCatalog } from '@/tarn/models/modelCatalog'
import { formatRepeatInterval, weekdayWord } from '@/tarn/words/formatScheduledTasks'
import type { IconName } from '@/ui/icons/Icon'
import { toPermissionMode } from '../task/taskTexts'
import type { TaskForm } from './taskForm'
import {
  dayChoices,
  findSensitivityPreset,
  formChangesForScheduleKind,
  intervalOptionsInSeconds,
  SCHEDULE_KINDS,
  timezoneChoices,
  WATCH_INTERVAL_SECONDS,
  WATCH_SENSITIVITY_PRESETS,
  WATCH_SOURCE_KINDS,
} from './taskScheduleChoices'

/**
 * The keys serve as the field names: `TaskOptionField` is derived from them and
 * `isTaskOptionField` looks them up at run time. `satisfies` checks the titles without widening
 * the keys to `string`, as a type annotation would. A new key also needs a case in
 * `optionGroupsOf` or `simpleOptions`.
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

export type TaskOptionField = keyof typeof TASK_FIELD_TITLES

/**
 * `Object.hasOwn` ignores inherited properties, so a name such as "toString" is rejected, which
 * the `in` operator would accept.
 */
export const isTaskOptionField = (name: unknown): name is TaskOptionField =>
  typeof name === 'string' && Object.hasOwn(TASK_FIELD_TITLES, name)

/** What the lists of options depend on, apart from the form. */
export interface TaskFormChoices {
  targets: readonly TaskTarget[]
  /**
   * `noOptionsReason` returns this unchanged for the list of targets, so null means that targets
   * may still arrive.
   */
  noTargetsReason: string | null
  /**
   * While this is null, there are no model or effort options, and `noOptionsReason` gives no
   * reason for an empty model list.
   */
  catalog: ModelCatalog | null
  catalogError: string | null
  reloadCatalog: () => void
  /**
   * The model that is selected in the form or, if there is none, that of the task or project. Null while none is known.
   */
  model: NamedModel | null
  /** True on a separate page, which has room for longer explanations than a sheet. */
  isFullPage?: boolean
}

interface FieldOption {
  /**
   * For a numeric field this is the number as a string, such as "900". Code that applies an option
   * has to use `change`, which keeps the number.
   */
  id: string
  label: string
  icon?: IconName
  hint?: string
  chosen: boolean
  warns?: boolean
  /** The change to the form when the user selects this option. */
  change: Partial<TaskForm>
}

interface OptionGroup {
  title?: string
  options: FieldOption[]
}

/** Empty until the computer has sent the options. */
export function optionGroupsOf(
  field: TaskOptionField,
  form: TaskForm,
  choices: TaskFormChoices,
): OptionGroup[] {
  switch (field) {
    case 'target':
      return targetGroups(form, choices.targets)
    case 'model':
      return modelGroups(choices)
    case 'effort':
      return effortGroups(choices)
    // The cases above narrow `field` to `SimpleField`. These remaining fields share one group
    // without a title.
    default:
      return [{ options: simpleOptions(field, form, choices) }]
  }
}

/** Explains why a list has no options. Null while the computer may still send some. */
export function noOptionsReason(
  field: TaskOptionField,
  { projectId }: Pick<TaskForm, 'projectId'>,
  { noTargetsReason, catalog }: Pick<TaskFormChoices, 'noTargetsReason' | 'catalog'>,
): string | null {
  if (field === 'target') return noTargetsReason
  // The other lists, including effort, give no reason even when they are empty.
  if (field !== 'model') return null
  // The available models depend on the project.
  if (!projectId) return t('Pick where the task runs.')
  // A missing catalog passes its null through. This doesn't check whether the catalog has models,
  // so the text suits only a list that is already known to be empty.
  return catalog && t('No models from this agent yet.')
}

function targetGroups({ projectId }: TaskForm, targets: readonly TaskTarget[]): OptionGroup[] {
  const group = (title: string, wantedKind: TaskTarget['kind'], icon: IconName): OptionGroup => ({
    title,
    options: targets
      .filter(({ kind, canAddTasks }) => kind === wantedKind && canAddTasks)
      .map(({ id, name }) => ({
        id,
        label: name,
        icon,
        chosen: id === projectId,
        change: { projectId: id },
      })),
  })
  // Groups without options are dropped, so that a list without targets is an empty array and not
  // two bare titles.
  return [group(t('Tarnbots'), 'tarnbot', 'bot'), group(t('Projects'), 'project', 'folder')].filter(
    ({ options }) => options.length > 0,
  )
}

/**
 * Groups the catalog's models by harness. An option is chosen only if both the model id and the
 * harness match, because two harnesses may list the same model id. Selecting one replaces the
 * whole `model`, with the current settings passed through `settingsFor` for the new entry.
 */
function modelGroups({ catalog, model: current }: TaskFormChoices): OptionGroup[] {
  return (catalog?.harnesses ?? []).map(harness => ({
    title: harness.label,
    options: catalog!.models
      .filter(entry => entry.harness === harness.id)
      .map(entry => ({
        id: entry.id,
        label: entry.name,
        chosen: current?.model === entry.id && current.harness === entry.harness,
        change: {
          model: {
            harness: entry.harness,
            model: entry.id,
            modelSettings: settingsFor(entry, current?.modelSettings),
            name: entry.name,
          },
        },
      })),
  }))
}

/**
 * Undefined if the catalog is missing or doesn't list the model. Without a model, the id
 * comparison already fails, so `model.harness` isn't read.
 */
export const findSelectedModel = ({ catalog, model }: TaskFormChoices) =>
  catalog?.models.find(entry => entry.id === model?.model && entry.harness === model.harness)

function effortGroups(choices: TaskFormChoices): OptionGroup[] {
  const { model } = choices
  const entry = findSelectedModel(choices)
  const setting = effortSetting(entry)
  // Effort can be set only for a model that the catalog lists and that has an effort setting.
  // Otherwise the list is empty.
  if (!model || !entry || !setting) return []
  const current = settingValue(model, setting)
  // The new value is spread in last, so it replaces the previous effort while the other settings
  // from `settingsFor` stay. Harness, model and name are copied from the current model.
  const options = setting.options.map(({ value, label }) => ({
    id: value,
    label: thinkingWords(value, label),
    chosen: value === current,
    change: {
      model: { ...model, modelSettings: { ...settingsFor(entry, model.modelSettings), [setting.id]: value } },
    },
  }))
  return [{ options }]
}

type SimpleField = Exclude<TaskOptionField, 'target' | 'model' | 'effort'>

function simpleOptions(field: SimpleField, form: TaskForm, choices: TaskFormChoices): FieldOption[] {
  /** Options for a field that has one of a few values. */
  const valueOptions = <Name extends keyof TaskForm>(
    name: Name,
    labeledValues: readonly { value: TaskForm[Name]; label: string }[],
  ): FieldOption[] =>
    labeledValues.map(({ value, label }) => {
      // For example, 900 in the list for `intervalSeconds` gives the id "900" and the change `{
      // intervalSeconds: 900 }`. Values are compared with `===`, which works because these fields
      // hold strings and numbers.
      return { id: String(value), label, chosen: form[name] === value, change: { [name]: value } }
    })

  switch (field) {
    case 'access': {
      // `runtimeMode` can be any string in the form, so it is converted before it is compared with
      // the modes in the list.
      const current = toPermissionMode(form.runtimeMode)
      return accessModes().map(({ mode, label, icon, destructive }) => {
        return {
          id: mode,
          label,
          icon,
          warns: destructive,
          chosen: mode === current,
          change: { runtimeMode: mode },
        }
      })
    }
    // Any value other than "local" counts as a separate copy, so exactly one of the two options is
    // chosen.
    case 'workspace':
      return [
        {
          id: 'auto',
          label: t('Its own copy'),
          hint: choices.isFullPage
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
      // Selecting a kind can change more than `kind`. Going from hourly to weekly, for example,
      // also sets the time zone.
      return SCHEDULE_KINDS.map(({ kind, label }) => {
        return {
          id: kind,
          label: t(label),
          chosen: kind === form.kind,
          change: formChangesForScheduleKind(form, kind),
        }
      })
    // The week starts on Monday here, so Sunday, which is stored as 0, comes last.
    case 'weekday':
      return valueOptions(
        'dayOfWeek',
        [1, 2, 3, 4, 5, 6, 0].map(value => ({ value, label: weekdayWord(value) })),
      )
    // The form's interval is passed in so that an unusual one can be listed too: 600 comes before
    // 900 and the other standard intervals.
    case 'interval':
      return valueOptions(
        'intervalSeconds',
        intervalOptionsInSeconds(form.intervalSeconds).map(intervalChoice),
      )
    case 'day':
      return valueOptions('onceDate', dayChoices())
    case 'timezone':
      return valueOptions(
        'timezone',
        timezoneChoices(form.timezone).map(value => ({ value, label: value })),
      )
    case 'watchSource':
      return valueOptions(
        'watchSourceKind',
        WATCH_SOURCE_KINDS.map(({ kind, label }) => ({ value: kind, label: t(label) })),
      )
    case 'watchInterval':
      return valueOptions('watchIntervalSeconds', WATCH_INTERVAL_SECONDS.map(intervalChoice))
    // Presets are compared by identity, so `findSensitivityPreset` has to return an element of
    // this same array and not a copy. Selecting an option replaces the saved confidence with the
    // preset's exact value.
    case 'watchSensitivity':
      return WATCH_SENSITIVITY_PRESETS.map(preset => ({
        id: String(preset.value),
        label: t(preset.label),
        chosen: findSensitivityPreset(form.watchMinConfidence) === preset,
        change: { watchMinConfidence: preset.value },
      }))
  }
}

/**
 * `simpleOptions` uses this constant although it is defined above it. That works because the
 * function is called only after the module has loaded.
 */
const intervalChoice = (value: number) => ({ value, label: formatRepeatInterval(value) })
