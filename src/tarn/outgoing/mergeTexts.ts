// Merges changes that two browser windows made to the same text at the same time.
import { structuralEqual } from '../structuralEqual'
import { isRecord } from '../tools/payloadValues'

/**
 * Merges two versions of a text that were both made from `baseText`. What either window has added stays, and what
 * either has removed stays removed.
 */
export function mergeTexts(ownText: string, baseText: string, theirText: string): string {
  const [own, base, theirs] = [ownText, baseText, theirText].map(text => text.trim()) as [
    string,
    string,
    string,
  ]
  if (own === base || own === theirs) return theirText
  if (theirs === base) return ownText
  const edits = [findEdit(base, theirs), findEdit(base, own)]
  edits.sort((one, other) => one.start - other.start || one.end - other.end)
  const [first, last] = edits as [Edit, Edit]
  const [, blanks = ''] = /\S(\s*)$/.exec(ownText) ?? []
  const head = base.slice(0, first.start)
  const tail = base.slice(Math.max(first.end, last.end)) + blanks
  if (first.end < last.start)
    return head + first.replacement + base.slice(first.end, last.start) + last.replacement + tail
  // Leave out paragraphs that one window has deleted, even if the other window has added text around them.
  const [firstParagraphs = [], lastParagraphs = []] = edits.map(({ start, end }) =>
    base.slice(start, end).split('\n\n'),
  )
  const deletedParagraphs = firstParagraphs.filter(each => each && lastParagraphs.includes(each))
  const [firstText = '', secondText] = edits
    .map(({ replacement }) =>
      replacement
        .split('\n\n')
        .filter(paragraph => !deletedParagraphs.includes(paragraph))
        .join('\n\n'),
    )
    .filter(text => text.trim())
  const both = secondText === undefined ? firstText : `${firstText.trimEnd()}\n\n${secondText.trimStart()}`
  const needsGap = /\S$/.test(head) && /^\S/.test(both)
  const [gap = ' '] = /^\s+/.exec(base.slice(head.length)) ?? []
  return (head + (needsGap ? gap : '') + both + tail).trimStart()
}

/**
 * Returns what is left to send of `textToSend`. Another window has changed the draft from which this text came, and may
 * have sent some of it.
 */
export function removeAlreadySentText(textToSend: string, draft: string, otherWindowDraft: string): string {
  const base = draft.trim()
  const { start, end, replacement } = findEdit(base, otherWindowDraft.trim())
  const theirParagraphs = replacement.split('\n\n')
  const passage = base.slice(start, end)
  const hasNewWords = splitWords(replacement).some(word => !splitWords(passage).includes(word))
  // If the other window has only replaced a word, it has edited the draft and hasn't sent anything.
  if (passage !== base && theirParagraphs.length === 1 && hasNewWords) return textToSend
  // Keep paragraphs that the other window has only moved.
  const remaining = passage.split('\n\n').filter(each => theirParagraphs.includes(each))
  return mergeTexts(textToSend, base, base.slice(0, start) + remaining.join('\n\n') + base.slice(end)).trim()
}

const splitWords = (text: string): readonly string[] => text.match(/\S+/g) ?? []

/** A changed passage and its replacement. */
interface Edit {
  readonly start: number
  readonly end: number
  readonly replacement: string
}

/**
 * Finds the passage in which two texts differ. Compares whole words, because letters that two different words share
 * mean nothing.
 */
function findEdit(before: string, now: string): Edit {
  const [oldWords, newWords] = [before, now].map(text => text.split(/(\s+)/)) as [string[], string[]]
  const commonStart = (lists: readonly (readonly string[])[]) => {
    const [one, other] = lists as [string[], string[]]
    const firstDifference = one.findIndex((word, at) => word !== other[at])
    return one.slice(0, firstDifference < 0 ? one.length : firstDifference)
  }
  const head = commonStart([oldWords, newWords]).length
  const tail = commonStart([oldWords.slice(head).reverse(), newWords.slice(head).reverse()]).length
  const lengthOf = (words: readonly string[]) => words.join('').length
  return {
    start: lengthOf(oldWords.slice(0, head)),
    end: lengthOf(oldWords.slice(0, oldWords.length - tail)),
    replacement: newWords.slice(head, newWords.length - tail).join(''),
  }
}

/**
 * Merges two versions of a text field or form, and keeps the changes from both windows. Single words can't be merged,
 * so the version of this window is used.
 */
export function mergeFieldTexts(ownText: string, baseText: string, theirText: string): string {
  if (ownText === baseText) return theirText
  if (theirText === baseText) return ownText
  const [own, base, theirs] = [ownText, baseText, theirText].map(parseJsonObject)
  if (own && theirs) return JSON.stringify(mergeValues(own, base, theirs))
  // One window has cleared the field, because its content has arrived. Keep what the other window has written.
  if (own || theirs) return ownText || theirText
  return String(mergeValues(ownText, baseText, theirText))
}

/**
 * Merges two versions of a record. For example, one window may be sending a message while another changes the settings
 * of its new chat. A deleted record stays deleted.
 */
export function mergeRecords(
  ownText: string | null,
  baseText: string | null,
  theirText: string | null,
): string | null {
  if (ownText === null || theirText === null) return null
  const [own, base, theirs] = [ownText, baseText, theirText].map(text => JSON.parse(text ?? 'null'))
  return JSON.stringify(mergeValues(own, base, theirs))
}

function mergeValues(own: unknown, base: unknown, theirs: unknown): unknown {
  if (structuralEqual(own, base)) return theirs
  if (structuralEqual(theirs, base)) return own
  if (isRecord(own) && isRecord(theirs)) {
    const baseRecord = isRecord(base) ? base : {}
    const names = Object.keys({ ...theirs, ...own })
    return Object.fromEntries(
      names.map(name => [name, mergeValues(own[name], baseRecord[name], theirs[name])]),
    )
  }
  if (typeof own !== 'string' || typeof theirs !== 'string') return own ?? theirs
  if (isSingleWord(own) && isSingleWord(theirs)) return own
  return mergeTexts(own, typeof base === 'string' ? base : commonText(own, theirs), theirs)
}

/** The common part of two texts. Used if their original version isn't known. */
function commonText(one: string, other: string): string {
  const { start, end } = findEdit(one, other)
  return one.slice(0, start) + one.slice(end)
}

const isSingleWord = (text: string) => /^\S+$/.test(text.trim())

function parseJsonObject(text: string): Record<string, unknown> | null {
  if (!text.startsWith('{')) return null
  try {
    return JSON.parse(text)
  } catch {
    return null
  }
}
