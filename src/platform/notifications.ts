// The app's only way to the phone's local notifications. A build without them keeps running: then nothing
// is available, every request does nothing, and no permission is ever granted.
import { requireOptionalNativeModule } from 'expo'
import { Platform } from 'react-native'

type Service = typeof import('expo-notifications')
type Request = Parameters<Service['scheduleNotificationAsync']>[0]
type PresentationHandler = Parameters<Service['setNotificationHandler']>[0]
export type NotificationResponse = ReturnType<Service['useLastNotificationResponse']>

export interface PermissionAnswer {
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

let service: Service | null | undefined

function load(): Service | null {
  if (service !== undefined) return service
  service = null
  try {
    if (NOTIFICATIONS_NATIVE_MODULES.every(name => requireOptionalNativeModule(name))) {
      // Loading the service without its native parts throws, so it is not imported at the top.
      service = require('expo-notifications') as Service
    }
  } catch {
    // Without the service the phone simply stays quiet.
  }
  return service
}

const noResponse: Service['useLastNotificationResponse'] = () => null

export const notifications = {
  get available(): boolean {
    return load() !== null
  },
  get defaultActionIdentifier(): string | null {
    return load()?.DEFAULT_ACTION_IDENTIFIER ?? null
  },
  setNotificationHandler(handler: PresentationHandler): void {
    load()?.setNotificationHandler(handler)
  },
  async setDefaultChannelAsync(id: string, name: string): Promise<void> {
    const found = load()
    await found?.setNotificationChannelAsync(id, { name, importance: found.AndroidImportance.DEFAULT })
  },
  async getPermissionsAsync(): Promise<PermissionAnswer> {
    const answer = await load()?.getPermissionsAsync()
    if (!answer) return { status: 'unavailable', granted: false, canAskAgain: false }
    return { status: answer.status, granted: answer.granted, canAskAgain: answer.canAskAgain }
  },
  async requestPermissionsAsync(): Promise<void> {
    await load()?.requestPermissionsAsync()
  },
  async scheduleNotificationAsync(request: Request): Promise<void> {
    await load()?.scheduleNotificationAsync(request)
  },
  /** Those that the phone shows, and those that are still to come. */
  async takeAllBack(): Promise<void> {
    const found = load()
    await Promise.allSettled([
      found?.dismissAllNotificationsAsync(),
      found?.cancelAllScheduledNotificationsAsync(),
    ])
  },
  /** The notification that the user last acted on. */
  useLastNotificationResponse(): NotificationResponse {
    return (load()?.useLastNotificationResponse ?? noResponse)()
  },
  async clearLastNotificationResponseAsync(): Promise<void> {
    await load()?.clearLastNotificationResponseAsync()
  },
}
