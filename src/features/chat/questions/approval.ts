// A prompt that asks for consent, as its card shows it: what would run or change, and which answers there are.
import type { QuestionReply } from '@/tarn/adapter/records'
import { APPROVAL_PREFIX, APPROVAL_QUESTION_ID } from '@/tarn/conversation/question'
import type { QuestionPrompt } from '@/tarn/conversation/types'
import { inWrittenOrder, visibleText } from '@/tarn/words/visibleText'

export type Decision = 'accept' | 'acceptForSession' | 'decline'

export interface Approval {
  title: string
  /** What is approved, in one line: a command without its shell, a path, a tool. */
  target: string
  /** How much of that line was too long for a card. */
  moreCharacters: number
  /** How many lines of `detail` the target leaves out. */
  moreLines: number
  reason?: string
  /** Everything that is approved. */
  detail: string
  command: boolean
  canAllowForChat: boolean
  /** Where it happens: the terminal, a connector. */
  identity: string
  allowLabel: string
  denyLabel: string
  scopedLabel: string
}

/** Three lines on a narrow phone. */
const MOST_CHARACTERS = 110

/**
 * Null for a prompt that is no approval. All of its words come from the agent or what it read, so each is shown with
 * everything that it would hide.
 */
export function approvalOf(prompt: QuestionPrompt): Approval | null {
  const question = prompt.questions.find(({ id }) => id === APPROVAL_QUESTION_ID)
  if (!question || !String(prompt.requestId).startsWith(APPROVAL_PREFIX)) return null
  const asked = question.prompt.trim()
  const command = asked.startsWith('$ ')
  const identity = visibleText(question.header?.trim() ?? '')
  const reason = prompt.reason && visibleText(prompt.reason.trim())
  const labelOf = (decision: Decision) => question.options.find(({ id }) => id === decision)?.label ?? ''
  const detail = question.wholePrompt?.trim() || asked
  const line = firstLine(command ? plainCommand(asked.slice(2)) : asked)
  const target = [...visibleText(command ? line : objectOf(line))]
  const isLong = target.length > MOST_CHARACTERS
  return {
    title: visibleText(prompt.title?.trim() ?? '') || identity,
    target: inWrittenOrder(isLong ? `${target.slice(0, MOST_CHARACTERS).join('')}…` : target.join('')),
    moreCharacters: isLong ? target.length - MOST_CHARACTERS : 0,
    moreLines: detail.split('\n').filter(each => each.trim()).length - 1,
    ...(reason && { reason }),
    detail: inWrittenOrder(visibleText(detail)),
    command,
    canAllowForChat: question.options.some(({ id }) => id === 'acceptForSession'),
    identity,
    allowLabel: labelOf('accept'),
    denyLabel: labelOf('decline'),
    scopedLabel: labelOf('acceptForSession'),
  }
}

const firstLine = (text: string) => text.split('\n', 1).join().trim()

/**
 * The path of "Edit src/lamp.ts": the title already says what would happen to it. It doesn't say that something is to
 * be deleted.
 */
function objectOf(line: string): string {
  return /^(?:Edit|MultiEdit|NotebookEdit|Write|Read) (\S.*)$/.exec(line)?.[1] ?? line
}

/** A program of that name that lies anywhere else may be no shell at all. */
const SYSTEM_FOLDER = String.raw`(?:/(?:usr/|usr/local/|opt/homebrew/)?bin/|[a-z]:\\windows\\(?:system32|syswow64)\\(?:windowspowershell\\v1\.0\\)?)`
const SHELL = String.raw`"?${SYSTEM_FOLDER}?(?:powershell|pwsh|cmd|bash|sh|zsh)(?:\.exe)?"?`
const SWITCHES = String.raw`(?:-(?:NoProfile|NonInteractive|NoLogo|ExecutionPolicy\s+\S+)\s+)*`
const WRAPPED = new RegExp(
  String.raw`^${SHELL}\s+${SWITCHES}(?:-Command|-lc|-c|/d\s+/c|/c)\s+([\s\S]+)$`,
  'i',
)

/** The command that a shell was started for, or the line itself. */
export function plainCommand(line: string): string {
  const trimmed = line.trim()
  const inner = WRAPPED.exec(trimmed)?.[1]?.trim()
  if (!inner) return trimmed
  const isQuoted = inner.length > 1 && /^["']/.test(inner) && inner.at(-1) === inner[0]
  return (isQuoted ? inner.slice(1, -1) : inner).replaceAll('\\\\', '\\').replaceAll('\\"', '"').trim()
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
