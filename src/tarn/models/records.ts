// The models that agents on the computer offer, as the desktop lists them.
export interface ProviderModel {
  /** What selections name the model by. */
  slug: string
  name: string
  /** Absent means enabled. */
  enabled?: boolean
  optionDescriptors?: ModelOptionDescriptor[]
  supportedReasoningEfforts?: { value: string; label?: string | null }[]
  defaultReasoningEffort?: string | null
}

export interface ModelOptionDescriptor {
  id: string
  label: string
  /** "boolean", or another word for a choice among `options`. */
  type: string
  currentValue?: string | boolean | number | null
  options?: { id: string; label: string; isDefault?: boolean }[] | null
  description?: string | null
}

/** The models of one account. */
export interface InstanceModels {
  provider: string
  instanceId: string
  models: ProviderModel[]
  defaultModel?: string
  cached: boolean
  stale: boolean
  /** "static-fallback" is a guess, made where the agent itself did not answer. */
  source: string
}
