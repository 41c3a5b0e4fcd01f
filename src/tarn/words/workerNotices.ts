// Status texts about one worker of a coordinating agent. They are shown after the worker's name.
import type { Language, PerLanguage } from '@/i18n'
import type { WorkerNotice } from '../conversation/workerChatEvents'

const stopped = { en: 'stopped', zh: '已停止' } as const
const interrupted = { en: 'was interrupted', zh: '已被中断' } as const

const PHRASES: ReadonlyMap<string, PerLanguage> = new Map<string, PerLanguage>([
  ['thread.turn-diff-completed', { en: 'finished, no result filed', zh: '已完成，未提交结果' }],
  ['thread.session-stop-requested', stopped],
  ['worker.stopped', stopped],
  ['approval.requested', { en: 'is waiting for your approval', zh: '正在等待你的批准' }],
  ['user-input.requested', { en: 'needs your input', zh: '需要你的输入' }],
  ['thread.turn-interrupt-requested', interrupted],
  ['worker.interrupted', interrupted],
  ['worker.error', { en: 'failed', zh: '执行失败' }],
  ['worker.missing', { en: 'went missing', zh: '已失联' }],
  ['worker.disconnected', { en: 'lost its session', zh: '会话已断开' }],
  ['worker.silent', { en: 'has not reported for over 10 minutes', zh: '超过 10 分钟未汇报进展' }],
  ['worker.waiting-overdue', { en: 'has been waiting for over 5 minutes', zh: '已等待超过 5 分钟' }],
  [
    'worker.nudged',
    { en: 'was nudged after 10 minutes without progress', zh: '超过 10 分钟无进展，已提醒继续' },
  ],
  [
    'worker.recovery-redispatched',
    { en: 'was interrupted and had its task re-dispatched', zh: '已中断并重新派发任务' },
  ],
  ['worker.never-started', { en: 'never started', zh: '未能启动' }],
  [
    'worker.tool-overtime',
    { en: 'has a tool call running for over 45 minutes', zh: '工具调用已运行超过 45 分钟' },
  ],
  ['worker.needs-you', { en: 'needs you: automatic recovery is exhausted', zh: '需要你介入处理' }],
])

/**
 * Returns the text for an event. If this version doesn't know the event, returns the computer's own text, if there is
 * any.
 */
export function workerEventText(
  { eventType, phrase }: Pick<WorkerNotice, 'eventType' | 'phrase'>,
  language: Language,
): string | null {
  return PHRASES.get(eventType ?? '')?.[language] ?? phrase
}
