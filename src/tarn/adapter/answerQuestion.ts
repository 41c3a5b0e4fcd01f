// Sends the user's answer to an agent's question or approval request.

import type { QuestionPrompt } from '../conversation/conversationTypes'
import { APPROVAL_PREFIX, APPROVAL_QUESTION_ID, pendingPrompts } from '../conversation/question'
import { ActionNotPerformedError, deliveryStatus, TarnRpcError } from '../link/requestErrors'
import type { Thread, ThreadActivity } from '../live/projectAndThreadRecords'
import { threadDetailResponseShape } from '../live/projectAndThreadShapes'
import { asText, recordOrEmpty } from '../tools/payloadValues'
import type { ComputerClient } from './computerClient'
import type { ConversationIdParams } from './computerFeatureModule'
import type { DesktopCommand } from './desktopCommands'
import { expectUnchanged, SEND_PROMPTLY } from './expectUnchanged'
import { checkRequestOutcomeWithRetry } from './lostResponses'
import type { QuestionReply } from './workspaceCatalog'

interface AnswerParams extends ConversationIdParams {
  requestId: string
  reply: QuestionReply
  /** The prompt as the user saw it. The answer is only sent if the prompt is still the same. */
  seen?: QuestionWording
}

export type QuestionWording = Pick<QuestionPrompt, 'title' | 'reason' | 'questions'>

/** The parts of a prompt that the user reads before answering. */
export const extractQuestionWording = ({ title, reason, questions }: QuestionWording): QuestionWording => ({
  ...(title !== undefined && { title }),
  ...(reason !== undefined && { reason }),
  questions,
})

export async function answerQuestion(
  computer: ComputerClient,
  { conversationId: threadId, requestId: promptId, reply, seen: shownPrompt }: AnswerParams,
  commandId: string,
): Promise<Record<never, never>> {
  const isApproval = promptId.startsWith(APPROVAL_PREFIX)
  const requestId = isApproval ? promptId.slice(APPROVAL_PREFIX.length) : promptId
  const isPromptOpen = (chat: Thread | null) => {
    const openPrompt = chat && pendingPrompts(chat).find(prompt => prompt.requestId === promptId)
    if (openPrompt) expectUnchanged(shownPrompt, extractQuestionWording(openPrompt))
    return !!openPrompt
  }
  const sendAnswer = (lifecycleGeneration: string | undefined, id?: string) => {
    const interaction = { threadId, requestId, ...(lifecycleGeneration && { lifecycleGeneration }) }
    const command: DesktopCommand = isApproval
      ? { type: 'thread.approval.respond', ...interaction, decision: decisionOf(reply) }
      : { type: 'thread.user-input.respond', ...interaction, answers: answersOf(reply) }
    return computer.dispatch(command, id)
  }
  // If the link isn't open, the phone's copy of the thread may contain an outdated prompt. In this case, request the
  // thread from the computer.
  const isLinkOpen = computer.link.currentState === 'open'
  const chat = await (isLinkOpen ? computer.live.thread(threadId) : fetchThread(computer, threadId))
  // Call this only because it throws if the prompt has changed. The computer decides whether the prompt is still open.
  isPromptOpen(chat)
  const generation = lifecycleGenerationOf(chat, requestId)
  try {
    return await sendAnswer(generation, commandId)
  } catch (failure) {
    // `ActionNotPerformedError` means that the response was lost and the request is still unanswered. It may have been
    // cancelled.
    const isRefused = deliveryStatus(failure) === 'refused'
    if (!isRefused && !(failure instanceof ActionNotPerformedError)) throw failure
    // The phone's copy of the thread may lack the request's `lifecycleGeneration`, so read it from the computer. If the
    // computer doesn't report the request yet, read it a second time.
    const fetched = await checkRequestOutcomeWithRetry(computer.phone.clock, async () => {
      const record = await fetchThread(computer, threadId).catch(() => null)
      return activitiesOfRequest(record, requestId).length > 0 ? record : null
    })
    if (recordOrEmpty(activitiesOfRequest(fetched, requestId).at(-1)?.payload).cancelled === true)
      throw new QuestionCancelledError()
    const fetchedGeneration = lifecycleGenerationOf(fetched, requestId)
    if (!isRefused || !fetchedGeneration || fetchedGeneration === generation || !isPromptOpen(fetched))
      throw failure
    return sendAnswer(fetchedGeneration)
  }
}

async function fetchThread(computer: ComputerClient, threadId: string): Promise<Thread | null> {
  const tag = 'orchestration.getThreadDetailSnapshot'
  return (await computer.query(tag, { threadId }, threadDetailResponseShape, SEND_PROMPTLY)).thread ?? null
}

/** The request was cancelled before anybody answered it, because its work was stopped or Tarn was closed. */
export class QuestionCancelledError extends TarnRpcError {
  override name = 'NoLongerAsked'
  override readonly title = 'No longer needed'

  constructor() {
    super('The agent was stopped before your answer arrived, so your answer wasn’t used.')
  }
}

/** Anything but an explicit approval declines the request. */
function decisionOf(reply: QuestionReply): 'accept' | 'acceptForSession' | 'decline' {
  const [decision] = reply.kind === 'answered' ? (reply.answers[APPROVAL_QUESTION_ID] ?? []) : []
  return decision === 'accept' || decision === 'acceptForSession' ? decision : 'decline'
}

/** Among the ids of the chosen options, this one stands for the text that the user typed. */
const CUSTOM_OPTION_ID = '__custom__'

/**
 * Maps the id of each question to what the user answered: the id of an option or the typed text, a list if there are
 * several, or null if there is nothing.
 */
function answersOf(reply: QuestionReply): Record<string, string | string[] | null> {
  if (reply.kind !== 'answered') return {}
  const answerTo = ([questionId, optionIds]: [string, string[]]) => {
    const answers = optionIds.filter(option => option !== CUSTOM_OPTION_ID)
    const customAnswer = reply.custom?.[questionId]
    if (customAnswer) answers.push(customAnswer)
    return [questionId, answers.length > 1 ? answers : (answers[0] ?? null)]
  }
  return Object.fromEntries(Object.entries(reply.answers).map(answerTo))
}

/** Identifies the run of the agent that made the request. The agent may have been restarted since. */
function lifecycleGenerationOf(thread: Thread | null, requestId: string): string | undefined {
  const pending = thread?.pendingInteractions?.find(each => each.requestId === requestId)
  const reported = activitiesOfRequest(thread, requestId).map(({ payload }) =>
    asText(recordOrEmpty(payload).lifecycleGeneration),
  )
  return pending?.lifecycleGeneration ?? reported.findLast(generation => generation)
}

/** Activities that report how the request was made and how it was resolved. */
const activitiesOfRequest = (thread: Thread | null, requestId: string): ThreadActivity[] =>
  thread?.activities?.filter(({ payload }) => recordOrEmpty(payload).requestId === requestId) ?? []
