// Default model and access of new chats, stored for each computer. They are kept when the phone is paired again,
// unless the user has signed out in the settings.
import { useMemo } from 'react'
import { useConnection } from '@/features/connection/useConnection'
import { appKeyValueStore } from '@/platform/store'
import { storedPreferenceByOwner, usePreference } from '@/platform/storedPreference'
import { type RuntimePermissionMode, runtimeModeOf, tarnRuntimeMode } from '@/tarn/agentProviders'
import type { ChosenAccess } from '@/tarn/models/newChatSettings'
import {
  createValueReader,
  entries,
  INVALID,
  number,
  optional,
  or,
  record,
  type ShapeValidator,
  text,
} from '@/tarn/shapes/shapes'

export interface ModelPick {
  harness: string
  model: string
  modelSettings: Record<string, string>
}

export interface ModelPickWithName {
  pick: ModelPick
  /** Name to display. */
  name: string
}

export interface DefaultModels {
  /** The default agent. Null means the computer's default. */
  harness: string | null
  models: Readonly<Record<string, ModelPickWithName>>
  /** Null means "Ask for approval". */
  runtimeMode: RuntimePermissionMode | null
  /** When the user last changed the default model (`modelAt`) and the default access (`accessAt`), in milliseconds. */
  modelAt?: number
  accessAt?: number
}

const NO_DEFAULTS: DefaultModels = { harness: null, models: {}, runtimeMode: null }
const namedModelPickShape = record<ModelPickWithName>({
  pick: record({ harness: text, model: text, modelSettings: or(entries(text), {}) }),
  name: or(text, ''),
})
/** Reads an unknown mode as the most restrictive one. The computer's own default could allow more. */
const runtimeModeShape: ShapeValidator<RuntimePermissionMode> = storedMode =>
  typeof storedMode === 'string' ? runtimeModeOf(tarnRuntimeMode(storedMode)) : INVALID
const defaultsShape = record<DefaultModels>({
  harness: or<string | null>(text, null),
  models: or(entries(namedModelPickShape), {}),
  runtimeMode: or<RuntimePermissionMode | null>(runtimeModeShape, null),
  modelAt: optional(number),
  accessAt: optional(number),
})

const KEY_PREFIX = 'defaultModel:'
const defaultsByComputer = storedPreferenceByOwner(KEY_PREFIX, createValueReader(defaultsShape), NO_DEFAULTS)

/** Returns the defaults for a computer. `deviceKey` identifies the current pairing with it. */
export function defaultModelsOf(computerId: string, deviceKey: string) {
  copyDefaultsOfPairing(deviceKey, computerId)
  return defaultsByComputer(computerId)
}

/** The default access of new chats, in the format of their settings. */
export function defaultAccessOf(computerId: string): ChosenAccess {
  const { runtimeMode, accessAt } = defaultsByComputer(computerId).readLatest()
  return { runtimeMode: runtimeMode ?? undefined, accessAt }
}

/**
 * Earlier versions stored the defaults for each pairing. Don't delete those, because another browser window may still
 * run such a version.
 */
function copyDefaultsOfPairing(deviceKey: string, computerId: string): void {
  try {
    if (!computerId || appKeyValueStore.get(KEY_PREFIX + computerId) !== null) return
    const stored = appKeyValueStore.get(KEY_PREFIX + deviceKey)
    if (stored !== null) appKeyValueStore.set(KEY_PREFIX + computerId, stored)
  } catch {
    // If the storage is full, the next start tries again.
  }
}

export function deleteDefaultModels(computerId: string, deviceKey: string): void {
  // First delete what an earlier version has stored. Otherwise, it would be copied again.
  defaultsByComputer(deviceKey).reset()
  defaultsByComputer(computerId).reset()
}

export function updateDefaultModels(
  defaults: ReturnType<typeof defaultModelsOf>,
  change: (current: DefaultModels) => DefaultModels,
): void {
  const before = defaults.readLatest()
  const next = change(before)
  defaults.set({ ...next, ...(selectedModel(next) !== selectedModel(before) && { modelAt: Date.now() }) })
}

const selectedModel = ({ harness, models }: DefaultModels) =>
  harness !== null && Object.hasOwn(models, harness) ? models[harness] : undefined

const withDefaultModel = (current: DefaultModels, entry: ModelPickWithName): DefaultModels => ({
  ...current,
  models: { ...current.models, [entry.pick.harness]: entry },
})

export function useDefaultModels() {
  const { computer, deviceKey } = useConnection()
  const storedDefaults = defaultModelsOf(computer?.id ?? '', deviceKey)
  const [defaults] = usePreference(storedDefaults)
  return useMemo(
    () => ({
      defaults,
      setProvider: (harness: string | null, entry?: ModelPickWithName) =>
        updateDefaultModels(storedDefaults, current => ({
          ...(entry ? withDefaultModel(current, entry) : current),
          harness,
        })),
      setModel: (entry: ModelPickWithName) =>
        updateDefaultModels(storedDefaults, current => ({
          ...withDefaultModel(current, entry),
          harness: entry.pick.harness,
        })),
      setRuntimeMode: (runtimeMode: RuntimePermissionMode | null) =>
        updateDefaultModels(storedDefaults, current => ({ ...current, runtimeMode, accessAt: Date.now() })),
    }),
    [defaults, storedDefaults],
  )
}

export function useDefaultModel(): ModelPickWithName | undefined {
  return selectedModel(useDefaultModels().defaults)
}

export function useDefaultRuntimeMode(): RuntimePermissionMode | null {
  return useDefaultModels().defaults.runtimeMode
}
