// Finds the YAML block at the start of a text, between two lines with "---".
import { isSpaceChar } from './characters.ts'

interface FrontMatter {
  /** White space before both "---" markers. */
  indent: string
  body: string
  /** Length of the complete block, including the blank lines after it. */
  length: number
}

const isLineBreak = (code: number): boolean => code === 10 || code === 13

export function findFrontMatter(text: string): FrontMatter | undefined {
  const indent = text.slice(0, endOfBlanks(text, 0))
  const openerEnd = indent.length + 3
  if (!text.startsWith('---', indent.length)) return undefined
  const spaceAfterOpener = findLineBreaksInSpace(text, openerEnd)
  if (spaceAfterOpener.firstBreak < 0) return undefined

  const marker = `\n${indent}---`
  // The body starts after the blank lines that follow the first marker, but never after the last marker.
  let last = text.lastIndexOf(marker)
  while (last > spaceAfterOpener.firstBreak && endOfMarkerLine(text, last, marker) < 0)
    last = text.lastIndexOf(marker, last - 1)
  if (last <= spaceAfterOpener.firstBreak) return undefined
  let bodyStart = Math.min(spaceAfterOpener.lastBreak + 1, last)
  while (!isLineBreak(text.charCodeAt(bodyStart - 1))) bodyStart--

  let close = text.indexOf(marker, bodyStart)
  while (endOfMarkerLine(text, close, marker) < 0) close = text.indexOf(marker, close + 1)
  return { indent, body: text.slice(bodyStart, close), length: endOfMarkerLine(text, close, marker) }
}

/**
 * Returns the end of the marker's line and of the blank lines after it. Returns -1 if the line contains other text, or
 * if no line follows.
 */
function endOfMarkerLine(text: string, at: number, marker: string): number {
  const { lastBreak } = findLineBreaksInSpace(text, at + marker.length)
  return lastBreak < 0 ? -1 : lastBreak + 1
}

function findLineBreaksInSpace(text: string, from: number): { firstBreak: number; lastBreak: number } {
  let firstBreak = -1
  let lastBreak = -1
  for (let at = from; isSpaceChar(text.charCodeAt(at)); at++) {
    if (!isLineBreak(text.charCodeAt(at))) continue
    if (firstBreak < 0) firstBreak = at
    lastBreak = at
  }
  return { firstBreak, lastBreak }
}

function endOfBlanks(text: string, from: number): number {
  let at = from
  while (isSpaceChar(text.charCodeAt(at)) && !isLineBreak(text.charCodeAt(at))) at++
  return at
}
