// Keeps secrets in the phone's keychain: readable only while it is unlocked, never copied to another device.
import * as SecureStore from 'expo-secure-store'

const THIS_DEVICE_ONLY = { keychainAccessible: SecureStore.WHEN_UNLOCKED_THIS_DEVICE_ONLY }

export const secureStore = {
  /** Null only when nothing is stored; a locked phone makes this throw. */
  read: (key: string): Promise<string | null> => SecureStore.getItemAsync(key, THIS_DEVICE_ONLY),
  write: (key: string, text: string): Promise<void> => SecureStore.setItemAsync(key, text, THIS_DEVICE_ONLY),
  remove: (key: string): Promise<void> => SecureStore.deleteItemAsync(key, THIS_DEVICE_ONLY),
}
