// The computer itself: its configuration, its settings, and who is signed in on it.
import { AGENT_PROJECTS_FOLDER } from '../companions/projectAgentState.ts'
import type { DesktopStateStorage, PersistentStateStore } from '../desktopStateStorage.ts'
import { DEMO_HOME_FOLDER } from '../machine/demoDisk.ts'
import type { ApiEndpoints } from '../service/endpoints.ts'
import { asJsonObjectOrEmpty, type JsonObject } from '../service/fields.ts'

/** Keys that would change an object's prototype instead of a setting. */
const UNSAFE_KEYS = new Set(['__proto__', 'constructor', 'prototype'])

/** Applies changed settings, and keeps all others. Nested objects are merged, all other values are replaced. */
function mergeSettings(settings: JsonObject, change: JsonObject): JsonObject {
  const merged: Record<string, unknown> = { ...settings }
  for (const [key, value] of Object.entries(change)) {
    if (UNSAFE_KEYS.has(key)) continue
    const isRecord = typeof value === 'object' && value !== null && !Array.isArray(value)
    merged[key] = isRecord
      ? mergeSettings(asJsonObjectOrEmpty(merged[key]), asJsonObjectOrEmpty(value))
      : value
  }
  return merged
}

export type DesktopSettingsStore = PersistentStateStore<JsonObject, JsonObject>

export function openDesktopSettingsStore(storage: DesktopStateStorage): DesktopSettingsStore {
  return storage.openStore<JsonObject, JsonObject>('settings', () => ({}), mergeSettings)
}

export function desktopSettingsEndpoints(
  settings: DesktopSettingsStore,
  getProviderStatuses: () => unknown[],
): ApiEndpoints {
  return {
    requests: {
      'server.getConfig': () => ({
        homeDir: DEMO_HOME_FOLDER,
        chatWorkspaceRoot: null,
        groupsWorkspaceRoot: AGENT_PROJECTS_FOLDER,
        providers: getProviderStatuses(),
      }),
      'server.getSettings': () => settings.current,
      'server.updateSettings': change => settings.record(change),
      'server.getEnvironment': () => ({
        label: 'Demo computer',
        platform: { os: 'linux' },
        serverVersion: '1.0.17',
      }),
      'server.tarnCloudAccount.state': () => ({
        authenticated: true,
        configured: true,
        modelGatewayConfigured: true,
        account: { displayName: 'Demo', email: 'demo@example.com' },
      }),
      'server.tarnAccount.session': () => ({
        // Whether the user is signed in with a phone number from mainland China. Tarn offers these users everyday
        // services in mainland China.
        authenticated: asJsonObjectOrEmpty(settings.current.tarnAccount).signedIn === true,
        configured: true,
        session: null,
      }),
      'server.tarnEnterpriseKey.state': () => ({
        authenticated: false,
        active: false,
        configured: true,
        modelGatewayStatus: 'signed-out',
      }),
    },
  }
}
