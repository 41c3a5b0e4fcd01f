// What the computer's lists of models have to look like to be chosen from.
import { providerStatus } from '../live/shapes'
import {
  anything,
  entries,
  flag,
  id,
  list,
  nullable,
  ODD,
  optional,
  or,
  record,
  type Shape,
  type Shaped,
  text,
} from '../shapes/shapes'
import type { InstanceModels, ModelOptionDescriptor, ProviderModel } from './records'

const settingValue: Shape<string | boolean | number> = value =>
  typeof value === 'string' || typeof value === 'boolean' || Number.isFinite(value) ? (value as string) : ODD

const optionDescriptor = record<ModelOptionDescriptor>({
  id,
  label: or(text, ''),
  type: or(text, ''),
  currentValue: nullable(settingValue),
  options: nullable(list(record({ id, label: or(text, ''), isDefault: optional(flag) }))),
  description: nullable(text),
})

const model = record<ProviderModel>({
  slug: id,
  name: or(text, ''),
  enabled: optional(flag),
  optionDescriptors: optional(list(optionDescriptor)),
  supportedReasoningEfforts: optional(list(record({ value: id, label: nullable(text) }))),
  defaultReasoningEffort: nullable(text),
})

const instanceModels = record<InstanceModels>({
  provider: id,
  instanceId: id,
  models: or(list(model), []),
  defaultModel: optional(id),
  cached: or(flag, false),
  stale: or(flag, false),
  source: or(text, ''),
})

/** The reply of "provider.getCatalogSnapshot". Taken for an empty one, a reply without agents would clear them. */
export const catalogSnapshot = record({
  providers: list(providerStatus),
  modelsByInstance: or(entries(instanceModels), {}),
})
export type CatalogSnapshot = Shaped<typeof catalogSnapshot>

/** The reply of "provider.listModels". */
export const modelList = record({
  models: or(list(model), []),
  source: optional(text),
  error: anything,
  defaultModel: optional(id),
})
