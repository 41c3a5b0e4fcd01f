// The app's only way to the phone's local notifications. A build without them keeps running: then nothing
// is available, every request does nothing, and no permission is ever granted.
import { requireOptionalNativeModule } from 'expo'
import { Platform } from 'react-native'

type NotificationsModule = typeof import('expo-notifications')
type Request = Parameters<NotificationsModule['scheduleNotificationAsync']>[0]
type PresentationHandler = Parameters<NotificationsModule['setNotificationHandler']>[0]
export type NotificationResponse = ReturnType<NotificationsModule['useLastNotificationResponse']>

export interface NotificationPermission {
  /** "granted", "denied", another word of the platform, or "unavailable". */
  status: string
  granted: boolean
  canAskAgain: boolean
}

// The service throws while loading when any of these is missing.
const NOTIFICATIONS_NATIVE_MODULES = [
  'ExpoBackgroundNotificationTasksModule',
  'ExpoBadgeModule',
  'ExpoNotificationCategoriesModule',
  'ExpoNotificationPermissionsModule',
  'ExpoNotificationPresenter',
  'ExpoNotificationScheduler',
  'ExpoNotificationsEmitter',
  'ExpoNotificationsHandlerModule',
  'ExpoPushTokenManager',
  'NotificationsServerRegistrationModule',
  ...(Platform.OS === 'android' ? ['ExpoNotificationChannelManager'] : []),
]

let loadedModule: NotificationsModule | null | undefined

function loadModule(): NotificationsModule | null {
  if (loadedModule !== undefined) return loadedModule
  loadedModule = null
  try {
    if (NOTIFICATIONS_NATIVE_MODULES.every(name => requireOptionalNativeModule(name))) {
      // Loading the service without its native parts throws, so it is not imported at the top.
      loadedModule = require('expo-notifications') as NotificationsModule
    }
  } catch {
    // Without the service the phone simply stays quiet.
  }
  return loadedModule
}

const noResponse: NotificationsModule['useLastNotificationResponse'] = () => null

export const notifications = {
  get available(): boolean {
    return loadModule() !== null
  },
  get defaultActionIdentifier(): string | null {
    return loadModule()?.DEFAULT_ACTION_IDENTIFIER ?? null
  },
  setNotificationHandler(handler: PresentationHandler): void {
    loadModule()?.setNotificationHandler(handler)
  },
  async setDefaultChannelAsync(id: string, name: string): Promise<void> {
    const found = loadModule()
    await found?.setNotificationChannelAsync(id, { name, importance: found.AndroidImportance.DEFAULT })
  },
  async getPermissionsAsync(): Promise<NotificationPermission> {
    const answer = await loadModule()?.getPermissionsAsync()
    if (!answer) return { status: 'unavailable', granted: false, canAskAgain: false }
    return { status: answer.status, granted: answer.granted, canAskAgain: answer.canAskAgain }
  },
  async requestPermissionsAsync(): Promise<void> {
    await loadModule()?.requestPermissionsAsync()
  },
  async scheduleNotificationAsync(request: Request): Promise<void> {
    await loadModule()?.scheduleNotificationAsync(request)
  },
  /** Those that the phone shows, and those that are still to come. */
  async clearAll(): Promise<void> {
    const found = loadModule()
    await Promise.allSettled([
      found?.dismissAllNotificationsAsync(),
      found?.cancelAllScheduledNotificationsAsync(),
    ])
  },
  /** The notification that the user last acted on. */
  useLastNotificationResponse(): NotificationResponse {
    return (loadModule()?.useLastNotificationResponse ?? noResponse)()
  },
  async clearLastNotificationResponseAsync(): Promise<void> {
    await loadModule()?.clearLastNotificationResponseAsync()
  },
}
