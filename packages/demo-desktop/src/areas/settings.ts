// The computer itself: its configuration, its settings, and who is signed in on it.
import { GROUPS_ROOT } from '../companions/records.ts'
import type { Kept, Memory } from '../keep.ts'
import { HOME } from '../machine/disk.ts'
import type { Area } from '../service/area.ts'
import { type Fields, fieldsOf } from '../service/fields.ts'

/** Keys that would reach into an object's own making instead of its settings. */
const notKeys = new Set(['__proto__', 'constructor', 'prototype'])

/** A change names only what it changes: records are joined, everything else is replaced. */
function mergeSettings(settings: Fields, change: Fields): Fields {
  const merged: Record<string, unknown> = { ...settings }
  for (const [key, value] of Object.entries(change)) {
    if (notKeys.has(key)) continue
    const isRecord = typeof value === 'object' && value !== null && !Array.isArray(value)
    merged[key] = isRecord ? mergeSettings(fieldsOf(merged[key]), fieldsOf(value)) : value
  }
  return merged
}

export type Settings = Kept<Fields, Fields>

export function openSettings(memory: Memory): Settings {
  return memory.keep<Fields, Fields>('settings', () => ({}), mergeSettings)
}

export function settingsArea(settings: Settings, providers: () => unknown[]): Area {
  return {
    requests: {
      'server.getConfig': () => ({
        homeDir: HOME,
        chatWorkspaceRoot: null,
        groupsWorkspaceRoot: GROUPS_ROOT,
        providers: providers(),
      }),
      'server.getSettings': () => settings.now,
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
        // Whoever is signed in here, with a phone number, is offered the everyday services of its country.
        authenticated: fieldsOf(settings.now.tarnAccount).signedIn === true,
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
