// What the phone builds link, and what the installed app asks of a phone. No compiler of theirs runs here, so that
// a wrong version or a permission too many would only come out on somebody's phone.
import { existsSync, mkdtempSync, readFileSync, rmSync, symlinkSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { root, run } from './run.ts'

interface LinkedPackage {
  name: string
  version: string
  folders: string[]
}

type Versions = Record<string, string>

const read = (file: string) => readFileSync(path.join(root, file), 'utf8')
const readPackageJson = (name: string) => JSON.parse(read(`node_modules/${name}/package.json`))

async function runAutolinking(...args: string[]) {
  const { ok, output } = await run('expo-modules-autolinking', [...args, '--json'])
  if (!ok) throw new Error(output)
  return JSON.parse(output.slice(output.indexOf('{')))
}

/** Every package whose native half becomes part of the app, also those that only came along. */
async function findLinkedPackages(platform: 'android' | 'apple'): Promise<LinkedPackage[]> {
  const [expo, others] = await Promise.all([
    runAutolinking('resolve', '--platform', platform),
    runAutolinking('react-native-config', '--platform', platform === 'apple' ? 'ios' : platform),
  ])
  interface Module {
    packageName: string
    packageVersion: string
    projects?: { sourceDir: string }[]
  }
  interface Library {
    root: string
    platforms: { android?: { sourceDir: string } }
  }
  return [
    ...(expo.modules as Module[]).map(({ packageName, packageVersion, projects = [] }) => ({
      name: packageName,
      version: packageVersion,
      folders: projects.map(({ sourceDir }) => sourceDir),
    })),
    ...Object.entries(others.dependencies as Record<string, Library>).map(([name, { platforms }]) => ({
      name,
      version: readPackageJson(name).version,
      folders: platforms.android ? [platforms.android.sourceDir] : [],
    })),
  ]
}

/** "~1.2.3" allows a later last number, "^1.2.3" later ones after the first. */
function isCompatible(version: string, wanted: string): boolean {
  const fixedNumbers = { '~': 2, '^': 1 }[wanted[0]!] ?? 3
  const [actual, required] = [version, wanted.replace(/^\D/, '')].map(each => each.split('.').map(Number))
  const firstDifference = actual!.findIndex((number, i) => number !== required![i])
  return (
    firstDifference < 0 ||
    (firstDifference >= fixedNumbers && actual![firstDifference]! > required![firstDifference]!)
  )
}

test.each(['android', 'apple'] as const)(
  'only packages of this SDK are linked into the app: %s',
  async platform => {
    const wanted: Versions = {
      ...readPackageJson('expo-modules-core').dependencies,
      ...readPackageJson('expo').dependencies,
      ...JSON.parse(read('package.json')).dependencies,
      ...JSON.parse(read('node_modules/expo/bundledNativeModules.json')),
    }
    const linked = (await findLinkedPackages(platform)).filter(
      ({ name }) => !existsSync(path.join(root, 'modules', name)),
    )
    expect(linked.length).toBeGreaterThan(30)
    const mismatches = linked.filter(({ name, version }) => !isCompatible(version, wanted[name] ?? 'nobody'))
    expect(mismatches.map(({ name, version }) => `${name} is ${version}, wanted is ${wanted[name]}`)).toEqual(
      [],
    )
  },
)

let projectFolder = ''
const readGenerated = (file: string) => readFileSync(path.join(projectFolder, file), 'utf8')

/** In a folder of its own: whoever builds for a phone has these projects beside the sources, maybe changed. */
beforeAll(async () => {
  projectFolder = mkdtempSync(path.join(tmpdir(), 'tarn-projects-'))
  for (const name of ['app.json', 'package.json', 'node_modules', 'assets', 'modules', 'src'])
    symlinkSync(path.join(root, name), path.join(projectFolder, name))
  const made = await run('expo', ['prebuild', '--no-install', projectFolder])
  if (!made.ok) throw new Error(made.output)
}, 120_000)
afterAll(() => rmSync(projectFolder, { recursive: true }))

test('an Android phone is asked for nothing that the app does without', async () => {
  const manifest = readGenerated('android/app/src/main/AndroidManifest.xml')
  const libraries = (await findLinkedPackages('android'))
    .flatMap(({ folders }) => folders.map(folder => path.join(folder, 'src/main/AndroidManifest.xml')))
    .filter(file => existsSync(file))
    .map(file => readFileSync(file, 'utf8').replace(/<!--.*?-->/gs, ''))
  const requested = new Set<string>()
  const removed = new Set<string>()
  for (const [tag, name] of [manifest, ...libraries]
    .join('')
    .matchAll(/<uses-permission\s[^>]*?name="android\.permission\.(\w+)"[^>]*>/g))
    (tag.includes('tools:node="remove"') ? removed : requested).add(name!)

  expect([...requested.difference(removed)].sort()).toEqual([
    'ACCESS_NETWORK_STATE', // another network: the link heals at once
    'ACCESS_WIFI_STATE',
    'CAMERA',
    'INTERNET',
    'POST_NOTIFICATIONS',
    'READ_EXTERNAL_STORAGE', // photos, as phones before Android 13 call them
    'READ_MEDIA_IMAGES',
    'READ_MEDIA_VISUAL_USER_SELECTED',
    'RECEIVE_BOOT_COMPLETED', // notifications that were planned before a restart
    'REQUEST_INSTALL_PACKAGES', // new versions of the app itself
    'VIBRATE',
    'WRITE_EXTERNAL_STORAGE',
  ])
  expect(manifest).toContain('<data android:scheme="tarn"/>')
  expect(manifest).toContain('android:usesCleartextTraffic="true"')
  expect(manifest).toContain('android:allowBackup="false"')
  const languages = readGenerated('android/app/src/main/res/xml/locales_config.xml').matchAll(
    /android:name="(.+)"/g,
  )
  expect(Array.from(languages, ([, name]) => name)).toEqual(['en', 'zh-Hans'])
})

test('an iPhone is asked for nothing that the app does without', () => {
  const info = readGenerated('ios/Tarn/Info.plist').replace(/\s*\n\s*/g, '')
  const plistValue = (key: string) => info.match(`<key>${key}</key><(\\w+)>(.*?)</\\1>`)?.[2]
  const reasons = [
    'NSCameraUsageDescription',
    'NSLocalNetworkUsageDescription',
    'NSPhotoLibraryAddUsageDescription',
    'NSPhotoLibraryUsageDescription',
  ]
  expect(Array.from(info.matchAll(/<key>(NS\w+UsageDescription)</g), ([, name]) => name).sort()).toEqual(
    reasons,
  )
  const inChinese = readGenerated('ios/Tarn/Supporting/zh-Hans.lproj/InfoPlist.strings')
  expect(
    Array.from(inChinese.matchAll(/^"(\w+)" = ".*\p{Script=Han}/gmu), ([, name]) => name).sort(),
  ).toEqual(reasons)
  // Any further key makes the system ignore this one, and computers with a domain name speak plain HTTP too.
  expect(plistValue('NSAppTransportSecurity')).toBe('<key>NSAllowsArbitraryLoads</key><true/>')
  expect(plistValue('CFBundleURLSchemes')).toContain('<string>tarn</string>')
  expect(plistValue('CFBundleLocalizations')).toBe('<string>en</string><string>zh-Hans</string>')
  // An entitlement for pushed messages can't be signed with a free account.
  expect(readGenerated('ios/Tarn/Tarn.entitlements')).not.toContain('<key>')
})
