// Closes the markdown that the end of a growing text leaves open, so that a half-arrived reply already
// reads as it will when it is complete.
import { CODE, isWhitespace, isWordCharacter } from '../text/characters'

const FENCE_LINE = /^[ \t>]*(`{3,}|~{3,})/gm
const CODE_SPAN = /`[^`]*`/g
const LINE_MATH = /\$[^$\n]*\$/g
const EMPHASIS = /[*_~]/g

export function closeOpenMarkers(text: string): string {
  if (endsInsideFence(text)) return text
  const gap = text.lastIndexOf('\n\n')
  const paragraph = gap < 0 ? text : text.slice(gap + 2)
  const withoutCode = paragraph.replace(CODE_SPAN, '')
  if (withoutCode.split('$$').length % 2 === 0) return `${text}\n$$`
  if (withoutCode.includes('`')) return `${text}\``
  if (endsInsideLink(paragraph.slice(paragraph.lastIndexOf('\n') + 1))) return `${text})`
  if (isWhitespace(text.charCodeAt(text.length - 1))) return text
  return text + openEmphasis(withoutCode.replace(LINE_MATH, ''))
}

/** A fence is closed only by its own kind, at least as long: code may hold shorter and other fences. */
function endsInsideFence(text: string): boolean {
  let open = ''
  for (const line of text.match(FENCE_LINE) ?? []) {
    const fence = line.replace(/^[ \t>]+/, '')
    if (open === '') open = fence
    else if (fence.startsWith(open)) open = ''
  }
  return open !== ''
}

/** Whether the line ends in "[label](target" without the closing bracket. */
function endsInsideLink(line: string): boolean {
  let target = line.length
  while (target > 0 && !endsTarget(line.charCodeAt(target - 1))) target--
  let close = line.indexOf('](', Math.max(target - 2, 0))
  for (; close >= 0; close = line.indexOf('](', close + 2)) {
    const label = line.slice(line.lastIndexOf(']', close - 1) + 1, close)
    const open = label.indexOf('[')
    if (open >= 0 && open < label.length - 1) return true
  }
  return false
}

function endsTarget(code: number): boolean {
  return code === CODE.closeParen || isWhitespace(code)
}

/** Closes what is still open at the end, the innermost first. */
function openEmphasis(text: string): string {
  const open: string[] = []
  EMPHASIS.lastIndex = 0
  while (EMPHASIS.test(text)) {
    const at = EMPHASIS.lastIndex - 1
    const code = text.charCodeAt(at)
    const double = text.charCodeAt(at + 1) === code
    if (!double && code === CODE.tilde) continue
    const next = at + (double ? 2 : 1)
    EMPHASIS.lastIndex = next
    if (!double && code === CODE.underscore && isInsideWord(text, at)) continue
    const marker = text.slice(at, next)
    if (open.at(-1) === marker) open.pop()
    else if (next < text.length && !isWhitespace(text.charCodeAt(next))) open.push(marker)
  }
  return open.reverse().join('')
}

function isInsideWord(text: string, at: number): boolean {
  const wordBefore = at > 0 && isWordCharacter(text.charCodeAt(at - 1))
  return wordBefore && (at + 1 === text.length || isWordCharacter(text.charCodeAt(at + 1)))
}
