// Determines what a link in an agent's text refers to. Agents use the same syntax for file names, chat ids and web
// addresses.

import { parseThreadOutputLink } from '@/tarn/files/fileToOpen'
import {
  decodeUriComponentIfValid,
  hasExternalUriScheme,
  pathFromFileUrl,
  stripPathPosition,
  withoutUrlQuery,
} from '@/tarn/files/localPaths'
import { isLoopbackUrl } from '@/tarn/files/loopback'
import { createMemo } from '@/tarn/memo'
import { parseLeadingId, parseThreadChipHref } from '../threads/threadLinks'

export type MarkdownLinkTarget =
  /** Not a usable target. The link is shown as plain text. */
  | { kind: 'ignore' }
  | { kind: 'thread'; threadId: string }
  | { kind: 'visual'; visualId: string }
  /** A server that runs on the computer. */
  | { kind: 'localhost'; url: string }
  /**
   * `threadId` is the chat that produced the file. Relative paths belong to its folder, not to that of the current chat.
   */
  | { kind: 'file'; path: string; line?: number; threadId?: string }
  | { kind: 'external'; url: string }
  /** An email address or phone number. */
  | { kind: 'system'; url: string }

const cachedTarget = createMemo<MarkdownLinkTarget>(256)

/** Returns the same object for the same `href` while the result is cached. */
export function parseMarkdownLinkTarget(href: string): MarkdownLinkTarget {
  return cachedTarget(href, () => classifyMarkdownLinkTarget(href))
}

export function classifyMarkdownLinkTarget(href: string): MarkdownLinkTarget {
  const url = href.trim()
  if (url === '' || url.startsWith('#')) return { kind: 'ignore' }
  const threadId = parseThreadChipHref(url)
  if (threadId) return { kind: 'thread', threadId }
  const visualId = parseVisualLinkId(url)
  if (visualId) return { kind: 'visual', visualId }
  // The computer's own address may be a loopback address, so check this first.
  const output = parseThreadOutputLink(url)
  if (output) return { kind: 'file', ...output }
  if (isLoopbackUrl(url)) return { kind: 'localhost', url }
  if (isWebLink(url)) return { kind: 'external', url }
  if (/^(?:mailto|tel):/i.test(url)) return { kind: 'system', url }
  const filePath = pathFromFileUrl(url)
  if (filePath !== null) return fileTarget(decodeUriComponentIfValid(filePath))
  if (url.startsWith('//') || hasExternalUriScheme(url)) return { kind: 'ignore' }
  return fileTarget(withoutUrlQuery(decodeUriComponentIfValid(url)))
}

function fileTarget(text: string): MarkdownLinkTarget {
  const position = stripPathPosition(text)
  return position.path ? { kind: 'file', ...position } : { kind: 'ignore' }
}

export function isWebLink(text: string): boolean {
  return /^https?:\/\//i.test(text)
}

export function parseVisualLinkId(inlineVisualLink: string): string | null {
  if (inlineVisualLink.startsWith('tarn:visual:'))
    return inlineVisualLink.slice('tarn:visual:'.length).trim() || null
  return inlineVisualLink.startsWith('tarn://visual/')
    ? parseLeadingId(inlineVisualLink.slice('tarn://visual/'.length))
    : null
}
