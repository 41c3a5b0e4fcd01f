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
import type { QuestionReply } from './records'
import { threadInFull } from './sending'

export interface Answer {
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
  threadId: string,
  { requestId: questionId, reply, seen }: Answer,
  commandId: string,
): Promise<Record<never, never>> {
  const isApproval = questionId.startsWith(APPROVAL_PREFIX)
  const requestId = isApproval ? questionId.slice(APPROVAL_PREFIX.length) : questionId
  const thread = await threadNow(computer, threadId)
  const expectAsked = (chat: Thread | null) => {
    const asked = chat && openPrompts(chat).find(prompt => prompt.requestId === questionId)
    // Whether it is open at all, the computer says.
    if (asked) expectAsSeen(seen, wordingOf(asked))
  }
  const answer = (lifecycleGeneration: string | undefined) => {
    const interaction = { threadId, requestId, ...(lifecycleGeneration && { lifecycleGeneration }) }
    const command: DesktopCommand = isApproval
      ? { type: 'thread.approval.respond', ...interaction, decision: decisionOf(reply) }
      : { type: 'thread.user-input.respond', ...interaction, answers: answersOf(reply) }
    return computer.dispatch(command, commandId)
  }
  expectAsked(thread)
  const generation = generationOf(thread, requestId)
  try {
    return await answer(generation)
  } catch (failure) {
    const isRefused = deliveryAfter(failure) === 'refused'
    if (!isRefused && !(failure instanceof NotDone)) throw failure
    const { thread: now = null } = await computer
      .ask('orchestration.getThreadDetailSnapshot', { threadId }, threadReply)
      .catch(() => ({}) as { thread?: Thread })
    if (wasTakenBack(now, requestId)) throw new NoLongerAsked()
    // What happens in a chat may be told without the name of the asking. The chat's own record has it.
    const inRecord = generationOf(now, requestId)
    if (!isRefused || !inRecord || inRecord === generation) throw failure
    expectAsked(now)
    return answer(inRecord)
  }
}

/** While the link was away, what the phone holds of it may have become something else. */
async function threadNow(computer: Computer, threadId: string): Promise<Thread | null> {
  if (computer.link.currentState === 'open') return threadInFull(computer, threadId)
  const snapshot = 'orchestration.getThreadDetailSnapshot'
  return (await computer.ask(snapshot, { threadId }, threadReply, JUST_BEFORE)).thread ?? null
}

/** Nobody answered it: the work that asked was stopped, or Tarn was closed. */
export class NoLongerAsked extends TarnRpcError {
  override name = 'NoLongerAsked'
  override readonly title = 'No longer asked'

  constructor() {
    super('The work that asked this was stopped before your answer came. Nobody answered it.')
  }
}

function wasTakenBack(thread: Thread | null, requestId: string): boolean {
  const end = thread?.activities?.findLast(
    ({ kind, payload }) => kind.endsWith('.resolved') && recordOf(payload).requestId === requestId,
  )
  return recordOf(end?.payload).cancelled === true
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
  const ofActivity = ({ payload }: ThreadActivity) => {
    const { requestId: id, lifecycleGeneration } = recordOf(payload)
    return id === requestId ? textOf(lifecycleGeneration) : undefined
  }
  const told = thread?.activities?.findLast(ofActivity)
  return pending?.lifecycleGeneration ?? (told ? ofActivity(told) : undefined)
}
