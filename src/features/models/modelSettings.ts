// A model's settings and the values a user chose for them: what every place that chooses a model reads and changes.
import type { ModelPick } from '@/features/sessions/choice/defaultModels'
import { harnessOf } from '@/tarn/agentProviders'
import type { ModelSelection } from '@/tarn/live/records'
import type { ModelCatalog, ModelEntry, ModelSetting } from '@/tarn/models/modelCatalog'

export type { ModelPick } from '@/features/sessions/choice/defaultModels'

type ModelWithSettings = Pick<ModelEntry, 'settings'>
/** Setting ids with their chosen values. */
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

interface FastSetting {
  setting: ModelSetting
  /** The setting's own value for each position of the switch. */
  on: string
  off: string
}

/** Nothing unless the model's first such setting can be both on and off. */
export function fastSetting(model: ModelWithSettings | null | undefined): FastSetting | undefined {
  const setting = model?.settings.find(({ id, label }) => FAST_IDS.has(id) || FAST_LABEL.test(label))
  const on = setting?.options.find(({ value }) => FAST_ON.test(value))
  const off = setting?.options.find(({ value }) => FAST_OFF.test(value))
  return setting && on && off && { setting, on: on.value, off: off.value }
}

/** What is left to choose beside effort and fast mode. */
export function otherSettings(model: ModelWithSettings | null | undefined): ModelSetting[] {
  const known = [effortSetting(model), fastSetting(model)?.setting]
  return (model?.settings ?? []).filter(setting => setting.options.length > 1 && !known.includes(setting))
}

const chosenValue = (values: SettingValues | undefined, id: string) =>
  values && Object.hasOwn(values, id) ? values[id] : undefined

/** A value for every setting of the model; what it doesn't offer is dropped. */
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

/** The pick with another model, which keeps the chosen values that the model offers too. */
export function withModel<Pick extends ModelPick>(pick: Pick, newModel: ModelEntry): Pick {
  const modelSettings = settingsFor(newModel, pick.modelSettings)
  return { ...pick, harness: newModel.harness, model: newModel.id, modelSettings }
}

export function settingValue(pick: Pick<ModelPick, 'modelSettings'>, { id, value }: ModelSetting): string {
  return chosenValue(pick.modelSettings, id) ?? value
}

export function effortLabel(
  model: ModelWithSettings | null | undefined,
  pick: Pick<ModelPick, 'modelSettings'>,
): string | undefined {
  const setting = effortSetting(model)
  if (!setting) return undefined
  const value = settingValue(pick, setting)
  return setting.options.find(option => option.value === value)?.label ?? value
}

/** A pick as forms hold it, with the model's name as people read it. */
export type NamedModel = ModelPick & { name: string }

/** What is read of a saved automation or to-do. */
interface TaskModel {
  harness?: string
  modelName?: string
  modelSelection: ModelSelection
}

/** The model of an automation or to-do that is being edited; null while none can be known. */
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
  const known = catalog.models.find(entry => entry.id === model && entry.harness === harness)
  return { harness, model, modelSettings, name: known?.name ?? model }
}
