// Tests app updates on a simulated phone.
import { expect, test } from 'vitest'
import { ManualClock } from '@/tarn/testing/manualClock'
import { createTestManifest } from '../../../scripts/testUpdateManifest'
import { type AppUpdateDependencies, AppUpdateManager } from './appUpdateManager'
import { parseTarnMobileUpdateManifest } from './feed/updateManifest'
import type { UpdateCheckResult } from './types'

/**
 * Runs a real AppUpdateManager against a simulated phone whose clock, storage, downloader,
 * installer and feed live in memory. Each test builds a phone with createTestPhone and advances
 * the clock by 2000 ms, which lets the first automatic check run. After that it can change the
 * device record or the feed's result, and it calls the actions in the published state. The release
 * helper supplies the feed's results: version 1.1.0 unless a change overrides it, with two URLs
 * for one package. Tests read the state anew through now(), because a later change replaces the
 * snapshot instead of updating it.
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
 * The feed is called anew for each check, so a test that reassigns the variable behind it changes
 * what the next check finds. The manager is already started when this returns, but no time has
 * passed yet.
 */
function createTestPhone(feed: () => UpdateCheckResult | Promise<UpdateCheckResult>) {
  const clock = new ManualClock()
  const storage = new Map<string, string>()
  const device = {
    active: true,
    // Has no effect until start() registers a listener, which replaces this function. Calling it
    // then acts as a return to the app, because active is still true.
    returnToApp: () => {},
    notifiedVersions: [] as string[],
    installed: [] as string[],
    /** The result of each download, by URL. */
    packages: {} as Record<string, string | Error | Promise<string>>,
    install: 'done',
    deletedPath: '',
    checks: 0,
  }
  const updater: AppUpdateDependencies['updater'] = {
    fallbackAppVersion: () => ({ versionName: '1.0.17', buildNumber: 10017 }),
    supportsInAppApkUpdate: () => true,
    readInstalledAppVersion: async () => ({ versionName: '1.0.17', buildNumber: 10017 }),
    // Permission follows the install result, so one assignment to device.install changes both
    // answers: 'needs_permission' refuses, 'done' grants.
    canRequestPackageInstalls: async () => device.install === 'done',
    openInstallPermissionSettings: async () => true,
    // Looks up device.packages when it is called. A promise keeps the download open until the test
    // settles it, a string is the path of a good package, and an error is thrown as it is. A URL
    // without an entry fails with HTTP 404.
    async downloadAndVerifyApk({ url }) {
      const result = device.packages[url]
      if (result instanceof Promise) return { path: await result }
      if (typeof result !== 'string') throw result ?? new Error('HTTP 404')
      return { path: result }
    },
    // Resolves without stopping anything, so a cancelled download still runs to its own end. The
    // manager has to rely on its own cancel mark to discard it.
    cancelNativeDownload: async () => {},
    async installVerifiedApk(path) {
      // Recorded before the answer is chosen, so this list holds install attempts, including those
      // answered with 'gone' or 'needs_permission'.
      device.installed.push(path)
      return { status: path === device.deletedPath ? 'gone' : device.install }
    },
    subscribeDownloadProgress: () => () => {},
  }
  const updates = new AppUpdateManager({
    clock,
    store: {
      get: key => storage.get(key) ?? null,
      set: (key, text) => void storage.set(key, text),
      remove: key => void storage.delete(key),
      keys: () => [...storage.keys()],
    },
    updater,
    // Because this is async, an error that the feed throws directly reaches the manager as a
    // rejected promise, like a real failed check.
    async check() {
      device.checks++
      return feed()
    },
    app: {
      isActive: () => device.active,
      onActiveChange(listener) {
        device.returnToApp = listener
        return () => {}
      },
    },
    notifications: {
      areAllowed: async () => true,
      showNotification: async version => void device.notifiedVersions.push(version),
    },
  })
  const pass = (ms: number) => clock.advance(ms)
  // The manager ignores state changes until it is started, so without this call now() would keep
  // returning the initial state.
  const stop = updates.start()
  return { updates, device, pass, stop, now: updates.snapshot }
}

test('finds a release by itself, notifies once, and can be snoozed for a day', async () => {
  let checkResult = release()
  const { updates, device, pass, now } = createTestPhone(() => checkResult)
  await pass(2000)
  expect(now()).toMatchObject({ status: 'available', bannerVisible: true, sheetOpen: false })
  updates.snapshot().snoozeUpdate()
  // Two polls run in this time and find 1.1.0 again. Each clears the dismissed mark, so only the
  // stored snooze still hides the banner.
  await pass(240_000)
  expect([now().bannerVisible, device.notifiedVersions]).toEqual([false, ['1.1.0']])
  // The snooze names 1.1.0 alone, so the next poll shows the banner and notifies about 1.2.0
  // although the day isn't over.
  checkResult = release({ version: '1.2.0' })
  await pass(120_000)
  expect([now().bannerVisible, device.notifiedVersions]).toEqual([true, ['1.1.0', '1.2.0']])
})

test('only a check that the user started shows an error', async () => {
  const { pass, now } = createTestPhone(() => {
    throw new Error('Signature verification failed on https://a.example/')
  })
  await pass(2000)
  expect(now()).toMatchObject({ status: 'idle', error: null })
  // Not awaited, because 'checking' is set before the call returns and is gone once the check has
  // ended.
  void now().checkForUpdates({ manual: true })
  expect(now()).toMatchObject({ status: 'checking', sheetOpen: true })
  await pass(0)
  expect(now()).toMatchObject({ status: 'error', error: expect.stringContaining('Signature') })
})

test('a check that the user starts during an automatic one shows the result of that one', async () => {
  let end = (_: Error) => {}
  const { device, pass, now } = createTestPhone(
    () =>
      new Promise((_, reject) => {
        // The feed runs when the automatic check starts, so end becomes the real reject function
        // during pass(2000).
        end = reject
      }),
  )
  await pass(2000)
  expect(now()).toMatchObject({ status: 'idle', sheetOpen: false })
  // Joins the running check and marks the user as waiting. That mark makes the later rejection
  // visible, and the feed is still asked only once.
  void now().checkForUpdates({ manual: true })
  expect(now()).toMatchObject({ status: 'checking', sheetOpen: true })
  end(new Error('Signature verification failed'))
  await pass(0)
  expect(now()).toMatchObject({ status: 'error', error: 'Signature verification failed' })
  expect(device.checks).toBe(1)
})

test('replaces a damaged package with one from another URL, and installs it once the user allows that', async () => {
  const { device, pass, now } = createTestPhone(() => release())
  await pass(2000)
  device.packages = {
    'https://a.example/x.apk': new Error('Wrong size'),
    'https://b.example/x.apk': '/x.apk',
  }
  device.install = 'needs_permission'
  await now().downloadAndInstall()
  expect(now()).toMatchObject({ status: 'needs_permission', artifactUrl: 'https://b.example/x.apk' })
  device.install = 'done'
  // A package that waits for permission is installed on return without a new check, so the count
  // from before is compared with the one after.
  const { checks } = device
  device.returnToApp()
  await pass(0)
  expect([now().status, device.installed, device.checks]).toEqual(['ready', ['/x.apk', '/x.apk'], checks])
})

test('downloads a package again if the system has deleted it', async () => {
  const { device, pass, now } = createTestPhone(() => release())
  await pass(2000)
  device.packages = { 'https://a.example/x.apk': '/x.apk' }
  await now().downloadAndInstall()
  device.packages = { 'https://a.example/x.apk': '/again.apk' }
  // The installer now answers 'gone' for the old path. The manager forgets that package and
  // downloads '/again.apk' within the same retryInstall call.
  device.deletedPath = '/x.apk'
  await now().retryInstall()
  expect([now().status, now().downloadedApkPath, device.installed.at(-1)]).toEqual([
    'ready',
    '/again.apk',
    '/again.apk',
  ])
})

test('never installs an older package in place of a newer release', async () => {
  let checkResult = release()
  const { device, pass, now } = createTestPhone(() => checkResult)
  await pass(2000)
  device.packages = { 'https://a.example/x.apk': '/old.apk' }
  await now().downloadAndInstall()
  // Both releases have the same URLs, so only the different sha256 shows that '/old.apk' is
  // outdated.
  checkResult = release({ version: '1.2.0', sha256: 'b6'.repeat(32) })
  await pass(120_000)
  expect(now()).toMatchObject({ status: 'available', downloadedApkPath: null })
  device.packages = { 'https://a.example/x.apk': '/new.apk' }
  await now().retryInstall()
  expect(device.installed).toEqual(['/old.apk', '/new.apk'])
})

test('shows the error if every URL fails, and offers the update again after a cancelled download', async () => {
  const { device, pass, now } = createTestPhone(() => release())
  await pass(2000)
  await now().downloadAndInstall()
  expect(now()).toMatchObject({ status: 'error', error: 'HTTP 404' })
  // A message with 'cancelled' ends the attempt at once. If the second URL were tried, its HTTP
  // 404 would lead to 'error' instead of 'available'.
  device.packages = { 'https://a.example/x.apk': new Error('Download cancelled') }
  await now().downloadAndInstall()
  expect(now()).toMatchObject({ status: 'available', error: null })
})

test('never installs a cancelled download, and can start again before the phone has ended it', async () => {
  const { device, pass, now } = createTestPhone(() => release())
  await pass(2000)
  device.packages = { 'https://b.example/x.apk': '/x.apk' }
  const first = now().downloadAndInstall()
  // The failure of the first URL is still pending here. When it arrives, the cancel mark keeps the
  // manager from trying the second URL, which would have worked.
  await now().cancelDownload()
  await first
  expect([now().status, device.installed]).toEqual(['available', []])
  const second = now().downloadAndInstall()
  void now().cancelDownload()
  // The cancelled download is still the current one, so this call only marks it to start again.
  // The new download then runs inside the promise held in second.
  void now().downloadAndInstall()
  expect(now().status).toBe('downloading')
  await second
  expect([now().status, device.installed]).toEqual(['ready', ['/x.apk']])
})

test("ignores the installer's response about an older package once a newer release is known", async () => {
  let checkResult = release()
  const { device, pass, now } = createTestPhone(() => checkResult)
  await pass(2000)
  device.packages = { 'https://a.example/x.apk': '/old.apk' }
  device.install = 'needs_permission'
  await now().downloadAndInstall()
  checkResult = release({ version: '1.2.0', sha256: 'b6'.repeat(32) })
  const check = now().checkForUpdates()
  // The check was started first and discards '/old.apk' before the installer's answer is handled.
  // That answer then no longer belongs to the current package, so 'needs_permission' isn't shown.
  const install = now().retryInstall()
  await Promise.all([check, install])
  await pass(0)
  expect(now()).toMatchObject({ status: 'available', downloadedApkPath: null })
})

test('downloads a newer release after the current download if the user asks for it', async () => {
  let checkResult = release()
  const { device, pass, now } = createTestPhone(() => checkResult)
  await pass(2000)
  device.packages = { 'https://b.example/x.apk': '/x.apk' }
  const download = now().downloadAndInstall()
  checkResult = {
    ...release({ version: '1.2.0', sha256: 'b6'.repeat(32) }),
    artifactUrls: ['https://new.example/'],
  }
  device.packages['https://new.example/'] = '/new.apk'
  // The check finishes before the download.
  const check = now().checkForUpdates({ manual: true })
  await Promise.race([check, download])
  // The running download has the old sha256, so this call marks it to start again. '/x.apk' is
  // dropped on arrival, and '/new.apk' is installed before download resolves.
  void now().downloadAndInstall()
  await download
  await pass(0)
  expect([now().status, device.installed]).toEqual(['ready', ['/new.apk']])
})

test('a check that the user starts during a download shows its progress', async () => {
  const { device, pass, now } = createTestPhone(() => release())
  await pass(2000)
  let end = (_: string) => {}
  device.packages['https://a.example/x.apk'] = new Promise(resolve => {
    end = resolve
  })
  const download = now().downloadAndInstall()
  // The manual check sets 'checking' for a moment. Its result has the same sha256 as the open
  // download, so the status returns to 'downloading'.
  await now().checkForUpdates({ manual: true })
  expect(now()).toMatchObject({ status: 'downloading', sheetOpen: true })
  end('/x.apk')
  await download
  expect([now().status, device.installed]).toEqual(['ready', ['/x.apk']])
})
