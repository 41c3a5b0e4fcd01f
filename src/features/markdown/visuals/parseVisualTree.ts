// Reads the source of an inline visual in any of its three forms: a JSON tree, JSON blocks, or lines of calls.
import { asText, isRecord, type PayloadRecord } from '@/tarn/tools/payloadValues'
import { parseOpenUILines } from './openUILines'
import { sanitizeVisualTree } from './sanitizeVisualTree'
import { convertSpecBlock } from './specBlocks'
import { createTextNode, type VisualNode } from './visualNode'

/** Only the computer shows a visual that is a page. Where nobody has told its format, its source does. */
export const isHtmlPage = (source: string, format?: string) =>
  format === 'html' || /^\s*<(?:!doctype\b|!--|[a-z])/i.test(source)

/** Null when there is nothing to draw. */
export function parseVisualTreeSource(source: string, format?: string): VisualNode | null {
  const text = source.trim()
  if (text === '' || isHtmlPage(text, format)) return null
  const json = /^[{[]/.test(text) ? parseJson(text) : undefined
  if (Array.isArray(json)) return sanitizeVisualTree(blocksNode(json))
  if (isRecord(json)) {
    if (typeof json.kind === 'string') return sanitizeVisualTree(json)
    if (Array.isArray(json.blocks)) return sanitizeVisualTree(titledBlocks(json, json.blocks))
  }
  return sanitizeVisualTree(parseOpenUILines(text))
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

function titledBlocks({ title }: PayloadRecord, blocks: readonly unknown[]): VisualNode | null {
  const node = blocksNode(blocks)
  const heading = createTextNode(asText(title) ?? '', 'subtitle')
  return node && heading ? { kind: 'card', gap: 10, children: [heading, node] } : node
}
