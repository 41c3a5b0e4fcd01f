// What the agent waits for the user to answer: its own questions, and consent to run, edit, read or call.
import { getLanguage } from '@/i18n'
import type { Thread, ThreadActivity } from '../live/records'
import { memoizePerObject } from '../memoizePerObject'
import { asList, asRecord, asText, asUntrimmedText, truncate } from '../tools/payloadValues'
import { approvalMessage, resolveApprovalCardWords } from '../words/approvalCardTexts'
import { INTERACTION_ACTIVITY_KINDS, NO_ACTIVITIES } from './activityKinds'
import { approvalPrompt } from './approvalPrompt'
import type { PromptOption, PromptQuestion, QuestionPrompt } from './types'

export const APPROVAL_PREFIX = 'approval:'
/** The only question of an approval. The ids of its options are the decisions. */
export const APPROVAL_QUESTION_ID = 'decision'

export const isApprovalPrompt = ({ requestId }: QuestionPrompt): boolean =>
  requestId.startsWith(APPROVAL_PREFIX)

/** The first open prompt; it carries all of them when there are several. */
export function pendingQuestion(thread: Thread): QuestionPrompt | null {
  const prompts = pendingPrompts(thread)
  const [first] = prompts
  if (!first) return null
  return prompts.length > 1 ? { ...first, queue: prompts } : first
}

export const pendingPrompts = (thread: Thread): QuestionPrompt[] => openRequests(thread).map(promptOf)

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
    const step = INTERACTION_ACTIVITY_KINDS.get(activity.kind)
    const isUnknownKind = !step && UNKNOWN_REQUEST_KIND.test(activity.kind)
    const requestId = (step || isUnknownKind) && asRecord(activity.payload).requestId
    if (typeof requestId !== 'string') continue
    if (isUnknownKind) {
      // Only the desktop knows what ends it.
      if (!latest.has(requestId)) latest.set(requestId, activity)
      continue
    }
    open.delete(requestId)
    if (step === 'resolved') continue
    latest.set(requestId, activity)
    open.set(requestId, activity)
  }
  return { latest, open: [...open.values()] }
})

/** A secret has a card of its own. */
const UNKNOWN_REQUEST_KIND = /^(?!secret\.)[^.]+\.requested$/

const promptOf = memoizePerObject((activity: ThreadActivity): QuestionPrompt => {
  if (activity.kind === 'approval.requested') return approvalOf(activity)
  if (activity.kind === 'user-input.requested') return questionsOf(activity)
  return {
    requestId: String(asRecord(activity.payload).requestId),
    title: activity.summary,
    questions: [],
  }
}, getLanguage)

/** Labels and ids may come as numbers. */
function scalarText(value: unknown): string | undefined {
  return typeof value === 'string' || typeof value === 'number' || typeof value === 'boolean'
    ? String(value)
    : undefined
}

function questionsOf({ payload: value }: ThreadActivity): QuestionPrompt {
  const payload = asRecord(value)
  const ids = new Set<string>()
  const questions = asList(payload.questions).map((asked, index) => {
    const question = questionOf(asked, index)
    const { id } = question
    // The answer to one of the same name must not tick the other, nor one that is called like what tells them apart.
    const uniqueQuestion =
      ids.has(id) || id.includes('\0') ? { ...question, id: `${id}\0${index}`, answersTo: id } : question
    ids.add(uniqueQuestion.id)
    return uniqueQuestion
  })
  return { requestId: String(payload.requestId), questions }
}

/** A plain text is a question by itself, and so is an option. */
function questionOf(value: unknown, index: number): PromptQuestion {
  const question = asRecord(value)
  const { id, header } = question
  return {
    id: typeof id === 'string' ? id : `q${index}`,
    ...(typeof header === 'string' && { header }),
    prompt: scalarText(question.question) ?? scalarText(question.prompt) ?? scalarText(value) ?? '',
    multiSelect: question.multiSelect === true,
    allowCustom: true,
    options: asList(question.options).map(optionOf),
  }
}

/** As many characters as stand in sight together. Nobody says more than that with one tap. */
const MAX_OPTION_CHARS = 400
/** Below each of many options, longer ones would hold up their card. */
const MAX_DESCRIPTION_CHARS = 1000

/** The label is the id as well: it is what the agent gets as the answer. */
function optionOf(value: unknown, index: number): PromptOption {
  const { label: given, description } = asRecord(value)
  const label = truncate(scalarText(given) ?? scalarText(value) ?? '', MAX_OPTION_CHARS)
  return {
    id: label || String(index),
    label,
    ...(typeof description === 'string' && { description: truncate(description, MAX_DESCRIPTION_CHARS) }),
  }
}

function approvalOf({ payload: value }: ThreadActivity): QuestionPrompt {
  const payload = asRecord(value)
  const kind = typeof payload.requestKind === 'string' ? payload.requestKind : undefined
  const detail = asUntrimmedText(payload.detail) ?? ''
  const filePaths = asList(payload.filePaths).filter(path => typeof path === 'string')
  const tool = asText(payload.toolName)
  const server = asText(payload.toolServerName)
  const reason = asText(payload.reason)
  const approved = approvalPrompt(kind, detail, filePaths)

  const language = getLanguage()
  const words = resolveApprovalCardWords(
    {
      requestKind: kind,
      editedFileCount: filePaths.length,
      ...(kind === 'file-read' && { readPaths: approved.asked.map(({ text }) => text) }),
      ...(kind === 'tool' && { mcp: { connectorName: server ?? tool, server, tool } }),
    },
    (key, values) => approvalMessage(language, key, values),
  )
  const options: PromptOption[] = [{ id: 'accept', label: words.allowLabel }]
  if (payload.sessionApprovalAvailable !== false)
    options.push({ id: 'acceptForSession', label: words.scopedLabel })
  options.push({ id: 'decline', label: words.denyLabel })
  return {
    requestId: `${APPROVAL_PREFIX}${payload.requestId}`,
    title: words.title,
    ...(reason && { reason }),
    questions: [
      {
        id: APPROVAL_QUESTION_ID,
        header: words.identity ?? '',
        ...approved,
        multiSelect: false,
        allowCustom: false,
        options,
      },
    ],
  }
}
