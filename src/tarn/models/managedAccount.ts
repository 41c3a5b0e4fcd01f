// On an account that the product manages, the model that runs may be another than the one picked. These rules
// let the phone show and send the model that the account will really use.
import {
  type EffectiveModelRequest,
  resolveTarnEffectiveModel,
  resolveTarnModelReplacement,
} from '@tarn/shared/effectiveModel'
import { isTarnManagedInstanceId } from '@tarn/shared/managedInstances'
import { getTarnManagedModelDefinition } from '@tarn/shared/managedModels'

interface AccountModels {
  /** As the desktop reported it. */
  accountLane?: string | null
  /** The models that are enabled for the account. */
  enabledModelIds?: Iterable<string>
}

export interface ModelAndAccountSelection extends AccountModels {
  model: string
  harness?: string
  /** The desktop's provider id, where the harness is not at hand. */
  provider?: string
  /** Absent, null or "default" for the harness's default account. */
  accountId?: string | null
  /** Whether that default account is a managed one. */
  tarnManaged?: boolean
}

export const isTarnManagedAccountId = isTarnManagedInstanceId

export function tarnEngineForHarness(
  harness: string | undefined,
): 'codex' | 'claude-code' | 'opencode' | 'other' {
  if (harness === 'codex' || harness === 'opencode') return harness
  return harness === 'claude' || harness === 'claudeAgent' ? 'claude-code' : 'other'
}

/** Null when nothing tells the lane. */
export function inferTarnAccountLane({ accountLane, enabledModelIds }: AccountModels): string | null {
  if (accountLane) return accountLane
  const ids = [...(enabledModelIds ?? [])]
  if (ids.length === 0) return null
  return ids.some(isInternational) ? 'global' : 'cn'
}

function isInternational(modelId: string): boolean {
  return definitionOf(modelId)?.origin === 'international'
}

function definitionOf(modelId: string) {
  const trimmed = modelId.trim()
  return getTarnManagedModelDefinition(resolveTarnModelReplacement(trimmed.slice(trimmed.indexOf('/') + 1)))
}

export function resolveMobileModelSelection(selection: ModelAndAccountSelection): string {
  const { model, harness, provider, accountId, enabledModelIds } = selection
  const hasChosenAccount = accountId != null && accountId !== 'default'
  const managed = hasChosenAccount ? isTarnManagedAccountId(accountId) : selection.tarnManaged === true
  if (!managed) return model
  // A newer computer offers models that this app has never heard of, an older one those that others have replaced.
  const enabled = [...(enabledModelIds ?? [])]
  const known = definitionOf(model)
  if (enabled.includes(model) && !enabled.some(id => known && id.endsWith(known.id))) return model
  const request: EffectiveModelRequest = {
    requestedModel: model,
    lane: inferTarnAccountLane(selection),
    engine: tarnEngineForHarness(harness ?? provider),
    enabledModelIds,
  }
  return resolveTarnEffectiveModel(request) ?? model
}
