// What new chats on a computer start with, remembered for each computer.
import { useMemo } from 'react'
import { useConnection } from '@/features/connection/useConnection'
import { keptChoices, useKept } from '@/platform/keptChoice'
import { type RuntimeMode, runtimeModeOf, tarnRuntimeMode } from '@/tarn/agentProviders'
import { entries, number, ODD, optional, or, reading, record, type Shape, text } from '@/tarn/shapes/shapes'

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
  /** When the model and the access were last chosen anew. */
  modelAt?: number
  accessAt?: number
}

const NONE: DefaultModels = { harness: null, models: {}, runtimeMode: null }
const namedPick = record<NamedPick>({
  pick: record({ harness: text, model: text, modelSettings: or(entries(text), {}) }),
  name: or(text, ''),
})
/** A word that this version doesn't know is the most careful one: the computer's own choice could allow more. */
const runtimeMode: Shape<RuntimeMode> = kept =>
  typeof kept === 'string' ? runtimeModeOf(tarnRuntimeMode(kept)) : ODD
const defaultsShape = record<DefaultModels>({
  harness: or<string | null>(text, null),
  models: or(entries(namedPick), {}),
  runtimeMode: or<RuntimeMode | null>(runtimeMode, null),
  modelAt: optional(number),
  accessAt: optional(number),
})
export const defaultsOf = keptChoices('defaultModel:', reading(defaultsShape), NONE)

export function changeDefaults(deviceId: string, change: (now: DefaultModels) => DefaultModels): void {
  const defaults = defaultsOf(deviceId)
  const before = defaults.latest()
  const next = change(before)
  defaults.set({ ...next, ...(modelOf(next) !== modelOf(before) && { modelAt: Date.now() }) })
}

const modelOf = ({ harness, models }: DefaultModels) =>
  harness !== null && Object.hasOwn(models, harness) ? models[harness] : undefined

export const forgetDefaults = (deviceId: string) => defaultsOf(deviceId).forget()

const withModel = (now: DefaultModels, entry: NamedPick): DefaultModels => ({
  ...now,
  models: { ...now.models, [entry.pick.harness]: entry },
})

export function useDefaultModels() {
  // Known from the first frame on: a message may be sent before the pairing was read.
  const deviceId = useConnection().deviceKey
  const [defaults] = useKept(defaultsOf(deviceId))
  return useMemo(
    () => ({
      defaults,
      setProvider: (harness: string | null, entry?: NamedPick) =>
        changeDefaults(deviceId, now => ({ ...(entry ? withModel(now, entry) : now), harness })),
      setModel: (entry: NamedPick) =>
        changeDefaults(deviceId, now => ({ ...withModel(now, entry), harness: entry.pick.harness })),
      setRuntimeMode: (runtimeMode: RuntimeMode | null) =>
        changeDefaults(deviceId, now => ({ ...now, runtimeMode, accessAt: Date.now() })),
    }),
    [defaults, deviceId],
  )
}

export function useDefaultModel(): NamedPick | undefined {
  return modelOf(useDefaultModels().defaults)
}

export function useDefaultRuntimeMode(): RuntimeMode | null {
  return useDefaultModels().defaults.runtimeMode
}
