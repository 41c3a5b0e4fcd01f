// How the words in a chat's draft are meant. It is kept with them, or they would do something else after a reload.
import { useMemo, useSyncExternalStore } from 'react'
import { outgoing } from '@/features/sessions/outgoing'
import { flag, id, oneOf, optional, or, readJson, record, type Shaped, text } from '@/tarn/shapes/shapes'
import { IMAGE_RATIOS } from './imageMode'

const meaningShape = record({
  /** Of a new chat; one that is there has it from the computer. */
  plan: optional(flag),
  image: optional(record({ ratio: or(oneOf(...IMAGE_RATIOS), 'auto'), choosing: or(flag, false) })),
  /** Where a new chat will work; empty for one without a project. */
  projectId: optional(text),
  copy: optional(id),
})
export type Meaning = Shaped<typeof meaningShape>

const { drafts } = outgoing

const meaningOf = (text: string): Meaning => readJson(meaningShape, text, 'meaning of a draft') ?? {}

export function changeMeaning(draftKey: string, change: Meaning): void {
  drafts.writeMeaning(draftKey, meaningText({ ...meaningOf(drafts.readMeaning(draftKey)), ...change }))
}

/**
 * As it is kept; empty where the words are meant as they stand. Where words come together, those that are to be planned
 * first decide: the others say nothing of it.
 */
export function meaningText({ plan, ...others }: Meaning): string {
  const meaning: Meaning = { ...others, ...(plan && { plan }) }
  const isEmpty = Object.values(meaning).every(value => value === undefined)
  return isEmpty ? '' : JSON.stringify(meaning)
}

export function useMeaning(draftKey: string): Meaning {
  const read = () => drafts.readMeaning(draftKey)
  const text = useSyncExternalStore(drafts.subscribe, read, read)
  return useMemo(() => meaningOf(text), [text])
}
