// Default model and access of new chats, stored for each pairing. Pairing again resets them.
import { useMemo } from 'react'
import { useConnection } from '@/features/connection/useConnection'
import { storedPreferenceByOwner, usePreference } from '@/platform/storedPreference'
import { type RuntimePermissionMode, runtimeModeOf, tarnRuntimeMode } from '@/tarn/agentProviders'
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
  /** The default agent. Here and in `runtimeMode`, null lets the computer choose. */
  harness: string | null
  models: Readonly<Record<string, ModelPickWithName>>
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
export const defaultModelsByPairing = storedPreferenceByOwner(
  'defaultModel:',
  createValueReader(defaultsShape),
  NO_DEFAULTS,
)

export function updateDefaultModels(
  deviceKey: string,
  change: (current: DefaultModels) => DefaultModels,
): void {
  const defaults = defaultModelsByPairing(deviceKey)
  const before = defaults.readLatest()
  const next = change(before)
  defaults.set({ ...next, ...(selectedModel(next) !== selectedModel(before) && { modelAt: Date.now() }) })
}

const selectedModel = ({ harness, models }: DefaultModels) =>
  harness !== null && Object.hasOwn(models, harness) ? models[harness] : undefined

export const resetDefaultModels = (deviceKey: string) => defaultModelsByPairing(deviceKey).reset()

const withDefaultModel = (current: DefaultModels, entry: ModelPickWithName): DefaultModels => ({
  ...current,
  models: { ...current.models, [entry.pick.harness]: entry },
})

export function useDefaultModels() {
  // Use `deviceKey`, because the pairing isn't available yet in the first frame after the app has started.
  const deviceKey = useConnection().deviceKey
  const [defaults] = usePreference(defaultModelsByPairing(deviceKey))
  return useMemo(
    () => ({
      defaults,
      setProvider: (harness: string | null, entry?: ModelPickWithName) =>
        updateDefaultModels(deviceKey, current => ({
          ...(entry ? withDefaultModel(current, entry) : current),
          harness,
        })),
      setModel: (entry: ModelPickWithName) =>
        updateDefaultModels(deviceKey, current => ({
          ...withDefaultModel(current, entry),
          harness: entry.pick.harness,
        })),
      setRuntimeMode: (runtimeMode: RuntimePermissionMode | null) =>
        updateDefaultModels(deviceKey, current => ({ ...current, runtimeMode, accessAt: Date.now() })),
    }),
    [defaults, deviceKey],
  )
}

export function useDefaultModel(): ModelPickWithName | undefined {
  return selectedModel(useDefaultModels().defaults)
}

export function useDefaultRuntimeMode(): RuntimePermissionMode | null {
  return useDefaultModels().defaults.runtimeMode
}
