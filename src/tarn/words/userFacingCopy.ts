// Short texts that several folders of `src/tarn` use, in the current language. Texts that were already returned don't
// change when the language does.
import { type PerLanguage, t } from '@/i18n'
import type { ToolWorkKind } from '../conversation/conversationTypes'

/** Sent to the agent in English, whatever the phone's language. */
export const INTERRUPTED_TASK_CONTINUATION_PROMPT =
  'Continue the interrupted task from the existing conversation and working state. First verify which operations have already completed; avoid repeating them and resume the remaining work.'

/** What users see for the prompt above, in the language of the app. In English, this is the prompt itself. */
export const CONTINUATION_VISIBLE_TEXT = {
  en: INTERRUPTED_TASK_CONTINUATION_PROMPT,
  zh: '继续刚才的任务。',
}

export function isInterruptedTaskContinuationPrompt(text: string): boolean {
  return text.trim() === INTERRUPTED_TASK_CONTINUATION_PROMPT
}

export const copy = {
  get thinking() {
    return t({ en: 'Thinking…', zh: '思考中…' })
  },
  get stopped() {
    return t({ en: 'Stopped', zh: '已停止' })
  },
  get continuation() {
    return t(CONTINUATION_VISIBLE_TEXT)
  },
  get newChatTitle() {
    return t({ en: 'New chat', zh: '新对话' })
  },
  get unavailable() {
    return t("This isn't available on the phone yet.")
  },
  get chatsNotReady() {
    return t({
      en: 'Tarn on your computer is still getting ready. Try again in a moment.',
      zh: '电脑上的 Tarn 还在准备，请稍后再试。',
    })
  },
  get cannotResend() {
    return t('This message has attachments. Send it again from your computer.')
  },
  get steeredAway() {
    return t({
      en: 'Tarn stopped here to answer your next message.',
      zh: 'Tarn 在这里停下，转去回答你的下一条消息。',
    })
  },
  get unread() {
    return t({
      en: 'Tarn was stopped before it read this message.',
      zh: 'Tarn 还没读到这条消息就被停止了。',
    })
  },
  get uploadCancelled() {
    return t({ en: 'Upload cancelled.', zh: '上传已取消。' })
  },
  // The modes that decide what an agent may do without asking, and their descriptions.
  get full() {
    return t({ en: 'Full access', zh: '完全访问' })
  },
  get fullHint() {
    return t({ en: 'Runs commands and edits files without asking', zh: '不经询问运行命令和修改文件' })
  },
  get auto() {
    return t({ en: 'Auto', zh: '自动' })
  },
  get autoHint() {
    return t({ en: 'Routine work runs; risky steps ask first', zh: '常规操作自动进行，风险操作先问你' })
  },
  get supervised() {
    return t({ en: 'Ask first', zh: '需要批准' })
  },
  get supervisedHint() {
    return t({ en: 'Asks before commands and edits', zh: '运行命令或修改文件前先问你' })
  },

  /** Explains why the computer refused an attachment, based on the HTTP status of its response. */
  uploadRefused(name: string, status: number): string {
    if (status === 413)
      return t(
        { en: '{name} is too large for Tarn on your computer.', zh: '{name} 太大，电脑上的 Tarn 收不下。' },
        { name },
      )
    if (status === 507)
      return t({
        en: 'Your computer has no room left for this attachment.',
        zh: '电脑的存储空间不够放这个附件。',
      })
    return t(
      {
        en: "Tarn on your computer couldn't take {name}. Try again.",
        zh: '电脑上的 Tarn 没能收下 {name}，请重试。',
      },
      { name },
    )
  },

  /** The title of a collapsed group of work steps. */
  phaseTitle(kind: ToolWorkKind | 'note', count: number): string {
    return t(PHASE_TITLES[kind], { n: count })
  },
}

const PHASE_TITLES: Readonly<Record<ToolWorkKind | 'note', PerLanguage>> = {
  run: { en: 'Ran a command|Ran {n} commands', zh: '运行了 {n} 条命令' },
  edit: { en: 'Edited a file|Edited {n} files', zh: '编辑了 {n} 个文件' },
  research: { en: 'Explored|Explored {n} places', zh: '查看了 {n} 处' },
  agent: { en: 'Started a subagent|Started {n} subagents', zh: '派出 {n} 个子智能体' },
  think: { en: 'Thought', zh: '思考' },
  note: { en: 'Note', zh: '备注' },
  other: { en: 'Used a tool|Used {n} tools', zh: '调用了 {n} 个工具' },
}
