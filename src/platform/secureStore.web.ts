// The browser has no keychain. Secrets lie encrypted in its database, under a key that no script can export.
// A page opened over plain HTTP from another machine has no encryption at all, and some browsers let no page keep
// anything: there a secret lives in memory and is gone after a reload, never stored in clear.
import { database } from './database.web'
import { mayKeep } from './store.web'

interface Sealed {
  iv: Uint8Array<ArrayBuffer>
  data: ArrayBuffer
}

const KEY_NAME = 'secrets'
const inMemory = new Map<string, string>()
const canEncrypt = mayKeep && typeof indexedDB !== 'undefined' && globalThis.crypto?.subtle !== undefined

async function sealingKey(): Promise<CryptoKey> {
  const kept = await database.get('keys', KEY_NAME)
  if (kept instanceof CryptoKey) return kept
  const made = await crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, [
    'encrypt',
    'decrypt',
  ])
  await database.put('keys', KEY_NAME, made)
  return made
}

export const secureStore = {
  endsWithApp: true,
  isPerWindow: !canEncrypt,

  async read(key: string): Promise<string | null> {
    if (!canEncrypt) return inMemory.get(key) ?? null
    const sealed = (await database.get('secrets', key)) as Sealed | undefined
    if (!sealed) return null
    const clear = await crypto.subtle.decrypt(
      { name: 'AES-GCM', iv: sealed.iv },
      await sealingKey(),
      sealed.data,
    )
    return new TextDecoder().decode(clear)
  },

  async write(key: string, text: string): Promise<void> {
    if (!canEncrypt) {
      inMemory.set(key, text)
      return
    }
    const iv = crypto.getRandomValues(new Uint8Array(12))
    const data = await crypto.subtle.encrypt(
      { name: 'AES-GCM', iv },
      await sealingKey(),
      new TextEncoder().encode(text),
    )
    await database.put('secrets', key, { iv, data } satisfies Sealed)
  },

  async remove(key: string): Promise<void> {
    if (canEncrypt) await database.remove('secrets', key)
    else inMemory.delete(key)
  },
}
