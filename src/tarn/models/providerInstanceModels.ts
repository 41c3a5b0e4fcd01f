// The models that the computer's agents offer, as the computer lists them.
export interface ProviderModel {
  /** Identifies the model in selections. */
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
  /** "boolean" for a switch. Any other type is a choice between `options`. */
  type: string
  currentValue?: string | boolean | number | null
  options?: { id: string; label: string; isDefault?: boolean }[] | null
  description?: string | null
}

/** The models of one account. */
export interface InstanceModels {
  provider: string
  /** Id of the account. The default account of an agent has the agent's own id, which is also in `provider`. */
  instanceId: string
  models: ProviderModel[]
  defaultModel?: string
  cached: boolean
  stale: boolean
  /** "static-fallback" means that the list is a guess, because the agent didn't respond. */
  source: string
}
