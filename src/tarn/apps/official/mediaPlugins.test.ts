/*
 * Checks the list of media plugins together with the texts derived from it: the spacing of joined
 * Chinese text, the plugins that offer a model, the fallback for model names, and the skill
 * descriptions. The tests run against the real plugin list instead of fixtures, so a new or
 * renamed model can require new expected strings here. They change no shared state and can run in
 * any order.
 */
import { expect, test } from 'vitest'
import {
  joinZhText,
  type MediaPluginEntry,
  TARN_IMAGE_MODEL_IDS,
  TARN_VIDEO_MODEL_IDS,
  tarnMediaModelName,
  tarnMediaPlugin,
  tarnMediaPluginsForModel,
} from './mediaPlugins'
import { TARN_MEDIA_PLUGIN_ZH_CN_COPY, tarnMediaSkillDescription } from './mediaSkills'

test.each([
  [['用', 'GPT Image', '模型'], '用 GPT Image 模型'],
  [['用', '即梦 Seedream', '模型'], '用即梦 Seedream 模型'],
  [['用 Tarn ', '生成视频'], '用 Tarn 生成视频'],
  [['', '2', '，', 'A'], '2，A'],
  [[], ''],
])('joins %j with the spacing of Chinese text', (pieces, text) => {
  expect(joinZhText(...pieces)).toBe(text)
})

test('every model belongs to the general plugin of its kind and to the plugin of its model family', () => {
  for (const id of TARN_IMAGE_MODEL_IDS) {
    // `toEqual` also checks length and order, so a model that belongs to no family or to two would
    // fail, as would a family plugin listed before the general one.
    expect(tarnMediaPluginsForModel(id)).toEqual(['tarn-imagegen', expect.any(String)])
  }
  for (const id of TARN_VIDEO_MODEL_IDS) {
    expect(tarnMediaPluginsForModel(id)).toEqual(['tarn-videogen', expect.any(String)])
  }
  expect(tarnMediaPlugin(' TARN-CANVAS ')?.kind).toBe('canvas')
  expect(tarnMediaPlugin('tarn-nano-banana-2')).toBeUndefined()
})

test('shows a model by its ID if it has no name in the language', () => {
  expect(tarnMediaModelName('seedream-5-0')).toBe('即梦 Seedream 5.0 Pro')
  // IDs are case-sensitive: the table has `MiniMax-H3`, so the lowercase form is unknown and comes
  // back unchanged.
  expect(tarnMediaModelName('minimax-h3')).toBe('minimax-h3')
  // Every plain object inherits `constructor`, so this passes only because the lookup accepts own
  // properties alone.
  expect(tarnMediaModelName('MiniMax-H3', 'constructor')).toBe('MiniMax-H3')
})

const plugin = (name: string) => tarnMediaPlugin(name) as MediaPluginEntry

test('the skill description tells agents when to use a media plugin', () => {
  expect(tarnMediaSkillDescription(plugin('tarn-gpt-image'))).toBe(
    "Create or edit images with GPT Image models on Tarn: GPT Image 2.5 Flare, GPT Image 2.5 Sunburst. Charged to the person's Tarn credits.",
  )
  expect(tarnMediaSkillDescription(plugin('tarn-gpt-image'), 'zhCN')).toBe(
    '用 GPT Image 模型生成或编辑图片：GPT Image 2.5 Flare、GPT Image 2.5 Sunburst。费用从 Tarn 积分扣除。',
  )
  expect(tarnMediaSkillDescription(plugin('tarn-kling'), 'zhCN')).toBe(
    '用可灵模型生成视频：可灵 O3。费用从 Tarn 积分扣除。',
  )
  // The `.*` leaves the other model names open, so adding a video model doesn't break this
  // pattern, but changing the first one does.
  expect(tarnMediaSkillDescription(plugin('tarn-videogen'), 'zhCN')).toMatch(
    /^用 Tarn 生成视频，对方没指定模型时也用它。覆盖全部视频模型（即梦 .*），默认即梦 Seedance 2.0 Fast。费用从 Tarn 积分扣除。$/,
  )
  expect(tarnMediaSkillDescription(plugin('tarn-imagegen'), 'zhCN')).toContain(
    '），默认 GPT Image 2.5 Flare。',
  )
  expect(tarnMediaSkillDescription(plugin('tarn-kling'), 'fr')).toContain('on Tarn: kling-v3-omni.')
})

test('every text of the media plugins has a Chinese translation', () => {
  // A new model family normally raises this number by four, not five, because its example prompt
  // is already a key.
  expect(TARN_MEDIA_PLUGIN_ZH_CN_COPY.size).toBe(55)
  expect(TARN_MEDIA_PLUGIN_ZH_CN_COPY.get('Open Tarn Canvas')).toBe('打开 Tarn 画布')
})
