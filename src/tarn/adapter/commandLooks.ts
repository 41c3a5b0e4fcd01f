// How the phone finds out, after a lost answer, whether the computer did what a command told it. A new command has its
// row here, or it doesn't compile.
import type { Look } from '../link/ask'
import type { Thread } from '../live/records'
import { shellSnapshot, threadReply } from '../live/shapes'
import { asItCame } from '../shapes/shapes'
import { structuralEqual } from '../structuralEqual'
import { recordOf } from '../tools/payload'
import type { Computer } from './computer'
import type { DeletingCommand, DesktopCommand } from './desktopCommands'

type AnyCommand = DesktopCommand | DeletingCommand
type Command<Type extends AnyCommand['type']> = Extract<AnyCommand, { type: Type }>

/** "makes": it may be sent again, as in `requestKinds`. Otherwise what a chat has to be like once it was done. */
const THREAD_LOOKS: {
  [Type in Exclude<AnyCommand['type'], 'project.meta.update'>]:
    | 'makes'
    /** Null stands for a chat that the computer doesn't have. */
    | ((thread: Thread | null, command: Command<Type>) => boolean)
} = {
  'project.create': 'makes',
  'thread.create': 'makes',
  'thread.turn.start': 'makes',
  'thread.fork.create': 'makes',
  // Either ends the one thing that it names, and nothing that began later.
  'thread.turn.interrupt': 'makes',
  'thread.task.stop': 'makes',
  'thread.meta.update': (thread, change) =>
    thread !== null &&
    ('title' in change
      ? thread.title === change.title
      : structuralEqual(asItCame(thread.modelSelection), asItCame(change.modelSelection))),
  'thread.archive': thread => !thread || !!thread.archivedAt,
  'thread.delete': thread => !thread,
  'thread.runtime-mode.set': (thread, { runtimeMode }) => thread?.runtimeMode === runtimeMode,
  'thread.interaction-mode.set': (thread, { interactionMode }) =>
    thread !== null && (thread.interactionMode ?? 'default') === interactionMode,
  // Only who knows what stood there can tell: `editAndResend` looks itself.
  'thread.message.edit-and-resend': () => false,
  'thread.approval.respond': (thread, { requestId, decision }) => {
    const answer = answerIn(thread, requestId)
    return answer !== null && (typeof answer !== 'string' || answer === decision)
  },
  'thread.user-input.respond': (thread, { requestId }) => answerIn(thread, requestId) !== null,
}

/** Null while nobody answered, also when the question was taken back. */
function answerIn(thread: Thread | null, requestId: string): unknown {
  const payloads = thread?.activities?.map(({ kind, payload }) =>
    kind.endsWith('.resolved') ? recordOf(payload) : {},
  )
  const end = payloads?.findLast(payload => payload.requestId === requestId)
  return end && end.cancelled !== true ? (end.answer ?? true) : null
}

/** Null for a command that may be sent again. */
export function lookFor(computer: Computer, command: AnyCommand): Look<object> | null {
  if (command.type === 'project.meta.update') {
    const { type: _, projectId, ...wanted } = command
    return async options => {
      const { projects } = await computer.ask('orchestration.getShellSnapshot', {}, shellSnapshot, options)
      const project = projects.find(({ id }) => id === projectId)
      return project && structuralEqual({ ...project, ...wanted }, project) ? {} : null
    }
  }
  const look = THREAD_LOOKS[command.type]
  if (look === 'makes') return null
  const isDone = look as (thread: Thread | null, command: AnyCommand) => boolean
  return async options => {
    const question = { threadId: 'threadId' in command ? command.threadId : '' }
    const { thread } = await computer.ask(
      'orchestration.getThreadDetailSnapshot',
      question,
      threadReply,
      options,
    )
    return isDone(thread ?? null, command) ? {} : null
  }
}
