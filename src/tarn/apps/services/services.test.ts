/*
 * Checks the lookups of services, how a service's details are merged with its connector preset,
 * and the skill text of every service in the table. Most tests read the real table and presets, so
 * adding or rewording a service can require changes here. Only the icon test makes up a service of
 * its own.
 */
import { findMcpConnectorPreset } from '@tarn/shared/mcpConnectors'
import { expect, test } from 'vitest'
import {
  findTarnServicePlugin,
  TARN_SERVICE_PLUGINS,
  tarnServicePluginForPreset,
  tarnServicePluginInfo,
} from './servicePlugins'
import { createServiceSkill, tarnServiceSkillMarkdown } from './serviceSkills'
import { SERVICE_PLUGIN_TABLE, type TarnServicePlugin } from './thirdPartyServiceTable'

/**
 * The cast only satisfies the compiler. An unknown ID still gives undefined and makes the test
 * that uses it fail.
 */
const findExisting = (id: string) => findTarnServicePlugin(id) as TarnServicePlugin

test('finds services by their exact ID, and never unlisted ones', () => {
  // Has to be adjusted whenever a service is added, removed, listed or unlisted.
  expect(TARN_SERVICE_PLUGINS).toHaveLength(21)
  expect(findExisting('douyin').authKind).toBe('qr')
  for (const id of ['taobao', 'Douyin', ' douyin']) expect(findTarnServicePlugin(id)).toBeUndefined()
  expect(tarnServicePluginForPreset('tencent_docs')?.id).toBe('tencent_docs')
  expect(tarnServicePluginForPreset('luckin')).toBeUndefined()
})

test('a service takes its texts and URLs from its connector preset', () => {
  const preset = findMcpConnectorPreset('amap')
  // The expected texts are read from the preset, so rewording them there doesn't break this test.
  expect(tarnServicePluginInfo(findExisting('amap'))).toEqual({
    id: 'amap',
    name: preset?.name,
    description: preset?.description,
    zhDescription: preset?.zhDescription,
    docsUrl: preset?.docsUrl,
    iconHost: 'amap.com',
    iconUrl: preset?.iconUrl,
    region: 'cn',
    authKind: 'none',
    category: 'Travel',
    directorySection: 'catalog',
    developerName: 'Tarn',
    connectorUrl: preset?.url,
    mcpServerName: 'amap_connector',
    requirements: null,
    zhRequirements: null,
    skillName: 'amap-maps',
  })
  expect(tarnServicePluginInfo(findExisting('douyin'))).toMatchObject({
    region: 'all',
    authKind: 'qr',
    developerName: 'Douyin',
    connectorUrl: null,
  })
})

test('a service uses the icon of its website, if it has one', () => {
  // Without a preset and optional fields, the fallbacks decide: the name and the icon host both
  // become the ID.
  const bare = { id: 'lamp', connectorPresetId: null, requirements: null, skillName: 'lamp' }
  expect(tarnServicePluginInfo(bare)).toMatchObject({ name: 'lamp', iconHost: 'lamp', iconUrl: null })
  expect(tarnServicePluginInfo({ ...bare, iconHost: 'lamp.example' }).iconUrl).toBe(
    'https://lamp.example/favicon.ico',
  )
})

// Runs over the whole table, so unlisted services need a skill text too.
test.each(SERVICE_PLUGIN_TABLE)('agents can read how to use $id', plugin => {
  const { description, body } = createServiceSkill(plugin)
  // One Chinese sentence, then one English sentence directly after it without a space.
  expect(description).toMatch(/^[^.]+。Use when the user [^。]+\.$/)
  expect(body).toMatch(/^# .+\n\n[^#]+\n\n## /)
  expect(body).toContain('`openui`')
  const preset = plugin.connectorPresetId
  // These skills use the connector's tools, so they must name its MCP server and say how to reconnect it.
  if (preset) {
    expect(description).toContain(`the ${preset}_connector MCP server is available.`)
    // Splitting gives two parts only if the sentence occurs exactly once.
    expect(body.split(`重新连接${findMcpConnectorPreset(preset)?.name}。`)).toHaveLength(2)
  }
  expect(tarnServiceSkillMarkdown(plugin)).toContain(
    `\n---\n\n<!-- tarn-service-plugin:${plugin.id} -->\n\n# `,
  )
})
