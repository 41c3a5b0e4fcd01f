// What two windows of one browser made of the same words, each before it heard of the other.
import { structuralEqual } from '../structuralEqual'
import { isRecord } from '../tools/payload'

/**
 * What two windows made of one text. What either of them sent or took away doesn't return, and what either of them added
 * stays.
 */
export function joinedTexts(here: string, before: string, now: string): string {
  const [own, known, theirs] = [here, before, now].map(text => text.trim()) as [string, string, string]
  if (own === known || own === theirs) return now
  if (theirs === known) return here
  const edits = [editOf(known, theirs), editOf(known, own)]
  edits.sort((one, other) => one.start - other.start || one.end - other.end)
  const [first, last] = edits as [Edit, Edit]
  const [, blanks = ''] = /\S(\s*)$/.exec(here) ?? []
  const head = known.slice(0, first.start)
  const tail = known.slice(Math.max(first.end, last.end)) + blanks
  if (first.end < last.start) return head + first.put + known.slice(first.end, last.start) + last.put + tail
  // One may have put paragraphs around others that the second has taken away.
  const [passage = [], other = []] = edits.map(({ start, end }) => known.slice(start, end).split('\n\n'))
  const gone = passage.filter(each => each && other.includes(each))
  const [one = '', two] = edits
    .map(({ put }) =>
      put
        .split('\n\n')
        .filter(each => !gone.includes(each))
        .join('\n\n'),
    )
    .filter(put => put.trim())
  const both = two === undefined ? one : `${one.trimEnd()}\n\n${two.trimStart()}`
  const isOneWord = /\S$/.test(head) && /^\S/.test(both)
  const [gap = ' '] = /^\s+/.exec(known.slice(head.length)) ?? []
  return (head + (isOneWord ? gap : '') + both + tail).trimStart()
}

/** What is left to send of `sent`, where another window has made `now` of the words that it began from. */
export function leftOf(sent: string, before: string, now: string): string {
  const known = before.trim()
  const { start, end, put } = editOf(known, now.trim())
  const kept = put.split('\n\n')
  const passage = known.slice(start, end)
  const isTyped = wordsOf(put).some(word => !wordsOf(passage).includes(word))
  // Another word in the place of one is an edit: nothing was sent.
  if (passage !== known && kept.length === 1 && isTyped) return sent
  // Paragraphs that were only moved are still there.
  const left = passage.split('\n\n').filter(each => kept.includes(each))
  return joinedTexts(sent, known, known.slice(0, start) + left.join('\n\n') + known.slice(end)).trim()
}

const wordsOf = (text: string): readonly string[] => text.match(/\S+/g) ?? []

/** One passage of a text, and what was put in its place. */
interface Edit {
  readonly start: number
  readonly end: number
  readonly put: string
}

/** By whole words: letters that two of them share say nothing. */
function editOf(before: string, now: string): Edit {
  const [old, own] = [before, now].map(text => text.split(/(\s+)/)) as [string[], string[]]
  const shared = (lists: readonly (readonly string[])[]) => {
    const [one, other] = lists as [string[], string[]]
    const place = one.findIndex((word, at) => word !== other[at])
    return one.slice(0, place < 0 ? one.length : place)
  }
  const head = shared([old, own]).length
  const tail = shared([old.slice(head).reverse(), own.slice(head).reverse()]).length
  const lengthOf = (words: readonly string[]) => words.join('').length
  return {
    start: lengthOf(old.slice(0, head)),
    end: lengthOf(old.slice(0, old.length - tail)),
    put: own.slice(head, own.length - tail).join(''),
  }
}

/**
 * The same for a field, which holds a text or the entries of a form: what was changed in either window stays. Names and
 * choices of one word are not joined; the one from here holds.
 */
export function joinedFields(here: string, before: string, now: string): string {
  if (here === before) return now
  if (now === before) return here
  const [own, known, theirs] = [here, before, now].map(entriesOf)
  if (own && theirs) return JSON.stringify(joinedValues(own, known, theirs))
  // What has arrived from one window is no reason to take away what the other one has made of it.
  if (own || theirs) return here || now
  return String(joinedValues(here, before, now))
}

/** Of a message, for one: it may leave from here while something is chosen for it there. What is gone stays gone. */
export function joinedRecords(here: string | null, before: string | null, now: string | null): string | null {
  if (here === null || now === null) return null
  const [own, known, theirs] = [here, before, now].map(text => JSON.parse(text ?? 'null'))
  return JSON.stringify(joinedValues(own, known, theirs))
}

function joinedValues(own: unknown, known: unknown, theirs: unknown): unknown {
  if (structuralEqual(own, known)) return theirs
  if (structuralEqual(theirs, known)) return own
  if (isRecord(own) && isRecord(theirs)) {
    const before = isRecord(known) ? known : {}
    const names = Object.keys({ ...theirs, ...own })
    return Object.fromEntries(names.map(name => [name, joinedValues(own[name], before[name], theirs[name])]))
  }
  if (typeof own !== 'string' || typeof theirs !== 'string') return own ?? theirs
  if (isWord(own) && isWord(theirs)) return own
  return joinedTexts(own, typeof known === 'string' ? known : sharedBy(own, theirs), theirs)
}

/** What they began from, where nothing was kept of it. */
function sharedBy(one: string, other: string): string {
  const { start, end } = editOf(one, other)
  return one.slice(0, start) + one.slice(end)
}

const isWord = (text: string) => /^\S+$/.test(text.trim())

function entriesOf(text: string): Record<string, unknown> | null {
  if (!text.startsWith('{')) return null
  try {
    return JSON.parse(text)
  } catch {
    return null
  }
}
