// What the monitor of a coordinating agent says of one worker, to be read after the worker's name.
import type { WorkerNotice } from '../conversation/coordinator'
import type { Language } from './messages'

const stopped = ['stopped', '已停止'] as const
const interrupted = ['was interrupted', '已被中断'] as const

type Phrase = readonly [en: string, zh: string]

const PHRASES: ReadonlyMap<string, Phrase> = new Map<string, Phrase>([
  ['thread.turn-diff-completed', ['finished, no result filed', '已完成，未提交结果']],
  ['thread.session-stop-requested', stopped],
  ['worker.stopped', stopped],
  ['approval.requested', ['is waiting for your approval', '正在等待你的批准']],
  ['user-input.requested', ['needs your input', '需要你的输入']],
  ['thread.turn-interrupt-requested', interrupted],
  ['worker.interrupted', interrupted],
  ['worker.error', ['failed', '执行失败']],
  ['worker.missing', ['went missing', '已失联']],
  ['worker.disconnected', ['lost its session', '会话已断开']],
  ['worker.silent', ['has not reported for over 10 minutes', '超过 10 分钟未汇报进展']],
  ['worker.waiting-overdue', ['has been waiting for over 5 minutes', '已等待超过 5 分钟']],
  ['worker.nudged', ['was nudged after 10 minutes without progress', '超过 10 分钟无进展，已提醒继续']],
  [
    'worker.recovery-redispatched',
    ['was interrupted and had its task re-dispatched', '已中断并重新派发任务'],
  ],
  ['worker.never-started', ['never started', '未能启动']],
  ['worker.tool-overtime', ['has a tool call running for over 45 minutes', '工具调用已运行超过 45 分钟']],
  ['worker.needs-you', ['needs you: automatic recovery is exhausted', '需要你介入处理']],
])

/** Events that the phone doesn't know are told in the computer's own words, if it sent any. */
export function workerPhrase(
  { eventType, phrase }: Pick<WorkerNotice, 'eventType' | 'phrase'>,
  language: Language,
): string | null {
  return PHRASES.get(eventType ?? '')?.[language === 'zh' ? 1 : 0] ?? phrase
}
