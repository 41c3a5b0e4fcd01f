// Parses the source of an inline visual, which can be a JSON tree, a list of JSON blocks, or lines of calls.
import { asText, isRecord, type UnknownRecord } from '@/tarn/tools/payloadValues'
import { createVisualTextNode, type VisualNode } from './inlineVisualNode'
import { parseOpenUIVisual } from './parseOpenUIVisual'
import { sanitizeVisualTree } from './sanitizeVisualTree'
import { convertSpecBlock } from './specBlocks'

/**
 * Whether the visual is an HTML page, which only the computer can show. If the format isn't known, the source decides.
 */
export const isHtmlPage = (source: string, format?: string) =>
  format === 'html' || /^\s*<(?:!doctype\b|!--|[a-z])/i.test(source)

/** Returns null if there is nothing to render. */
export function parseVisualTreeSource(source: string, format?: string): VisualNode | null {
  const text = source.trim()
  if (text === '' || isHtmlPage(text, format)) return null
  const json = /^[{[]/.test(text) ? parseJson(text) : undefined
  if (Array.isArray(json)) return sanitizeVisualTree(blocksNode(json))
  if (isRecord(json)) {
    if (typeof json.kind === 'string') return sanitizeVisualTree(json)
    if (Array.isArray(json.blocks)) return sanitizeVisualTree(titledBlocks(json, json.blocks))
  }
  return sanitizeVisualTree(parseOpenUIVisual(text))
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}

function blocksNode(blocks: readonly unknown[]): VisualNode | null {
  const children = blocks.flatMap(block => convertSpecBlock(block) ?? [])
  return children.length > 1 ? { kind: 'column', gap: 12, children } : (children[0] ?? null)
}

function titledBlocks({ title }: UnknownRecord, blocks: readonly unknown[]): VisualNode | null {
  const node = blocksNode(blocks)
  const heading = createVisualTextNode(asText(title) ?? '', 'subtitle')
  return node && heading ? { kind: 'card', gap: 10, children: [heading, node] } : node
}
