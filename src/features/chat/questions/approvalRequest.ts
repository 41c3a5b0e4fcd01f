// Turns an approval prompt into the content of its card: what would run or change, and how the user can decide.

import { columnsOf } from '@tarn/shared/columns'
import {
  isolateRightToLeftText,
  joinLinesIntoParagraph,
  markInvisibleCharacters,
  trimAsciiWhitespace,
} from '@/i18n/invisibleCharacters'
import type { QuestionReply } from '@/tarn/adapter/workspaceCatalog'
import type { ItemToApprove, QuestionPrompt } from '@/tarn/conversation/conversationTypes'
import { APPROVAL_PREFIX, APPROVAL_QUESTION_ID } from '@/tarn/conversation/question'
import { relativeInsideDir } from '@/tarn/files/paths'
import { unwrapShellInvocation } from '@/tarn/tools/shell/unwrapShellCommand'

export type ApprovalDecision = 'accept' | 'acceptForSession' | 'decline'

export interface Approval {
  title: string
  /**
   * What the user approves, shortened to fit on the card: paths, a tool call, or a command without its shell wrapper
   * (`bash -lc "npm test"` → `npm test`).
   */
  target: string
  /** Number of characters that were cut from the lines in `target`. */
  moreCharacters: number
  /** Number of lines of `detail` that `target` doesn't show. */
  moreLines: number
  /** The agent's reason, without line breaks. Otherwise, a part of it could look like a separate question. */
  reason?: string
  /** The complete text of what the user approves. */
  detail: string
  /** True if the computer has sent only the start of `detail`. */
  isCut: boolean
  /** True if the user approves a command or its arguments. */
  command: boolean
  canAllowForChat: boolean
  /** Where the action happens, for example in the terminal or a connector. */
  identity: string
  /** Labels of the buttons; '' for the app's own text. `scopedLabel` belongs to "Allow this conversation". */
  allowLabel: string
  denyLabel: string
  scopedLabel: string
}

/**
 * Returns null if the prompt isn't an approval. Invisible characters are marked, because the texts can't be trusted.
 * Paths inside `chatFolder` are shown relative to it.
 */
export function approvalOf(
  prompt: QuestionPrompt,
  chatFolder = '',
  targetSize = NARROW_CARD,
): Approval | null {
  const question = prompt.questions.find(({ id }) => id === APPROVAL_QUESTION_ID)
  if (!question || !String(prompt.requestId).startsWith(APPROVAL_PREFIX)) return null
  const { asked: items = [] } = question
  const identity = markInvisibleCharacters(question.header?.trim() ?? '')
  const reason = prompt.reason && joinLinesIntoParagraph(prompt.reason)
  const labelOf = (decision: ApprovalDecision) =>
    question.options.find(({ id }) => id === decision)?.label ?? ''
  const detail = trimAsciiWhitespace(question.wholePrompt || question.prompt)
  const { shown, moreCharacters } = shortenTarget(items, chatFolder, targetSize)
  const hiddenLineCount = detail.split('\n').filter(each => each.trim()).length - shown.length
  return {
    title: markInvisibleCharacters(prompt.title?.trim() ?? '') || identity,
    target: isolateRightToLeftText(shown.join('\n')),
    moreCharacters,
    // If complete lines are hidden, also count the line that is cut off.
    moreLines: hiddenLineCount > 0 ? hiddenLineCount + Number(moreCharacters > 0) : 0,
    ...(reason && { reason }),
    detail: isolateRightToLeftText(markInvisibleCharacters(detail, { asCommand: true })),
    isCut: question.isCut === true,
    command: items.some(({ is }) => is === 'command' || is === 'argument'),
    canAllowForChat: question.options.some(({ id }) => id === 'acceptForSession'),
    identity,
    allowLabel: labelOf('accept'),
    denyLabel: labelOf('decline'),
    scopedLabel: labelOf('acceptForSession'),
  }
}

const WINDOWS_PATH = /^(?:[a-z]:|\\\\)/i

/**
 * Returns the lines to show on the card. A command's working directory gets its own line, unless it is the chat's
 * folder.
 */
function shortenTarget(items: readonly ItemToApprove[], folder: string, size: ApprovalTextLimits) {
  const workingDirectory = items.find(({ is, text }) => is === 'folder' && relativePath(folder, text) !== '')
  const lines = items.flatMap(({ is, text }) => {
    if (is === 'folder') return []
    return is === 'command'
      ? unwrapShellInvocation(text, WINDOWS_PATH.test(folder)).command.split('\n')
      : markLineBreaks((is === 'path' && relativePath(folder, text)) || text)
  })
  const visibleLines = lines
    .map(line => markInvisibleCharacters(trimAsciiWhitespace(line), { asCommand: true }))
    .filter(Boolean)
  const isCommand = items.some(({ is }) => is !== 'path')
  if (!workingDirectory) return truncateLines(visibleLines, isCommand, size)
  const directoryLine = markInvisibleCharacters(
    markLineBreaks(`${workingDirectory.name}: ${relativePath(folder, workingDirectory.text)}`),
    {
      asCommand: true,
    },
  )
  const above = truncateLines([directoryLine], false, { ...size, rows: 1 })
  const below = truncateLines(visibleLines, isCommand, { ...size, rows: Math.max(1, size.rows - 1) })
  return {
    shown: [...above.shown, ...below.shown],
    moreCharacters: above.moreCharacters + below.moreCharacters,
  }
}

/** Replaces line breaks with visible marks. Otherwise, one path could look like several. */
const markLineBreaks = (text: string) =>
  text.replace(/(?:\r?\n)+/g, ends => {
    const count = ends.split('\n').length - 1
    return count > 1 ? `⟨↵ ×${count}⟩` : '⟨↵⟩'
  })

/** Returns the path relative to `folder`. A path outside the folder, or with ".." in it, is returned unchanged. */
function relativePath(folder: string, path: string): string {
  const leavesFolder = /(?:^|[\\/])\.\.(?:[\\/]|$)/.test(path)
  return (leavesFolder ? null : relativeInsideDir(path, folder)) ?? path
}

/** Space for `target` on the card, above the buttons. */
export interface ApprovalTextLimits {
  rows: number
  /** Characters per row. */
  columns: number
}

const NARROW_CARD: ApprovalTextLimits = { rows: 3, columns: 34 }

function truncateLines(lines: readonly string[], isCommand: boolean, { rows, columns }: ApprovalTextLimits) {
  const shown: string[] = []
  let columnsLeft = rows * columns
  for (const line of lines) {
    const width = columnsOf(line)
    if (width > columnsLeft) {
      if (columnsLeft === 0) break
      const characters = [...line]
      const truncated = truncateLine(characters, columnsLeft, isCommand)
      return { shown: [...shown, truncated.text], moreCharacters: characters.length - truncated.count }
    }
    shown.push(line)
    columnsLeft -= Math.max(1, Math.ceil(width / columns)) * columns
  }
  return { shown, moreCharacters: 0 }
}

/**
 * Shortens a line to `maxColumns`. A path loses its middle, so that its folder and its file name stay visible. A
 * command loses its end.
 */
function truncateLine(characters: readonly string[], maxColumns: number, isCommand: boolean) {
  const last = isCommand ? [] : takeColumns(characters.toReversed(), maxColumns / 2).toReversed()
  const end = last.join('')
  const start = takeColumns(characters, maxColumns - 1 - columnsOf(end))
  return { text: `${start.join('')}…${end}`, count: start.length + last.length }
}

function takeColumns(characters: readonly string[], maxColumns: number): readonly string[] {
  let columnsLeft = maxColumns
  const end = characters.findIndex(character => {
    columnsLeft -= columnsOf(character)
    return columnsLeft < 0
  })
  return end < 0 ? characters : characters.slice(0, end)
}

export function approvalReply(decision: ApprovalDecision): QuestionReply {
  return { kind: 'answered', answers: { [APPROVAL_QUESTION_ID]: [decision] } }
}

const normalizeText = (text: string) => text.trim().replace(/\s+/g, ' ').toLowerCase()

/** Returns the agent's reason, or null if it only repeats what the card says. */
export function approvalReasonUnlessRepeated({ reason, title, target }: Approval): string | null {
  if (!reason || [title, target].some(visibleText => normalizeText(visibleText) === normalizeText(reason)))
    return null
  return reason
}
