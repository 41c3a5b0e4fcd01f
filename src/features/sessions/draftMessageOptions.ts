// Options that belong to the draft in a chat's composer, such as "Plan first". They are stored with the draft, so that
// they are still set after a reload.
import { useMemo, useSyncExternalStore } from 'react'
import { flag, id, oneOf, optional, or, readJson, record, type ShapeValue, text } from '@/tarn/shapes/shapes'
import { outgoingMessageManager } from './outgoingMessages'

export const IMAGE_RATIOS = ['auto', '1:1', '3:4', '4:3', '16:9', '9:16'] as const

const draftOptionsShape = record({
  /** The "Plan first" setting of a new chat. An existing chat gets it from the computer. */
  plan: optional(flag),
  /** Image mode. `choosing` is true while the list of aspect ratios is open. */
  image: optional(record({ ratio: or(oneOf(...IMAGE_RATIOS), 'auto'), choosing: or(flag, false) })),
  /** Project of a new chat; '' for a chat without a project. */
  projectId: optional(text),
  /** Git worktree of a new chat: "new" to create one, or the path of an existing one. */
  copy: optional(id),
  /** Project id and path of the last copy that was found in its project, separated by a line break. */
  knownCopy: optional(text),
})
export type DraftMessageOptions = ShapeValue<typeof draftOptionsShape>

const { drafts } = outgoingMessageManager

const parseDraftOptions = (text: string): DraftMessageOptions =>
  readJson(draftOptionsShape, text, 'meaning of a draft') ?? {}

export function updateDraftMessageOptions(draftKey: string, change: DraftMessageOptions): void {
  drafts.writeSerializedDraftOptions(
    draftKey,
    serializeDraftMessageOptions({
      ...parseDraftOptions(drafts.readSerializedDraftOptions(draftKey)),
      ...change,
    }),
  )
}

/**
 * Serializes the options for storage. Leaves out a `plan` of false, so that merging two drafts can't turn off "Plan
 * first".
 */
export function serializeDraftMessageOptions({ plan, ...otherOptions }: DraftMessageOptions): string {
  const options: DraftMessageOptions = { ...otherOptions, ...(plan && { plan }) }
  const isEmpty = Object.values(options).every(value => value === undefined)
  return isEmpty ? '' : JSON.stringify(options)
}

export function useDraftMessageOptions(draftKey: string): DraftMessageOptions {
  const read = () => drafts.readSerializedDraftOptions(draftKey)
  const text = useSyncExternalStore(drafts.subscribe, read, read)
  return useMemo(() => parseDraftOptions(text), [text])
}
