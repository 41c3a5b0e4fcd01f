// Descriptions that tell agents when to use a media plugin, and Chinese translations of all texts of these plugins.
import { joinZhText, type MediaPluginEntry, TARN_MEDIA_PLUGINS, tarnMediaModelName } from './mediaPlugins'

/**
 * Written by hand because the canvas has no models from which a description could be built.
 */
export const TARN_CANVAS_SKILL_DESCRIPTION = {
  en: "Open and read Tarn Canvas (画布), the board where this conversation's generated images and videos are placed. Use whenever the person asks to open, show or use the canvas, or to lay out or edit an image there.",
  zhCN: '打开并读取 Tarn 画布，这段对话生成的图片和视频都放在上面。对方要打开、查看或使用画布，或者要在画布上排版、编辑图片时使用。',
} as const

/** Describes the skill of an image or video plugin. The canvas has its own text, `TARN_CANVAS_SKILL_DESCRIPTION`. */
export function tarnMediaSkillDescription(plugin: MediaPluginEntry, language = 'en'): string {
  // Any language other than `zhCN` gets the English sentence. For `fr` the models in it appear as
  // IDs, since they have no names in that language.
  const models = plugin.models.map(id => tarnMediaModelName(id, language))
  // Everything that isn't an image is described as video, so callers have to handle the canvas
  // themselves, as the translation map below does.
  const isImage = plugin.kind === 'image'
  return language === 'zhCN'
    ? chineseDescription(plugin, models, isImage)
    : englishDescription(plugin, models, isImage)
}

function chineseDescription(plugin: MediaPluginEntry, models: readonly string[], isImage: boolean): string {
  const action = isImage ? '生成或编辑图片' : '生成视频'
  const modelList = models.join('、')
  if (!plugin.general) {
    // `vendor` is optional in the type, so the display name takes its place if a plugin that isn't
    // general has none.
    const vendor = plugin.vendor?.zhCN ?? plugin.zhCN.displayName
    return joinZhText('用', vendor, '模型', action, `：${modelList}。费用从 Tarn 积分扣除。`)
  }
  // The text is cut where a Chinese character may meet a Latin letter, so `joinZhText` can decide
  // about the space. After "默认" it adds one before "GPT Image 2.5 Flare" but none before "即梦
  // Seedance 2.0 Fast".
  return joinZhText(
    '用 Tarn ',
    action,
    `，对方没指定模型时也用它。覆盖全部${isImage ? '图像' : '视频'}`,
    '模型（',
    modelList,
    '），默认',
    models[0] ?? '',
    '。费用从 Tarn 积分扣除。',
  )
}

function englishDescription(plugin: MediaPluginEntry, models: readonly string[], isImage: boolean): string {
  const action = isImage ? 'Create or edit images' : 'Create videos'
  const modelList = models.join(', ')
  const cost = "Charged to the person's Tarn credits."
  if (!plugin.general) {
    return `${action} with ${plugin.vendor?.en ?? plugin.en.displayName} models on Tarn: ${modelList}. ${cost}`
  }
  const { kind } = plugin
  // `kind` is used as an English word in the sentence, so it works only for `image` and `video`.
  // The default is the first model of the plugin.
  return `${action} with Tarn, for any ${kind} request even when no model is named. Covers every Tarn ${kind} model (${modelList}); default ${models[0] ?? ''}. ${cost}`
}

/**
 * These four fields and one skill description make five pairs for each of the 13 plugins, 65 in
 * all. The image prompt and the video prompt each occur in six plugins, so ten pairs repeat a key
 * and 55 entries remain. On a repeated key the later pair wins, so equal English texts need equal
 * Chinese ones.
 */
const COPY_FIELDS = ['displayName', 'shortDescription', 'longDescription', 'defaultPrompt'] as const

/** Maps each English text of a media plugin to the Chinese one. */
export const TARN_MEDIA_PLUGIN_ZH_CN_COPY: ReadonlyMap<string, string> = new Map(
  TARN_MEDIA_PLUGINS.flatMap(plugin => [
    ...COPY_FIELDS.map((field): [string, string] => [plugin.en[field], plugin.zhCN[field]]),
    plugin.kind === 'canvas'
      ? ([TARN_CANVAS_SKILL_DESCRIPTION.en, TARN_CANVAS_SKILL_DESCRIPTION.zhCN] as [string, string])
      : ([tarnMediaSkillDescription(plugin), tarnMediaSkillDescription(plugin, 'zhCN')] as [string, string]),
  ]),
)
