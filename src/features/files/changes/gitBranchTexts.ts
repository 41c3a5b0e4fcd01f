// Texts about branches on the screens for changes.
import { createMessageFormatter, type Language } from '@/i18n'
import type { GitStatusSummary } from '@/tarn/methods/gitMethods'
import { isUnavailable } from '@/tarn/unavailableResponseParts'

export const formatGitBranchText = createMessageFormatter({
  branches: { en: 'Branches', zh: '切换或新建分支' },
  newName: { en: 'New branch name…', zh: '输入新分支名称…' },
  create: { en: 'Create branch', zh: '新建分支' },
  createShort: { en: 'Create', zh: '新建' },
  default: { en: 'default', zh: '默认' },
  none: { en: 'No local branches found.', zh: '没有可切换的本地分支。' },
  switch: { en: 'Switch branch', zh: '切换分支' },
  localOnly: { en: 'Local only', zh: '仅本地' },
  unpublished: { en: 'Unpublished', zh: '未发布' },
  synced: { en: 'Synced', zh: '已同步' },
  notSwitched: { en: 'Could not switch branch', zh: '无法切换分支' },
  notCreated: { en: 'Could not create branch', zh: '无法创建分支' },
})

/** The number of commits to push and to pull, such as "↑2 ↓1". Empty if there are none. */
export function aheadBehindText({ ahead, behind }: Pick<GitStatusSummary, 'ahead' | 'behind'>): string {
  return [ahead > 0 && `↑${ahead}`, behind > 0 && `↓${behind}`].filter(Boolean).join(' ')
}

export function remoteStatusText(status: GitStatusSummary, language: Language): string {
  const { upstream, branch, branches } = status
  // Without a checked-out branch, there is nothing to publish.
  if (!branch) return ''
  if (upstream) return aheadBehindText(status) || formatGitBranchText(language, 'synced')
  if (isUnavailable(branches)) return ''
  return formatGitBranchText(language, branches.remote ? 'unpublished' : 'localOnly')
}
