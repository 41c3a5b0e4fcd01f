// What the changes say of branches.
import type { GitStatusSummary } from '@/tarn/methods/git'
import { type Language, messagesFrom } from '@/tarn/words/messages'

/**
 * Holds the words for branches in English and Chinese, in that order, and chooses those that say
 * how a branch stands to its remote.
 */
export const branchWords = messagesFrom({
  branches: ['Branches', '切换或新建分支'],
  newName: ['New branch name…', '输入新分支名称…'],
  create: ['Create branch', '新建分支'],
  createShort: ['Create', '新建'],
  default: ['default', '默认'],
  none: ['No local branches found.', '没有可切换的本地分支。'],
  switch: ['Switch branch', '切换分支'],
  localOnly: ['Local only', '仅本地'],
  unpublished: ['Unpublished', '未发布'],
  synced: ['Synced', '已同步'],
  notSwitched: ['Could not switch branch', '无法切换分支'],
  notCreated: ['Could not create branch', '无法创建分支'],
})

/** "↑2 ↓1": how many commits wait to go up and down. Empty when none does. */
export function aheadAndBehind({ ahead, behind }: Pick<GitStatusSummary, 'ahead' | 'behind'>): string {
  // A count of zero becomes false and is filtered out, so ahead 2 and behind 0 give "↑2" without a
  // stray space.
  return [ahead > 0 && `↑${ahead}`, behind > 0 && `↓${behind}`].filter(Boolean).join(' ')
}

/**
 * The checks go from no remote to no upstream to the counts. An empty text from aheadAndBehind
 * means that both are level.
 */
export function remoteWords(status: GitStatusSummary, language: Language): string {
  if (!status.remote) return branchWords(language, 'localOnly')
  if (!status.upstream) return branchWords(language, 'unpublished')
  return aheadAndBehind(status) || branchWords(language, 'synced')
}
