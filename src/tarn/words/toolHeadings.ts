// The verbs with which steps begin, such as "Read" and "Searching", and their Chinese forms.
import type { Language, PerLanguage } from '@/i18n'
import { TARN_APPS_DISPLAY_NAME, tarnAppsToolAction } from './tarnAppsToolLabels'
import { localizeTarnToolHeading } from './tarnToolTexts'

/** The verb for a finished step, for a running step, and optionally for a failed step. */
export type ToolVerbForms = readonly [done: string, running: string, failed?: string]

/**
 * These texts are also the keys of `CHINESE_TOOL_HEADINGS`, so a changed or added verb needs the
 * same change there, or Chinese falls back. `satisfies` checks the two or three forms while the
 * exact strings stay in the type.
 */
export const TOOL_ACTION_VERBS = {
  read: ['Read', 'Reading', "Couldn't read"],
  edit: ['Edited', 'Editing', "Couldn't edit"],
  delete: ['Deleted', 'Deleting', "Couldn't delete"],
  search: ['Searched', 'Searching'],
  list: ['Listed', 'Listing'],
  find: ['Found', 'Finding'],
  create: ['Created', 'Creating', "Couldn't create"],
  remove: ['Removed', 'Removing'],
  copy: ['Copied', 'Copying'],
  move: ['Moved', 'Moving'],
  check: ['Checked', 'Checking'],
  compare: ['Compared', 'Comparing'],
  inspect: ['Inspected', 'Inspecting'],
  review: ['Reviewed', 'Reviewing'],
  stage: ['Staged', 'Staging'],
  commit: ['Committed', 'Committing'],
  push: ['Pushed', 'Pushing'],
  pull: ['Pulled', 'Pulling'],
  switchTo: ['Switched to', 'Switching to'],
  run: ['Ran', 'Running'],
} as const satisfies Record<string, ToolVerbForms>

/**
 * The keys must equal the English texts from `tarnAppsToolAction`. They are used alone for an
 * action, and with the name of the apps in front for a heading.
 */
const CHINESE_APP_ACTIONS: ReadonlyMap<string, string> = new Map([
  ['Find app actions', '查找可用操作'],
  ['Read app action details', '读取操作说明'],
  ['Run app actions', '执行操作'],
  ['Check app connections', '检查连接'],
  ['Use the app workbench', '使用工作台'],
  ['Run an app workbench command', '在工作台运行命令'],
])

/**
 * Only a whole heading matches, including capitals and the colon of "Search tools:". The last
 * entries are built from `CHINESE_APP_ACTIONS` on loading, so that map must be defined first; an
 * action added there gets its heading here too.
 */
const CHINESE_TOOL_HEADINGS: ReadonlyMap<string, string> = new Map([
  ['Read', '已读取'],
  ['Reading', '正在读取'],
  ["Couldn't read", '读不到'],
  ['Edited', '已编辑'],
  ['Editing', '正在编辑'],
  ["Couldn't edit", '无法编辑'],
  ['Deleted', '已删除'],
  ['Deleting', '正在删除'],
  ["Couldn't delete", '无法删除'],
  ['Searched', '已搜索'],
  ['Searching', '正在搜索'],
  ['Listed', '已列出'],
  ['Listing', '正在列出'],
  ['Found', '已找到'],
  ['Finding', '正在查找'],
  ['Created', '已创建'],
  ['Creating', '正在创建'],
  ["Couldn't create", '无法创建'],
  ['Removed', '已移除'],
  ['Removing', '正在移除'],
  ['Copied', '已复制'],
  ['Copying', '正在复制'],
  ['Moved', '已移动'],
  ['Moving', '正在移动'],
  ['Checked', '已检查'],
  ['Checking', '正在检查'],
  ['Compared', '已比较'],
  ['Comparing', '正在比较'],
  ['Inspected', '已检查'],
  ['Inspecting', '正在检查'],
  ['Reviewed', '已查看'],
  ['Reviewing', '正在查看'],
  ['Staged', '已暂存'],
  ['Staging', '正在暂存'],
  ['Committed', '已提交'],
  ['Committing', '正在提交'],
  ['Pushed', '已推送'],
  ['Pushing', '正在推送'],
  ['Pulled', '已拉取'],
  ['Pulling', '正在拉取'],
  ['Switched to', '已切换到'],
  ['Switching to', '正在切换到'],
  ['Ran', '已运行'],
  ['Running', '正在运行'],
  ['Loaded tools', '已加载工具'],
  ['Loading tools', '正在加载工具'],
  ['Ran code', '已运行代码'],
  ['Running code', '正在运行代码'],
  ['Search', '搜索'],
  ['Searched the web', '已搜索网页'],
  ['Generated image', '已生成图片'],
  ['Viewed image', '已查看图片'],
  ['Agent task', '智能体任务'],
  ['Search tools:', '搜索工具：'],
  ...[...CHINESE_APP_ACTIONS].map(
    ([action, chinese]) => [`${TARN_APPS_DISPLAY_NAME}: ${action}`, `Tarn 应用：${chinese}`] as const,
  ),
])

/**
 * Undefined means that there is no translation. For Chinese, the table comes first, and
 * `localizeTarnToolHeading` is asked only about headings that it lacks.
 */
const HEADING_TRANSLATORS: PerLanguage<(heading: string) => string | undefined> = {
  en: heading => heading,
  zh: heading => CHINESE_TOOL_HEADINGS.get(heading) ?? localizeTarnToolHeading(heading),
}

/** A heading without a translation stays in English. */
export function localizeToolHeading(heading: string, language: Language): string {
  return HEADING_TRANSLATORS[language](heading) ?? heading
}

/**
 * Goes from the tool's name to its English action and from there to Chinese. An action that isn't
 * in the map stays in English, as headings do.
 */
export function localizeTarnAppsToolAction(toolName: string, language: Language): string {
  const action = tarnAppsToolAction(toolName)
  return { en: action, zh: CHINESE_APP_ACTIONS.get(action) ?? action }[language]
}
