// The app has no notifications in browsers.
import type { notifications as phone } from './notificationsApi'

export type { NotificationPermission, NotificationResponse } from './notificationsApi'

/**
 * The type is taken from the phone's object, so a member that is added there must be added here
 * too, or type checking fails.
 */
export const notifications: typeof phone = {
  available: false,
  defaultActionIdentifier: null,
  setNotificationHandler() {},
  async setDefaultChannelAsync() {},
  // The same answer as on a phone without the native modules.
  getPermissionsAsync: async () => ({ status: 'unavailable', granted: false, canAskAgain: false }),
  async requestPermissionsAsync() {},
  async scheduleNotificationAsync() {},
  async clearAll() {},
  useLastNotificationResponse: () => null,
  async clearLastNotificationResponseAsync() {},
}
