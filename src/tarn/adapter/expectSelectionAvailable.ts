// A choice that was made earlier may name what the computer has no more. It is neither sent nor replaced by another one:
// the user chooses anew.
import { t } from '@/i18n'
import { PROVIDER_LABELS } from '../agentProviders'
import { TarnRpcError } from '../link/failures'
import type { ModelSelection } from '../live/records'
import { isTarnManagedAccountId } from '../models/managedAccount'
import { confirmedModelIds } from '../models/modelLists'
import type { ModelPick } from '../models/modelSelector'
import type { Computer } from './computer'

type SelectionSources = Pick<Computer, 'live' | 'models'>

/** `pick` is what the user chose of the selection. */
export async function expectSelectionAvailable(
  computer: SelectionSources,
  selection: ModelSelection,
  pick: ModelPick,
): Promise<void> {
  const isPicked = typeof pick.model === 'string'
  const findProblem = () =>
    agentProblem(computer, selection) ?? (isPicked ? modelProblem(computer, selection) : null)
  if (!findProblem()) return
  // What the phone knows may be older than what the user just switched on.
  await computer.models.reloadModels()
  const reason = findProblem()
  if (reason) throw new TarnRpcError(reason)
}

function agentProblem({ live }: SelectionSources, { provider, instanceId }: ModelSelection): string | null {
  const accounts = (live.providerStatuses ?? []).filter(status => status.provider === provider)
  if (accounts.length === 0) return null
  const own = accounts.filter(account => account.instanceId === (instanceId ?? provider))
  if ((own.length > 0 ? own : accounts).every(({ enabled }) => enabled === false)) {
    const agent = PROVIDER_LABELS.get(provider) ?? provider
    return t('{agent} is turned off on your computer. Choose another agent.', { agent })
  }
  if (!instanceId || own.length > 0) return null
  return t('This account is no longer on your computer. Choose another one.')
}

/** A managed account runs another model in place of one that it no longer has. */
function modelProblem(
  { models }: SelectionSources,
  { provider, instanceId, model }: ModelSelection,
): string | null {
  const offered = confirmedModelIds(models.snapshot()?.byInstance.get(instanceId ?? provider))
  if (offered.length === 0 || offered.includes(model)) return null
  if (model === 'default' || isTarnManagedAccountId(instanceId)) return null
  return t('{model} is no longer available on your computer. Choose another model.', { model })
}
