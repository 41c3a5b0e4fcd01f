// The user's answer to what an agent asked: leave to do something, or a question.
import { APPROVAL_PREFIX, APPROVAL_QUESTION_ID, openPrompts } from '../conversation/question'
import type { QuestionPrompt } from '../conversation/types'
import { deliveryAfter, NotDone, TarnRpcError } from '../link/failures'
import type { Thread, ThreadActivity } from '../live/records'
import { threadReply } from '../live/shapes'
import { recordOf, textOf } from '../tools/payload'
import { expectAsSeen, JUST_BEFORE } from './asSeen'
import type { Computer } from './computer'
import type { DesktopCommand } from './desktopCommands'
import type { InConversation } from './featureModule'
import type { QuestionReply } from './records'
import { lookTwice } from './untilKnown'

interface Answer extends InConversation {
  requestId: string
  reply: QuestionReply
  /** What was asked, as it was read. */
  seen?: Wording
}

export type Wording = Pick<QuestionPrompt, 'title' | 'reason' | 'questions'>

/** All that the user reads before answering. */
export const wordingOf = ({ title, reason, questions }: Wording): Wording => ({
  ...(title !== undefined && { title }),
  ...(reason !== undefined && { reason }),
  questions,
})

export async function answerQuestion(
  computer: Computer,
  { conversationId: threadId, requestId: questionId, reply, seen }: Answer,
  commandId: string,
): Promise<Record<never, never>> {
  const isApproval = questionId.startsWith(APPROVAL_PREFIX)
  const requestId = isApproval ? questionId.slice(APPROVAL_PREFIX.length) : questionId
  const isAsked = (chat: Thread | null) => {
    const asked = chat && openPrompts(chat).find(prompt => prompt.requestId === questionId)
    if (asked) expectAsSeen(seen, wordingOf(asked))
    return !!asked
  }
  const answer = (lifecycleGeneration: string | undefined, id?: string) => {
    const interaction = { threadId, requestId, ...(lifecycleGeneration && { lifecycleGeneration }) }
    const command: DesktopCommand = isApproval
      ? { type: 'thread.approval.respond', ...interaction, decision: decisionOf(reply) }
      : { type: 'thread.user-input.respond', ...interaction, answers: answersOf(reply) }
    return computer.dispatch(command, id)
  }
  // While the link was away, what the phone holds of it may have become something else.
  const isHeld = computer.link.currentState === 'open'
  const chat = await (isHeld ? computer.live.thread(threadId) : recordOfChat(computer, threadId))
  // Whether it is open at all, the computer says.
  isAsked(chat)
  const generation = generationOf(chat, requestId)
  try {
    return await answer(generation, commandId)
  } catch (failure) {
    const isRefused = deliveryAfter(failure) === 'refused'
    if (!isRefused && !(failure instanceof NotDone)) throw failure
    // What happens in a chat may be told without the name of the asking. The chat's own record has it, unless it is older.
    const now = await lookTwice(computer.phone.clock, async () => {
      const record = await recordOfChat(computer, threadId).catch(() => null)
      return stepsOf(record, requestId).length > 0 ? record : null
    })
    if (recordOf(stepsOf(now, requestId).at(-1)?.payload).cancelled === true) throw new NoLongerAsked()
    const inRecord = generationOf(now, requestId)
    if (!isRefused || !inRecord || inRecord === generation || !isAsked(now)) throw failure
    return answer(inRecord)
  }
}

async function recordOfChat(computer: Computer, threadId: string): Promise<Thread | null> {
  const snapshot = 'orchestration.getThreadDetailSnapshot'
  return (await computer.ask(snapshot, { threadId }, threadReply, JUST_BEFORE)).thread ?? null
}

/** Nobody answered it: the work that asked was stopped, or Tarn was closed. */
export class NoLongerAsked extends TarnRpcError {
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
const OWN_WORDS = '__custom__'

function answersOf(reply: QuestionReply): Record<string, string | string[] | null> {
  if (reply.kind !== 'answered') return {}
  const answerTo = ([question, options]: [string, string[]]) => {
    const chosen = options.filter(option => option !== OWN_WORDS)
    const own = reply.custom?.[question]
    if (own) chosen.push(own)
    return [question, chosen.length > 1 ? chosen : (chosen[0] ?? null)]
  }
  return Object.fromEntries(Object.entries(reply.answers).map(answerTo))
}

/** Tells the computer which asking the answer belongs to, when an agent was started again meanwhile. */
function generationOf(thread: Thread | null, requestId: string): string | undefined {
  const pending = thread?.pendingInteractions?.find(each => each.requestId === requestId)
  const told = stepsOf(thread, requestId).map(({ payload }) => textOf(recordOf(payload).lifecycleGeneration))
  return pending?.lifecycleGeneration ?? told.findLast(generation => generation)
}

/** How it was asked, and what became of it. */
const stepsOf = (thread: Thread | null, requestId: string): ThreadActivity[] =>
  thread?.activities?.filter(({ payload }) => recordOf(payload).requestId === requestId) ?? []
