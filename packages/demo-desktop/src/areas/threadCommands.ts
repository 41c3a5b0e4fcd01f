// All commands with which phones change projects and threads.
import { randomUUID } from 'node:crypto'
import { isDeepStrictEqual } from 'node:util'
import type { AgentRunner } from '../agent/agentRunner.ts'
import type { ApprovalDecision, QuestionForUser } from '../agent/agentTurn.ts'
import type { ApiEndpoints, CommandHandler } from '../service/endpoints.ts'
import {
  asJsonObjectOrEmpty,
  type JsonObject,
  readListField,
  readOptionalChoiceField,
  readOptionalTextField,
  readTextField,
} from '../service/fields.ts'
import { RequestError } from '../service/requestError.ts'
import { createEmptyThread } from '../workspace/createEmptyThread.ts'
import type { DesktopWorkspace, ThreadStore } from '../workspace/desktopWorkspace.ts'
import { type ChatHistory, historyBefore } from '../workspace/threadEvents.ts'
import {
  AGENT_PERMISSION_MODES,
  type AppMention,
  type AttachmentReference,
  type DesktopProject,
  type ModelSelection,
  type PendingInteraction,
  type Thread,
  type ThreadSummary,
} from '../workspace/workspaceTypes.ts'
import type { AttachmentStore } from './attachments.ts'

const INTERACTION_MODES = ['default', 'plan'] as const
const PROJECT_KINDS = ['project', 'chat', 'group'] as const

/**
 * These lists name the fields that several commands share. The handlers read them through
 * readRunSettings, newThread and forwardAnswer, so a field added there has to be added here as
 * well.
 */
const RUN_FIELDS = ['modelSelection', 'runtimeMode', 'interactionMode']
const THREAD_FIELDS = ['projectId', 'title', 'branch', 'worktreePath', 'sidechatSourceThreadId']
const ANSWER_FIELDS = ['requestId', 'lifecycleGeneration']

/**
 * Fields that each command accepts in addition to the common ones. All others are rejected, because they would have no
 * effect.
 */
const FIELDS_BY_COMMAND: Readonly<Record<string, readonly string[]>> = {
  'project.create': ['projectId', 'kind', 'title', 'workspaceRoot', 'createWorkspaceRootIfMissing'],
  'project.meta.update': ['projectId', 'kind', 'title'],
  'thread.create': [...RUN_FIELDS, ...THREAD_FIELDS],
  'thread.fork.create': [...RUN_FIELDS, ...THREAD_FIELDS, 'sourceThreadId', 'envMode', 'throughMessageId'],
  'thread.meta.update': ['title', 'modelSelection'],
  'thread.runtime-mode.set': ['runtimeMode'],
  'thread.interaction-mode.set': ['interactionMode'],
  'thread.turn.start': [...RUN_FIELDS, 'message', 'dispatchMode'],
  'thread.message.edit-and-resend': [...RUN_FIELDS, 'messageId', 'text'],
  'thread.turn.interrupt': ['requestedBy'],
  'thread.task.stop': ['taskId'],
  'thread.approval.respond': [...ANSWER_FIELDS, 'decision'],
  'thread.user-input.respond': [...ANSWER_FIELDS, 'answers'],
  'sidebar-section.thread.place': [
    'sectionId',
    'destination',
    'beforeThreadId',
    'sectionCreatedAt',
    'expectedSidebarOrderRevision',
  ],
}

/**
 * Rejects the first field that the command type doesn't list. Types without an entry, such as
 * "thread.archive", accept just the four common fields. A field whose value is undefined counts as
 * absent. When a handler starts to read a new field, it must be listed above, or commands that
 * contain it fail here.
 */
function checkFields(type: string, command: JsonObject): void {
  const allowedFields = ['type', 'commandId', 'createdAt', 'threadId', ...(FIELDS_BY_COMMAND[type] ?? [])]
  const unknownField = Object.keys(command).find(
    name => command[name] !== undefined && !allowedFields.includes(name),
  )
  if (unknownField) throw new RequestError(`This desktop doesn’t support "${unknownField}".`)
}

/** Whether agents can use the app or connector that a message mentions. */
type IsAppReachable = (mentioned: { name: string; server: string }) => boolean

/**
 * Wraps every handler so that its fields are checked before it runs. A handler added to
 * createCommandHandlers is covered automatically. The parameters are derived from that function,
 * so the two signatures can't drift apart.
 */
export function threadCommandEndpoints(
  ...handlerDependencies: Parameters<typeof createCommandHandlers>
): ApiEndpoints {
  const strictHandlers = Object.entries(createCommandHandlers(...handlerDependencies)).map(
    ([type, handler]): [string, CommandHandler] => [
      type,
      (command, caller) => {
        checkFields(type, command)
        return handler(command, caller)
      },
    ],
  )
  return { commands: Object.fromEntries(strictHandlers) }
}

/**
 * The closures at the top look up what a command refers to and throw if it is missing. The
 * handlers combine them. `plain` affects only the id that an edited message gets.
 */
function createCommandHandlers(
  workspace: DesktopWorkspace,
  agents: AgentRunner,
  uploads: AttachmentStore,
  plain: boolean,
  isAppReachable: IsAppReachable,
): Record<string, CommandHandler> {
  const requestedThread = (command: JsonObject): ThreadStore => {
    const id = readTextField(command, 'threadId')
    const threadStore = workspace.findThreadStore(id)
    if (!threadStore) throw new RequestError(`There is no thread ${id}.`, { code: 'NOT_FOUND' })
    return threadStore
  }
  /** When the phone sent the command, according to the phone's clock. The desktop's clock may differ. */
  const sentAt = (command: JsonObject): string => {
    const createdAt = readOptionalTextField(command, 'createdAt') ?? workspace.currentIsoTime()
    // An unreadable time is rejected here, before it can be stored in a thread or message.
    if (Number.isNaN(Date.parse(createdAt))) throw new RequestError('"createdAt" must be a time.')
    return createdAt
  }
  // Records a change to a thread's details, unless every value already equals the current one.
  // This keeps a command that sets the same mode again from adding an event and moving
  // `updatedAt`. An empty change also counts as equal and records nothing.
  const updateThread = (threadStore: ThreadStore, change: Partial<ThreadSummary>) => {
    if (
      Object.entries(change).every(([name, value]) =>
        isDeepStrictEqual(value, threadStore.current[name as keyof Thread]),
      )
    )
      return
    threadStore.record({
      type: 'thread.meta-updated',
      payload: { ...change, updatedAt: workspace.currentIsoTime() },
    })
  }
  const requestedWorktree = (command: JsonObject) => {
    // Without a path the thread has no worktree. A given path must first pass the workspace's
    // folder check.
    const path = readOptionalTextField(command, 'worktreePath')
    return path ? workspace.resolveAllowedFolder(path) : null
  }
  // readRunSettings is called without a thread, so there is nothing to fall back on: the command
  // must contain a model, and the modes default to "approval-required" and "default". The later
  // fields replace those of the empty thread.
  const newThread = (command: JsonObject, project: DesktopProject): Thread => ({
    ...createEmptyThread({
      id: readTextField(command, 'threadId'),
      projectId: project.id,
      title: readTextField(command, 'title'),
      modelSelection: readModelSelection(command),
      at: sentAt(command),
    }),
    ...readRunSettings(command),
    branch: readOptionalTextField(command, 'branch') ?? null,
    worktreePath: requestedWorktree(command),
    sidechatSourceThreadId: readOptionalTextField(command, 'sidechatSourceThreadId') ?? null,
  })
  const requestedProject = (command: JsonObject): DesktopProject => {
    const id = readTextField(command, 'projectId')
    const project = workspace.findProject(id)
    if (!project) throw new RequestError(`There is no project ${id}.`, { code: 'NOT_FOUND' })
    return project
  }
  // An id that is already in use is refused, so a repeated create command can't replace a thread
  // and its history.
  const addThread = (thread: Thread) => {
    if (workspace.findThreadStore(thread.id))
      throw new RequestError(`The thread ${thread.id} already exists.`)
    workspace.addThread(thread)
  }

  return {
    'project.create'(command) {
      const { disk } = workspace
      // Converting to the real path and back gives the demo form of the folder. The comparison
      // below relies on saved projects having their root in the same form.
      const workspaceRoot = disk.toDemoPath(disk.toRealPath(readTextField(command, 'workspaceRoot')))
      const existing = workspace.projects.current.find(project => project.workspaceRoot === workspaceRoot)
      if (existing) {
        // Phones extract the id of the other project from this text, so its wording must not change.
        throw new RequestError(
          `Orchestration command invariant failed (project.create): Project '${existing.id}' already uses workspace root '${workspaceRoot}'.`,
        )
      }
      // The folder is created only after the check for another project, so a rejected duplicate
      // leaves nothing on the disk. The next check then covers both a missing folder and a path
      // that isn't a folder.
      if (command.createWorkspaceRootIfMissing === true) disk.createFolder(workspaceRoot)
      if (!disk.isFolder(workspaceRoot)) throw new RequestError(`There is no folder ${workspaceRoot}.`)
      const at = workspace.currentIsoTime()
      const project: DesktopProject = {
        id: readTextField(command, 'projectId'),
        title: readTextField(command, 'title'),
        workspaceRoot,
        kind: readOptionalChoiceField(command, 'kind', PROJECT_KINDS) ?? 'project',
        isPinned: false,
        createdAt: at,
        updatedAt: at,
      }
      workspace.saveProject(project)
    },
    'project.meta.update'(command) {
      const title = readOptionalTextField(command, 'title')
      const kind = readOptionalChoiceField(command, 'kind', PROJECT_KINDS)
      // An absent or empty title and an absent kind are left out, so the spread below keeps the
      // project's old values.
      const changed = {
        ...(title && { title }),
        ...(kind && { kind }),
        updatedAt: workspace.currentIsoTime(),
      }
      workspace.saveProject({ ...requestedProject(command), ...changed })
    },
    'thread.create': command => addThread(newThread(command, requestedProject(command))),
    'thread.fork.create'(command) {
      // The source is looked up directly, because `threadId` in this command is the id of the new
      // thread and requestedThread would search for that one.
      const sourceId = readTextField(command, 'sourceThreadId')
      const source = workspace.findThreadStore(sourceId)?.current
      if (!source) throw new RequestError(`There is no thread ${sourceId}.`, { code: 'NOT_FOUND' })
      const through = readOptionalTextField(command, 'throughMessageId')
      const environment = readOptionalChoiceField(command, 'envMode', ['worktree', 'local'])
      // Both sides must agree. "worktree" without a path gives true !== false, and "local" with a
      // path gives false !== true, so both are rejected. Without `envMode` the path is taken as it
      // is.
      if (environment && (environment === 'worktree') !== Boolean(command.worktreePath)) {
        throw new RequestError(`"worktreePath" doesn't match "envMode".`)
      }
      // The copied history comes last so that it replaces the empty history of the new thread. The
      // model and modes come from the command and not from the source thread.
      addThread({ ...newThread(command, requestedProject(command)), ...copyHistory(source, through) })
    },
    'thread.meta.update'(command) {
      // A title that is sent must not be blank, while an absent one leaves the current title.
      // updateThread then gets only the fields that were sent.
      const title = command.title === undefined ? undefined : readNonBlankText(command, 'title')
      const modelSelection = command.modelSelection ? readModelSelection(command) : undefined
      updateThread(requestedThread(command), {
        ...(title && { title }),
        ...(modelSelection && { modelSelection }),
      })
    },
    'thread.runtime-mode.set'(command) {
      const threadStore = requestedThread(command)
      // All run settings are read with the thread as the fallback, but only one is used. If the
      // command lacks the mode, the current one comes back and updateThread records nothing.
      updateThread(threadStore, { runtimeMode: readRunSettings(command, threadStore.current).runtimeMode })
    },
    'thread.interaction-mode.set'(command) {
      const threadStore = requestedThread(command)
      updateThread(threadStore, {
        interactionMode: readRunSettings(command, threadStore.current).interactionMode,
      })
    },
    'thread.archive'(command) {
      const threadStore = requestedThread(command)
      // The agent is stopped and its queue emptied first, so that no waiting message starts
      // another turn in an archived thread.
      agents.interruptAndClearQueue(threadStore.current.id)
      updateThread(threadStore, { archivedAt: workspace.currentIsoTime() })
    },
    'thread.delete'(command) {
      // The id is kept for both calls. The agent is stopped while the thread still exists, and
      // only then is the thread removed.
      const { id } = requestedThread(command).current
      agents.interruptAndClearQueue(id)
      workspace.removeThread(id)
    },
    'thread.turn.start'(command) {
      const threadStore = requestedThread(command)
      const message = asJsonObjectOrEmpty(command.message)
      const id = readTextField(message, 'messageId')
      // Ignore a message that has already arrived, even if it comes with a new command id.
      if (threadStore.current.messages.some(each => each.id === id)) return
      // Read all fields before anything changes, because some of them can be invalid.
      const runSettings = readRunSettings(command, threadStore.current)
      // Called only to check the role. The result isn't needed, because this command sends user
      // messages only.
      readOptionalChoiceField(message, 'role', ['user'])
      const mentions = readListField(message, 'mentions').map(each => readMention(isAppReachable, each))
      const attachments = readListField(message, 'attachments').map(each => findUpload(uploads, each))
      const newMessage = {
        id,
        text: readTextField(message, 'text'),
        attachments,
        createdAt: sentAt(command),
        ...(mentions.length && { mentions }),
      }
      // The settings are recorded before the message is handed over, so the thread already has
      // them when the agent receives it.
      updateThread(threadStore, runSettings)
      // Only "steer" is singled out. With any other value, or none, the last argument is false.
      agents.send(threadStore, newMessage, command.dispatchMode === 'steer')
    },
    // Replaces a user message and everything after it, then sends the new text. The order matters:
    // check the command, stop the agent, wait for it, rewind, and only then send. Because of the
    // wait, the thread can change or disappear halfway through, which is why it is looked up a
    // second time.
    async 'thread.message.edit-and-resend'(command) {
      const threadStore = requestedThread(command)
      const messageId = readTextField(command, 'messageId')
      const edited = threadStore.current.messages.find(
        message => message.id === messageId && message.role === 'user',
      )
      if (!edited) throw new RequestError('This message is no longer there.', { code: 'NOT_FOUND' })
      // The text and time are checked before the agent is interrupted, so an invalid command
      // doesn't cost the user a running reply.
      const newText = readNonBlankText(command, 'text')
      const createdAt = sentAt(command)
      // Throws if a setting is invalid. The settings are read again after the agent has stopped.
      readRunSettings(command, threadStore.current)
      agents.interruptAndClearQueue(threadStore.current.id)
      // Rewinding before the agent is idle could let its last events land in the history that has
      // just been cut.
      await agents.waitUntilIdle(threadStore.current.id)
      // Throws if the thread was deleted while its agent was stopping.
      requestedThread(command)
      threadStore.record({
        type: 'thread.rewound',
        payload: { toMessageId: messageId, at: workspace.currentIsoTime() },
      })
      updateThread(threadStore, readRunSettings(command, threadStore.current))
      // `edited` was found before the rewind, so its files and mentions are still available
      // although the message has left the history. They are reused unchanged, since the command
      // contains only new text.
      const { attachments, mentions } = edited
      // On a plain desktop, an edited message keeps its id.
      const id = plain ? messageId : randomUUID()
      const resentMessage = { id, text: newText, attachments, ...(mentions && { mentions }) }
      agents.send(threadStore, { ...resentMessage, createdAt }, false)
    },
    'thread.turn.interrupt': command => agents.interruptAndClearQueue(requestedThread(command).current.id),
    'thread.task.stop': command =>
      agents.stopBackgroundTask(requestedThread(command).current.id, readTextField(command, 'taskId')),
    'thread.approval.respond'(command) {
      const decisions: readonly ApprovalDecision[] = ['accept', 'acceptForSession', 'decline']
      // A response without a decision counts as "decline", so nothing is approved unless the phone
      // says so explicitly.
      const decision = readOptionalChoiceField(command, 'decision', decisions) ?? 'decline'
      forwardAnswer(agents, requestedThread(command), command, 'approval', decision)
    },
    'thread.user-input.respond'(command) {
      const threadStore = requestedThread(command)
      const answers = asJsonObjectOrEmpty(command.answers)
      // The questions are taken from the activity that announced the request, because the ids in
      // the answers must be checked against them.
      const request = threadStore.current.activities.find(
        ({ kind, payload }) => kind === 'user-input.requested' && payload.requestId === command.requestId,
      )
      const questions = (request?.payload.questions ?? []) as QuestionForUser[]
      const unknownId = Object.keys(answers).find(
        answeredId => !questions.some(({ id }) => id === answeredId),
      )
      // Only answers to unknown questions are rejected here, so leaving a question unanswered is
      // allowed. If the activity isn't found, there is nothing to compare with, and forwardAnswer
      // decides whether the request is still open.
      if (request && unknownId !== undefined)
        throw new RequestError(`This request has no question "${unknownId}".`)
      forwardAnswer(agents, threadStore, command, 'user-input', answers)
    },
    'sidebar-section.thread.place'(command) {
      const key = `thread:${requestedThread(command).current.id}`
      const { items, revision } = workspace.sidebar.current
      // A phone that sends no revision skips this check. One that does must have seen the latest
      // order: with the sidebar at 7, a command that expects 6 is refused.
      const expected = command.expectedSidebarOrderRevision
      if (expected !== undefined && expected !== revision) {
        throw new RequestError('The sidebar has changed in the meantime.', {
          code: 'CONFLICT',
          retryable: false,
        })
      }
      // The demo desktop doesn't support sidebar sections, and always adds pinned threads at the end.
      for (const name of ['sectionId', 'beforeThreadId', 'sectionCreatedAt']) {
        if (readOptionalTextField(command, name) !== undefined)
          throw new RequestError(`This desktop doesn’t support "${name}".`)
      }
      // Taking the thread out first serves both cases. Unpinning simply leaves it out, and pinning
      // a thread that is already pinned moves it to the end without listing it twice.
      const others = items.filter(item => item.key !== key)
      const isPinned = readOptionalChoiceField(command, 'destination', ['pinned', 'default']) === 'pinned'
      // One more than the highest order of the other items. Orders 0 and 3 give max(0, 1, 4) = 4,
      // and without other items the result is 0. Gaps left by removed items do no harm.
      const sortOrder = Math.max(0, ...others.map(item => item.sortOrder + 1))
      // The revision goes up with every placement, even if the list stays the same, so other
      // phones that send an older one get the conflict above.
      workspace.sidebar.record({
        items: isPinned
          ? [...others, { itemType: 'thread', key, destination: 'pinned', sectionId: null, sortOrder }]
          : others,
        revision: revision + 1,
      })
    },
  }
}

/**
 * Spaces are trimmed only for the check. The caller gets the text exactly as it was sent.
 */
function readNonBlankText(command: JsonObject, name: string): string {
  const value = readTextField(command, name)
  if (!value.trim()) throw new RequestError(`"${name}" is empty.`)
  return value
}

/**
 * Hands a user's answer to the waiting agent, for approvals and questions alike. It throws the
 * same NOT_PENDING error whether the request is unknown, outdated or no longer accepted by the
 * agent.
 */
function forwardAnswer(
  agents: AgentRunner,
  threadStore: ThreadStore,
  command: JsonObject,
  kind: PendingInteraction['kind'],
  answer: unknown,
): void {
  const requestId = readTextField(command, 'requestId')
  // The kind must match as well, so an approval can't be answered with the command for questions,
  // or the other way round.
  const pending = threadStore.current.pendingInteractions.find(
    each => each.requestId === requestId && each.kind === kind,
  )
  const generation = readOptionalTextField(command, 'lifecycleGeneration')
  // The generation is optional. If the phone sends one, it must equal that of the pending request,
  // which rules out an answer meant for an earlier one.
  const isCurrent = pending && (!generation || generation === pending.lifecycleGeneration)
  // The agent is asked only if the request is current. Its return value matters too, since it can
  // still turn the answer down.
  if (!isCurrent || !agents.submitUserAnswer(threadStore.current.id, requestId, answer)) {
    throw new RequestError('This request is no longer open.', { code: 'NOT_PENDING' })
  }
}

/**
 * Each setting comes from the command first, then from the thread, and for the two modes finally
 * from a default. The model has no default, so without a thread the command must contain it. A
 * model in the command replaces the thread's selection as a whole, and options aren't merged.
 */
function readRunSettings(command: JsonObject, thread?: Thread) {
  return {
    modelSelection: command.modelSelection || !thread ? readModelSelection(command) : thread.modelSelection,
    runtimeMode:
      readOptionalChoiceField(command, 'runtimeMode', AGENT_PERMISSION_MODES) ??
      thread?.runtimeMode ??
      'approval-required',
    interactionMode:
      readOptionalChoiceField(command, 'interactionMode', INTERACTION_MODES) ??
      thread?.interactionMode ??
      'default',
  }
}

function readModelSelection(command: JsonObject): ModelSelection {
  const selection = asJsonObjectOrEmpty(command.modelSelection)
  const instanceId = readOptionalTextField(selection, 'instanceId')
  // Only these four fields are taken over, and anything else in the selection is dropped. Optional
  // ones are left out rather than set to undefined, which matters when updateThread compares the
  // selection with the current one.
  return {
    provider: readTextField(selection, 'provider'),
    ...(instanceId && { instanceId }),
    model: readTextField(selection, 'model'),
    ...(selection.options !== undefined && { options: asJsonObjectOrEmpty(selection.options) }),
  }
}

/**
 * Finds the uploaded file that a message refers to. Throws if the message changes any of the file's fields, such as its
 * name.
 */
function findUpload(uploads: AttachmentStore, value: unknown): AttachmentReference {
  const id = readTextField(asJsonObjectOrEmpty(value), 'id')
  const upload = uploads.current.find(each => each.id === id)
  if (!upload) throw new RequestError(`There is no attachment ${id}.`, { code: 'NOT_FOUND' })
  // The id alone isn't enough: the phone must send back exactly the fields of the upload. The
  // stored object is returned, not the one from the phone.
  if (!isDeepStrictEqual(upload, value)) throw new RequestError(`The attachment ${id} is a different file.`)
  return upload
}

/**
 * Accepts a mention only if agents can reach its connector at the moment. The result has just the
 * name and path, so other fields sent by the phone aren't stored.
 */
function readMention(isAppReachable: IsAppReachable, value: unknown): AppMention {
  const [name, path] = [
    readTextField(asJsonObjectOrEmpty(value), 'name'),
    readTextField(asJsonObjectOrEmpty(value), 'path'),
  ]
  const server = /^connector:\/\/([a-z][a-z0-9_]*)$/.exec(path)?.[1]
  if (!server || !isAppReachable({ name, server }))
    throw new RequestError(`${name} is not connected on this computer.`)
  return { name, path }
}

/** Returns the history that a fork copies from `source`: everything, or only the part through a message. */
function copyHistory(source: Thread, throughMessageId?: string): Partial<Thread> {
  const { messages, activities } = throughMessageId ? historyThrough(source, throughMessageId) : source
  // Copied messages are marked as finished, because no agent will continue them in the fork, even
  // if the source is still being written. The time of the latest user message is taken from the
  // copied part, and is null if it has none.
  return {
    messages: messages.map(message => ({ ...message, streaming: false })),
    activities,
    latestUserMessageAt: messages.findLast(message => message.role === 'user')?.createdAt ?? null,
  }
}

/**
 * Returns the part of a chat that ends with a message. It contains the complete replies to earlier messages, but no
 * messages that were queued during the turn of the last one.
 */
function historyThrough(source: Thread, messageId: string): ChatHistory {
  const index = source.messages.findIndex(({ id }) => id === messageId)
  // An unknown id gives index -1, where the array has no element, so this check covers it.
  const last = source.messages[index]
  if (!last) throw new RequestError('This message is no longer there.', { code: 'NOT_FOUND' })
  // A fork at a user message ends with that message and has no reply to it yet.
  if (last.role === 'user') {
    const { messages, activities } = historyBefore(source, index)
    return { messages: [...messages, last], activities }
  }
  // The start of the turn names the message that triggered it. This leads from a reply back to its
  // prompt.
  const turnStart = source.activities.find(
    ({ kind, turnId }) => kind === 'turn.started' && turnId === last.turnId,
  )
  const prompt = source.messages.findIndex(({ id }) => id === turnStart?.payload.messageId)
  // Looks for the first message that was queued between the prompt and the chosen reply. If no
  // prompt was found, `prompt` is -1 and nothing counts as queued.
  const queued = source.messages.findIndex(
    ({ dispatchMode }, at) => prompt >= 0 && at > prompt && at < index && dispatchMode === 'queue',
  )
  // With the prompt at 0, a queued message at 2 and the chosen reply at 3, the history is cut
  // before 2. The reply survives because it belongs to the earlier prompt. Without a queued
  // message, the cut is right after the reply, at 4.
  const history = historyBefore(source, queued < 0 ? index + 1 : queued)
  // The second cut removes what follows the chosen message in the same turn. Its position may have
  // shifted, so it is searched again, by identity. historyBefore must therefore keep the message
  // objects and not copy them.
  return historyBefore(history, history.messages.indexOf(last) + 1)
}
