// Texts that appear only on the page of a scheduled task.
import type { AutomationTask } from '@tarn/shared/automations/task'
import { createMessageFormatter, type PerLanguage, type TextKey, t } from '@/i18n'
import { DONE_LABEL } from '@/i18n/localizedLabels'
import { type DesktopPermissionMode, tarnRuntimeMode } from '@/tarn/agentProviders'
import { taskState } from '@/tarn/live/automationTasks'
import type { AutomationUsage, TaskTarget } from '@/tarn/methods/automationMethods'
import {
  dateTimeWords,
  disabledWords,
  formatAutomationUsageCost,
  inactiveTarnbotText,
  nextRunWords,
} from '@/tarn/words/formatScheduledTasks'

/**
 * Holds the wording of a task's page and turns a task, its target and its usage into short texts.
 * The fixed labels are looked up by key and language, while the functions below choose between
 * texts by the task's state. None of them keeps any state; the current time is passed in by the
 * caller. Where an English text has two forms divided by a bar, the singular comes first.
 */
export const formatTaskPageText = createMessageFormatter({
  summary: { en: 'Summary', zh: '摘要' },
  watches: { en: 'Watches', zh: '关注目标' },
  onlyWhen: { en: 'Only when', zh: '仅当' },
  joiner: { en: '; ', zh: '；' },
  looksFor: { en: 'Looks for', zh: '查找内容' },
  matching: { en: 'Matching', zh: '筛选标准' },
  sureness: {
    en: "Keeps items it's at least {percent}% sure match",
    zh: '保留至少有 {percent}% 把握匹配的内容',
  },
  filtered: {
    en: '{count} irrelevant check skipped automatically|{count} irrelevant checks skipped automatically',
    zh: '已自动忽略 {count} 条无关检查',
  },
  showFiltered: {
    en: 'Show {count} filtered check|Show {count} filtered checks',
    zh: '查看 {count} 条已自动忽略的检查',
  },
  hideFiltered: { en: 'Hide filtered checks', zh: '收起已忽略检查' },
  show: { en: 'Show', zh: '展开' },
  hide: { en: 'Hide', zh: '收起' },
  assistant: { en: 'Assistant', zh: '助手' },
  memory: { en: 'Memory', zh: '记忆' },
})

/**
 * Every mode that isn't in this list is shown as full access, so a new restricted mode has to be
 * added here to get its own label.
 */
const RESTRICTED_MODES = ['approval-required', 'supervised', 'auto']

/** A mode that this phone doesn't know counts as full access, because it may allow anything. */
export const toPermissionMode = (runtimeMode: string): DesktopPermissionMode =>
  RESTRICTED_MODES.includes(runtimeMode) ? tarnRuntimeMode(runtimeMode) : 'full-access'

/** Label for the project or Tarnbot that a task runs in. */
export function taskTargetKindLabel(kind: TaskTarget['kind'] | undefined, tarnbotLabel: string): string {
  // The caller provides this label, so the wording for a Tarnbot can differ between pages.
  if (kind === 'tarnbot') return tarnbotLabel
  // In Chinese, `t('Project')` returns the word for "folder", which doesn't fit a hub.
  return kind === 'hub' ? t({ en: 'Project', zh: '项目' }) : t('Project')
}

/**
 * States without an entry have no fixed label; their text depends on the target and the next run.
 */
const STATE_LABELS: Partial<Record<ReturnType<typeof taskState>, TextKey | PerLanguage>> = {
  suggested: 'Suggested',
  paused: 'Paused',
  done: DONE_LABEL,
}

/**
 * The order of the checks matters: a paused or finished task says so even if it still has a next
 * run, and an inactive Tarnbot is mentioned before a run that it would not carry out.
 */
export function taskStatusText(task: AutomationTask, now: number, target?: TaskTarget): string {
  const state = taskState(task)
  const label = STATE_LABELS[state]
  if (state === 'paused') return disabledWords(task) ?? t('Paused')
  if (label) return t(label)
  const inactiveText = inactiveTarnbotText(task, target)
  if (inactiveText) return inactiveText
  // Without a next run there is no time to show, so the task counts as started by hand.
  if (!task.nextRunAt) return t('Manual only')
  const relative = nextRunWords(task.nextRunAt, now) ?? ''
  return t('Next run {when} ({relative})', { when: dateTimeWords(task.nextRunAt), relative })
}

export function weeklyTaskUsageText(usage: AutomationUsage): string {
  const { runs, skipped } = usage
  // The skipped part is left out at 0. With 5 runs and 2 skipped, the parts are the runs, the
  // skipped checks and the cost, in that order.
  const parts = [
    t('Ran {runs} times', { runs, count: runs }),
    ...(skipped > 0 ? [t('skipped {count}', { count: skipped })] : []),
    formatAutomationUsageCost(usage),
  ]
  return t('Last 7 days: {words}', { words: parts.join(' · ') })
}

/**
 * Line breaks, tabs and repeated spaces each become one space, so "a\n\n b" gives "a b".
 */
export const toSingleLine = (text: string): string => text.replace(/\s+/g, ' ').trim()
