// What the agent waits for the user to answer: its own questions, and consent to run, edit, read or call.
import { getLanguage } from '@/i18n'
import type { Thread, ThreadActivity } from '../live/records'
import { oncePer } from '../once'
import { clip, listOf, rawTextOf, recordOf, textOf } from '../tools/payload'
import { approvalMessage, resolveApprovalCardWords } from '../words/approval'
import { INTERACTION_KINDS, NO_ACTIVITIES } from './activityKinds'
import { approvalPrompt } from './approvalDetail'
import type { PromptOption, PromptQuestion, QuestionPrompt } from './types'

export const APPROVAL_PREFIX = 'approval:'
/** The only question of an approval. The ids of its options are the decisions. */
export const APPROVAL_QUESTION_ID = 'decision'

export const isApproval = ({ requestId }: QuestionPrompt): boolean => requestId.startsWith(APPROVAL_PREFIX)

/** The first open prompt; it carries all of them when there are several. */
export function pendingQuestion(thread: Thread): QuestionPrompt | null {
  const prompts = openPrompts(thread)
  const [first] = prompts
  if (!first) return null
  return prompts.length > 1 ? { ...first, queue: prompts } : first
}

export const openPrompts = (thread: Thread): QuestionPrompt[] => openRequests(thread).map(promptOf)

function openRequests({ activities, pendingInteractions }: Thread): ThreadActivity[] {
  const { latest, open } = requestsIn(activities ?? NO_ACTIVITIES)
  if (!pendingInteractions) return open
  return pendingInteractions.flatMap(({ requestId, status, resolvedAt }) =>
    status === 'pending' && !resolvedAt ? (latest.get(requestId) ?? []) : [],
  )
}

const requestsIn = oncePer((activities: readonly ThreadActivity[]) => {
  const latest = new Map<string, ThreadActivity>()
  const open = new Map<string, ThreadActivity>()
  for (const activity of activities) {
    const step = INTERACTION_KINDS.get(activity.kind)
    const isNew = !step && NEW_KIND.test(activity.kind)
    const requestId = (step || isNew) && recordOf(activity.payload).requestId
    if (typeof requestId !== 'string') continue
    if (isNew) {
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
const NEW_KIND = /^(?!secret\.)[^.]+\.requested$/

const promptOf = oncePer((activity: ThreadActivity): QuestionPrompt => {
  if (activity.kind === 'approval.requested') return approvalOf(activity)
  if (activity.kind === 'user-input.requested') return questionsOf(activity)
  return {
    requestId: String(recordOf(activity.payload).requestId),
    title: activity.summary,
    questions: [],
  }
}, getLanguage)

/** Labels and ids may come as numbers. */
function written(value: unknown): string | undefined {
  return typeof value === 'string' || typeof value === 'number' || typeof value === 'boolean'
    ? String(value)
    : undefined
}

function questionsOf({ payload: value }: ThreadActivity): QuestionPrompt {
  const payload = recordOf(value)
  const ids = new Set<string>()
  const questions = listOf(payload.questions).map((asked, place) => {
    const question = questionOf(asked, place)
    const { id } = question
    // The answer to one of the same name must not tick the other, nor one that is called like what tells them apart.
    const own =
      ids.has(id) || id.includes('\0') ? { ...question, id: `${id}\0${place}`, answersTo: id } : question
    ids.add(own.id)
    return own
  })
  return { requestId: String(payload.requestId), questions }
}

/** A plain text is a question by itself, and so is an option. */
function questionOf(value: unknown, place: number): PromptQuestion {
  const question = recordOf(value)
  const { id, header } = question
  return {
    id: typeof id === 'string' ? id : `q${place}`,
    ...(typeof header === 'string' && { header }),
    prompt: written(question.question) ?? written(question.prompt) ?? written(value) ?? '',
    multiSelect: question.multiSelect === true,
    allowCustom: true,
    options: listOf(question.options).map(optionOf),
  }
}

/** As many characters as stand in sight together. Nobody says more than that with one tap. */
const LONGEST_OPTION = 400
/** Below each of many options, longer ones would hold up their card. */
const LONGEST_DESCRIPTION = 1000

/** The label is the id as well: it is what the agent gets as the answer. */
function optionOf(value: unknown, place: number): PromptOption {
  const { label: given, description } = recordOf(value)
  const label = clip(written(given) ?? written(value) ?? '', LONGEST_OPTION)
  return {
    id: label || String(place),
    label,
    ...(typeof description === 'string' && { description: clip(description, LONGEST_DESCRIPTION) }),
  }
}

function approvalOf({ payload: value }: ThreadActivity): QuestionPrompt {
  const payload = recordOf(value)
  const kind = typeof payload.requestKind === 'string' ? payload.requestKind : undefined
  const detail = rawTextOf(payload.detail) ?? ''
  const filePaths = listOf(payload.filePaths).filter(path => typeof path === 'string')
  const tool = textOf(payload.toolName)
  const server = textOf(payload.toolServerName)
  const reason = textOf(payload.reason)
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
