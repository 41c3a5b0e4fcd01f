// Implementations of the native functions of Expo's modules. If the app calls a function that isn't listed here, the
// call is reported as a problem.
import { createHash, randomBytes, randomUUID } from 'node:crypto'
import { readFileSync } from 'node:fs'
import path from 'node:path'
import type { SimulatedAppHost } from '../appHost.ts'
import type { JsEngineValue } from '../engine/jsEngine.ts'
import { createExpoFetchModule } from './createFetchModule.ts'
import { createFileSystemModule } from './createFileSystemModule.ts'
import { createPickerModules } from './createPickerModules.ts'

/**
 * Builds the table that maps a module's name to the functions and constants the app sees under it.
 * The functions keep nothing themselves: they read and change the simulated device, so what the
 * app copies, shares, opens or announces can be found on `device` afterwards. The manifest in
 * `app.json` is read once, while the table is built, and supplies both the constants and the app's
 * version. Pickers, fetch and the file system come from their own factories. The picker modules
 * are spread in before `ExponentImagePicker`, which is then defined again with its permission
 * functions added, so that order has to stay.
 */
type ModuleImplementations = Record<string, Record<string, JsEngineValue>>

const GRANTED_PERMISSION = {
  status: 'granted',
  granted: true,
  canAskAgain: true,
  expires: 'never',
  accessPrivileges: 'all',
}

/**
 * Makes functions that ignore their arguments and resolve to the same `value`. The names must be
 * separated by exactly one space, because two in a row would produce an entry with an empty name.
 */
const asyncFunctions = (value: unknown, names: string) =>
  Object.fromEntries(names.split(' ').map(name => [name, async () => value]))

/**
 * `getModule` is merely handed on to the picker and file system factories. Calling this again
 * gives a new session id, while the device's state carries over because it belongs to `host`.
 */
export function createModuleImplementations(
  host: SimulatedAppHost,
  getModule: (name: string) => JsEngineValue,
): ModuleImplementations {
  const { device, app } = host
  const { keychain, platform } = device
  const pickers = createPickerModules(host, getModule)
  // A missing or malformed `app.json` throws here, before a single module exists.
  const manifest = JSON.parse(readFileSync(path.join(host.projectFolder, 'app.json'), 'utf8')).expo
  return {
    ExponentConstants: {
      constants: {
        sessionId: randomUUID(),
        statusBarHeight: device.screen.topInset,
        deviceName: 'A phone',
        systemFonts: [],
        isDevice: true,
        executionEnvironment: 'bare',
        manifest: platform === 'android' ? JSON.stringify(manifest) : manifest,
        platform: { [platform]: {} },
      },
    },
    ExpoDevice: {
      constants: {
        isDevice: true,
        deviceName: 'A phone',
        modelName: 'Phone',
        osName: platform,
        deviceType: 1,
      },
    },
    ExpoCrypto: {
      // Fills the caller's array in place and returns that same array.
      getRandomValues: (array: JsEngineValue) => {
        const { buffer, byteOffset, byteLength } = array
        // The offset and length limit the writing to the array's own bytes, so an array that is a
        // window into a larger buffer leaves its neighbours alone. A `Uint32Array` of 4 elements
        // gets 16 random bytes, not 4.
        new app.global.Uint8Array(buffer, byteOffset, byteLength).set(randomBytes(byteLength))
        return array
      },
      randomUUID: () => randomUUID(),
      // The name is rewritten for Node, for example "SHA-256" to "sha256". An algorithm that Node
      // doesn't know throws.
      digestString: (algorithm: string, text: string, options?: { encoding?: 'hex' | 'base64' }) =>
        createHash(algorithm.replace('-', '').toLowerCase())
          .update(text)
          .digest(options?.encoding ?? 'hex'),
    },
    ExpoSecureStore: {
      constants: { WHEN_UNLOCKED: 5, WHEN_UNLOCKED_THIS_DEVICE_ONLY: 6 },
      // `??` replaces just a missing entry, so a stored empty string comes back as it is.
      getValueWithKeyAsync: async (key: string) => keychain.get(key) ?? null,
      // The value comes before the key here, the reverse of the order in `keychain.set`. `void`
      // makes the promise resolve to undefined.
      setValueWithKeyAsync: async (value: string, key: string) => void keychain.set(key, value),
      deleteValueWithKeyAsync: async (key: string) => void keychain.delete(key),
    },
    ExpoLocalization: {
      // The first and last parts of the tag are used, so "zh-Hant-TW" gives the language "zh" and
      // the region "TW", and the script in the middle is skipped.
      getLocales: () =>
        device.languages.map(languageTag => ({
          languageTag,
          languageCode: languageTag.split('-')[0],
          regionCode: languageTag.split('-').at(-1),
          textDirection: 'ltr',
        })),
      getCalendars: () => [{ calendar: 'gregory', timeZone: 'UTC', uses24hourClock: true, firstWeekday: 2 }],
    },
    TarnQrScanner: {
      // Resolves at once with the code that the device sees at the time of the call. Null means
      // that no code is in view, which the app experiences as a cancelled scan.
      launchScanner: async () =>
        device.visibleQrCode === null
          ? { action: 'cancelled', data: null }
          : { action: 'scanned', data: device.visibleQrCode },
    },
    TarnAppUpdater: {
      // Both platforms get the Android `versionCode` as build number. The call rejects if the
      // manifest has no `android` section.
      getAppVersion: async () => ({
        versionName: manifest.version,
        buildNumber: manifest.android.versionCode,
      }),
      canRequestPackageInstalls: async () => false,
    },
    ExpoNetwork: {
      getNetworkStateAsync: async () => ({ type: 'WIFI', isConnected: true, isInternetReachable: true }),
    },
    ExpoFontLoader: { getLoadedFonts: () => [], loadAsync: async () => {} },
    ExpoLinking: { getLinkingURL: () => host.link },
    ExpoSplashScreen: {
      hide: () => {},
      setOptions: () => {},
      ...asyncFunctions(
        true,
        'hideAsync preventAutoHideAsync internalPreventAutoHideAsync internalMaybeHideAsync',
      ),
    },
    ExpoAsset: { downloadAsync: async (address: string) => address },
    ExpoClipboard: {
      getStringAsync: async () => device.clipboard,
      setStringAsync: async (text: string) => {
        device.clipboard = text
        return true
      },
      // An empty string stands for an empty clipboard.
      hasStringAsync: async () => device.clipboard !== '',
      hasImageAsync: async () => false,
    },
    ...pickers,
    ExponentImagePicker: {
      ...pickers.ExponentImagePicker,
      ...asyncFunctions(
        GRANTED_PERMISSION,
        'getCameraPermissionsAsync requestCameraPermissionsAsync getMediaLibraryPermissionsAsync requestMediaLibraryPermissionsAsync',
      ),
    },
    ExpoCamera: asyncFunctions(GRANTED_PERMISSION, 'getCameraPermissionsAsync requestCameraPermissionsAsync'),
    ExpoMediaLibraryNext: asyncFunctions(GRANTED_PERMISSION, 'getPermissionsAsync requestPermissionsAsync'),
    ExpoNotificationPermissionsModule: asyncFunctions(
      GRANTED_PERMISSION,
      'getPermissionsAsync requestPermissionsAsync',
    ),
    ExpoNotificationScheduler: {
      // The content appears on the device immediately, and a trigger passed as a further argument
      // has no effect. The id goes back to the caller but isn't stored with the content.
      scheduleNotificationAsync: async (id: string, content: object) => {
        device.notifications.push(content)
        return id
      },
      // Nothing ever waits, since scheduling delivers at once.
      getAllScheduledNotificationsAsync: async () => [],
      cancelAllScheduledNotificationsAsync: async () => {},
    },
    ExpoNotificationPresenter: {
      dismissAllNotificationsAsync: async () => {
        // Empties the existing array instead of replacing it, so code that holds a reference to it
        // sees the change too.
        device.notifications.length = 0
      },
    },
    ExpoNotificationsEmitter: {
      getLastNotificationResponse: () => device.lastNotificationResponse,
      clearLastNotificationResponse: () => {
        device.lastNotificationResponse = null
      },
    },
    ExpoNotificationChannelManager: {
      // The spread comes last, so an `id` inside `channel` would win over the argument.
      setNotificationChannelAsync: async (id: string, channel: object) => ({ id, ...channel }),
    },
    ExpoSystemUI: { setBackgroundColorAsync: async () => {} },
    ExpoNavigationBar: { setStyle: () => {}, setHidden: () => {} },
    ExpoHaptics: asyncFunctions(
      undefined,
      'impactAsync notificationAsync selectionAsync performHapticsAsync',
    ),
    ExpoSharing: {
      isAvailableAsync: async () => true,
      shareAsync: async (address: string, options?: { mimeType?: string }) => {
        // iPhones append the usual extension of the declared type, unless the name ends with exactly this extension.
        const type = platform === 'ios' && options?.mimeType?.match(/^image\/(\w+)/)?.[1]
        // `type` is false on Android and undefined without an image type, and then the address is
        // kept unchanged. On iOS, "photo.jpg" shared as "image/jpeg" becomes "photo.jpg.jpeg",
        // while "photo.png" shared as "image/png" stays as it is.
        device.sharedContent.push(type && !address.endsWith(`.${type}`) ? `${address}.${type}` : address)
      },
    },
    ExpoWebBrowser: {
      openBrowserAsync: async (address: string) => {
        // The address is just recorded, and the promise resolves without waiting for a browser to
        // close.
        device.openedUrls.push(address)
        return { type: 'opened' }
      },
    },
    ExpoKeepAwake: asyncFunctions(true, 'activate deactivate'),
    ExpoFetchModule: createExpoFetchModule(host),
    FileSystem: createFileSystemModule(host, getModule),
  }
}
