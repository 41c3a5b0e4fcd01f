/*
 * Checks how tool identifiers and titles become headings in English and Chinese. The first group
 * walks the whole presentation table, because lookups by heading need unique headings and the
 * Chinese texts need fixed prefixes. The example tables then send single names through
 * normalization, lookup, choice of status and translation. The remaining tests cover titles,
 * browser tools, approval texts, the checks for special calls and the names of connected app
 * tools.
 */
import { describe, expect, it, test } from 'vitest'
import type { Language } from '@/i18n'
import { isTarnAppsServer, tarnAppsToolAction, tarnAppsToolTitle } from './tarnAppsToolLabels'
import {
  deriveTarnMcpToolTitle,
  isTarnMediaJobToolCall,
  isTarnUserAnswerToolCall,
  localizeTarnToolHeading,
  normalizeTarnMcpIdentifier,
  resolveTarnBrowserToolName,
  TARN_MCP_TOOL_PRESENTATIONS,
  tarnToolApprovalAction,
  tarnToolLabel,
} from './tarnToolTexts'

/**
 * A call without a status gets the completed heading.
 */
const label = (toolName: string, status?: string, locale: Language = 'en') =>
  tarnToolLabel({ toolName, status, locale })
/**
 * Leaving out the tool name matters here: only then may a title identify an HTML tool.
 */
const titled = (title: string, toolName?: string) => deriveTarnMcpToolTitle({ toolName, title })

describe('the headings', () => {
  const rows = [...TARN_MCP_TOOL_PRESENTATIONS]

  it('exist for every tool, and no two tools share one', () => {
    // Adding or removing a tool changes this number. The map merges several tables, so a name that
    // occurs in two of them would lower it as well.
    expect(rows).toHaveLength(149)
    const owners = new Map<string, string>()
    for (const [tool, headings] of rows)
      for (const heading of Object.values(headings)) {
        // Lookups by heading use the normalized form, so headings that differ only in case or
        // punctuation would collide.
        const key = normalizeTarnMcpIdentifier(heading)
        // A tool may repeat its own heading, as browser tools do with one title for all states.
        // Only a different owner fails.
        expect(owners.get(key) ?? tool, heading).toBe(tool)
        owners.set(key, tool)
      }
  })

  it('have the usual Chinese prefixes, because other texts remove them again', () => {
    for (const [tool, { running, completed, failed }] of rows) {
      // Browser tools have one title for all states and no prefix for the state, so it is enough
      // that a Chinese translation exists.
      if (/^tarn_browser_/.test(tool)) {
        expect(localizeTarnToolHeading(running), running).toMatch(/\p{Script=Han}/u)
        continue
      }
      // Chinese approval texts and stopped headings are made by cutting off this prefix, and
      // removePrefix returns null if it is absent.
      expect(localizeTarnToolHeading(running), running).toMatch(/^正在./)
      expect(localizeTarnToolHeading(failed), failed).toMatch(/^无法./)
      // Wait tools put the result at the end, as in "任务已完成".
      expect(localizeTarnToolHeading(completed), completed).toMatch(
        tool.startsWith('tarn_wait_for_') ? /已完成$/ : /^已./,
      )
    }
  })
})

// "Tarn.create-task" is normalized to tarn_create_task. Its running heading "Tarn is creating a
// task" then becomes "Tarn stopped creating a task" when cancelled. Browser and HTML headings
// don't start with "Tarn is", so they get "Cancelled" in front instead.
test.each([
  ['mcp__tarn__create_task', 'running', 'Tarn is creating a task'],
  ['mcp__tarn__create_task', 'failed', "Tarn couldn't create a task"],
  ['tarn_tarn_create_task', undefined, 'Tarn created a task'],
  ['Tarn.create-task', 'cancelled', 'Tarn stopped creating a task'],
  ['tarn_pages_read', 'failed', "Tarn couldn't finish reading a page"],
  ['tarn_computer_list_windows', 'completed', 'Tarn listed the windows'],
  ['browser_click', 'running', 'Click browser target'],
  ['browser_click', 'cancelled', 'Cancelled Click browser target'],
  ['mcp__tarn__html_render', 'running', 'Rendering an HTML page'],
  // A tool that this version doesn't know, and its heading used as an identifier.
  ['mcp__tarn__sheet_guide', undefined, 'Tarn handled sheet guide'],
  ['tarn_is_handling_sheet_guide', 'running', 'Tarn is handling sheet guide'],
  ['tarn_appstore', undefined, 'Tarn handled appstore'],
  // Not the desktop's own tools.
  ['mcp__tarn_apps__GMAIL_SEND_EMAIL', undefined, null],
  ['tarn_apps', undefined, null],
  ['bash', undefined, null],
  ['constructor', undefined, null],
  ['tarn_create_task', 'queued', null],
])('the heading of %s (%s) is "%s"', (tool, status, expected) => expect(label(tool, status)).toBe(expected))

// An unknown tool gets a generic Chinese text without its name. Stopped browser headings have no
// translation, so the English one stays.
test.each([
  ['tarn_wait_for_task', 'completed', '任务已完成'],
  ['tarn_wait_for_task', 'cancelled', '已停止等待任务完成'],
  ['mcp__tarn__sheet_guide', 'completed', '已使用 Tarn 工具'],
  ['tarn_computer_browser_dialog', 'running', '正在处理浏览器弹窗'],
  ['browser_click', 'cancelled', 'Cancelled Click browser target'],
])('the Chinese heading of %s (%s) is "%s"', (tool, status, expected) =>
  expect(label(tool, status, 'zh')).toBe(expected),
)

test('finds a tool by its title, but no HTML tool if the call names another tool', () => {
  // The title has the running form, but the result follows the status, which is missing here and
  // so means completed.
  expect(titled('Tarn is listing projects')).toBe('Tarn listed projects')
  expect(titled('Tarn is listing projects', 'bash')).toBe('Tarn listed projects')
  expect(titled('html_render')).toBe('Rendered an HTML page')
  expect(titled('html_render', 'bash')).toBeNull()
  expect(titled('Rendering an HTML page', 'bash')).toBeNull()
  // A title with spaces can't create a heading for an unknown tool. The same words joined by
  // underscores can, as in the table above.
  expect(titled('Tarn is handling sheet guide')).toBeNull()
})

test('finds a browser tool by its name or title', () => {
  for (const name of ['browser_click', 'mcp__tarn__browser_click', 'Click browser target'])
    expect(resolveTarnBrowserToolName([null, '', name])).toBe('tarn_browser_click')
  // The computer tool keeps its full name, which isn't a browser tool's, although it ends like
  // one.
  expect(resolveTarnBrowserToolName(['tarn_computer_browser_click', '点击'])).toBeNull()
})

test('an approval request says what the tool will do', () => {
  // Only the leading "Tarn is " is cut off, so the second "Tarn" stays.
  expect(tarnToolApprovalAction('tarn_theme_set', 'en')).toBe('restyling Tarn')
  expect(tarnToolApprovalAction('Tarn.create-task', 'zh')).toBe('创建任务')
  // The first two have running headings without "Tarn is ". The third isn't found, because this
  // lookup doesn't remove the "mcp__tarn__" prefix.
  for (const tool of ['html_render', 'tarn_browser_click', 'mcp__tarn__create_task', 'toString'])
    for (const locale of ['en', 'zh'] as const) expect(tarnToolApprovalAction(tool, locale)).toBeNull()
})

test('recognizes calls that wait for the user, and calls that generate media', () => {
  expect(isTarnUserAnswerToolCall('mcp__tarn__request_secret')).toBe(true)
  // The bare name isn't completed to tarn_request_secret, so it doesn't count.
  expect(isTarnUserAnswerToolCall('request_secret')).toBe(false)
  expect(isTarnMediaJobToolCall('tarn_media_get')).toBe(true)
  expect(isTarnMediaJobToolCall(undefined)).toBe(false)
})

test('describes the tool of a connected app by its name', () => {
  for (const [tool, action] of [
    [' composio_search_tools ', 'Find app actions'],
    ['GMAIL_SEND_EMAIL', 'Gmail send email'],
    ['COMPOSIO_github-create issue', 'Github create issue'],
    ['COMPOSIO_', 'Use an app'],
    [' ', 'Use an app'],
  ] as const)
    expect(tarnAppsToolAction(tool)).toBe(action)
  expect(tarnAppsToolTitle('COMPOSIO_REMOTE_BASH_TOOL')).toBe('Tarn Apps: Run an app workbench command')
  expect(isTarnAppsServer(' Tarn_Apps ')).toBe(true)
  expect(isTarnAppsServer('tarn-apps')).toBe(false)
})
