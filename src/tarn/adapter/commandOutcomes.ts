// Checks whether the computer has executed a command whose response was lost. Every command needs an entry here, or
// this file doesn't compile.
import { deliveryStatus } from '../link/requestErrors'
import type { CheckOutcome } from '../link/validatedRequests'
import type { Thread } from '../live/projectAndThreadRecords'
import { projectsAndThreadsSnapshotShape, threadDetailResponseShape } from '../live/projectAndThreadShapes'
import { reattachUnparsedData } from '../shapes/shapes'
import { structuralEqual } from '../structuralEqual'
import { recordOrEmpty } from '../tools/payloadValues'
import type { ComputerClient } from './computerClient'
import type { DeleteThreadCommand, DesktopCommand } from './desktopCommands'
import { fetchChatThread } from './findEarlierAttempt'

type AnyCommand = DesktopCommand | DeleteThreadCommand
type Command<Type extends AnyCommand['type']> = Extract<AnyCommand, { type: Type }>

/**
 * For each command, a function that checks whether the thread shows the command's effect. "makes" means that no check
 * is needed, because the command can simply be sent again (see `requestTagKinds.ts`).
 */
const THREAD_OUTCOME_CHECKS: {
  [Type in Exclude<AnyCommand['type'], 'project.meta.update'>]:
    | 'makes'
    /** `thread` is null if the computer doesn't have the chat. */
    | ((thread: Thread | null, command: Command<Type>) => boolean)
} = {
  'project.create': 'makes',
  'thread.create': 'makes',
  'thread.turn.start': 'makes',
  'thread.fork.create': 'makes',
  // These need no check. The link sends an interrupt only once: `pendingStops.ts` repeats it until the computer
  // confirms the stop. A task is stopped by its own id, so this can't stop later work.
  'thread.turn.interrupt': 'makes',
  'thread.task.stop': 'makes',
  'thread.meta.update': (thread, change) =>
    thread !== null &&
    ('title' in change
      ? thread.title === change.title
      : structuralEqual(
          reattachUnparsedData(thread.modelSelection),
          reattachUnparsedData(change.modelSelection),
        )),
  'thread.archive': thread => !thread || !!thread.archivedAt,
  'thread.delete': thread => !thread,
  'thread.runtime-mode.set': (thread, { runtimeMode }) => thread?.runtimeMode === runtimeMode,
  'thread.interaction-mode.set': (thread, { interactionMode }) =>
    thread !== null && (thread.interactionMode ?? 'default') === interactionMode,
  // `editAndResend` checks this itself, because it has to compare the messages with those before the edit.
  'thread.message.edit-and-resend': () => false,
  'thread.approval.respond': (thread, { requestId, decision }) => {
    const answer = findAnswer(thread, requestId)
    return answer !== null && (typeof answer !== 'string' || answer === decision)
  },
  'thread.user-input.respond': (thread, { requestId }) => findAnswer(thread, requestId) !== null,
}

/**
 * Returns the answer to a request, or true if it was answered but the thread doesn't contain the text. Null if nobody
 * has answered, or if the request was cancelled.
 */
function findAnswer(thread: Thread | null, requestId: string): unknown {
  const payloads = thread?.activities?.map(({ kind, payload }) =>
    kind.endsWith('.resolved') ? recordOrEmpty(payload) : {},
  )
  const resolution = payloads?.findLast(payload => payload.requestId === requestId)
  return resolution && resolution.cancelled !== true ? (resolution.answer ?? true) : null
}

/** The check to run after the response to a command was lost. Null if the command may simply be sent again. */
export function createCommandOutcomeCheck(
  computer: ComputerClient,
  command: AnyCommand,
): CheckOutcome<object> | null {
  if (command.type === 'project.meta.update') {
    const { type: _, projectId, ...changes } = command
    return async options => {
      const { projects } = await computer.query(
        'orchestration.getShellSnapshot',
        {},
        projectsAndThreadsSnapshotShape,
        options,
      )
      const project = projects.find(({ id }) => id === projectId)
      return project && structuralEqual({ ...project, ...changes }, project) ? {} : null
    }
  }
  const check = THREAD_OUTCOME_CHECKS[command.type]
  if (check === 'makes') return null
  const isDone = check as (thread: Thread | null, command: AnyCommand) => boolean
  return async options => {
    const payload = { threadId: 'threadId' in command ? command.threadId : '' }
    const { thread = null } = await computer
      .query('orchestration.getThreadDetailSnapshot', payload, threadDetailResponseShape, options)
      .catch(async failure => {
        // The chat may be gone. Find out from the lists, once they are up to date.
        if (deliveryStatus(failure) !== 'refused' || (await fetchChatThread(computer, payload.threadId)))
          throw failure
        return { thread: undefined }
      })
    return isDone(thread, command) ? {} : null
  }
}
