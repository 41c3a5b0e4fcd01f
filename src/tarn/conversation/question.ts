// Finds what the agent is waiting for: answers to its questions, and approvals to run a command, edit or read files, or
// call a tool.
import { getLanguage } from '@/i18n'
import type { Thread, ThreadActivity } from '../live/projectAndThreadRecords'
import { memoizePerObject } from '../memoizePerObject'
import { asText, asTextUntrimmed, listOrEmpty, recordOrEmpty, truncate } from '../tools/payloadValues'
import { approvalMessage, resolveApprovalCardWords } from '../words/approvalCardTexts'
import { NO_ACTIVITIES, QUESTION_STATUS_BY_ACTIVITY_KIND } from './activityKinds'
import { approvalPrompt } from './approvalPrompt'
import type { PromptOption, PromptQuestion, QuestionPrompt } from './conversationTypes'

export const APPROVAL_PREFIX = 'approval:'
/** Id of the only question of an approval. The ids of its options are the possible decisions. */
export const APPROVAL_QUESTION_ID = 'decision'

export const isApprovalPrompt = ({ requestId }: QuestionPrompt): boolean =>
  requestId.startsWith(APPROVAL_PREFIX)

/** Whether any of the open prompts is an approval. The agent would take a message as a refusal. */
export const waitsForApproval = (prompt: QuestionPrompt): boolean =>
  (prompt.queue ?? [prompt]).some(isApprovalPrompt)

/** Returns the first open question or approval. If several are open, its `queue` contains all of them. */
export function pendingQuestion(thread: Thread): QuestionPrompt | null {
  const prompts = pendingPrompts(thread)
  const [first] = prompts
  if (!first) return null
  return prompts.length > 1 ? { ...first, queue: prompts } : first
}

export const pendingPrompts = (thread: Thread): QuestionPrompt[] => openRequests(thread).map(promptOf)

/**
 * Uses the desktop's list of pending interactions. If there is none, a request is open until an activity reports that
 * it is resolved.
 */
function openRequests({ activities, pendingInteractions }: Thread): ThreadActivity[] {
  const { latest, open } = findRequests(activities ?? NO_ACTIVITIES)
  if (!pendingInteractions) return open
  return pendingInteractions.flatMap(({ requestId, status, resolvedAt }) =>
    status === 'pending' && !resolvedAt ? (latest.get(requestId) ?? []) : [],
  )
}

const findRequests = memoizePerObject((activities: readonly ThreadActivity[]) => {
  const latest = new Map<string, ThreadActivity>()
  const open = new Map<string, ThreadActivity>()
  for (const activity of activities) {
    const status = QUESTION_STATUS_BY_ACTIVITY_KIND.get(activity.kind)
    const isUnknownKind = !status && UNKNOWN_REQUEST_KIND.test(activity.kind)
    const requestId = (status || isUnknownKind) && recordOrEmpty(activity.payload).requestId
    if (typeof requestId !== 'string') continue
    if (isUnknownKind) {
      // Only the desktop knows when a request of an unknown kind is resolved.
      if (!latest.has(requestId)) latest.set(requestId, activity)
      continue
    }
    open.delete(requestId)
    if (status === 'resolved') continue
    latest.set(requestId, activity)
    open.set(requestId, activity)
  }
  return { latest, open: [...open.values()] }
})

/**
 * Matches requests of kinds that this app doesn't know. Requests for a secret are excluded, because they have their own
 * card.
 */
const UNKNOWN_REQUEST_KIND = /^(?!secret\.)[^.]+\.requested$/

const promptOf = memoizePerObject((activity: ThreadActivity): QuestionPrompt => {
  if (activity.kind === 'approval.requested') return approvalOf(activity)
  if (activity.kind === 'user-input.requested') return questionsOf(activity)
  return {
    requestId: String(recordOrEmpty(activity.payload).requestId),
    title: activity.summary,
    questions: [],
  }
}, getLanguage)

/** Agents may send labels and questions as numbers. */
function scalarText(value: unknown): string | undefined {
  return typeof value === 'string' || typeof value === 'number' || typeof value === 'boolean'
    ? String(value)
    : undefined
}

function questionsOf({ payload: value }: ThreadActivity): QuestionPrompt {
  const payload = recordOrEmpty(value)
  const ids = new Set<string>()
  const questions = listOrEmpty(payload.questions).map((rawQuestion, index) => {
    const question = questionOf(rawQuestion, index)
    const { id } = question
    // Make duplicate ids unique. Otherwise, an answer to one question would also mark the other. Ids that contain "\0"
    // could equal a generated id, so they are changed as well.
    const uniqueQuestion =
      ids.has(id) || id.includes('\0') ? { ...question, id: `${id}\0${index}`, answersTo: id } : question
    ids.add(uniqueQuestion.id)
    return uniqueQuestion
  })
  return { requestId: String(payload.requestId), questions }
}

/** Parses a question. Agents send questions and their options either as records or as plain text. */
function questionOf(value: unknown, index: number): PromptQuestion {
  const question = recordOrEmpty(value)
  const { id, header } = question
  return {
    id: typeof id === 'string' ? id : `q${index}`,
    ...(typeof header === 'string' && { header }),
    prompt: scalarText(question.question) ?? scalarText(question.prompt) ?? scalarText(value) ?? '',
    multiSelect: question.multiSelect === true,
    allowCustom: true,
    options: listOrEmpty(question.options).map(optionOf),
  }
}

/**
 * Maximum length of an option's label. The card can't show more at once, and a tap must not send text that the user
 * can't see.
 */
const MAX_OPTION_CHARS = 400
/** Maximum length of an option's description. Longer ones would slow down a card with many options. */
const MAX_DESCRIPTION_CHARS = 1000

/** Parses an option. Its label is also its id, because the agent receives the id as the answer. */
function optionOf(value: unknown, index: number): PromptOption {
  const { label: rawLabel, description } = recordOrEmpty(value)
  const label = truncate(scalarText(rawLabel) ?? scalarText(value) ?? '', MAX_OPTION_CHARS)
  return {
    id: label || String(index),
    label,
    ...(typeof description === 'string' && { description: truncate(description, MAX_DESCRIPTION_CHARS) }),
  }
}

function approvalOf({ payload: value }: ThreadActivity): QuestionPrompt {
  const payload = recordOrEmpty(value)
  const kind = typeof payload.requestKind === 'string' ? payload.requestKind : undefined
  const detail = asTextUntrimmed(payload.detail) ?? ''
  const filePaths = listOrEmpty(payload.filePaths).filter(path => typeof path === 'string')
  const tool = asText(payload.toolName)
  const server = asText(payload.toolServerName)
  const reason = asText(payload.reason)
  const { readPaths, ...contentToApprove } = approvalPrompt(kind, detail, filePaths)

  const language = getLanguage()
  const cardTexts = resolveApprovalCardWords(
    {
      requestKind: kind,
      editedFileCount: filePaths.length,
      ...(kind === 'file-read' && { readPaths }),
      ...(kind === 'tool' && { mcp: { connectorName: server ?? tool, server, tool } }),
    },
    (key, values) => approvalMessage(language, key, values),
  )
  const options: PromptOption[] = [{ id: 'accept', label: cardTexts.allowLabel }]
  if (payload.sessionApprovalAvailable !== false)
    options.push({ id: 'acceptForSession', label: cardTexts.scopedLabel })
  options.push({ id: 'decline', label: cardTexts.denyLabel })
  return {
    requestId: `${APPROVAL_PREFIX}${payload.requestId}`,
    title: cardTexts.title,
    ...(reason && { reason }),
    questions: [
      {
        id: APPROVAL_QUESTION_ID,
        header: cardTexts.identity ?? '',
        ...contentToApprove,
        multiSelect: false,
        allowCustom: false,
        options,
      },
    ],
  }
}
