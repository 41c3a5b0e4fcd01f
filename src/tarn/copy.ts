// Short texts that the link and the conversation share. Each is read in the language of the moment: a text
// already handed on keeps the one it was read in.
import { getLanguage } from '@/i18n'
import type { WorkKind } from './conversation/types'

/** Sent to the agent in English, whatever the phone's language. */
export const INTERRUPTED_TASK_CONTINUATION_PROMPT =
  'Continue the interrupted task from the existing conversation and working state. First verify which operations have already completed; avoid repeating them and resume the remaining work.'

/** What people see in place of the prompt. */
export const CONTINUATION_VISIBLE_TEXT = [INTERRUPTED_TASK_CONTINUATION_PROMPT, '继续刚才的任务。'] as const

export function isInterruptedTaskContinuationPrompt(text: string): boolean {
  return text.trim() === INTERRUPTED_TASK_CONTINUATION_PROMPT
}

const say = (english: string, chinese: string) => (getLanguage() === 'zh' ? chinese : english)

export const copy = {
  get thinking() {
    return say('Thinking…', '思考中…')
  },
  get stopped() {
    return say('Stopped', '已停止')
  },
  get continuation() {
    return say(...CONTINUATION_VISIBLE_TEXT)
  },
  get newChatTitle() {
    return say('New chat', '新对话')
  },
  get unavailable() {
    return say("This isn't available on the phone yet.", '手机上暂时不能用这个功能。')
  },
  get chatsNotReady() {
    return say(
      'Tarn on your computer is still getting ready. Try again in a moment.',
      '电脑上的 Tarn 还在准备，请稍后再试。',
    )
  },
  get cannotResend() {
    return say(
      'This message has attachments. Send it again from your computer.',
      '这条消息带有附件，请在电脑上重新发送。',
    )
  },
  get steeredAway() {
    return say('Tarn stopped here to answer your next message.', 'Tarn 在这里停下，转去回答你的下一条消息。')
  },
  get uploadCancelled() {
    return say('Upload cancelled.', '上传已取消。')
  },
  get full() {
    return say('Full access', '完全访问')
  },
  get fullHint() {
    return say('Runs commands and edits files without asking', '不经询问运行命令和修改文件')
  },
  get auto() {
    return say('Auto', '自动')
  },
  get autoHint() {
    return say('Routine work runs; risky steps ask first', '常规操作自动进行，风险操作先问你')
  },
  get supervised() {
    return say('Ask first', '需要批准')
  },
  get supervisedHint() {
    return say('Asks before commands and edits', '运行命令或修改文件前先问你')
  },

  /** Why the computer did not take an attachment, by the HTTP status of its answer. */
  uploadRefused(name: string, status: number): string {
    if (status === 413)
      return say(`${name} is too large for Tarn on your computer.`, `${name} 太大，电脑上的 Tarn 收不下。`)
    if (status === 507)
      return say('Your computer has no room left for this attachment.', '电脑的存储空间不够放这个附件。')
    return say(
      `Tarn on your computer couldn't take ${name}. Try again.`,
      `电脑上的 Tarn 没能收下 ${name}，请重试。`,
    )
  },

  /** The title of a folded run of work steps. */
  phaseTitle(kind: WorkKind | 'note', count: number): string {
    const [one, many, chinese] = PHASE_TITLES[kind]
    return say(count === 1 ? one : many, chinese).replace('{n}', String(count))
  },
}

const PHASE_TITLES: Readonly<Record<WorkKind | 'note', readonly [one: string, many: string, zh: string]>> = {
  run: ['Ran a command', 'Ran {n} commands', '运行了 {n} 条命令'],
  edit: ['Edited a file', 'Edited {n} files', '编辑了 {n} 个文件'],
  research: ['Explored', 'Explored {n} places', '查看了 {n} 处'],
  agent: ['Started a subagent', 'Started {n} subagents', '派出 {n} 个子智能体'],
  think: ['Thought', 'Thought', '思考'],
  note: ['Note', 'Note', '备注'],
  other: ['Used a tool', 'Used {n} tools', '调用了 {n} 个工具'],
}
