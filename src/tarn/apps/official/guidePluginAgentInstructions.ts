// Texts that the computer uses for the guide plugin: starter prompts, and instructions for every agent.
import type { StarterPrompt } from './officialPlugin'

/**
 * Each entry pairs a short label with the fuller message behind it, and `LocalizedText` requires
 * both in `en` and `zhCN`. The `id` values must stay distinct, because they are the only part of
 * an entry that doesn't depend on the language. The two languages aren't word-for-word copies: the
 * Chinese prompt of `persistent-app` also asks to start building as soon as a template is chosen.
 */
export const TARN_GUIDE_STARTER_PROMPTS: readonly StarterPrompt[] = [
  {
    id: 'visual-compare',
    label: { en: 'Visual comparison card', zhCN: '做个可视化方案对比' },
    prompt: {
      en: 'Make a visual comparison card of the best options for my task, with pros and cons and an interactive summary. Ask me what I am deciding on first.',
      zhCN: '把我手头这件事的几个最佳方案做成可视化对比卡片，列出优缺点，并且可以交互筛选。先问我在为什么事做决定。',
    },
  },
  {
    id: 'persistent-app',
    label: { en: 'Build a Space App', zhCN: '做个可长期用的小应用' },
    prompt: {
      en: 'Turn one of my recurring workflows or trackers into a page app that stays in my space. Suggest a few that would help me.',
      zhCN: '把我经常重复的流程或记录做成一个长期留在空间里的应用页。先给我几个实用的模板，选好就直接开始做。',
    },
  },
  {
    id: 'connect-apps',
    label: { en: 'Connect email & calendar', zhCN: '连接我的邮箱与日历' },
    prompt: {
      en: 'Which plugins suit my email, calendar and notes, and which of them can I connect right now?',
      zhCN: '处理邮箱、日历和笔记，适合用哪些插件？其中哪些现在就能连接？',
    },
  },
  {
    id: 'capability-tour',
    label: { en: 'What can Tarn do?', zhCN: '看看 Tarn 都能做什么' },
    prompt: {
      en: 'Show me what Tarn can do by itself, with three practical examples that I can try right away.',
      zhCN: '介绍一下 Tarn 自带的主要能力，并给我三个现在就能试的实用例子。',
    },
  },
]

/**
 * Each array element becomes one line of Markdown, a heading and then three bullets, so an element
 * must not contain a line break of its own. The bullets repeat in short form what the skill bodies
 * in guideSkills.ts explain at length, such as built-in capabilities first and three suggested
 * plugins at most. A change to such a rule has to be made in both places, or agents get two
 * different answers. The skill name in the heading must match the `name` in `TARN_GUIDE_SKILLS`.
 */
export const TARN_GUIDE_HARNESS_DIRECTIVE = [
  '### Tarn Guide is installed: its skill "tarn-guide" is active',
  '- Built-in capabilities first: check pages, sheets, slides, designs, page apps, media generation, the canvas, automations, to-dos and the built-in browser before you write a script or look elsewhere. Never suggest installing image, video, canvas or web-builder capabilities: they are built in.',
  '- Visual or interactive results where comparisons, structured data, diagrams or simulations gain from them; plain, concise text for simple questions and code edits. For people who are new to this, do one useful step at once and offer two or three next ones, in their language.',
  '- Plugin discovery only when an outside app or personal account is explicitly requested or strictly required and not connected yet: check the connected apps first, pass exact ids of unconnected plugins to the suggestion tool (one exact match is best, three at most), respect results marked dismissed, and never mention internal tool names.',
].join('\n')
