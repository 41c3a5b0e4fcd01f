// What someone is likely to do next with the changes, offered by one floating button.
import { t } from '@/i18n'
import type { GitStatusSummary } from '@/tarn/methods/git'
import { valueOr } from '@/tarn/unavailableParts'
import type { IconName } from '@/ui/icons/Icon'

export interface NextGitStep {
  icon: IconName
  label: string
  /** Otherwise it leads to the commit sheet. */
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
  // Where no branch is checked out, there is none to publish.
  if (!upstream) return branch && branches?.remote ? { icon: 'send', label: t('Publish Branch') } : null
  if (ahead > 0 || behind > 0) return { icon: 'send', label: t('Sync') }
  if (pr) return { icon: 'branch', label: `PR #${pr.number}` }
  const isAhead = branches && branches.aheadOfDefault > 0 && branch !== branches.defaultBranch
  return isAhead ? { icon: 'branch', label: t('Create PR') } : null
}
