// Texts that the computer uses for the developer plugin: starter prompts, instructions for every agent, and Chinese
// translations.
import { TARN_DEVELOPER_PLUGIN_COPY } from './developerPlugin'
import { TARN_DEVELOPER_SKILLS } from './developerSkill'
import type { StarterPrompt } from './officialPlugin'

/**
 * Collects the developer plugin's texts for use outside its page: starter prompts, a directive for
 * agents and a lookup from English to Chinese. The prompts and directive are written out here,
 * while the lookup is built once, on loading, from the plugin copy and the skills. Edits to those
 * sources therefore reach the lookup by themselves. Each starter prompt carries its label and its
 * full request in both languages, and the two should ask for the same app.
 */
export const TARN_DEVELOPER_STARTER_PROMPTS: readonly StarterPrompt[] = [
  {
    id: 'ai-reader',
    label: { en: 'AI Companion Reader', zhCN: '做个 AI 伴读阅读器' },
    prompt: {
      en: 'Build a calm, immersive reader as a page app: I import articles or books, and get paper-like typography, highlights, and read-aloud with the native voice. Leave discussion to the corner chat bubble and the selection comment card: no AI sidebar of its own and no outside API keys.',
      zhCN: '做一个安静、沉浸的阅读器应用页：可以导入文章或书籍，有纸张般的排版、章节目录、高亮和原生语音朗读。讨论交给角落的聊天气泡和划词评论卡片，不要自带 AI 侧栏，也不用外部 API 密钥。',
    },
  },
  {
    id: 'smart-meeting-room',
    label: { en: 'Smart Meeting Room', zhCN: '搭个智能会议室' },
    prompt: {
      en: "Build a shared meeting room as a page app: agenda notes kept live in the app's database, native voice transcription with real-time voice controls, and a Tarnbot meeting bar that calls the agent in and writes structured minutes.",
      zhCN: '搭一个共享的会议室应用页：议程笔记实时保存在应用的数据库里，有原生语音转写和实时语音控制，再加一条 Tarnbot 会议栏，可以请智能体加入并写出结构清晰的纪要。',
    },
  },
  {
    id: 'ai-mini-app',
    label: { en: 'Zero-Key AI Mini-App', zhCN: '一句话做 AI 小工具' },
    prompt: {
      en: 'Build an AI inspiration and card studio as a page app, without any keys, from the Tarn UI Kit: native AI writes the copy, native media makes matching pictures, I can speak my ideas, cards are saved in the database and exported through downloads.',
      zhCN: '用 Tarn UI Kit 做一个免密钥的 AI 灵感卡片工作室应用页：原生 AI 写文案，原生 media 配图，支持语音输入，卡片保存在数据库里，还能通过 downloads 导出。',
    },
  },
  {
    id: 'habit-tracker',
    label: { en: 'Zero-Setup Tracker App', zhCN: '做个长期可用小应用' },
    prompt: {
      en: 'Build a daily habit and focus tracker as a page app that I can keep using, from the Tarn UI Kit, with light and dark themes, saving in the database, and CSV export.',
      zhCN: '用 Tarn UI Kit 做一个可以长期使用的每日习惯与专注记录应用页，有深浅两种主题，数据保存在数据库里，并能导出 CSV。',
    },
  },
]

/**
 * The array is joined with line breaks into one Markdown text, a heading and three list items, so
 * an entry must not be split in two without its own list mark. The skill name is written out in
 * the heading and has to follow TARN_DEVELOPER_SKILL_NAME if that changes.
 */
export const TARN_DEVELOPER_HARNESS_DIRECTIVE = [
  '### Tarn Developer is installed: its skill "tarn-developer" is active',
  '- Apps from one sentence, without keys: never ask the user for outside API keys or a backend. Make a persistent page app, which opens in the page-app route and the right-hand dock, unless the user asks for a standalone code base.',
  "- The Tarn UI Kit and the native capabilities by default: compose its core components and widgets without changing the host's styles, and give every capability a fallback for when it is missing. The host shell lays one collapsible chat bubble and selection-comment overlay over every app, so keep generated apps plain.",
  "- Outside the sandbox, for standalone apps only: send the user to the desktop's developer settings for a personal Tarn developer API key, and never hard-code secrets.",
].join('\n')

const { en, zhCN } = TARN_DEVELOPER_PLUGIN_COPY

/**
 * The keys are the complete English texts, so a lookup hits only if the text is identical to the
 * letter: 'Tarn Developer' gives 'Tarn 开发者'. If there were a fourth English prompt but three
 * Chinese ones, it would map to itself and stay English. Capabilities, category and developer name
 * have no entry.
 */
export const TARN_DEVELOPER_ZH_CN_COPY: ReadonlyMap<string, string> = new Map([
  [en.displayName, zhCN.displayName],
  [en.shortDescription, zhCN.shortDescription],
  [en.longDescription, zhCN.longDescription],
  ...en.defaultPrompt.map((prompt, index): [string, string] => [prompt, zhCN.defaultPrompt[index] ?? prompt]),
  // The skill's own description is only for agents and has no translation, so use its short description.
  ...TARN_DEVELOPER_SKILLS.map((skill): [string, string] => [skill.description, skill.shortDescription.zhCN]),
])
