// What a suggested edit does to its page.
import { type PageRichNode, parsePageRichContent } from '@tarn/shared/pageRichContent'
import type { SuggestedPageEdit } from './spaceShapes'

export interface SuggestedTextChanges {
  /** Null for a part without words, or one that isn't known. */
  removed: { text: string | null; blockId?: string }[]
  added: string[]
}

const ONLY_ADDS = /insert|add|append|prepend|create/i
const ONLY_REMOVES = /remove|delete/i

/** An operation carries only what comes. Beside one that removes, such a text would read as if it were added. */
export function summarizeSuggestedEdit(
  ops: SuggestedPageEdit['ops'],
  richContent: string | undefined,
): SuggestedTextChanges {
  const blockTexts = textByBlockId(richContent)
  const changes: SuggestedTextChanges = { removed: [], added: [] }
  for (const { kind, markdown, blockId } of ops) {
    const isRemoval = ONLY_REMOVES.test(kind)
    const text = markdown?.trim()
    const block = blockId ? { blockId } : {}
    if (isRemoval || !ONLY_ADDS.test(kind)) {
      changes.removed.push({ text: blockTexts.get(blockId ?? '') || null, ...block })
    }
    if (!isRemoval) changes.added.push(text || (blockId ? `${kind} (${blockId})` : kind))
  }
  return changes
}

/** The text of each part that has an id. */
function textByBlockId(richContent: string | undefined): ReadonlyMap<string, string> {
  const parts = new Map<string, string>()
  const visit = (nodes: readonly PageRichNode[]) => {
    for (const node of nodes) {
      // Of two parts with one id, either may go.
      if (typeof node.id === 'string')
        parts.set(node.id, [parts.get(node.id), nodeText(node).trim()].filter(Boolean).join('\n'))
      if (Array.isArray(node.children)) visit(node.children)
    }
  }
  try {
    if (richContent?.trim()) visit(parsePageRichContent(richContent).nodes)
  } catch {
    // Half of a document would name the wrong parts.
  }
  return parts
}

function nodeText({ text, children }: PageRichNode): string {
  if (typeof text === 'string') return text
  const inner = Array.isArray(children) ? (children as PageRichNode[]) : []
  const isLine = inner.some(child => typeof child.text === 'string')
  return inner.map(nodeText).join(isLine ? '' : '\n')
}
