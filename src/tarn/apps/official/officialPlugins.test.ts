/*
 * Checks the two official plugins, the guide and the developer plugin: when the settings count
 * them as installed, how dismissed suggestions expire and are capped, and what their skill files,
 * translations and agent instructions look like. The tests share no state, and the dismissal tests
 * pass their times in instead of reading the clock. The later tests read the real texts, so
 * rewording those can break them.
 */
import { expect, test } from 'vitest'
import { TARN_DEVELOPER_HANDBOOK_REFERENCES } from './developerHandbook'
import { isTarnDeveloperPluginInstalled } from './developerPlugin'
import {
  TARN_DEVELOPER_HARNESS_DIRECTIVE,
  TARN_DEVELOPER_STARTER_PROMPTS,
  TARN_DEVELOPER_ZH_CN_COPY,
} from './developerPluginAgentInstructions'
import { TARN_DEVELOPER_SKILLS, tarnDeveloperSkillMarkdown } from './developerSkill'
import {
  activeDismissedSuggestionPluginIds,
  PLUGIN_SUGGESTION_DISMISS_COOLDOWN_MS,
  upsertDismissedPluginSuggestion,
} from './dismissedSuggestions'
import { isTarnGuidePluginInstalled } from './guidePlugin'
import { TARN_GUIDE_HARNESS_DIRECTIVE, TARN_GUIDE_STARTER_PROMPTS } from './guidePluginAgentInstructions'
import { TARN_GUIDE_SKILLS, tarnGuideSkillMarkdown } from './guideSkills'
import { formatSkillFile } from './officialPlugin'

test.each([
  [[], true, true],
  [['tarn-guide'], false, true],
  [['tarn-guide@tarn-official', 'Tarn-Developer'], false, true],
  [['tarn-developer@tarn-bundled'], true, false],
])(
  'with %j uninstalled, the guide is installed: %o, the developer plugin: %o',
  (uninstalled, guide, developer) => {
    const settings = { officialPlugins: { uninstalled } }
    expect(isTarnGuidePluginInstalled(settings)).toBe(guide)
    expect(isTarnDeveloperPluginInstalled(settings)).toBe(developer)
  },
)

test('official plugins are installed if the settings don’t mention them', () => {
  expect(isTarnGuidePluginInstalled()).toBe(true)
  expect(isTarnDeveloperPluginInstalled({ officialPlugins: {} })).toBe(true)
})

test('a dismissal expires after a week', () => {
  const now = Date.parse('2026-03-01T00:00:00.000Z')
  const ago = (ms: number) => new Date(now - ms).toISOString()
  // Covers both sides of the limit: an age of exactly the cooldown has expired, one millisecond
  // less has not. A date one second in the future still counts, and one that can't be parsed
  // doesn't.
  const dismissedSuggestions = [
    { pluginId: 'over', dismissedAt: ago(PLUGIN_SUGGESTION_DISMISS_COOLDOWN_MS) },
    { pluginId: 'last moment', dismissedAt: ago(PLUGIN_SUGGESTION_DISMISS_COOLDOWN_MS - 1) },
    { pluginId: 'clock of another', dismissedAt: ago(-1000) },
    { pluginId: 'odd', dismissedAt: 'yesterday' },
  ]
  expect([...activeDismissedSuggestionPluginIds({ officialPlugins: { dismissedSuggestions } }, now)]).toEqual(
    ['last moment', 'clock of another'],
  )
})

test('the list of dismissals keeps only the newest 200', () => {
  // The list is already at its limit, so adding one entry has to push another out.
  const full = Array.from({ length: 200 }, (_, index) => ({ pluginId: `p${index}`, dismissedAt: 'then' }))
  const more = upsertDismissedPluginSuggestion(full, 'new', true, 'now')
  expect(more).toHaveLength(200)
  // The new entry goes to the front and full[199] drops off the end, which leaves full[198] last.
  expect([more[0], more.at(-1)]).toEqual([{ pluginId: 'new', dismissedAt: 'now' }, full[198]])
  expect(upsertDismissedPluginSuggestion(full, 'p7', true, 'now')[0]).toEqual({
    pluginId: 'p7',
    dismissedAt: 'now',
  })
  expect(upsertDismissedPluginSuggestion(full, 'never dismissed', false)).toEqual(full)
})

test('a skill file stays valid if the description contains quotes and backslashes', () => {
  const skill = { name: 'maps', description: 'Says "查路线" \\ asks', body: '\n\n# 地图\n\n' }
  // The description becomes a double-quoted string, in which quotes and backslashes are escaped
  // and Chinese stays as it is. Blank lines around the body shrink to one before it and a single
  // line break at the end.
  expect(formatSkillFile(skill, '<!-- marker -->')).toBe(
    '---\nname: maps\ndescription: "Says \\"查路线\\" \\\\ asks"\n---\n\n<!-- marker -->\n\n# 地图\n',
  )
})

test('the skill files of the official plugins contain their names, markers and references', () => {
  const [guide, discovery] = TARN_GUIDE_SKILLS.map(tarnGuideSkillMarkdown)
  // Index 5 is the line after the four lines of front matter and a blank one, so this holds only
  // while the description fits on one line.
  expect(guide?.split('\n')[5]).toBe('<!-- tarn-official-plugin:tarn-guide -->')
  expect(discovery).toContain('\nname: tarn-plugin-discovery\n')
  const [developer = ''] = TARN_DEVELOPER_SKILLS.map(tarnDeveloperSkillMarkdown)
  expect(developer.split('\n')[5]).toBe('<!-- tarn-official-plugin:tarn-developer -->')
  expect(developer.split('\n')[2]).toContain('one sentence—with zero')
  for (const { relativePath } of TARN_DEVELOPER_HANDBOOK_REFERENCES) expect(developer).toContain(relativePath)
})

test('the texts of the developer plugin have Chinese translations', () => {
  expect(TARN_DEVELOPER_ZH_CN_COPY.size).toBe(7)
  expect(TARN_DEVELOPER_ZH_CN_COPY.get('Tarn Developer')).toBe('Tarn 开发者')
  expect(TARN_DEVELOPER_ZH_CN_COPY.get(TARN_DEVELOPER_SKILLS[0]?.description ?? '')).toBe(
    '一句话做出 Tarn 应用页和小工具',
  )
})

test('the instructions for every agent consist of a heading and three points per plugin', () => {
  for (const directive of [TARN_GUIDE_HARNESS_DIRECTIVE, TARN_DEVELOPER_HARNESS_DIRECTIVE]) {
    // Without the m flag, ^ and $ stand for the ends of the whole text, so a fourth point or a
    // trailing line break fails.
    expect(directive).toMatch(/^### .+(?:\n- .+){3}$/)
  }
  expect(TARN_GUIDE_STARTER_PROMPTS).toHaveLength(4)
  expect(TARN_DEVELOPER_STARTER_PROMPTS).toHaveLength(4)
})
