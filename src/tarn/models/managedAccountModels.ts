// Accounts that Tarn manages may run a different model than the user picked. This file determines that model, so that
// the phone can show and send it.
import {
  type EffectiveModelRequest,
  resolveTarnEffectiveModel,
  resolveTarnModelReplacement,
} from '@tarn/shared/effectiveModel'
import { isTarnManagedInstanceId } from '@tarn/shared/managedInstances'
import { getTarnManagedModelDefinition } from '@tarn/shared/managedModels'

interface AccountModelAccess {
  /** The group of models that the account offers, as reported by the computer: for example "cn" or "global". */
  accountLane?: string | null
  /** The models that are enabled for the account. */
  enabledModelIds?: Iterable<string>
}

export interface RequestedModelAndAccount extends AccountModelAccess {
  model: string
  harness?: string
  /** The computer's id of the agent, if the harness isn't known. */
  provider?: string
  /** Absent, null or "default" for the harness's default account. */
  accountId?: string | null
  /** Whether the harness's default account is managed by Tarn. */
  tarnManaged?: boolean
}

export const isTarnManagedAccountId = isTarnManagedInstanceId

export function tarnEngineForHarness(
  harness: string | undefined,
): 'codex' | 'claude-code' | 'opencode' | 'other' {
  if (harness === 'codex' || harness === 'opencode') return harness
  return harness === 'claude' || harness === 'claudeAgent' ? 'claude-code' : 'other'
}

/**
 * Returns the lane: the group of models that the account offers. If the computer doesn't report the lane, it is derived
 * from the enabled models. Null if these aren't known either.
 */
export function inferTarnAccountLane({ accountLane, enabledModelIds }: AccountModelAccess): string | null {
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

export function resolveMobileModelSelection(requested: RequestedModelAndAccount): string {
  const { model, harness, provider, accountId, enabledModelIds } = requested
  const hasChosenAccount = accountId != null && accountId !== 'default'
  const managed = hasChosenAccount ? isTarnManagedAccountId(accountId) : requested.tarnManaged === true
  if (!managed) return model
  // Keep the picked model if the account offers it and this app doesn't know it. Also keep it if the app would replace
  // it with a model that the account doesn't offer.
  const enabledIds = [...(enabledModelIds ?? [])]
  const definition = definitionOf(model)
  if (enabledIds.includes(model) && !enabledIds.some(id => definition && id.endsWith(definition.id)))
    return model
  const request: EffectiveModelRequest = {
    requestedModel: model,
    lane: inferTarnAccountLane(requested),
    engine: tarnEngineForHarness(harness ?? provider),
    enabledModelIds,
  }
  return resolveTarnEffectiveModel(request) ?? model
}
