// The icons and colors that a project can have, and the names under which they are stored.
import type { PerLanguage } from '@/i18n'
import type { IconName } from '../icons/Icon'
import type { Scheme } from '../theme/theme'

interface ProjectColorSwatch {
  id: string
  hex: string
  label: PerLanguage
}

/**
 * The hex color doubles as the id, so two swatches must not share the same color.
 */
const swatch = (hex: string, label: PerLanguage): ProjectColorSwatch => ({
  id: hex,
  hex,
  label,
})

/**
 * Each hex here is also the `stored` value of at least one entry in `NAMED_COLORS`. A stored hex
 * is drawn unchanged in light and dark, while a name is not: "#2c64f0" stays as it is, but "blue"
 * is drawn as "#3b82f6" in light and "#60a5fa" in dark.
 */
export const PROJECT_COLOR_SWATCHES: readonly ProjectColorSwatch[] = [
  swatch('#2c64f0', { en: 'Blue', zh: '钴蓝' }),
  swatch('#7c3aed', { en: 'Violet', zh: '紫罗兰' }),
  swatch('#db2777', { en: 'Pink', zh: '玫红' }),
  swatch('#dc2626', { en: 'Red', zh: '朱红' }),
  swatch('#d97706', { en: 'Amber', zh: '琥珀' }),
  swatch('#16a34a', { en: 'Green', zh: '翠绿' }),
  swatch('#0d9488', { en: 'Teal', zh: '青绿' }),
  swatch('#0284c7', { en: 'Sky', zh: '天蓝' }),
  swatch('#4f46e5', { en: 'Indigo', zh: '靛青' }),
  swatch('#6b665d', { en: 'Stone', zh: '暖灰' }),
]

/**
 * The id and the icon are separate because they can differ: the id "calendar" shows the icon
 * `calendarSparkle`, and "cube" shows `skillCube`.
 */
interface ProjectIconOption {
  /** The value that is stored with the project. */
  id: string
  icon: IconName
  /** Search terms, English first. */
  keywords: string
  /**
   * The search looks at the label in every language, not just the one on display.
   */
  label: PerLanguage
}

const option = (id: string, icon: IconName, label: PerLanguage, keywords: string): ProjectIconOption => ({
  id,
  icon,
  keywords,
  label,
})

/** In the order of the icon picker. */
export const PROJECT_ICON_OPTIONS: readonly ProjectIconOption[] = [
  option('layers', 'layers', { en: 'Layers', zh: '项目层级' }, 'project stack layers 项目 默认'),
  option('folder', 'folder', { en: 'Folder', zh: '文件夹' }, 'folder directory workspace 文件夹 目录'),
  option('folders', 'folders', { en: 'Folders', zh: '多文件夹' }, 'folders archive group 多文件夹'),
  option('code', 'code', { en: 'Code', zh: '代码' }, 'code dev programming 代码 开发'),
  option('terminal', 'terminal', { en: 'Terminal', zh: '终端' }, 'terminal cli shell 终端 命令行'),
  option('branch', 'branch', { en: 'Branch', zh: '分支' }, 'git branch repo 分支 仓库'),
  option('github', 'github', { en: 'GitHub', zh: 'GitHub' }, 'github git repo pr 仓库'),
  option('book-open', 'bookOpen', { en: 'Docs', zh: '文档' }, 'book docs wiki knowledge 文档 知识库'),
  option('file', 'file', { en: 'File', zh: '文件' }, 'file document spec 文件 文档'),
  option('note', 'note', { en: 'Note', zh: '笔记' }, 'note memo draft 笔记 草稿'),
  option('tasks', 'tasks', { en: 'Tasks', zh: '任务' }, 'tasks todo checklist plan 任务 清单'),
  option('calendar', 'calendarSparkle', { en: 'Schedule', zh: '日程' }, 'calendar schedule launch 日历 计划'),
  option('brain', 'brain', { en: 'Research', zh: '研究' }, 'brain ai think research 思考 研究'),
  option('sparkle', 'sparkle', { en: 'Sparkle', zh: '灵感' }, 'sparkle ai magic idea 灵感 AI'),
  option('bot', 'bot', { en: 'Assistant', zh: '助手' }, 'bot agent coordinator 助手'),
  option('robot', 'robot', { en: 'Robot', zh: '机器人' }, 'robot automation 机器人'),
  option('automation', 'automation', { en: 'Automation', zh: '自动化' }, 'automation workflow 自动化'),
  option('mcp', 'mcp', { en: 'MCP', zh: 'MCP' }, 'mcp server tool 工具'),
  option('plug', 'plug', { en: 'Connector', zh: '连接器' }, 'plug connector integration 插件 连接'),
  option('puzzle', 'puzzle', { en: 'Module', zh: '模块' }, 'puzzle module feature 模块'),
  option('cube', 'skillCube', { en: 'Skill', zh: '技能' }, 'cube package skill 技能 包'),
  option('sliders', 'sliders', { en: 'Controls', zh: '配置' }, 'sliders config control 配置'),
  option('metrics', 'metrics', { en: 'Metrics', zh: '指标' }, 'metrics chart analytics 数据 指标'),
  option('globe', 'globe', { en: 'Web', zh: '网络' }, 'globe web site 网站 全球'),
  option('image', 'image', { en: 'Image', zh: '图像' }, 'image design asset 图片 设计'),
  option('images', 'images', { en: 'Gallery', zh: '图库' }, 'gallery photos 图库'),
  option('video', 'video', { en: 'Video', zh: '视频' }, 'video media 视频'),
  option('camera', 'camera', { en: 'Camera', zh: '相机' }, 'camera capture 摄影'),
  option('mic', 'mic', { en: 'Voice', zh: '语音' }, 'mic audio voice 语音'),
  option('speak', 'speak', { en: 'Speak', zh: '发言' }, 'speak chat talk 对话'),
  option('shield', 'shield', { en: 'Shield', zh: '安全' }, 'shield security 安全'),
  option('shield-check', 'shieldCheck', { en: 'Verified', zh: '校验' }, 'verify audit check 校验'),
  option('shield-code', 'shieldCode', { en: 'Guard', zh: '代码安全' }, 'security code 代码安全'),
  option('lock', 'lock', { en: 'Private', zh: '隐私' }, 'lock private 隐私 锁定'),
  option('star', 'star', { en: 'Star', zh: '重点' }, 'star favorite flagship 星标 重点'),
  option('pin', 'pin', { en: 'Pin', zh: '置顶' }, 'pin important 置顶'),
  option('tag', 'tag', { en: 'Tag', zh: '标签' }, 'tag release label 标签'),
  option('search', 'search', { en: 'Explore', zh: '探索' }, 'search explore 查找 检索'),
  option('settings', 'settings', { en: 'Ops', zh: '设置' }, 'settings infra ops 运维 设置'),
  option('wrench', 'wrench', { en: 'Tools', zh: '工具' }, 'wrench fix build 工具 修复'),
  option('palette', 'palette', { en: 'Design', zh: '设计' }, 'palette art ui theme 设计 调色'),
  option('sun', 'sun', { en: 'Sun', zh: '日光' }, 'sun bright day 太阳'),
  option('moon', 'moon', { en: 'Moon', zh: '夜间' }, 'moon night 月亮'),
  option('sunrise', 'sunrise', { en: 'Launch', zh: '启航' }, 'sunrise launch new 日出'),
  option('zap', 'zap', { en: 'Fast', zh: '闪电' }, 'zap fast energy rocket 闪电 加速'),
  option('heartbeat', 'heartBeat', { en: 'Health', zh: '健康度' }, 'health monitor pulse 监控 健康'),
  option('people', 'people', { en: 'Team', zh: '团队' }, 'people team collab 团队 协作'),
  option('inbox', 'inbox', { en: 'Inbox', zh: '收件箱' }, 'inbox triage 收件箱'),
  option('mailbox', 'mailbox', { en: 'Mail', zh: '邮箱' }, 'mail comms 邮件'),
  option('table', 'table', { en: 'Table', zh: '表格' }, 'table data sheet 表格 数据'),
  option('slides', 'slides', { en: 'Slides', zh: '演示文稿' }, 'slides deck presentation 演示'),
  option('explorer', 'explorer', { en: 'Explorer', zh: '浏览器' }, 'explorer layout 浏览'),
  option('preview', 'preview', { en: 'Preview', zh: '预览' }, 'preview inspect 预览'),
  option('home', 'home', { en: 'Home', zh: '主页' }, 'home base 主页'),
  option('computer', 'computer', { en: 'Host', zh: '主机' }, 'computer desktop system 电脑'),
]

/** Icon names that other programs and older versions have stored. */
const STORED_ALIASES: Partial<Record<IconName, readonly string[]>> = {
  folders: ['folder-kanban'],
  code: ['code-2'],
  branch: ['git-branch'],
  bookOpen: ['book-open', 'book'],
  file: ['file-text'],
  note: ['sticky-note'],
  tasks: ['check-square', 'list-todo'],
  calendarSparkle: ['calendar'],
  sparkle: ['sparkles', 'flask', 'lightbulb'],
  automation: ['workflow'],
  skillCube: ['cube', 'box', 'package', 'skill'],
  metrics: ['bar-chart', 'line-chart', 'chart', 'chart-line'],
  chat: ['message-circle'],
  shieldCheck: ['shield-check'],
  shieldCode: ['shield-code'],
  search: ['compass'],
  settings: ['cog'],
  wrench: ['hammer', 'tools', 'toolbox'],
  sunrise: ['rocket', 'goal'],
  zap: ['bolt'],
  heartBeat: ['activity', 'heart'],
  people: ['users'],
  slides: ['presentation'],
  computer: ['laptop'],
  layers: ['projects'],
  source: ['database', 'storage'],
  puzzle: ['plugin'],
  palette: ['brush'],
}

/**
 * Every option is found by its id and by its icon name, so "calendar" and "calendarsparkle" both
 * give `calendarSparkle`. Aliases come last and would win over an option with the same key. They
 * are not lower-cased here, so they must be written in lower case, or the lookup would never find
 * them. Some lead to icons that the picker doesn't offer, such as "database" to `source`. A map,
 * unlike a plain object, has no inherited keys that a stored name could hit.
 */
const ICONS_BY_STORED_NAME: ReadonlyMap<string, IconName> = new Map([
  ...PROJECT_ICON_OPTIONS.flatMap(({ id, icon }) => [
    [id.toLowerCase(), icon] as const,
    [icon.toLowerCase(), icon] as const,
  ]),
  ...Object.entries(STORED_ALIASES).flatMap(([icon, names]) =>
    names.map(name => [name, icon as IconName] as const),
  ),
])

/**
 * The scheme keys hold the colors to draw, which `resolveProjectColor` picks from, while
 * `normalizeProjectColor` uses only `stored`. A new scheme would need a hex color in every entry.
 */
interface NamedColor extends Readonly<Record<Scheme, string>> {
  /** The hex color that the computer stores for this name. All are swatches of the color picker, except for orange. */
  stored: string
}

/**
 * Keys must be in lower case, because both lookups lower-case the text first. Several names share
 * one entry's values, such as aqua, cyan and teal, so a stored hex can't be turned back into the
 * name it came from. Only for orange, sky and indigo is the light color the same as the stored
 * one.
 */
const NAMED_COLORS: ReadonlyMap<string, NamedColor> = new Map([
  ['gray', { stored: '#6b665d', light: '#71717a', dark: '#a1a1aa' }],
  ['stone', { stored: '#6b665d', light: '#71717a', dark: '#a1a1aa' }],
  ['red', { stored: '#dc2626', light: '#ef4444', dark: '#f87171' }],
  ['orange', { stored: '#f97316', light: '#f97316', dark: '#fb923c' }],
  ['yellow', { stored: '#d97706', light: '#f59e0b', dark: '#fbbf24' }],
  ['amber', { stored: '#d97706', light: '#f59e0b', dark: '#fbbf24' }],
  ['green', { stored: '#16a34a', light: '#10b981', dark: '#34d399' }],
  ['aqua', { stored: '#0d9488', light: '#14b8a6', dark: '#2dd4bf' }],
  ['cyan', { stored: '#0d9488', light: '#14b8a6', dark: '#2dd4bf' }],
  ['teal', { stored: '#0d9488', light: '#14b8a6', dark: '#2dd4bf' }],
  ['sky', { stored: '#0284c7', light: '#0284c7', dark: '#38bdf8' }],
  ['blue', { stored: '#2c64f0', light: '#3b82f6', dark: '#60a5fa' }],
  ['indigo', { stored: '#4f46e5', light: '#4f46e5', dark: '#818cf8' }],
  ['violet', { stored: '#7c3aed', light: '#8b5cf6', dark: '#a78bfa' }],
  ['magenta', { stored: '#db2777', light: '#ec4899', dark: '#f472b6' }],
  ['rose', { stored: '#db2777', light: '#ec4899', dark: '#f472b6' }],
  ['pink', { stored: '#db2777', light: '#ec4899', dark: '#f472b6' }],
])

type StoredProjectSetting = string | null | undefined

/**
 * Missing, empty and unknown names all give the fallback. For example, " GIT-Branch " becomes
 * "git-branch", which is an alias of `branch`.
 */
export function resolveProjectIconName(
  storedIconName: StoredProjectSetting,
  fallback: IconName = 'layers',
): IconName {
  return ICONS_BY_STORED_NAME.get((storedIconName ?? '').trim().toLowerCase()) ?? fallback
}

/** Returns the color to draw. Named colors differ between light and dark, and hex colors are returned unchanged. */
export function resolveProjectColor(value: StoredProjectSetting, scheme: Scheme): string | undefined
/**
 * With a fallback, the result is always a string, so callers that pass one need no check for
 * undefined.
 */
export function resolveProjectColor(value: StoredProjectSetting, scheme: Scheme, fallback: string): string
export function resolveProjectColor(
  value: StoredProjectSetting,
  scheme: Scheme,
  fallback?: string,
): string | undefined {
  // Only the key for the name lookup is lower-cased. A hex color keeps its letter case, so "
  // #ABCDEF " is returned as "#ABCDEF".
  const text = (value ?? '').trim()
  const named = NAMED_COLORS.get(text.toLowerCase())
  if (named) return named[scheme]
  // Accepts three, six or eight digits, the last form including opacity. Anything else, such as
  // "rgb(1, 2, 3)" or four digits, gives the fallback, or undefined if there is none.
  return /^#(?:[0-9a-f]{3}|[0-9a-f]{6}|[0-9a-f]{8})$/i.test(text) ? text : fallback
}

/**
 * Returns the same color in light and dark, always as "#" and six digits. Returns null if the text isn't the name of a
 * color, or a hex color with three or six digits.
 */
export function normalizeProjectColor(storedColor: StoredProjectSetting): string | null {
  const text = (storedColor ?? '').trim()
  const named = NAMED_COLORS.get(text.toLowerCase())
  // Returns the hex for storage, not the one that is drawn: "blue" gives "#2c64f0" here, but
  // `resolveProjectColor` never returns that for the name.
  if (named) return named.stored
  // The letter case is kept, so a comparison with the hex of a swatch has to ignore case.
  if (/^#[0-9a-f]{6}$/i.test(text)) return text
  // Doubles each digit and leaves the "#" alone, so "#AbC" becomes "#AAbbCC". Eight digits give
  // null, because `projectTintColors` appends two opacity digits to the result, which only makes a
  // valid color after exactly six.
  return /^#[0-9a-f]{3}$/i.test(text) ? text.replace(/[0-9a-f]/gi, digit => digit + digit) : null
}

/**
 * Keeps the options in picker order and matches the query anywhere inside a text, even in the
 * middle of a word.
 */
export function filterProjectIcons(query: string): readonly ProjectIconOption[] {
  const key = query.trim().toLowerCase()
  // This is the shared list itself, not a copy, so callers must not change it.
  if (!key) return PROJECT_ICON_OPTIONS
  // Each text is searched on its own, and the query is not split into words. "git branch" finds
  // the branch icon because its keywords contain exactly that sequence, while "branch git" finds
  // nothing.
  return PROJECT_ICON_OPTIONS.filter(({ id, label, keywords }) =>
    [id, ...Object.values(label), keywords].some(text => text.toLowerCase().includes(key)),
  )
}
