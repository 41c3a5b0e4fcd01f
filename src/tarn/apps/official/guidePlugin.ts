// The guide plugin teaches agents what the workspace can do without additional plugins. Its skills are in
// `guideSkills`.
import {
  isOfficialPluginInstalled,
  type LocalizedText,
  type OfficialPluginCopy,
  type OfficialPluginSettings,
} from './officialPlugin'

/**
 * Defines the guide plugin: its id, its texts in English and Chinese, and the test for whether it
 * is installed. As with the developer plugin, the id is built from name and marketplace and is
 * what the test passes to the shared check. The plugin listing puts the guide at the top when the
 * settings could be read.
 */
export const TARN_OFFICIAL_MARKETPLACE_NAME = 'tarn-official'
export const TARN_GUIDE_PLUGIN_NAME = 'tarn-guide'
/**
 * Comes out as 'tarn-guide@tarn-official'. The marketplace differs from the developer plugin's, so
 * the two ids differ in both parts.
 */
export const TARN_GUIDE_PLUGIN_ID = `${TARN_GUIDE_PLUGIN_NAME}@${TARN_OFFICIAL_MARKETPLACE_NAME}`

export const TARN_GUIDE_PLUGIN_COPY: Readonly<Record<keyof LocalizedText, OfficialPluginCopy>> = {
  en: {
    displayName: 'Tarn Guide',
    shortDescription: 'Helps every agent use Tarn well and suggest the right plugins',
    longDescription:
      "A non-intrusive, uninstallable official guide plugin. It helps any AI CLI inside Tarn understand Tarn's full capabilities and boundaries, prefer clear visuals and delightful interactive results over walls of text, and proactively search and recommend installable plugins with one-click OAuth/key setup.",
    category: 'Productivity',
    developerName: 'Tarn',
    capabilities: [
      'Tarn capability & boundary map',
      'Visual-first & delight guidance',
      'Proactive plugin discovery & 1-click install cards',
    ],
    defaultPrompt: [
      'What can you do for me inside Tarn? Show me a few practical examples.',
      'Which plugins should I connect to work with my email and calendar?',
      "Make a visual summary of this week's priorities.",
    ],
  },
  zhCN: {
    displayName: 'Tarn 使用手册',
    shortDescription: '让智能体更懂 Tarn，需要时推荐合适的插件',
    longDescription:
      '不打扰、可随时卸载的官方使用手册。装上以后，Tarn 里的每个智能体命令行都清楚工作区的全部能力、边界和内置工具，会在合适的地方用图表、卡片、小应用或画布带来一点惊喜，而不是堆一大段文字；需要外部服务时，也会主动找到合适的插件，给出一键安装和授权的卡片。',
    category: 'Productivity',
    developerName: 'Tarn',
    capabilities: ['Tarn 全局能力与边界指引', '可视化优先与交互惊喜引导', '主动发现并推荐可一键绑定的插件'],
    defaultPrompt: [
      '你在 Tarn 里能帮我做什么？给我几个实用的例子。',
      '处理邮件和日程，我该连接哪些插件？',
      '把我这周的工作重点做成一张可视化卡片。',
    ],
  },
}

/**
 * Takes the same settings object as the developer plugin's test, so one read of the settings
 * answers for both.
 */
export function isTarnGuidePluginInstalled(settings?: OfficialPluginSettings): boolean {
  return isOfficialPluginInstalled(settings, TARN_GUIDE_PLUGIN_ID)
}
