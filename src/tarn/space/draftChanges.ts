// What a suggested edit does to its page.
import { type PageRichNode, parsePageRichContent } from '@tarn/shared/pageRichContent'
import type { PageDraft } from './records'

export interface DraftChanges {
  /** Null for a part without words, or one that isn't known. */
  goes: { text: string | null; blockId?: string }[]
  comes: string[]
}

const ONLY_ADDS = /insert|add|append|prepend|create/i
const ONLY_REMOVES = /remove|delete/i

/** An operation carries only what comes. Beside one that removes, such a text would read as if it were added. */
export function draftChanges(ops: PageDraft['ops'], richContent: string | undefined): DraftChanges {
  const parts = partsOf(richContent)
  const changes: DraftChanges = { goes: [], comes: [] }
  for (const { kind, markdown, blockId } of ops) {
    const isRemoval = ONLY_REMOVES.test(kind)
    const text = markdown?.trim()
    const place = blockId ? { blockId } : {}
    if (isRemoval || !ONLY_ADDS.test(kind)) {
      changes.goes.push({ text: parts.get(blockId ?? '') || null, ...place })
    }
    if (!isRemoval) changes.comes.push(text || (blockId ? `${kind} (${blockId})` : kind))
  }
  return changes
}

/** The text of each part that has an id. */
function partsOf(richContent: string | undefined): ReadonlyMap<string, string> {
  const parts = new Map<string, string>()
  const read = (nodes: readonly PageRichNode[]) => {
    for (const node of nodes) {
      // Of two parts with one id, either may go.
      if (typeof node.id === 'string')
        parts.set(node.id, [parts.get(node.id), textOf(node).trim()].filter(Boolean).join('\n'))
      if (Array.isArray(node.children)) read(node.children)
    }
  }
  try {
    if (richContent?.trim()) read(parsePageRichContent(richContent).nodes)
  } catch {
    // Half of a document would name the wrong parts.
  }
  return parts
}

function textOf({ text, children }: PageRichNode): string {
  if (typeof text === 'string') return text
  const inner = Array.isArray(children) ? (children as PageRichNode[]) : []
  const isLine = inner.some(child => typeof child.text === 'string')
  return inner.map(textOf).join(isLine ? '' : '\n')
}
