// Shapes of the model lists that the computer sends.
import { providerStatusShape } from '../live/projectAndThreadShapes'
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
  type ShapeValidator,
  type ShapeValue,
  text,
} from '../shapes/shapes'
import type { InstanceModels, ModelOptionDescriptor, ProviderModel } from './providerInstanceModels'

/**
 * Returns the value itself, so 0.5 stays a number; the cast only satisfies the type checker,
 * because Number.isFinite doesn't narrow the type. NaN, the infinities, null and objects give
 * INVALID, so a field that may be null must wrap this in nullable.
 */
const settingValueShape: ShapeValidator<string | boolean | number> = value =>
  typeof value === 'string' || typeof value === 'boolean' || Number.isFinite(value)
    ? (value as string)
    : INVALID

const optionDescriptorShape = record<ModelOptionDescriptor>({
  id,
  label: or(text, ''),
  type: or(text, ''),
  currentValue: nullable(settingValueShape),
  options: nullable(list(record({ id, label: or(text, ''), isDefault: optional(flag) }))),
  description: nullable(text),
})

/**
 * A missing `enabled` must stay distinct from false, so it gets no fallback, unlike `name`. With
 * or(flag, false), a model sent without the field would look turned off.
 */
const modelShape = record<ProviderModel>({
  slug: id,
  name: or(text, ''),
  enabled: optional(flag),
  optionDescriptors: optional(list(optionDescriptorShape)),
  supportedReasoningEfforts: optional(list(record({ value: id, label: nullable(text) }))),
  defaultReasoningEffort: nullable(text),
})

/**
 * `provider` and `instanceId` have no fallback. The cache reads only the values of
 * `modelsByInstance` and drops its keys, so each entry must say itself which account it belongs
 * to.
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

/**
 * Response to "provider.getCatalogSnapshot". `providers` is required: if a missing list counted as empty, all agents
 * would be cleared.
 */
export const modelCatalogSnapshotShape = record({
  providers: list(providerStatusShape),
  modelsByInstance: or(entries(instanceModelsShape), {}),
})
export type CatalogSnapshot = ShapeValue<typeof modelCatalogSnapshotShape>

/** Response to "provider.listModels". */
export const modelListResponseShape = record({
  models: or(list(modelShape), []),
  source: optional(text),
  error: anything,
  defaultModel: optional(id),
})
