// A prompt that asks for consent, as its card shows it: what would run or change, and which answers there are.

import { columnsOf } from '@tarn/shared/columns'
import {
  isolateRightToLeftText,
  joinLinesIntoParagraph,
  markInvisibleCharacters,
  trimSpaces,
} from '@/i18n/visibleText'
import type { QuestionReply } from '@/tarn/adapter/records'
import { APPROVAL_PREFIX, APPROVAL_QUESTION_ID } from '@/tarn/conversation/question'
import type { ApprovalTarget, QuestionPrompt } from '@/tarn/conversation/types'
import { relativeInsideDir } from '@/tarn/files/paths'
import { unwrapShellInvocation } from '@/tarn/tools/shell/unwrapShellCommand'

export type ApprovalDecision = 'accept' | 'acceptForSession' | 'decline'

export interface Approval {
  title: string
  /** What is approved, in up to three lines: a command without its shell, paths, a tool. */
  target: string
  /** How much of its last line was too long for a card. */
  moreCharacters: number
  /** How many lines of `detail` the target leaves out. */
  moreLines: number
  /** In one paragraph: lines of its own could look like another question. */
  reason?: string
  /** Everything that is approved. */
  detail: string
  /** The computer itself sent no more than the start of it. */
  isCut: boolean
  command: boolean
  canAllowForChat: boolean
  /** Where it happens: the terminal, a connector. */
  identity: string
  allowLabel: string
  denyLabel: string
  scopedLabel: string
}

/**
 * Null for a prompt that is no approval. All of its words come from the agent or what it read, so each is shown with
 * everything that it would hide. Files are named from `folder`, where the chat works, and in whole outside of it.
 */
export function approvalOf(
  prompt: QuestionPrompt,
  chatFolder = '',
  targetSize = NARROW_CARD,
): Approval | null {
  const question = prompt.questions.find(({ id }) => id === APPROVAL_QUESTION_ID)
  if (!question || !String(prompt.requestId).startsWith(APPROVAL_PREFIX)) return null
  const { asked = [] } = question
  const identity = markInvisibleCharacters(question.header?.trim() ?? '')
  const reason = prompt.reason && joinLinesIntoParagraph(prompt.reason)
  const labelOf = (decision: ApprovalDecision) =>
    question.options.find(({ id }) => id === decision)?.label ?? ''
  const detail = trimSpaces(question.wholePrompt || question.prompt)
  const { shown, moreCharacters } = shortenTarget(asked, chatFolder, targetSize)
  const hiddenLineCount = detail.split('\n').filter(each => each.trim()).length - shown.length
  return {
    title: markInvisibleCharacters(prompt.title?.trim() ?? '') || identity,
    target: isolateRightToLeftText(shown.join('\n')),
    moreCharacters,
    // A line that is only begun is one more.
    moreLines: hiddenLineCount > 0 ? hiddenLineCount + Number(moreCharacters > 0) : 0,
    ...(reason && { reason }),
    detail: isolateRightToLeftText(markInvisibleCharacters(detail, { asCommand: true })),
    isCut: question.isCut === true,
    command: asked.some(({ is }) => is === 'command' || is === 'argument'),
    canAllowForChat: question.options.some(({ id }) => id === 'acceptForSession'),
    identity,
    allowLabel: labelOf('accept'),
    denyLabel: labelOf('decline'),
    scopedLabel: labelOf('acceptForSession'),
  }
}

const WINDOWS_PATH = /^(?:[a-z]:|\\\\)/i

/** Where a command runs has a row of its own above it, unless that is where the chat works. */
function shortenTarget(asked: readonly ApprovalTarget[], folder: string, size: ApprovalTextLimits) {
  const workingDirectory = asked.find(({ is, text }) => is === 'folder' && relativePath(folder, text) !== '')
  const lines = asked.flatMap(({ is, text }) => {
    if (is === 'folder') return []
    return is === 'command'
      ? unwrapShellInvocation(text, WINDOWS_PATH.test(folder)).command.split('\n')
      : markLineBreaks((is === 'path' && relativePath(folder, text)) || text)
  })
  const visibleLines = lines
    .map(line => markInvisibleCharacters(trimSpaces(line), { asCommand: true }))
    .filter(Boolean)
  const isCommand = asked.some(({ is }) => is !== 'path')
  if (!workingDirectory) return truncateLines(visibleLines, isCommand, size)
  const where = markInvisibleCharacters(
    markLineBreaks(`${workingDirectory.name}: ${relativePath(folder, workingDirectory.text)}`),
    {
      asCommand: true,
    },
  )
  const above = truncateLines([where], false, { ...size, rows: 1 })
  const below = truncateLines(visibleLines, isCommand, { ...size, rows: Math.max(1, size.rows - 1) })
  return {
    shown: [...above.shown, ...below.shown],
    moreCharacters: above.moreCharacters + below.moreCharacters,
  }
}

/** A path ends where its line ends. */
const markLineBreaks = (text: string) =>
  text.replace(/(?:\r?\n)+/g, ends => {
    const count = ends.split('\n').length - 1
    return count > 1 ? `⟨↵ ×${count}⟩` : '⟨↵⟩'
  })

/** What climbs out of the folder again lies elsewhere. */
function relativePath(folder: string, path: string): string {
  const leavesFolder = /(?:^|[\\/])\.\.(?:[\\/]|$)/.test(path)
  return (leavesFolder ? null : relativeInsideDir(path, folder)) ?? path
}

/** How much of what is approved fits above the buttons. */
export interface ApprovalTextLimits {
  rows: number
  /** Characters in each row. */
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
      const kept = truncateLine(characters, columnsLeft, isCommand)
      return { shown: [...shown, kept.text], moreCharacters: characters.length - kept.count }
    }
    shown.push(line)
    columnsLeft -= Math.max(1, Math.ceil(width / columns)) * columns
  }
  return { shown, moreCharacters: 0 }
}

/** Of a path, both where it lies and what it is called. */
function truncateLine(characters: readonly string[], maxColumns: number, isCommand: boolean) {
  const last = isCommand ? [] : takeColumns(characters.toReversed(), maxColumns / 2).toReversed()
  const end = last.join('')
  const start = takeColumns(characters, maxColumns - 1 - columnsOf(end))
  return { text: `${start.join('')}…${end}`, count: start.length + last.length }
}

function takeColumns(characters: readonly string[], maxColumns: number): readonly string[] {
  let left = maxColumns
  const end = characters.findIndex(character => {
    left -= columnsOf(character)
    return left < 0
  })
  return end < 0 ? characters : characters.slice(0, end)
}

export function approvalReply(decision: ApprovalDecision): QuestionReply {
  return { kind: 'answered', answers: { [APPROVAL_QUESTION_ID]: [decision] } }
}

const normalizeText = (text: string) => text.trim().replace(/\s+/g, ' ').toLowerCase()

/** A reason that says what the card says anyway is left out. */
export function approvalReasonUnlessRepeated({ reason, title, target }: Approval): string | null {
  if (!reason || [title, target].some(said => normalizeText(said) === normalizeText(reason))) return null
  return reason
}
