// Titles for chats of the Codex agent consist of the day, the kind of work and the topic: 0417｜修复｜Fix crash on login.
// The app doesn't create such titles yet.
import {
  collapseWhitespace,
  isGenericChatThreadTitle,
  sanitizeGeneratedThreadTitle,
  truncateChatThreadTitle,
} from './threadTitle'

/** In English: feature, design, fix, improvement, release, exploration, documentation, research. */
export const CODEX_CHAT_THREAD_TITLE_KINDS = [
  '功能',
  '设计',
  '修复',
  '优化',
  '发布',
  '探索',
  '文档',
  '研究',
] as const
type CodexTitleKind = (typeof CODEX_CHAT_THREAD_TITLE_KINDS)[number]

/** The first kind with a matching word is used. Parts of longer words match, too. */
const KIND_WORDS: readonly (readonly [CodexTitleKind, RegExp])[] = [
  ['修复', /修复|排查|故障|错误|崩溃|回归|bug|fix|broken|crash|regression/i],
  ['发布', /发布|上线|部署|打包|安装|推送|合并|release|deploy|package|install|publish|merge/i],
  ['优化', /优化|完善|改进|重构|清理|收口|性能|optimis|optimiz|refactor|cleanup|polish/i],
  ['功能', /功能|实现|新增|添加|接入|集成|整合|构建|开发|feature|implement|build|add|integrat/i],
  ['设计', /设计|界面|交互|布局|视觉|样式|对齐|原型|design|ui|layout|visual|prototype/i],
  ['文档', /文档|说明|指南|readme|doc|documentation|guide/i],
  ['研究', /研究|调研|学习|分析|梳理|复核|审查|research|investigat|review|audit|analyse|analyze/i],
  ['探索', /探索|查找|检查|验证|测试|状态|explore|inspect|check|verify|test|status/i],
]

export function inferCodexChatThreadTitleKind(firstPrompt: string): CodexTitleKind | null {
  return KIND_WORDS.find(([, pattern]) => pattern.test(firstPrompt))?.[0] ?? null
}

const STRUCTURED_TITLE = new RegExp(`^[0-9]{4}｜(?:${CODEX_CHAT_THREAD_TITLE_KINDS.join('|')})｜.`)
const MAX_TITLE_LENGTH = 60

export function isStructuredCodexChatThreadTitle(title: string | null | undefined): boolean {
  return STRUCTURED_TITLE.test(collapseWhitespace(title ?? ''))
}

interface CodexTitleSource {
  topic: string
  /** ISO 8601 text, or milliseconds. */
  createdAt: string | number
  /** Additional text from which the kind of work is inferred. */
  source?: string
}

export function formatCodexChatThreadTitle({ topic, createdAt, source = '' }: CodexTitleSource): string {
  const title = sanitizeGeneratedThreadTitle(topic)
  if (isGenericChatThreadTitle(title) || isStructuredCodexChatThreadTitle(title)) return title
  const day = shanghaiDay(createdAt)
  const kind = inferCodexChatThreadTitleKind(`${source} ${title}`)
  if (!day || !kind) return title
  const prefix = `${day}｜${kind}｜`
  return prefix + truncateChatThreadTitle(title, MAX_TITLE_LENGTH - prefix.length)
}

const SHANGHAI_OFFSET_MS = 8 * 60 * 60 * 1000

/** Returns month and day in Shanghai as four digits, such as "0417". */
function shanghaiDay(time: string | number): string | null {
  const shanghaiTime = new Date(new Date(time).getTime() + SHANGHAI_OFFSET_MS)
  if (Number.isNaN(shanghaiTime.getTime())) return null
  return [shanghaiTime.getUTCMonth() + 1, shanghaiTime.getUTCDate()]
    .map(part => String(part).padStart(2, '0'))
    .join('')
}
