// Checks which native packages the phone apps contain, and which permissions they request. The tests don't run the
// native compilers, so a wrong version or an unnecessary permission would otherwise only be noticed on a user's phone.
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

/** Returns all packages with native code that become part of the app, including indirect dependencies. */
async function findLinkedPackages(platform: 'android' | 'apple'): Promise<LinkedPackage[]> {
  const [expo, reactNativeConfig] = await Promise.all([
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
    ...Object.entries(reactNativeConfig.dependencies as Record<string, Library>).map(
      ([name, { platforms }]) => ({
        name,
        version: readPackageJson(name).version,
        folders: platforms.android ? [platforms.android.sourceDir] : [],
      }),
    ),
  ]
}

/** "~1.2.3" allows later patch versions, "^1.2.3" also later minor versions. */
function isCompatible(version: string, range: string): boolean {
  const fixedNumbers = { '~': 2, '^': 1 }[range[0]!] ?? 3
  const [actual, required] = [version, range.replace(/^\D/, '')].map(each => each.split('.').map(Number))
  const firstDifference = actual!.findIndex((number, i) => number !== required![i])
  return (
    firstDifference < 0 ||
    (firstDifference >= fixedNumbers && actual![firstDifference]! > required![firstDifference]!)
  )
}

test.each(['android', 'apple'] as const)(
  'the app only contains native packages of the installed Expo SDK: %s',
  async platform => {
    const versionRanges: Versions = {
      ...readPackageJson('expo-modules-core').dependencies,
      ...readPackageJson('expo').dependencies,
      ...JSON.parse(read('package.json')).dependencies,
      ...JSON.parse(read('node_modules/expo/bundledNativeModules.json')),
    }
    const linked = (await findLinkedPackages(platform)).filter(
      ({ name }) => !existsSync(path.join(root, 'modules', name)),
    )
    expect(linked.length).toBeGreaterThan(30)
    const mismatches = linked.filter(
      ({ name, version }) => !isCompatible(version, versionRanges[name] ?? 'nobody'),
    )
    expect(
      mismatches.map(({ name, version }) => `${name} is ${version}, wanted is ${versionRanges[name]}`),
    ).toEqual([])
  },
)

let projectFolder = ''
const readGenerated = (file: string) => readFileSync(path.join(projectFolder, file), 'utf8')

/**
 * Generates the native projects in a temporary folder. Developers may have their own in the app's folder, possibly with
 * changes.
 */
beforeAll(async () => {
  projectFolder = mkdtempSync(path.join(tmpdir(), 'tarn-projects-'))
  for (const name of ['app.json', 'package.json', 'node_modules', 'assets', 'modules', 'src'])
    symlinkSync(path.join(root, name), path.join(projectFolder, name))
  const prebuild = await run('expo', ['prebuild', '--no-install', projectFolder])
  if (!prebuild.ok) throw new Error(prebuild.output)
}, 120_000)
afterAll(() => rmSync(projectFolder, { recursive: true }))

test('the Android app only requests the permissions that it needs', async () => {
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
    'ACCESS_NETWORK_STATE', // to reconnect immediately after a change of network
    'ACCESS_WIFI_STATE',
    'CAMERA',
    'INTERNET',
    'POST_NOTIFICATIONS',
    'READ_EXTERNAL_STORAGE', // photos, on phones before Android 13
    'READ_MEDIA_IMAGES',
    'READ_MEDIA_VISUAL_USER_SELECTED',
    'RECEIVE_BOOT_COMPLETED', // scheduled notifications, after the phone was restarted
    'REQUEST_INSTALL_PACKAGES', // to install updates of the app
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

test('the iPhone app only requests the permissions that it needs', () => {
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
  // Any further key would make iOS ignore this one. Computers with a domain name also use plain HTTP, so exceptions for
  // local addresses aren't enough.
  expect(plistValue('NSAppTransportSecurity')).toBe('<key>NSAllowsArbitraryLoads</key><true/>')
  expect(plistValue('CFBundleURLSchemes')).toContain('<string>tarn</string>')
  expect(plistValue('CFBundleLocalizations')).toBe('<string>en</string><string>zh-Hans</string>')
  // Free developer accounts can't sign an app that has the entitlement for push notifications.
  expect(readGenerated('ios/Tarn/Tarn.entitlements')).not.toContain('<key>')
})
