// The phone's local notifications. In builds without the native modules, all calls do nothing.
import { requireOptionalNativeModule } from 'expo'
import { Platform } from 'react-native'

type NotificationsModule = typeof import('expo-notifications')
type Request = Parameters<NotificationsModule['scheduleNotificationAsync']>[0]
type PresentationHandler = Parameters<NotificationsModule['setNotificationHandler']>[0]
export type NotificationResponse = ReturnType<NotificationsModule['useLastNotificationResponse']>

export interface NotificationPermission {
  /** "granted", "denied", "unavailable" or another status of the platform. */
  status: string
  granted: boolean
  canAskAgain: boolean
}

// `expo-notifications` throws an error while loading if any of these modules is missing.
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
      // Not imported at the top of the file, because loading fails without the native modules.
      loadedModule = require('expo-notifications') as NotificationsModule
    }
  } catch {
    // Without the module, the app shows no notifications.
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
    const notificationsModule = loadModule()
    await notificationsModule?.setNotificationChannelAsync(id, {
      name,
      importance: notificationsModule.AndroidImportance.DEFAULT,
    })
  },
  async getPermissionsAsync(): Promise<NotificationPermission> {
    const permission = await loadModule()?.getPermissionsAsync()
    if (!permission) return { status: 'unavailable', granted: false, canAskAgain: false }
    return { status: permission.status, granted: permission.granted, canAskAgain: permission.canAskAgain }
  },
  async requestPermissionsAsync(): Promise<void> {
    await loadModule()?.requestPermissionsAsync()
  },
  async scheduleNotificationAsync(request: Request): Promise<void> {
    await loadModule()?.scheduleNotificationAsync(request)
  },
  /** Removes the visible notifications and cancels the scheduled ones. */
  async clearAll(): Promise<void> {
    const notificationsModule = loadModule()
    await Promise.allSettled([
      notificationsModule?.dismissAllNotificationsAsync(),
      notificationsModule?.cancelAllScheduledNotificationsAsync(),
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
