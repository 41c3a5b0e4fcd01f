// A prompt that asks for consent, as its card shows it: what would run or change, and which answers there are.

import { columnsOf } from '@tarn/shared/columns'
import { inOneParagraph, inWrittenOrder, visibleText, withoutEnds } from '@/i18n/visibleText'
import type { QuestionReply } from '@/tarn/adapter/records'
import { APPROVAL_PREFIX, APPROVAL_QUESTION_ID } from '@/tarn/conversation/question'
import type { AskedFor, QuestionPrompt } from '@/tarn/conversation/types'
import { relativeInsideDir } from '@/tarn/files/paths'
import { unwrapShell } from '@/tarn/tools/shell/wrappers'

export type Decision = 'accept' | 'acceptForSession' | 'decline'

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
export function approvalOf(prompt: QuestionPrompt, folder = '', room = NARROW_CARD): Approval | null {
  const question = prompt.questions.find(({ id }) => id === APPROVAL_QUESTION_ID)
  if (!question || !String(prompt.requestId).startsWith(APPROVAL_PREFIX)) return null
  const { asked = [] } = question
  const identity = visibleText(question.header?.trim() ?? '')
  const reason = prompt.reason && inOneParagraph(prompt.reason)
  const labelOf = (decision: Decision) => question.options.find(({ id }) => id === decision)?.label ?? ''
  const detail = withoutEnds(question.wholePrompt || question.prompt)
  const { shown, moreCharacters } = targetOf(asked, folder, room)
  const linesLeft = detail.split('\n').filter(each => each.trim()).length - shown.length
  return {
    title: visibleText(prompt.title?.trim() ?? '') || identity,
    target: inWrittenOrder(shown.join('\n')),
    moreCharacters,
    // A line that is only begun is one more.
    moreLines: linesLeft > 0 ? linesLeft + Number(moreCharacters > 0) : 0,
    ...(reason && { reason }),
    detail: inWrittenOrder(visibleText(detail, { asCommand: true })),
    isCut: question.isCut === true,
    command: asked.some(({ is }) => is === 'command' || is === 'argument'),
    canAllowForChat: question.options.some(({ id }) => id === 'acceptForSession'),
    identity,
    allowLabel: labelOf('accept'),
    denyLabel: labelOf('decline'),
    scopedLabel: labelOf('acceptForSession'),
  }
}

const ON_WINDOWS = /^(?:[a-z]:|\\\\)/i

/** Where a command runs has a row of its own above it, unless that is where the chat works. */
function targetOf(asked: readonly AskedFor[], folder: string, room: TargetRoom) {
  const place = asked.find(({ is, text }) => is === 'folder' && pathFrom(folder, text) !== '')
  const lines = asked.flatMap(({ is, text }) => {
    if (is === 'folder') return []
    return is === 'command'
      ? unwrapShell(text, ON_WINDOWS.test(folder)).command.split('\n')
      : inOneLine((is === 'path' && pathFrom(folder, text)) || text)
  })
  const written = lines.map(line => visibleText(withoutEnds(line), { asCommand: true })).filter(Boolean)
  const isCommand = asked.some(({ is }) => is !== 'path')
  if (!place) return beginningOf(written, isCommand, room)
  const where = visibleText(inOneLine(`${place.name}: ${pathFrom(folder, place.text)}`), { asCommand: true })
  const above = beginningOf([where], false, { ...room, rows: 1 })
  const below = beginningOf(written, isCommand, { ...room, rows: Math.max(1, room.rows - 1) })
  return {
    shown: [...above.shown, ...below.shown],
    moreCharacters: above.moreCharacters + below.moreCharacters,
  }
}

/** A path ends where its line ends. */
const inOneLine = (text: string) =>
  text.replace(/(?:\r?\n)+/g, ends => {
    const count = ends.split('\n').length - 1
    return count > 1 ? `⟨↵ ×${count}⟩` : '⟨↵⟩'
  })

/** What climbs out of the folder again lies elsewhere. */
function pathFrom(folder: string, path: string): string {
  const climbs = /(?:^|[\\/])\.\.(?:[\\/]|$)/.test(path)
  return (climbs ? null : relativeInsideDir(path, folder)) ?? path
}

/** How much of what is approved fits above the buttons. */
export interface TargetRoom {
  rows: number
  /** Characters in each row. */
  columns: number
}

const NARROW_CARD: TargetRoom = { rows: 3, columns: 34 }

function beginningOf(lines: readonly string[], command: boolean, { rows, columns }: TargetRoom) {
  const shown: string[] = []
  let room = rows * columns
  for (const line of lines) {
    const width = columnsOf(line)
    if (width > room) {
      if (room === 0) break
      const characters = [...line]
      const kept = cutTo(characters, room, command)
      return { shown: [...shown, kept.text], moreCharacters: characters.length - kept.count }
    }
    shown.push(line)
    room -= Math.max(1, Math.ceil(width / columns)) * columns
  }
  return { shown, moreCharacters: 0 }
}

/** Of a path, both where it lies and what it is called. */
function cutTo(characters: readonly string[], room: number, command: boolean) {
  const last = command ? [] : within(characters.toReversed(), room / 2).toReversed()
  const end = last.join('')
  const start = within(characters, room - 1 - columnsOf(end))
  return { text: `${start.join('')}…${end}`, count: start.length + last.length }
}

function within(characters: readonly string[], room: number): readonly string[] {
  let left = room
  const end = characters.findIndex(character => {
    left -= columnsOf(character)
    return left < 0
  })
  return end < 0 ? characters : characters.slice(0, end)
}

export function approvalReply(decision: Decision): QuestionReply {
  return { kind: 'answered', answers: { [APPROVAL_QUESTION_ID]: [decision] } }
}

const folded = (text: string) => text.trim().replace(/\s+/g, ' ').toLowerCase()

/** A reason that says what the card says anyway is left out. */
export function reasonShown({ reason, title, target }: Approval): string | null {
  if (!reason || [title, target].some(said => folded(said) === folded(reason))) return null
  return reason
}
