// Tests app updates on a simulated phone.
import { expect, test } from 'vitest'
import { ManualClock } from '@/tarn/testing/manualClock'
import { createTestManifest } from '../../../scripts/testUpdateManifest'
import { type AppUpdateDependencies, AppUpdates } from './appUpdates'
import { parseTarnMobileUpdateManifest } from './feed/updateManifest'
import type { UpdateCheckResult } from './types'

/**
 * Checks the behaviour of AppUpdates from the outside, through its published state and through
 * what a simulated phone records. A test first advances the clock by 2000 ms, by which time the
 * automatic check has asked the feed. It then steers the phone by writing to seen, which holds
 * both the inputs (packages, install, gone) and the records (told, installed, checks). Results for
 * the feed come from release, whose argument overrides fields of the test manifest, such as the
 * version or the sha256. Nothing waits for real time, so pass(0) is enough to let pending promises
 * settle.
 */
const release = (
  change: object = {},
  status: UpdateCheckResult['status'] = 'available',
): UpdateCheckResult => ({
  status,
  currentVersion: '1.0.17',
  currentBuildNumber: 10017,
  manifest: parseTarnMobileUpdateManifest(createTestManifest(change)),
  sourceFeedUrl: 'https://a.example/',
  artifactUrls: ['https://a.example/x.apk', 'https://b.example/x.apk'],
})

/**
 * Wires one phone per test, so no stored snooze, notification or package carries over to the next
 * test. The feed may return a result, return a promise or throw, and it is asked again at each
 * check.
 */
function createTestPhone(feed: () => UpdateCheckResult | Promise<UpdateCheckResult>) {
  const clock = new ManualClock()
  const kept = new Map<string, string>()
  const seen = {
    active: true,
    // A placeholder until onActiveChange stores the listener here. A test calls it to report a
    // return to the app, and isActive then answers from seen.active.
    comeBack: () => {},
    told: [] as string[],
    installed: [] as string[],
    /** The result of each download, by URL. */
    packages: {} as Record<string, string | Error | Promise<string>>,
    install: 'done',
    gone: '',
    checks: 0,
  }
  const updater: AppUpdateDependencies['updater'] = {
    fallbackAppVersion: () => ({ versionName: '1.0.17', buildNumber: 10017 }),
    supportsInAppApkUpdate: () => true,
    readInstalledAppVersion: async () => ({ versionName: '1.0.17', buildNumber: 10017 }),
    // Tied to seen.install, so the phone can't refuse an installation with 'needs_permission' and
    // report at the same time that installing is allowed.
    canRequestPackageInstalls: async () => seen.install === 'done',
    openInstallPermissionSettings: async () => true,
    async downloadAndVerifyApk({ url }) {
      const found = seen.packages[url]
      // Checked before the string test below, because a promise isn't a string and would otherwise
      // be thrown as a failure.
      if (found instanceof Promise) return { path: await found }
      // An Error from the table is thrown unchanged, so a test controls the exact message. A
      // missing entry is undefined and becomes HTTP 404.
      if (typeof found !== 'string') throw found ?? new Error('HTTP 404')
      return { path: found }
    },
    // Leaves the simulated download running, so the tests can cover the time between the user's
    // cancellation and the end of the download.
    cancelNativeDownload: async () => {},
    async installVerifiedApk(path) {
      seen.installed.push(path)
      // The comparison with seen.gone comes first, so a deleted package is reported as 'gone'
      // whatever seen.install says. Other paths get seen.install.
      return { status: path === seen.gone ? 'gone' : seen.install }
    },
    subscribeDownloadProgress: () => () => {},
  }
  const updates = new AppUpdates({
    clock,
    store: {
      // Map.get returns undefined for a missing key, which is turned into null here.
      get: key => kept.get(key) ?? null,
      set: (key, text) => void kept.set(key, text),
      remove: key => void kept.delete(key),
      keys: () => [...kept.keys()],
    },
    updater,
    async check() {
      // Counted before the feed is asked, so a check that fails or never ends is included.
      seen.checks++
      return feed()
    },
    app: {
      isActive: () => seen.active,
      onActiveChange(listener) {
        seen.comeBack = listener
        return () => {}
      },
    },
    notifications: {
      areAllowed: async () => true,
      showNotification: async version => void seen.told.push(version),
    },
  })
  const pass = (ms: number) => clock.advance(ms)
  const stop = updates.start()
  // now is the snapshot function taken off its object, so it has to work without a receiver. Each
  // call returns the state at that moment.
  return { updates, seen, pass, stop, now: updates.snapshot }
}

test('finds a release by itself, notifies once, and can be snoozed for a day', async () => {
  let found = release()
  const { updates, seen, pass, now } = createTestPhone(() => found)
  await pass(2000)
  expect(now()).toMatchObject({ status: 'available', bannerVisible: true, sheetOpen: false })
  updates.snapshot().snoozeUpdate()
  // Far less than a day, so the snooze still holds. The single entry in told shows that finding
  // 1.1.0 again doesn't notify twice.
  await pass(240_000)
  expect([now().bannerVisible, seen.told]).toEqual([false, ['1.1.0']])
  // A different version ends the silence: after the next 120,000 ms the banner is back and told
  // has a second entry.
  found = release({ version: '1.2.0' })
  await pass(120_000)
  expect([now().bannerVisible, seen.told]).toEqual([true, ['1.1.0', '1.2.0']])
})

test('only a check that the user started shows an error', async () => {
  const { pass, now } = createTestPhone(() => {
    throw new Error('Signature verification failed on https://a.example/')
  })
  await pass(2000)
  // The feed has already thrown once by now, but the user didn't ask for that check, so neither
  // the status nor the error shows it.
  expect(now()).toMatchObject({ status: 'idle', error: null })
  void now().checkForUpdates({ manual: true })
  expect(now()).toMatchObject({ status: 'checking', sheetOpen: true })
  await pass(0)
  expect(now()).toMatchObject({ status: 'error', error: expect.stringContaining('Signature') })
})

test('a check that the user starts during an automatic one shows the result of that one', async () => {
  let end = (_: Error) => {}
  const { seen, pass, now } = createTestPhone(
    () =>
      new Promise((_, reject) => {
        // Keeps the check open until the test calls end. The assignment happens when the feed is
        // asked, so calling end before pass(2000) would do nothing.
        end = reject
      }),
  )
  await pass(2000)
  expect(now()).toMatchObject({ status: 'idle', sheetOpen: false })
  void now().checkForUpdates({ manual: true })
  expect(now()).toMatchObject({ status: 'checking', sheetOpen: true })
  end(new Error('Signature verification failed'))
  await pass(0)
  expect(now()).toMatchObject({ status: 'error', error: 'Signature verification failed' })
  // One request in total: the user's check shared the automatic one instead of asking the feed
  // again.
  expect(seen.checks).toBe(1)
})

test('replaces a damaged package with one from another URL, and installs it once the user allows that', async () => {
  const { seen, pass, now } = createTestPhone(() => release())
  await pass(2000)
  // The first URL fails verification and the second delivers, so artifactUrl is expected to name
  // b.example afterwards.
  seen.packages = { 'https://a.example/x.apk': new Error('Wrong size'), 'https://b.example/x.apk': '/x.apk' }
  seen.install = 'needs_permission'
  await now().downloadAndInstall()
  expect(now()).toMatchObject({ status: 'needs_permission', artifactUrl: 'https://b.example/x.apk' })
  seen.install = 'done'
  const { checks } = seen
  seen.comeBack()
  await pass(0)
  // '/x.apk' is listed twice because the refused attempt is recorded too. The unchanged count
  // shows that returning to the app installed the waiting package without another check.
  expect([now().status, seen.installed, seen.checks]).toEqual(['ready', ['/x.apk', '/x.apk'], checks])
})

test('downloads a package again if the system has deleted it', async () => {
  const { seen, pass, now } = createTestPhone(() => release())
  await pass(2000)
  seen.packages = { 'https://a.example/x.apk': '/x.apk' }
  await now().downloadAndInstall()
  seen.packages = { 'https://a.example/x.apk': '/again.apk' }
  // Only the old path counts as deleted, so the replacement '/again.apk' installs normally and the
  // retry ends in 'ready'.
  seen.gone = '/x.apk'
  await now().retryInstall()
  expect([now().status, now().downloadedApkPath, seen.installed.at(-1)]).toEqual([
    'ready',
    '/again.apk',
    '/again.apk',
  ])
})

test('never installs an older package in place of a newer release', async () => {
  let found = release()
  const { seen, pass, now } = createTestPhone(() => found)
  await pass(2000)
  seen.packages = { 'https://a.example/x.apk': '/old.apk' }
  await now().downloadAndInstall()
  // The URLs stay the same as for the first release. The new version and sha256 are what make the
  // downloaded '/old.apk' obsolete, so downloadedApkPath has to become null.
  found = release({ version: '1.2.0', sha256: 'b6'.repeat(32) })
  await pass(120_000)
  expect(now()).toMatchObject({ status: 'available', downloadedApkPath: null })
  seen.packages = { 'https://a.example/x.apk': '/new.apk' }
  await now().retryInstall()
  expect(seen.installed).toEqual(['/old.apk', '/new.apk'])
})

test('shows the error if every URL fails, and offers the update again after a cancelled download', async () => {
  const { seen, pass, now } = createTestPhone(() => release())
  await pass(2000)
  // No packages are set yet, so both URLs answer with HTTP 404 and that message is shown.
  await now().downloadAndInstall()
  expect(now()).toMatchObject({ status: 'error', error: 'HTTP 404' })
  // Only the first URL reports a cancellation. The second has no entry, so going on to it would
  // end in HTTP 404 and not in 'available'.
  seen.packages = { 'https://a.example/x.apk': new Error('Download cancelled') }
  await now().downloadAndInstall()
  expect(now()).toMatchObject({ status: 'available', error: null })
})

test('never installs a cancelled download, and can start again before the phone has ended it', async () => {
  const { seen, pass, now } = createTestPhone(() => release())
  await pass(2000)
  seen.packages = { 'https://b.example/x.apk': '/x.apk' }
  const first = now().downloadAndInstall()
  // Cancels while the first URL, which has no package, is still failing. The second URL holds a
  // good package, so an empty installed list proves that the cancellation was respected.
  await now().cancelDownload()
  await first
  expect([now().status, seen.installed]).toEqual(['available', []])
  const second = now().downloadAndInstall()
  void now().cancelDownload()
  // Asks again while the cancelled download hasn't ended. The status is 'downloading' at once, and
  // awaiting second is enough to reach 'ready', with one installation in total.
  void now().downloadAndInstall()
  expect(now().status).toBe('downloading')
  await second
  expect([now().status, seen.installed]).toEqual(['ready', ['/x.apk']])
})

test("ignores the installer's response about an older package once a newer release is known", async () => {
  let found = release()
  const { seen, pass, now } = createTestPhone(() => found)
  await pass(2000)
  seen.packages = { 'https://a.example/x.apk': '/old.apk' }
  seen.install = 'needs_permission'
  await now().downloadAndInstall()
  found = release({ version: '1.2.0', sha256: 'b6'.repeat(32) })
  const check = now().checkForUpdates()
  const install = now().retryInstall()
  // The check and the installation overlap: one finds 1.2.0 while the other gets
  // 'needs_permission' for '/old.apk'. The final state has to come from the check.
  await Promise.all([check, install])
  await pass(0)
  expect(now()).toMatchObject({ status: 'available', downloadedApkPath: null })
})

test('downloads a newer release after the current download if the user asks for it', async () => {
  let found = release()
  const { seen, pass, now } = createTestPhone(() => found)
  await pass(2000)
  seen.packages = { 'https://b.example/x.apk': '/x.apk' }
  const download = now().downloadAndInstall()
  found = {
    ...release({ version: '1.2.0', sha256: 'b6'.repeat(32) }),
    artifactUrls: ['https://new.example/'],
  }
  seen.packages['https://new.example/'] = '/new.apk'
  // The check finishes before the download.
  const check = now().checkForUpdates({ manual: true })
  await Promise.race([check, download])
  // Requested while the old package is still on its way. Only '/new.apk' may reach the installer,
  // and '/x.apk' must not appear in installed even though its download succeeds.
  void now().downloadAndInstall()
  await download
  await pass(0)
  expect([now().status, seen.installed]).toEqual(['ready', ['/new.apk']])
})

test('a check that the user starts during a download shows its progress', async () => {
  const { seen, pass, now } = createTestPhone(() => release())
  await pass(2000)
  let end = (_: string) => {}
  // The executor runs immediately, so end is usable from here on, and the download stays open
  // until it is called with a path.
  seen.packages['https://a.example/x.apk'] = new Promise(resolve => {
    end = resolve
  })
  const download = now().downloadAndInstall()
  // Awaited to its end while the download is still open, so the expected 'downloading' is the
  // state after the check and not a leftover from before it.
  await now().checkForUpdates({ manual: true })
  expect(now()).toMatchObject({ status: 'downloading', sheetOpen: true })
  end('/x.apk')
  await download
  expect([now().status, seen.installed]).toEqual(['ready', ['/x.apk']])
})
