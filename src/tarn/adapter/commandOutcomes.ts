// How the phone finds out, after a lost answer, whether the computer did what a command told it. A new command has its
// row here, or it doesn't compile.
import type { CheckOutcome } from '../link/checkedLink'
import type { Thread } from '../live/records'
import { shellSnapshotShape, threadDetailResponseShape } from '../live/shapes'
import { restoreUnparsed } from '../shapes/shapes'
import { structuralEqual } from '../structuralEqual'
import { asRecord } from '../tools/payloadValues'
import type { Computer } from './computer'
import type { DeleteThreadCommand, DesktopCommand } from './desktopCommands'

type AnyCommand = DesktopCommand | DeleteThreadCommand
type Command<Type extends AnyCommand['type']> = Extract<AnyCommand, { type: Type }>

/** "makes": it may be sent again, as in `requestKinds`. Otherwise what a chat has to be like once it was done. */
const THREAD_OUTCOME_CHECKS: {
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
      : structuralEqual(restoreUnparsed(thread.modelSelection), restoreUnparsed(change.modelSelection))),
  'thread.archive': thread => !thread || !!thread.archivedAt,
  'thread.delete': thread => !thread,
  'thread.runtime-mode.set': (thread, { runtimeMode }) => thread?.runtimeMode === runtimeMode,
  'thread.interaction-mode.set': (thread, { interactionMode }) =>
    thread !== null && (thread.interactionMode ?? 'default') === interactionMode,
  // Only who knows what stood there can tell: `editAndResend` looks itself.
  'thread.message.edit-and-resend': () => false,
  'thread.approval.respond': (thread, { requestId, decision }) => {
    const answer = findAnswer(thread, requestId)
    return answer !== null && (typeof answer !== 'string' || answer === decision)
  },
  'thread.user-input.respond': (thread, { requestId }) => findAnswer(thread, requestId) !== null,
}

/** Null while nobody answered, also when the question was taken back. */
function findAnswer(thread: Thread | null, requestId: string): unknown {
  const payloads = thread?.activities?.map(({ kind, payload }) =>
    kind.endsWith('.resolved') ? asRecord(payload) : {},
  )
  const end = payloads?.findLast(payload => payload.requestId === requestId)
  return end && end.cancelled !== true ? (end.answer ?? true) : null
}

/** Null for a command that may be sent again. */
export function createCommandOutcomeCheck(
  computer: Computer,
  command: AnyCommand,
): CheckOutcome<object> | null {
  if (command.type === 'project.meta.update') {
    const { type: _, projectId, ...wanted } = command
    return async options => {
      const { projects } = await computer.query(
        'orchestration.getShellSnapshot',
        {},
        shellSnapshotShape,
        options,
      )
      const project = projects.find(({ id }) => id === projectId)
      return project && structuralEqual({ ...project, ...wanted }, project) ? {} : null
    }
  }
  const check = THREAD_OUTCOME_CHECKS[command.type]
  if (check === 'makes') return null
  const isDone = check as (thread: Thread | null, command: AnyCommand) => boolean
  return async options => {
    const payload = { threadId: 'threadId' in command ? command.threadId : '' }
    const { thread } = await computer.query(
      'orchestration.getThreadDetailSnapshot',
      payload,
      threadDetailResponseShape,
      options,
    )
    return isDone(thread ?? null, command) ? {} : null
  }
}
