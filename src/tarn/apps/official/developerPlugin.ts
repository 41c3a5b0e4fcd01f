// The developer plugin lets agents build page apps from a one-sentence request. Its skill is in `developerSkill`.
import {
  isOfficialPluginInstalled,
  type LocalizedText,
  type OfficialPluginCopy,
  type OfficialPluginSettings,
} from './officialPlugin'

/**
 * Gives the developer plugin its identity, its page texts in two languages and the test for
 * whether it is installed. The name and marketplace are joined into the id, and that id is what
 * the test looks up in the settings. The plugin listing calls the test to build the plugin's item,
 * and the agent instructions pair the English texts below with the Chinese ones.
 */
export const TARN_DEVELOPER_PLUGIN_NAME = 'tarn-developer'
/** The marketplace of the plugins that come with the workspace. */
export const TARN_DEVELOPER_MARKETPLACE_NAME = 'tarn-bundled'
/**
 * Comes out as 'tarn-developer@tarn-bundled', the name before the @ and the marketplace after it.
 * Changing either part changes the id by which the settings know the plugin.
 */
export const TARN_DEVELOPER_PLUGIN_ID = `${TARN_DEVELOPER_PLUGIN_NAME}@${TARN_DEVELOPER_MARKETPLACE_NAME}`

/**
 * The key type demands an entry for each language of LocalizedText. The default prompts are
 * matched by position elsewhere, so both languages must keep the same order: the second English
 * prompt is translated by the second Chinese one. The category is in English in both.
 */
export const TARN_DEVELOPER_PLUGIN_COPY: Readonly<Record<keyof LocalizedText, OfficialPluginCopy>> = {
  en: {
    displayName: 'Tarn Developer',
    shortDescription: 'Build Tarn page apps and small tools from one sentence',
    longDescription:
      "An official uninstallable Tarn app-builder plugin combining product-grade UI craft, zero-friction one-sentence creation, and Tarn's built-in runtime. Empower anyone—even with zero coding background—to ship runnable Page Apps and AI tools with zero external API keys by composing Tarn UI Kit primitives & widgets (tarn-ui-kit) and native capabilities (db, ai, media, voice, chat, tarnbot, desktop, files, downloads), plus Personal Tarn Developer API Keys when deploying outside the sandbox.",
    category: 'Developer Tools',
    developerName: 'Tarn',
    capabilities: [
      'One-sentence full-stack Tarn Page Apps & AI mini-apps',
      'Zero-key native capabilities (db, ai, media, voice, chat, tarnbot, desktop, files, downloads)',
      'Default-composed Tarn UI Kit primitives & widgets (tarn-ui-kit) + Developer API Key handbook',
    ],
    defaultPrompt: [
      'Build a page app for immersive reading: chapter navigation and read-aloud, no outside API keys. Leave questions about the text to the floating chat bubble and the selection comment card.',
      'Build a smart meeting room page app: live agenda notes, native voice transcription, and a Tarnbot meeting bar.',
      'Build an AI creative studio page app without any API keys, from the Tarn UI Kit and the native db, ai, media and downloads capabilities.',
    ],
  },
  zhCN: {
    displayName: 'Tarn 开发者',
    shortDescription: '一句话做出 Tarn 应用页和小工具',
    longDescription:
      '可随时卸载的官方应用搭建插件，把产品级的界面打磨、一句话零门槛创作和 Tarn 的内置运行环境合在一起。没有编程基础的人也能做出可以直接运行的应用页和 AI 小工具，不需要任何外部 API 密钥：默认复用 Tarn UI Kit 的原生组件与插件（tarn-ui-kit）和原生能力（db、ai、media、voice、chat、tarnbot、desktop、files、downloads）；需要部署到沙盒之外时，再使用个人 Tarn 开发者 API Key。',
    category: 'Developer Tools',
    developerName: 'Tarn',
    capabilities: [
      '一句话打造可直接运行的 Tarn 应用页与 AI 小工具',
      '零外部密钥直连原生能力（db、ai、media、voice、chat、tarnbot、desktop、files、downloads）',
      '默认复用 Tarn UI Kit 原生组件与插件（tarn-ui-kit）及开发者 API Key 指引',
    ],
    defaultPrompt: [
      '做一个沉浸式阅读应用页：有章节导航和朗读，不用外部密钥；对原文的提问交给悬浮聊天气泡和划词评论卡片。',
      '做一个智能会议室应用页：实时议程笔记、原生语音转写，再加一条 Tarnbot 会议栏。',
      '用 Tarn UI Kit 和原生的 db、ai、media、downloads 能力，做一个免密钥的 AI 创意工作室应用页。',
    ],
  },
}

/**
 * Passes the settings on as they are, even undefined, and leaves the decision to the shared check.
 * The plugin listing calls this only after it could read the uninstalled plugins, which it wraps
 * in an object shaped like the settings.
 */
export function isTarnDeveloperPluginInstalled(settings?: OfficialPluginSettings): boolean {
  return isOfficialPluginInstalled(settings, TARN_DEVELOPER_PLUGIN_ID)
}
