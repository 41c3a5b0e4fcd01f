// What new chats on a computer start with, remembered for each computer.
import { useMemo, useSyncExternalStore } from 'react'
import { useConnection } from '@/features/connection/useConnection'
import { store } from '@/platform/store'
import type { RuntimeMode } from '@/tarn/agentProviders'
import { entries, oneOf, or, readJson, record, text } from '@/tarn/shapes/shapes'
import { createListeners } from '@/ui/listeners'

export interface ModelPick {
  harness: string
  model: string
  modelSettings: Record<string, string>
}

export interface NamedPick {
  pick: ModelPick
  /** As people read it. */
  name: string
}

export interface DefaultModels {
  /** Null leaves the choice to the computer, as does a null runtime mode. */
  harness: string | null
  models: Readonly<Record<string, NamedPick>>
  runtimeMode: RuntimeMode | null
}

const NONE: DefaultModels = { harness: null, models: {}, runtimeMode: null }
const namedPick = record<NamedPick>({
  pick: record({ harness: text, model: text, modelSettings: or(entries(text), {}) }),
  name: or(text, ''),
})
const defaultsShape = record<DefaultModels>({
  harness: or<string | null>(text, null),
  models: or(entries(namedPick), {}),
  runtimeMode: or<RuntimeMode | null>(oneOf('supervised', 'auto', 'full-access'), null),
})
const known = new Map<string, DefaultModels>()
const listeners = createListeners()

const keyOf = (deviceId: string) => `defaultModel:${deviceId}`

function readDefaults(deviceId: string): DefaultModels {
  const remembered = known.get(deviceId)
  if (remembered) return remembered
  let defaults = NONE
  try {
    defaults = readJson(defaultsShape, store.get(keyOf(deviceId)), 'default models') ?? NONE
  } catch {
    // What can't be read counts as none; the next choice replaces it.
  }
  known.set(deviceId, defaults)
  return defaults
}

export function changeDefaults(deviceId: string, change: (now: DefaultModels) => DefaultModels): void {
  const next = change(readDefaults(deviceId))
  known.set(deviceId, next)
  try {
    store.set(keyOf(deviceId), JSON.stringify(next))
  } catch {
    // The choice then holds until the app ends.
  }
  listeners.notify()
}

export function forgetDefaults(deviceId: string): void {
  known.delete(deviceId)
  store.remove(keyOf(deviceId))
}

const withModel = (now: DefaultModels, entry: NamedPick): DefaultModels => ({
  ...now,
  models: { ...now.models, [entry.pick.harness]: entry },
})

export function useDefaultModels() {
  const deviceId = useConnection().pairing?.desktop.deviceId ?? ''
  const read = () => readDefaults(deviceId)
  const defaults = useSyncExternalStore(listeners.subscribe, read, read)
  return useMemo(
    () => ({
      defaults,
      setProvider: (harness: string | null, entry?: NamedPick) =>
        changeDefaults(deviceId, now => ({ ...(entry ? withModel(now, entry) : now), harness })),
      setModel: (entry: NamedPick) =>
        changeDefaults(deviceId, now => ({ ...withModel(now, entry), harness: entry.pick.harness })),
      setRuntimeMode: (runtimeMode: RuntimeMode | null) =>
        changeDefaults(deviceId, now => ({ ...now, runtimeMode })),
    }),
    [defaults, deviceId],
  )
}

export function useDefaultModel(): NamedPick | undefined {
  const { harness, models } = useDefaultModels().defaults
  return harness !== null && Object.hasOwn(models, harness) ? models[harness] : undefined
}

export function useDefaultRuntimeMode(): RuntimeMode | null {
  return useDefaultModels().defaults.runtimeMode
}
