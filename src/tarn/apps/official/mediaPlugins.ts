// The workspace's own plugins for generating images and videos, and for the canvas that shows a conversation's images
// and videos.

type MediaLanguage = 'en' | 'zhCN'
/**
 * Both languages are required keys, so leaving out a translation is a compile error.
 */
type PerLanguage<Value> = Readonly<Record<MediaLanguage, Value>>

/**
 * `COPY_FIELDS` in mediaSkills.ts lists these fields by hand. A field added here reaches the
 * translation map only if it is added there as well.
 */
export interface MediaPluginCopy {
  displayName: string
  shortDescription: string
  longDescription: string
  /** An example prompt. */
  defaultPrompt: string
}

/**
 * The texts sit directly under `en` and `zhCN` next to the other fields. That lets
 * `selectTextsForLanguage` take a whole entry and return its texts for one language.
 */
export interface MediaPluginEntry extends PerLanguage<MediaPluginCopy> {
  name: string
  /**
   * Decides the wording of the skill description and which example prompt a family plugin gets.
   */
  kind: 'image' | 'video' | 'canvas'
  /**
   * For a general plugin the order counts: the skill description names the first model as the
   * default. Empty for the canvas.
   */
  models: readonly string[]
  /**
   * `tarnOfficialDefaultAppItems` lists just the plugins with `true` here, and shows them as
   * connected.
   */
  defaultInstalled: boolean
  /** True if the plugin covers every model of its kind. */
  general: boolean
  /** Name of the model family. Absent for the general plugins and the canvas. */
  vendor?: PerLanguage<string>
}

export const TARN_IMAGEGEN_PLUGIN_NAME = 'tarn-imagegen'
export const TARN_VIDEOGEN_PLUGIN_NAME = 'tarn-videogen'
export const TARN_CANVAS_PLUGIN_NAME = 'tarn-canvas'
/**
 * These names are absent from `TARN_MEDIA_PLUGINS`, so `tarnMediaPlugin` returns undefined for
 * them.
 */
export const RETIRED_TARN_MEDIA_PLUGIN_NAMES: readonly string[] = ['tarn-nano-banana-2']

// ---- Models

/** The first model is the default. The same applies to the list of video models. */
export const TARN_IMAGE_MODEL_IDS = [
  'gpt-image-2.5-flare',
  'gpt-image-2.5-sunburst',
  'seedream-5-0',
  'nano-banana-pro',
  'gemini-flash-image',
  'grok-imagine-image-2.0',
  'wan2.7-image-pro',
] as const
/**
 * `as const` keeps each ID as a literal type, which `ModelId` needs. A new ID also needs a name in
 * `TARN_MEDIA_MODEL_NAMES` and a place in exactly one family plugin, because the tests expect two
 * plugins for each model.
 */
export const TARN_VIDEO_MODEL_IDS = [
  'doubao-seedance-2.0-fast',
  'doubao-seedance-2.0',
  'doubao-seedance-2.5',
  'wan3.0-video',
  'wan3.0-video-prime',
  'happyhorse',
  'happyhorse-video-edit',
  'kling-v3-omni',
  'MiniMax-H3',
  'MiniMax-H3-Max',
] as const
/**
 * Follows the list, so reordering the IDs changes the default. The long descriptions of the two
 * general plugins spell out their default model in words and have to be updated by hand.
 */
export const TARN_DEFAULT_IMAGE_MODEL_ID = TARN_IMAGE_MODEL_IDS[0]
export const TARN_DEFAULT_VIDEO_MODEL_ID = TARN_VIDEO_MODEL_IDS[0]

/**
 * The union of all image and video IDs. It forces the name table to cover each model, and it makes
 * a misspelled ID in a `modelFamilyPlugin` call a compile error.
 */
type ModelId = (typeof TARN_IMAGE_MODEL_IDS)[number] | (typeof TARN_VIDEO_MODEL_IDS)[number]

/**
 * With one argument the same text serves both languages, as for "Nano Banana". Pass a second one
 * only where the Chinese name differs.
 */
const localized = (en: string, zhCN = en): PerLanguage<string> => ({ en, zhCN })

/**
 * A name can't be derived from its ID: `gemini-flash-image` is shown as "Nano Banana 2", which is
 * also why it belongs to the `tarn-nano-banana` plugin.
 */
export const TARN_MEDIA_MODEL_NAMES: Readonly<Record<ModelId, PerLanguage<string>>> = {
  'gpt-image-2.5-flare': localized('GPT Image 2.5 Flare'),
  'gpt-image-2.5-sunburst': localized('GPT Image 2.5 Sunburst'),
  'seedream-5-0': localized('Seedream 5.0 Pro', '即梦 Seedream 5.0 Pro'),
  'nano-banana-pro': localized('Nano Banana Pro'),
  'gemini-flash-image': localized('Nano Banana 2'),
  'grok-imagine-image-2.0': localized('Grok Imagine 2.0'),
  'wan2.7-image-pro': localized('Wan 2.7 Image Pro', '万相 2.7 Pro'),
  'doubao-seedance-2.0-fast': localized('Seedance 2.0 Fast', '即梦 Seedance 2.0 Fast'),
  'doubao-seedance-2.0': localized('Seedance 2.0', '即梦 Seedance 2.0'),
  'doubao-seedance-2.5': localized('Seedance 2.5', '即梦 Seedance 2.5'),
  'wan3.0-video': localized('Wan 3.0', '万相 3.0'),
  'wan3.0-video-prime': localized('Wan 3.0 Prime', '万相 3.0 Prime'),
  happyhorse: localized('HappyHorse 1.1'),
  'happyhorse-video-edit': localized('HappyHorse Video Edit', 'HappyHorse 视频编辑'),
  'kling-v3-omni': localized('Kling O3', '可灵 O3'),
  'MiniMax-H3': localized('MiniMax H3'),
  'MiniMax-H3-Max': localized('MiniMax H3 Max'),
}

/**
 * The same names under plain string keys, so that a lookup can take any model ID and any language
 * and not just the known ones. A Map also has no inherited keys that an odd model ID could hit.
 */
const modelNames = new Map<string, Readonly<Record<string, string>>>(Object.entries(TARN_MEDIA_MODEL_NAMES))

/** Returns the ID if the model has no name in the language. */
export function tarnMediaModelName(modelId: string, language = 'zhCN'): string {
  // An unknown model and an unknown language end the same way, with the ID. For example,
  // `kling-v3-omni` gives "可灵 O3" for `zhCN`, "Kling O3" for `en` and `kling-v3-omni` for `fr`.
  const names = modelNames.get(modelId)
  // `Object.hasOwn` rejects inherited properties: with the language `constructor`, a plain index
  // would return a function instead of a name.
  return names && Object.hasOwn(names, language) ? (names[language] ?? modelId) : modelId
}

// ---- Texts

// In these patterns, the line break stands for the boundary between two pieces of text.
const LATIN_THEN_HAN = /[A-Za-z0-9]\n[\u3400-\u9fff]/
const HAN_THEN_LATIN = /[\u3400-\u9fff]\n[A-Za-z0-9]/

/** Joins pieces of Chinese text. A space is added only between a Chinese character and a Latin letter or digit. */
export function joinZhText(...chinesePieces: readonly string[]): string {
  // Starts from an empty string, so a call without pieces returns an empty string.
  return chinesePieces.reduce((joined, piece) => {
    // Only the last character so far and the first of the next piece matter. `slice` and `charAt`
    // return an empty string for empty text, so neither pattern can match there and an empty piece
    // adds no space. The line break in the middle keeps a pattern from matching within one piece.
    const boundary = `${joined.slice(-1)}\n${piece.charAt(0)}`
    // For "用" and "GPT Image" the boundary is "用", a line break and "G", so a space goes in. "用"
    // and "可灵" are both Chinese and are joined directly. A piece that already ends in a space,
    // such as "用 Tarn ", matches neither pattern, so the space isn't doubled.
    return joined + (LATIN_THEN_HAN.test(boundary) || HAN_THEN_LATIN.test(boundary) ? ' ' : '') + piece
  }, '')
}

/**
 * Shared by the general image plugin and all image families. In the translation map of
 * mediaSkills.ts these repeats become a single entry, which works because the Chinese text is the
 * same each time.
 */
const IMAGE_PROMPT = localized(
  'Generate an illustration of a quiet seaside town at sunset',
  '生成一张夕阳下安静海边小镇的插画',
)
const VIDEO_PROMPT = localized(
  'Generate a short video of waves rolling onto a beach at dawn',
  '生成一段清晨海浪拍上沙滩的短视频',
)

/** Creates the plugin of one model family. */
function modelFamilyPlugin(
  name: string,
  kind: 'image' | 'video',
  models: readonly ModelId[],
  vendor: PerLanguage<string>,
  displayName: PerLanguage<string>,
): MediaPluginEntry {
  // There are only two kinds here, so whatever isn't an image is a video. The canvas doesn't go
  // through this function.
  const isImage = kind === 'image'
  // Serves as the whole short description and as the start of the long one. For Kling it reads
  // "Create videos with Kling models".
  const action = `${isImage ? 'Create and edit images' : 'Create videos'} with ${vendor.en} models`
  // Begins with the word for "models" because `joinZhText` puts "用" and the vendor in front. For
  // Kling the result is "用可灵模型生成视频", and for GPT Image spaces appear on both sides of the vendor.
  const zhAction = isImage ? '模型生成和编辑图片' : '模型生成视频'
  const prompt = isImage ? IMAGE_PROMPT : VIDEO_PROMPT
  // A model family is never installed by default and never general, so the skill description takes
  // the branch that names the vendor.
  return {
    name,
    kind,
    models,
    defaultInstalled: false,
    general: false,
    vendor,
    en: {
      displayName: displayName.en,
      shortDescription: action,
      longDescription: `${action} on your Tarn account. Each model's cost in Tarn credits is listed in the skill.`,
      defaultPrompt: prompt.en,
    },
    zhCN: {
      displayName: displayName.zhCN,
      shortDescription: joinZhText('用', vendor.zhCN, zhAction),
      longDescription: joinZhText(
        '用 Tarn 账号调用',
        vendor.zhCN,
        `${zhAction}，技能里列出了每个模型消耗的 Tarn 积分。`,
      ),
      defaultPrompt: prompt.zhCN,
    },
  }
}

// ---- Plugins

export const TARN_MEDIA_PLUGINS: readonly MediaPluginEntry[] = [
  {
    name: TARN_IMAGEGEN_PLUGIN_NAME,
    kind: 'image',
    models: TARN_IMAGE_MODEL_IDS,
    defaultInstalled: true,
    general: true,
    en: {
      displayName: 'Image Generation',
      shortDescription: 'Create and edit images with every Tarn image model',
      longDescription:
        "Create and edit images on your Tarn account. Uses GPT Image 2.5 unless you name another model; covers every image model in Tarn Canvas, with each model's cost in Tarn credits.",
      defaultPrompt: IMAGE_PROMPT.en,
    },
    zhCN: {
      displayName: '生图',
      shortDescription: '用 Tarn 的全部图像模型生成和编辑图片',
      longDescription:
        '用 Tarn 账号生成和编辑图片。默认使用 GPT Image 2.5，也可以指定其他模型；覆盖 Tarn 画布里的全部图像模型，并列出每个模型消耗的 Tarn 积分。',
      defaultPrompt: IMAGE_PROMPT.zhCN,
    },
  },
  {
    name: TARN_VIDEOGEN_PLUGIN_NAME,
    kind: 'video',
    models: TARN_VIDEO_MODEL_IDS,
    defaultInstalled: true,
    general: true,
    en: {
      displayName: 'Video Generation',
      shortDescription: 'Create videos with every Tarn video model',
      longDescription:
        "Create videos on your Tarn account. Uses Seedance 2.0 Fast unless you name another model; covers every video model in Tarn Canvas, with each model's cost in Tarn credits.",
      defaultPrompt: VIDEO_PROMPT.en,
    },
    zhCN: {
      displayName: '生视频',
      shortDescription: '用 Tarn 的全部视频模型生成视频',
      longDescription:
        '用 Tarn 账号生成视频。默认使用即梦 Seedance 2.0 Fast，也可以指定其他模型；覆盖 Tarn 画布里的全部视频模型，并列出每个模型消耗的 Tarn 积分。',
      defaultPrompt: VIDEO_PROMPT.zhCN,
    },
  },
  {
    name: TARN_CANVAS_PLUGIN_NAME,
    kind: 'canvas',
    models: [],
    defaultInstalled: true,
    general: false,
    en: {
      displayName: 'Tarn Canvas',
      shortDescription: "Lay out and edit this conversation's images on a canvas",
      longDescription:
        "Open Tarn Canvas, the board where this conversation's generated images and videos are placed, to lay out, compare and edit them.",
      defaultPrompt: 'Open Tarn Canvas',
    },
    zhCN: {
      displayName: 'Tarn 画布',
      shortDescription: '在画布上排版、比较和编辑这段对话的图片',
      longDescription: '打开 Tarn 画布：这段对话生成的图片和视频都会放在上面，可以排版、比较和继续编辑。',
      defaultPrompt: '打开 Tarn 画布',
    },
  },
  modelFamilyPlugin(
    'tarn-gpt-image',
    'image',
    ['gpt-image-2.5-flare', 'gpt-image-2.5-sunburst'],
    localized('GPT Image'),
    localized('GPT Image', 'GPT Image 生图'),
  ),
  modelFamilyPlugin(
    'tarn-seedream',
    'image',
    ['seedream-5-0'],
    localized('Seedream', '即梦 Seedream'),
    localized('Seedream', '即梦生图'),
  ),
  modelFamilyPlugin(
    'tarn-nano-banana',
    'image',
    ['nano-banana-pro', 'gemini-flash-image'],
    localized('Nano Banana'),
    localized('Nano Banana', 'Nano Banana 生图'),
  ),
  modelFamilyPlugin(
    'tarn-grok-image',
    'image',
    ['grok-imagine-image-2.0'],
    localized('Grok Imagine'),
    localized('Grok Imagine', 'Grok Imagine 生图'),
  ),
  modelFamilyPlugin(
    'tarn-wan-image',
    'image',
    ['wan2.7-image-pro'],
    localized('Wan Image', '万相'),
    localized('Wan Image', '万相生图'),
  ),
  modelFamilyPlugin(
    'tarn-seedance',
    'video',
    ['doubao-seedance-2.0-fast', 'doubao-seedance-2.0', 'doubao-seedance-2.5'],
    localized('Seedance', '即梦 Seedance'),
    localized('Seedance Video', '即梦视频'),
  ),
  modelFamilyPlugin(
    'tarn-wan-video',
    'video',
    ['wan3.0-video', 'wan3.0-video-prime'],
    localized('Wan', '万相'),
    localized('Wan Video', '万相视频'),
  ),
  modelFamilyPlugin(
    'tarn-happyhorse',
    'video',
    ['happyhorse', 'happyhorse-video-edit'],
    localized('HappyHorse'),
    localized('HappyHorse Video', 'HappyHorse 视频'),
  ),
  modelFamilyPlugin(
    'tarn-kling',
    'video',
    ['kling-v3-omni'],
    localized('Kling', '可灵'),
    localized('Kling Video', '可灵视频'),
  ),
  modelFamilyPlugin(
    'tarn-minimax-h3',
    'video',
    ['MiniMax-H3', 'MiniMax-H3-Max'],
    localized('MiniMax'),
    localized('MiniMax Video', 'MiniMax 视频'),
  ),
]

/**
 * The lookup lowercases and trims its argument but not these keys, so a plugin name has to be
 * lowercase without outer spaces to be found. If two entries had the same name, the later one
 * would win.
 */
const pluginByName = new Map(TARN_MEDIA_PLUGINS.map(plugin => [plugin.name, plugin]))

/**
 * Accepts names in any case and with outer spaces, so " TARN-CANVAS " finds `tarn-canvas`. The
 * result is undefined for a name that isn't in the list.
 */
export function tarnMediaPlugin(name?: string): MediaPluginEntry | undefined {
  // A missing name turns into an empty string, which no plugin has as its name.
  return pluginByName.get(name?.trim().toLowerCase() ?? '')
}

/**
 * Matches the exact ID, including its case, and returns an empty array for an unknown model. The
 * order is that of `TARN_MEDIA_PLUGINS`, where the general plugins come first: `kling-v3-omni`
 * gives `tarn-videogen` and then `tarn-kling`.
 */
export function tarnMediaPluginsForModel(modelId: string): string[] {
  return TARN_MEDIA_PLUGINS.filter(({ models }) => models.includes(modelId)).map(({ name }) => name)
}
