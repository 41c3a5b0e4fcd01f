// Reads and changes the settings of a model, for every screen on which the user can choose a model.
import type { ModelPick } from '@/features/sessions/choice/defaultModels'
import { harnessOf } from '@/tarn/agentProviders'
import type { ModelSelection } from '@/tarn/live/projectAndThreadRecords'
import type { ModelCatalog, ModelEntry, ModelSetting } from '@/tarn/models/modelCatalog'

export type { ModelPick } from '@/features/sessions/choice/defaultModels'

type ModelWithSettings = Pick<ModelEntry, 'settings'>
/** The chosen values, by setting id. */
type SettingValues = Readonly<Record<string, string>>

const EFFORT_IDS = new Set(['effort', 'reasoning', 'reasoningEffort', 'thinking', 'variant'])
const EFFORT_LABEL = /^(?:effort|reasoning effort|reasoning)$/i
const FAST_IDS = new Set(['fast', 'serviceTier'])
const FAST_LABEL = /^fast(?: mode)?$/i
const FAST_ON = /^(?:true|fast|priority)$/i
const FAST_OFF = /^(?:false|default|standard|normal)$/i

export function effortSetting(model: ModelWithSettings | null | undefined): ModelSetting | undefined {
  return model?.settings.find(
    ({ id, kind, label, options }) =>
      kind === 'select' && options.length > 1 && (EFFORT_IDS.has(id) || EFFORT_LABEL.test(label)),
  )
}

interface FastModeSetting {
  setting: ModelSetting
  /** The values of the setting that mean "on" and "off", for example "priority" and "default". */
  on: string
  off: string
}

/**
 * Returns the model's first fast-mode setting. Returns undefined if there is none, or if it can't be switched both on
 * and off.
 */
export function fastSetting(model: ModelWithSettings | null | undefined): FastModeSetting | undefined {
  const setting = model?.settings.find(({ id, label }) => FAST_IDS.has(id) || FAST_LABEL.test(label))
  const on = setting?.options.find(({ value }) => FAST_ON.test(value))
  const off = setting?.options.find(({ value }) => FAST_OFF.test(value))
  return setting && on && off && { setting, on: on.value, off: off.value }
}

/** All settings that offer more than one value, except effort and fast mode. */
export function otherSettings(model: ModelWithSettings | null | undefined): ModelSetting[] {
  const effortAndFastMode = [effortSetting(model), fastSetting(model)?.setting]
  return (model?.settings ?? []).filter(
    setting => setting.options.length > 1 && !effortAndFastMode.includes(setting),
  )
}

const chosenValue = (values: SettingValues | undefined, id: string) =>
  values && Object.hasOwn(values, id) ? values[id] : undefined

/** Returns a value for every setting of the model. Values that the model doesn't offer are replaced by its defaults. */
export function settingsFor(
  { settings }: ModelWithSettings,
  values: SettingValues = {},
): Record<string, string> {
  return Object.fromEntries(
    settings.map(({ id, value, options }) => {
      const chosen = chosenValue(values, id)
      return [id, options.find(option => option.value === chosen)?.value ?? value]
    }),
  )
}

/** Changes the model. Settings that the new model also offers keep their chosen values. */
export function withModel<Choice extends ModelPick>(choice: Choice, newModel: ModelEntry): Choice {
  const modelSettings = settingsFor(newModel, choice.modelSettings)
  return { ...choice, harness: newModel.harness, model: newModel.id, modelSettings }
}

export function settingValue(choice: Pick<ModelPick, 'modelSettings'>, { id, value }: ModelSetting): string {
  return chosenValue(choice.modelSettings, id) ?? value
}

export function effortLabel(
  model: ModelWithSettings | null | undefined,
  choice: Pick<ModelPick, 'modelSettings'>,
): string | undefined {
  const setting = effortSetting(model)
  if (!setting) return undefined
  const value = settingValue(choice, setting)
  return setting.options.find(option => option.value === value)?.label ?? value
}

/** A chosen model with its display name, as forms store it. */
export type NamedModel = ModelPick & { name: string }

/** The fields of a saved automation or to-do that describe its model. */
interface TaskModel {
  harness?: string
  modelName?: string
  modelSelection: ModelSelection
}

/** The model of an automation or to-do that is being edited. Null if no model is known yet. */
export function draftModel(
  draft: { model?: NamedModel | null },
  task: TaskModel | null | undefined,
  catalog: Pick<ModelCatalog, 'current' | 'models'> | null | undefined,
): NamedModel | null {
  if (draft.model) return draft.model
  if (task) {
    const { provider, model, options = {} } = task.modelSelection
    const modelSettings = Object.entries(options).map(([id, value]) => [id, String(value)])
    return {
      harness: task.harness ?? harnessOf(provider),
      model,
      modelSettings: Object.fromEntries(modelSettings),
      name: task.modelName ?? model,
    }
  }
  if (!catalog) return null
  const { harness, model, modelSettings } = catalog.current
  const catalogEntry = catalog.models.find(entry => entry.id === model && entry.harness === harness)
  return { harness, model, modelSettings, name: catalogEntry?.name ?? model }
}
