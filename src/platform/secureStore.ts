// Keeps secrets in the phone's keychain: readable only while it is unlocked, never copied to another device.
import * as SecureStore from 'expo-secure-store'

const onThisPhoneOnly = { keychainAccessible: SecureStore.WHEN_UNLOCKED_THIS_DEVICE_ONLY }

export const secureStore = {
  /** Null only when nothing is stored; a locked phone makes this throw. */
  read: (key: string): Promise<string | null> => SecureStore.getItemAsync(key, onThisPhoneOnly),
  write: (key: string, text: string): Promise<void> => SecureStore.setItemAsync(key, text, onThisPhoneOnly),
  remove: (key: string): Promise<void> => SecureStore.deleteItemAsync(key, onThisPhoneOnly),
}
