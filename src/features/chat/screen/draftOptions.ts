// How the words in a chat's draft are meant. It is kept with them, or they would do something else after a reload.
import { useMemo, useSyncExternalStore } from 'react'
import { outgoingContent } from '@/features/sessions/outgoing'
import { flag, id, oneOf, optional, or, readJson, record, type ShapeValue, text } from '@/tarn/shapes/shapes'
import { IMAGE_RATIOS } from './imageMode'

const draftOptionsShape = record({
  /** Of a new chat; one that is there has it from the computer. */
  plan: optional(flag),
  image: optional(record({ ratio: or(oneOf(...IMAGE_RATIOS), 'auto'), choosing: or(flag, false) })),
  /** Where a new chat will work; empty for one without a project. */
  projectId: optional(text),
  copy: optional(id),
})
export type DraftMessageOptions = ShapeValue<typeof draftOptionsShape>

const { drafts } = outgoingContent

const parseDraftOptions = (text: string): DraftMessageOptions =>
  readJson(draftOptionsShape, text, 'meaning of a draft') ?? {}

export function updateDraftMessageOptions(draftKey: string, change: DraftMessageOptions): void {
  drafts.writeDraftOptions(
    draftKey,
    serializeDraftMessageOptions({ ...parseDraftOptions(drafts.readDraftOptions(draftKey)), ...change }),
  )
}

/**
 * As it is kept; empty where the words are meant as they stand. Where words come together, those that are to be planned
 * first decide: the others say nothing of it.
 */
export function serializeDraftMessageOptions({ plan, ...others }: DraftMessageOptions): string {
  const options: DraftMessageOptions = { ...others, ...(plan && { plan }) }
  const isEmpty = Object.values(options).every(value => value === undefined)
  return isEmpty ? '' : JSON.stringify(options)
}

export function useDraftMessageOptions(draftKey: string): DraftMessageOptions {
  const read = () => drafts.readDraftOptions(draftKey)
  const text = useSyncExternalStore(drafts.subscribe, read, read)
  return useMemo(() => parseDraftOptions(text), [text])
}
