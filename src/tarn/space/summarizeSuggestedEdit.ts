// Lists what a suggested edit removes from its page and adds to it.
import { type PageRichNode, parsePageRichContent } from '@tarn/shared/pageRichContent'
import type { SuggestedPageEdit } from './spaceResponseShapes'

export interface SuggestedTextChanges {
  /** `text` is null if the block is unknown or contains no text. */
  removed: { text: string | null; blockId?: string }[]
  added: string[]
}

/** Kinds of operations. An operation of any other kind replaces a block. */
const ONLY_ADDS = /insert|add|append|prepend|create/i
const ONLY_REMOVES = /remove|delete/i

/**
 * Looks up removed text in the page, because an operation contains only new text. Text in an operation that removes a
 * block is ignored, because it would look as if it were added.
 */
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

/** Text of each block that has an ID. */
function textByBlockId(richContent: string | undefined): ReadonlyMap<string, string> {
  const parts = new Map<string, string>()
  const visit = (nodes: readonly PageRichNode[]) => {
    for (const node of nodes) {
      // If several blocks share an ID, include the texts of all of them, because any of them may be removed.
      if (typeof node.id === 'string')
        parts.set(node.id, [parts.get(node.id), nodeText(node).trim()].filter(Boolean).join('\n'))
      if (Array.isArray(node.children)) visit(node.children)
    }
  }
  try {
    if (richContent?.trim()) visit(parsePageRichContent(richContent).nodes)
  } catch {
    // Don't use parts of a malformed document. They could show the wrong text as removed.
  }
  return parts
}

function nodeText({ text, children }: PageRichNode): string {
  if (typeof text === 'string') return text
  const inner = Array.isArray(children) ? (children as PageRichNode[]) : []
  const isLine = inner.some(child => typeof child.text === 'string')
  return inner.map(nodeText).join(isLine ? '' : '\n')
}
