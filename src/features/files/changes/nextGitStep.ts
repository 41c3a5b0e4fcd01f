// The step that the user probably wants to take next with the changes. A floating button offers it.
import { t } from '@/i18n'
import type { GitStatusSummary } from '@/tarn/methods/gitMethods'
import { valueOr } from '@/tarn/unavailableResponseParts'
import type { IconName } from '@/ui/icons/Icon'

export interface NextGitStep {
  icon: IconName
  label: string
  /** The step stages all files. All other steps open the commit sheet. */
  stagesAll?: true
}

export function nextGitStep(
  changedCount: number,
  stagedCount: number,
  status: GitStatusSummary | null,
): NextGitStep | null {
  if (stagedCount > 0) return { icon: 'check', label: t('Commit {n} files', { n: stagedCount }) }
  if (changedCount > 0) return { icon: 'add', label: t('Stage All'), stagesAll: true }
  if (!status) return null
  const { upstream, ahead, behind, pr, branch } = status
  const branches = valueOr(status.branches, null)
  // Without a checked-out branch, there is nothing to publish.
  if (!upstream) return branch && branches?.remote ? { icon: 'send', label: t('Publish Branch') } : null
  if (ahead > 0 || behind > 0) return { icon: 'send', label: t('Sync') }
  if (pr) return { icon: 'branch', label: `PR #${pr.number}` }
  const isAhead = branches && branches.aheadOfDefault > 0 && branch !== branches.defaultBranch
  return isAhead ? { icon: 'branch', label: t('Create PR') } : null
}
