// Stores secrets in the phone's keychain. They can only be read while the phone is unlocked, and are never copied to
// another device.
import * as SecureStore from 'expo-secure-store'

const THIS_DEVICE_ONLY = { keychainAccessible: SecureStore.WHEN_UNLOCKED_THIS_DEVICE_ONLY }

export const secureStore = {
  /** Returns null only if nothing is stored. Rejects if the phone is locked. */
  read: (key: string): Promise<string | null> => SecureStore.getItemAsync(key, THIS_DEVICE_ONLY),
  write: (key: string, text: string): Promise<void> => SecureStore.setItemAsync(key, text, THIS_DEVICE_ONLY),
  remove: (key: string): Promise<void> => SecureStore.deleteItemAsync(key, THIS_DEVICE_ONLY),
}
