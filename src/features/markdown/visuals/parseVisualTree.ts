// Reads the source of an inline visual in any of its three forms: a JSON tree, JSON blocks, or lines of calls.
import { isRecord, type PayloadRecord, textOf } from '@/tarn/tools/payload'
import { boundedTree } from './boundedTree'
import { parseOpenUILines } from './lineSyntax'
import { convertSpecBlock } from './specBlocks'
import { textNode, type VisualNode } from './tree'

/** Only the computer shows a visual that is a page. Where nobody has told its format, its source does. */
export const isPage = (source: string, format?: string) =>
  format === 'html' || /^\s*<(?:!doctype\b|!--|[a-z])/i.test(source)

/** Null when there is nothing to draw. */
export function parseVisualTreeSource(source: string, format?: string): VisualNode | null {
  const text = source.trim()
  if (text === '' || isPage(text, format)) return null
  const json = /^[{[]/.test(text) ? parseJson(text) : undefined
  if (Array.isArray(json)) return boundedTree(blocksNode(json))
  if (isRecord(json)) {
    if (typeof json.kind === 'string') return boundedTree(json)
    if (Array.isArray(json.blocks)) return boundedTree(titledBlocks(json, json.blocks))
  }
  return boundedTree(parseOpenUILines(text))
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
  const heading = textNode(textOf(title) ?? '', 'subtitle')
  return node && heading ? { kind: 'card', gap: 10, children: [heading, node] } : node
}
