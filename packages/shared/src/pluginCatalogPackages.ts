// The packages in the plugin catalog, with the details that the catalog lists.
export interface PluginCatalogPackage {
  /** Name of the package, and of the plugin on the computer. */
  name: string
  version: string
  displayName: string
  developerName: string
  /** An SPDX identifier. */
  license: string
  description: string
  websiteUrl: string
  /** Relative to the catalog's URL, like the package's `file`. */
  icon: string
  skills: readonly { name: string; description: string }[]
  mcpServers: readonly string[]
  package: { file: string; sha256: string; bytes: number }
}

/**
 * Checksum for packages whose real checksum isn't known. No file matches it, so every download is rejected: unknown
 * content must not run on anybody's computer.
 */
const UNKNOWN_SHA256 = '0'.repeat(64)

/** The repository and commit that the packages come from. Neither is known yet: the zeros don't match any commit. */
export const TARN_PLUGIN_CATALOG_SOURCE = { repository: '', commit: '0'.repeat(40) } as const

interface PackageDetails {
  by: string
  site: string
  license?: string
  icon?: 'svg'
  mcpServers?: readonly string[]
}

function catalogPackage(
  name: string,
  displayName: string,
  version: string,
  bytes: number,
  description: string,
  { by, site, license = 'MIT', icon, mcpServers = [] }: PackageDetails,
): PluginCatalogPackage {
  return {
    name,
    version,
    displayName,
    developerName: by,
    license,
    description,
    websiteUrl: site,
    icon: `icons/${name}.${icon ?? 'png'}`,
    // The packages contain their own skills, and the phone doesn't need the list.
    skills: [],
    mcpServers,
    package: { file: `packages/${name}-${version}.json.gz`, sha256: UNKNOWN_SHA256, bytes },
  }
}

const openAi = { by: 'OpenAI', site: 'https://openai.com/' }

export const TARN_PLUGIN_CATALOG_PACKAGES: readonly PluginCatalogPackage[] = [
  catalogPackage(
    'superpowers',
    'Superpowers',
    '5.0.7',
    486_090,
    'Planning, TDD, debugging, and delivery workflows for coding agents',
    { by: 'Independent developer', site: 'https://github.com/obra/superpowers' },
  ),
  catalogPackage(
    'build-web-apps',
    'Build Web Apps',
    '0.1.0',
    554_273,
    'Build frontend-focused web apps with generated assets, browser testing, payments, and databases',
    openAi,
  ),
  catalogPackage(
    'build-ios-apps',
    'Build iOS Apps',
    '0.1.0',
    274_548,
    'Build, refine, and debug iOS apps with App Intents, SwiftUI, and Xcode workflows',
    { ...openAi, mcpServers: ['xcodebuildmcp'] },
  ),
  catalogPackage(
    'build-macos-apps',
    'Build macOS Apps',
    '0.1.2',
    133_598,
    'Build, debug, instrument, and implement macOS apps with SwiftUI and AppKit guidance',
    openAi,
  ),
  catalogPackage(
    'test-android-apps',
    'Test Android Apps',
    '0.1.0',
    172_119,
    'Reproduce issues, inspect UI, and capture performance evidence from Android emulators',
    openAi,
  ),
  catalogPackage(
    'expo',
    'Expo',
    '1.0.0',
    376_454,
    'Build, deploy, upgrade, and debug Expo and React Native apps',
    { by: 'Expo', site: 'https://expo.dev/' },
  ),
  catalogPackage(
    'cloudflare',
    'Cloudflare',
    '0.1.0',
    2_178_898,
    'Cloudflare platform guidance with official MCP',
    { by: 'Cloudflare', site: 'https://www.cloudflare.com/', mcpServers: ['cloudflare-api'] },
  ),
  catalogPackage(
    'render',
    'Render',
    '0.1.0',
    395_472,
    'Deploy, debug, monitor, and migrate apps on Render.',
    { by: 'Render', site: 'https://render.com/', icon: 'svg' },
  ),
  catalogPackage('sentry', 'Sentry', '0.1.0', 40_217, 'Inspect recent Sentry issues and events', openAi),
  catalogPackage(
    'temporal',
    'Temporal',
    '0.2.0',
    494_645,
    'Develop, run, and manage Temporal applications across the entire platform lifecycle',
    { by: 'Temporal', site: 'https://temporal.io/', icon: 'svg' },
  ),
  catalogPackage('circleci', 'CircleCI', '1.0.0', 56_573, 'Build, test, and deploy any application', {
    by: 'CircleCI',
    site: 'https://circleci.com/',
    icon: 'svg',
  }),
  catalogPackage(
    'coderabbit',
    'CodeRabbit',
    '1.1.1',
    14_716,
    'Run AI-powered code review for your current changes',
    { by: 'CodeRabbit', site: 'https://www.coderabbit.ai/' },
  ),
  catalogPackage(
    'game-studio',
    'Game Studio',
    '0.1.0',
    124_458,
    'Design, prototype, and ship browser games',
    openAi,
  ),
  catalogPackage('remotion', 'Remotion', '1.0.0', 254_785, 'Create motion graphics from prompts', {
    by: 'Remotion',
    site: 'https://www.remotion.dev/',
  }),
  catalogPackage('hyperframes', 'HyperFrames by HeyGen', '0.1.0', 501_380, 'Write HTML, render video', {
    by: 'HeyGen',
    site: 'https://www.heygen.com/',
    license: 'Apache-2.0',
  }),
  catalogPackage('zotero', 'Zotero', '0.1.0', 78_462, 'Find papers and add citations from Zotero', openAi),
]
