// What the computer's lists of models have to look like to be chosen from.
import { providerStatusShape } from '../live/shapes'
import {
  anything,
  entries,
  flag,
  INVALID,
  id,
  list,
  nullable,
  optional,
  or,
  record,
  type Shape,
  type ShapeValue,
  text,
} from '../shapes/shapes'
import type { InstanceModels, ModelOptionDescriptor, ProviderModel } from './records'

/**
 * Number.isFinite, unlike a typeof check, turns down NaN and the infinities. 'high', false and 2
 * all come back unchanged, since the cast to string converts nothing.
 */
const settingValueShape: Shape<string | boolean | number> = value =>
  typeof value === 'string' || typeof value === 'boolean' || Number.isFinite(value)
    ? (value as string)
    : INVALID

/**
 * `label` and `type` are required in ModelOptionDescriptor, so they need a fallback. Fields that
 * the interface lets be null go through nullable instead.
 */
const optionDescriptorShape = record<ModelOptionDescriptor>({
  id,
  label: or(text, ''),
  type: or(text, ''),
  currentValue: nullable(settingValueShape),
  options: nullable(list(record({ id, label: or(text, ''), isDefault: optional(flag) }))),
  description: nullable(text),
})

const modelShape = record<ProviderModel>({
  slug: id,
  name: or(text, ''),
  enabled: optional(flag),
  optionDescriptors: optional(list(optionDescriptorShape)),
  supportedReasoningEfforts: optional(list(record({ value: id, label: nullable(text) }))),
  defaultReasoningEffort: nullable(text),
})

/**
 * `cached` and `stale` are required booleans in InstanceModels, so a reply that leaves them out
 * gets false for both.
 */
const instanceModelsShape = record<InstanceModels>({
  provider: id,
  instanceId: id,
  models: or(list(modelShape), []),
  defaultModel: optional(id),
  cached: or(flag, false),
  stale: or(flag, false),
  source: or(text, ''),
})

/** The reply of "provider.getCatalogSnapshot". Taken for an empty one, a reply without agents would clear them. */
export const catalogSnapshotShape = record({
  providers: list(providerStatusShape),
  modelsByInstance: or(entries(instanceModelsShape), {}),
})
/**
 * Derived from the validator, so a field added to the shape reaches the type without a second
 * edit.
 */
export type CatalogSnapshot = ShapeValue<typeof catalogSnapshotShape>

/** The reply of "provider.listModels". */
export const modelListResponseShape = record({
  models: or(list(modelShape), []),
  source: optional(text),
  error: anything,
  defaultModel: optional(id),
})
