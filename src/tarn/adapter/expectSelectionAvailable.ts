// Checks that the agent, account and model that the user chose earlier still exist on the computer. If not, this
// throws, and the user has to choose again.
import { t } from '@/i18n'
import { PROVIDER_LABELS } from '../agentProviders'
import { TarnRpcError } from '../link/requestErrors'
import type { ModelSelection } from '../live/projectAndThreadRecords'
import { isTarnManagedAccountId } from '../models/managedAccountModels'
import { upToDateModelIds } from '../models/modelLists'
import type { ModelPick } from '../models/modelSelectionResolver'
import type { ComputerClient } from './computerClient'

type SelectionSources = Pick<ComputerClient, 'live' | 'models'>

/** `pick` is what the user has chosen. The model is only checked if `pick` contains one. */
export async function expectSelectionAvailable(
  computer: SelectionSources,
  selection: ModelSelection,
  pick: ModelPick,
): Promise<void> {
  const isModelPicked = typeof pick.model === 'string'
  const findProblem = () =>
    agentProblem(computer, selection) ?? (isModelPicked ? modelProblem(computer, selection) : null)
  if (!findProblem()) return
  // The user may have just enabled the agent on the computer. So load the data again before failing.
  await computer.models.reloadModels()
  const reason = findProblem()
  if (reason) throw new TarnRpcError(reason)
}

function agentProblem({ live }: SelectionSources, { provider, instanceId }: ModelSelection): string | null {
  const accounts = (live.providerStatuses ?? []).filter(status => status.provider === provider)
  if (accounts.length === 0) return null
  const matchingAccounts = accounts.filter(account => account.instanceId === (instanceId ?? provider))
  if ((matchingAccounts.length > 0 ? matchingAccounts : accounts).every(({ enabled }) => enabled === false)) {
    const agent = PROVIDER_LABELS.get(provider) ?? provider
    return t('{agent} is turned off on your computer. Choose another agent.', { agent })
  }
  if (!instanceId || matchingAccounts.length > 0) return null
  return t('This account is no longer on your computer. Choose another one.')
}

/**
 * Returns an error message if the model is no longer available, otherwise null. With a managed account, any model is
 * fine, because the account replaces missing ones.
 */
function modelProblem(
  { models }: SelectionSources,
  { provider, instanceId, model }: ModelSelection,
): string | null {
  const availableModelIds = upToDateModelIds(models.snapshot()?.byInstance.get(instanceId ?? provider))
  if (availableModelIds.length === 0 || availableModelIds.includes(model)) return null
  if (model === 'default' || isTarnManagedAccountId(instanceId)) return null
  return t('{model} is no longer available on your computer. Choose another model.', { model })
}
