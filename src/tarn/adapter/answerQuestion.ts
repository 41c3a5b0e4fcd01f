// The user's answer to what an agent asked: leave to do something, or a question.
import { APPROVAL_PREFIX, APPROVAL_QUESTION_ID, pendingPrompts } from '../conversation/question'
import type { QuestionPrompt } from '../conversation/types'
import { ActionNotDoneError, deliveryStatus, TarnRpcError } from '../link/failures'
import type { Thread, ThreadActivity } from '../live/records'
import { threadDetailResponseShape } from '../live/shapes'
import { asRecord, asText } from '../tools/payloadValues'
import type { Computer } from './computer'
import type { DesktopCommand } from './desktopCommands'
import { expectUnchanged, SEND_PROMPTLY } from './expectUnchanged'
import type { ConversationParams } from './featureModule'
import { checkOutcomeTwice } from './lostResponses'
import type { QuestionReply } from './records'

interface AnswerParams extends ConversationParams {
  requestId: string
  reply: QuestionReply
  /** What was asked, as it was read. */
  seen?: VisiblePromptContent
}

export type VisiblePromptContent = Pick<QuestionPrompt, 'title' | 'reason' | 'questions'>

/** All that the user reads before answering. */
export const extractVisiblePromptContent = ({
  title,
  reason,
  questions,
}: VisiblePromptContent): VisiblePromptContent => ({
  ...(title !== undefined && { title }),
  ...(reason !== undefined && { reason }),
  questions,
})

export async function answerQuestion(
  computer: Computer,
  { conversationId: threadId, requestId: questionId, reply, seen }: AnswerParams,
  commandId: string,
): Promise<Record<never, never>> {
  const isApproval = questionId.startsWith(APPROVAL_PREFIX)
  const requestId = isApproval ? questionId.slice(APPROVAL_PREFIX.length) : questionId
  const isPromptOpen = (chat: Thread | null) => {
    const openPrompt = chat && pendingPrompts(chat).find(prompt => prompt.requestId === questionId)
    if (openPrompt) expectUnchanged(seen, extractVisiblePromptContent(openPrompt))
    return !!openPrompt
  }
  const sendAnswer = (lifecycleGeneration: string | undefined, id?: string) => {
    const interaction = { threadId, requestId, ...(lifecycleGeneration && { lifecycleGeneration }) }
    const command: DesktopCommand = isApproval
      ? { type: 'thread.approval.respond', ...interaction, decision: decisionOf(reply) }
      : { type: 'thread.user-input.respond', ...interaction, answers: answersOf(reply) }
    return computer.dispatch(command, id)
  }
  // While the link was away, what the phone holds of it may have become something else.
  const isLinkOpen = computer.link.currentState === 'open'
  const chat = await (isLinkOpen ? computer.live.thread(threadId) : fetchThread(computer, threadId))
  // Whether it is open at all, the computer says.
  isPromptOpen(chat)
  const generation = lifecycleGenerationOf(chat, requestId)
  try {
    return await sendAnswer(generation, commandId)
  } catch (failure) {
    const isRefused = deliveryStatus(failure) === 'refused'
    if (!isRefused && !(failure instanceof ActionNotDoneError)) throw failure
    // What happens in a chat may be told without the name of the asking. The chat's own record has it, unless it is older.
    const fetched = await checkOutcomeTwice(computer.phone.clock, async () => {
      const record = await fetchThread(computer, threadId).catch(() => null)
      return activitiesOfRequest(record, requestId).length > 0 ? record : null
    })
    if (asRecord(activitiesOfRequest(fetched, requestId).at(-1)?.payload).cancelled === true)
      throw new QuestionCancelledError()
    const fetchedGeneration = lifecycleGenerationOf(fetched, requestId)
    if (!isRefused || !fetchedGeneration || fetchedGeneration === generation || !isPromptOpen(fetched))
      throw failure
    return sendAnswer(fetchedGeneration)
  }
}

async function fetchThread(computer: Computer, threadId: string): Promise<Thread | null> {
  const snapshot = 'orchestration.getThreadDetailSnapshot'
  return (
    (await computer.query(snapshot, { threadId }, threadDetailResponseShape, SEND_PROMPTLY)).thread ?? null
  )
}

/** Nobody answered it: the work that asked was stopped, or Tarn was closed. */
export class QuestionCancelledError extends TarnRpcError {
  override name = 'NoLongerAsked'
  override readonly title = 'No longer needed'

  constructor() {
    super('The agent was stopped before your answer arrived, so your answer wasn’t used.')
  }
}

/** Anything but a clear yes is a no. */
function decisionOf(reply: QuestionReply): 'accept' | 'acceptForSession' | 'decline' {
  const [decision] = reply.kind === 'answered' ? (reply.answers[APPROVAL_QUESTION_ID] ?? []) : []
  return decision === 'accept' || decision === 'acceptForSession' ? decision : 'decline'
}

/** Stands among the chosen options when the user answers in their own words. */
const CUSTOM_OPTION_ID = '__custom__'

function answersOf(reply: QuestionReply): Record<string, string | string[] | null> {
  if (reply.kind !== 'answered') return {}
  const answerTo = ([question, options]: [string, string[]]) => {
    const chosen = options.filter(option => option !== CUSTOM_OPTION_ID)
    const customAnswer = reply.custom?.[question]
    if (customAnswer) chosen.push(customAnswer)
    return [question, chosen.length > 1 ? chosen : (chosen[0] ?? null)]
  }
  return Object.fromEntries(Object.entries(reply.answers).map(answerTo))
}

/** Tells the computer which asking the answer belongs to, when an agent was started again meanwhile. */
function lifecycleGenerationOf(thread: Thread | null, requestId: string): string | undefined {
  const pending = thread?.pendingInteractions?.find(each => each.requestId === requestId)
  const reported = activitiesOfRequest(thread, requestId).map(({ payload }) =>
    asText(asRecord(payload).lifecycleGeneration),
  )
  return pending?.lifecycleGeneration ?? reported.findLast(generation => generation)
}

/** How it was asked, and what became of it. */
const activitiesOfRequest = (thread: Thread | null, requestId: string): ThreadActivity[] =>
  thread?.activities?.filter(({ payload }) => asRecord(payload).requestId === requestId) ?? []
