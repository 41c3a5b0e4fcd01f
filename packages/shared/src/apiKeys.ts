// The formats of Tarn's own API keys. A display prefix identifies a key without revealing it.
export const TARN_ENTERPRISE_API_KEY_PREFIX = 'tarn_ek_'
export const TARN_DEVELOPER_API_KEY_PREFIX = 'tarn_dk_'

/** Optional tag after the developer prefix, as in "tarn_dk_cn_…". It names the key's realm. */
const REALM_TAGS = { cn: 'cn_', global: 'gl_' } as const
const VISIBLE_SECRET_CHARS = 4

const ENTERPRISE_KEY = new RegExp(`^${TARN_ENTERPRISE_API_KEY_PREFIX}[\\w-]{43}$`)
const DEVELOPER_KEY = new RegExp(
  `^${TARN_DEVELOPER_API_KEY_PREFIX}(?:${REALM_TAGS.cn}|${REALM_TAGS.global})?[\\w-]{32,64}$`,
)

export function isTarnEnterpriseApiKey(text: string): boolean {
  return ENTERPRISE_KEY.test(text)
}

export function tarnEnterpriseApiKeyDisplayPrefix(key: string): string {
  return key.slice(0, TARN_ENTERPRISE_API_KEY_PREFIX.length + VISIBLE_SECRET_CHARS)
}

export function isTarnDeveloperApiKey(text: string): boolean {
  return DEVELOPER_KEY.test(text)
}

export function tarnDeveloperApiKeyRealmHint(key: string): 'cn' | 'global' | null {
  if (key.startsWith(TARN_DEVELOPER_API_KEY_PREFIX + REALM_TAGS.cn)) return 'cn'
  return key.startsWith(TARN_DEVELOPER_API_KEY_PREFIX + REALM_TAGS.global) ? 'global' : null
}

export function tarnDeveloperApiKeyDisplayPrefix(key: string): string {
  const realm = tarnDeveloperApiKeyRealmHint(key)
  const prefix = TARN_DEVELOPER_API_KEY_PREFIX + (realm ? REALM_TAGS[realm] : '')
  return prefix + key.slice(prefix.length, prefix.length + VISIBLE_SECRET_CHARS)
}
