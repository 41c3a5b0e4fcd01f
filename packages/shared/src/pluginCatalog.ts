// Tarn's own marketplace with selected plugins, for computers that don't list it themselves.
import { type PluginCatalogPackage, TARN_PLUGIN_CATALOG_PACKAGES } from './pluginCatalogPackages.ts'
import { type SourceOrder, tarnDownloadSourceUrls } from './tarnDownloadSources.ts'

export const TARN_PLUGIN_CATALOG_MARKETPLACE_NAME = 'tarn-catalog'
export const TARN_PLUGIN_CATALOG_MARKETPLACE_DISPLAY_NAME = 'Tarn Plugin Catalog'
export const TARN_PLUGIN_CATALOG_PATH = 'plugin-catalog/v1/'
/** The environment variable that sets the URL of another catalog, on platforms with environment variables. */
export const TARN_PLUGIN_CATALOG_URL_ENV = 'TARN_PLUGIN_CATALOG_URL'

/**
 * The first URL of the global order. It is the fallback whenever no base is given, whichever order
 * the caller uses for its list of sources.
 */
export const TARN_PLUGIN_CATALOG_DEFAULT_BASE_URL =
  tarnDownloadSourceUrls('global', TARN_PLUGIN_CATALOG_PATH)[0] ?? ''

type CatalogCategory = 'Developer Tools' | 'Creativity' | 'Education & Research'

export interface PluginCatalogEntry extends PluginCatalogPackage {
  category: CatalogCategory
  zhDescription: string
}

/**
 * The order of these rows is the order of the catalog. Each name must equal the `name` of a
 * package exactly, because the two tables are joined by it.
 */
const pluginsInCatalog: readonly (readonly [
  name: string,
  category: CatalogCategory,
  zhDescription: string,
])[] = [
  ['superpowers', 'Developer Tools', '头脑风暴、写计划、测试驱动开发和系统化排错，按步骤把活干完'],
  [
    'build-web-apps',
    'Developer Tools',
    '搭建网页应用：前端界面、shadcn/ui 组件、Stripe 支付和 Supabase 数据',
  ],
  ['build-ios-apps', 'Developer Tools', '开发 iOS 应用：SwiftUI 界面、App Intents、性能分析和模拟器调试'],
  ['build-macos-apps', 'Developer Tools', '开发 macOS 应用：SwiftUI 与 AppKit、构建运行、签名公证和排错'],
  ['test-android-apps', 'Developer Tools', '在安卓模拟器上复现问题、查看界面、截图并收集日志和性能数据'],
  ['expo', 'Developer Tools', '用 Expo 和 React Native 开发、升级、调试并发布手机应用'],
  ['cloudflare', 'Developer Tools', 'Cloudflare 平台指南：Workers、Wrangler、Agents SDK 和官方 API 工具'],
  ['render', 'Developer Tools', '在 Render 上部署应用、排查失败的部署、查看服务状态和指标'],
  ['sentry', 'Developer Tools', '查看 Sentry 里最近的报错和事件，汇总线上问题'],
  ['temporal', 'Developer Tools', '用 Temporal 编写工作流、活动和 Worker，并管理本地与云端服务'],
  ['circleci', 'Developer Tools', '配置 CircleCI 流水线，查看构建结果并修复失败的测试'],
  ['coderabbit', 'Developer Tools', '用 CodeRabbit 审查当前改动，列出问题并跟进修复'],
  ['game-studio', 'Creativity', '策划、原型和开发网页游戏，涵盖 2D、3D、界面和美术资源'],
  ['remotion', 'Creativity', '用 React 和 Remotion 写代码做视频：动画、字幕、音频和转场'],
  ['hyperframes', 'Creativity', '用 HTML 和 CSS 做视频，也能把网站变成一段视频'],
  ['zotero', 'Education & Research', '连接本机 Zotero 文献库：找论文、导出 BibTeX、插入引用'],
]

export const TARN_PLUGIN_CATALOG_SELECTION: readonly string[] = pluginsInCatalog.map(([name]) => name)

const packages = new Map(TARN_PLUGIN_CATALOG_PACKAGES.map(each => [each.name, each]))

export const TARN_PLUGIN_CATALOG: readonly PluginCatalogEntry[] = pluginsInCatalog.flatMap(
  ([name, category, zhDescription]) => {
    // A name without a package yields an empty array, which `flatMap` removes, so each entry has
    // complete package details. The selection above still contains such a name.
    const found = packages.get(name)
    return found ? [{ ...found, category, zhDescription }] : []
  },
)

/**
 * Computed while the module loads: the two functions are hoisted, but they read the catalog and
 * the marketplace name, so those constants must stay above. Names that aren't in the catalog are
 * filtered out, and the rest become IDs, for example `expo` becomes `expo@tarn-catalog`.
 */
export const TARN_PLUGIN_CATALOG_FEATURED_PLUGIN_IDS: readonly string[] = [
  'superpowers',
  'build-web-apps',
  'game-studio',
  'remotion',
  'expo',
  'hyperframes',
]
  .filter(findTarnPluginCatalogEntry)
  .map(tarnPluginCatalogPluginId)

export function findTarnPluginCatalogEntry(pluginName: string): PluginCatalogEntry | undefined {
  return TARN_PLUGIN_CATALOG.find(entry => entry.name === pluginName)
}

export function tarnPluginCatalogPluginId(pluginName: string): string {
  return `${pluginName}@${TARN_PLUGIN_CATALOG_MARKETPLACE_NAME}`
}

/**
 * Builds each entry's full ID and compares it, so an ID from another marketplace, such as
 * `sentry@tarn-bundled`, finds nothing even though the name exists.
 */
export function tarnPluginCatalogEntryForPluginId(pluginId: string): PluginCatalogEntry | undefined {
  return TARN_PLUGIN_CATALOG.find(({ name }) => tarnPluginCatalogPluginId(name) === pluginId)
}

// ---- URLs

/**
 * Returns the default URL if none is given. Throws for an unencrypted connection to another machine, because others
 * could then change the catalog on its way.
 */
export function normalizeTarnPluginCatalogBaseUrl(base?: string): string {
  // Undefined, empty and blank input all fall back to the default. Text that isn't an absolute URL
  // makes the constructor throw its own error, not the one below.
  const url = new URL(base?.trim() || TARN_PLUGIN_CATALOG_DEFAULT_BASE_URL)
  const isOwnMachine = url.protocol === 'http:' && ['127.0.0.1', 'localhost'].includes(url.hostname)
  if (url.protocol !== 'https:' && !isOwnMachine) {
    throw new Error('The Tarn plugin catalog must be served over HTTPS.')
  }
  url.search = ''
  url.hash = ''
  // Without the slash, a relative URL would replace the last part of the path.
  if (!url.pathname.endsWith('/')) url.pathname += '/'
  return url.href
}

/** The URLs to try, in this order. */
export function tarnPluginCatalogBaseUrls({
  order,
  override,
}: {
  order: SourceOrder
  override?: string
}): string[] {
  // An override replaces the whole list, so no download source remains as a fallback. A blank one
  // counts as not set.
  const bases = override?.trim() ? [override] : tarnDownloadSourceUrls(order, TARN_PLUGIN_CATALOG_PATH)
  // One URL that fails the check throws for the whole list instead of being skipped.
  return bases.map(normalizeTarnPluginCatalogBaseUrl)
}

export function tarnPluginCatalogPackageUrl(
  base: string | undefined,
  entry: Pick<PluginCatalogPackage, 'package'>,
): string {
  return new URL(entry.package.file, normalizeTarnPluginCatalogBaseUrl(base)).href
}

export function tarnPluginCatalogIconUrl(
  base: string | undefined,
  { icon }: { icon?: string },
): string | null {
  return icon ? new URL(icon, normalizeTarnPluginCatalogBaseUrl(base)).href : null
}
