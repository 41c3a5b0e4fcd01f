// Browsers have no keychain, so secrets are encrypted with a key that no script can export. If encryption or storage
// isn't available, as on plain HTTP, secrets are only kept in memory. They are never stored unencrypted.
import { indexedDbStorage } from './indexedDbStorage.web'
import { isStorageAllowed } from './store.web'

interface EncryptedText {
  iv: Uint8Array<ArrayBuffer>
  data: ArrayBuffer
}

const KEY_NAME = 'secrets'
const inMemory = new Map<string, string>()
const canEncrypt =
  isStorageAllowed && typeof indexedDB !== 'undefined' && globalThis.crypto?.subtle !== undefined

async function getEncryptionKey(): Promise<CryptoKey> {
  const storedKey = await indexedDbStorage.get('keys', KEY_NAME)
  if (storedKey instanceof CryptoKey) return storedKey
  const newKey = await crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, [
    'encrypt',
    'decrypt',
  ])
  await indexedDbStorage.put('keys', KEY_NAME, newKey)
  return newKey
}

export const secureStore = {
  // `SecretStore` in `src/tarn/storageInterfaces.ts` explains these two properties.
  endsWithApp: true,
  isPerWindow: !canEncrypt,

  async read(key: string): Promise<string | null> {
    if (!canEncrypt) return inMemory.get(key) ?? null
    const encrypted = (await indexedDbStorage.get('secrets', key)) as EncryptedText | undefined
    if (!encrypted) return null
    const decrypted = await crypto.subtle.decrypt(
      { name: 'AES-GCM', iv: encrypted.iv },
      await getEncryptionKey(),
      encrypted.data,
    )
    return new TextDecoder().decode(decrypted)
  },

  async write(key: string, text: string): Promise<void> {
    if (!canEncrypt) {
      inMemory.set(key, text)
      return
    }
    const iv = crypto.getRandomValues(new Uint8Array(12))
    const data = await crypto.subtle.encrypt(
      { name: 'AES-GCM', iv },
      await getEncryptionKey(),
      new TextEncoder().encode(text),
    )
    await indexedDbStorage.put('secrets', key, { iv, data } satisfies EncryptedText)
  },

  async remove(key: string): Promise<void> {
    if (canEncrypt) await indexedDbStorage.remove('secrets', key)
    else inMemory.delete(key)
  },
}
