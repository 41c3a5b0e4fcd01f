// A plain desktop does only what phones may rely on. The normal demo desktop does more, and an app that depended on
// that would fail with real computers. These are the differences:
// - It doesn't remember the ids of commands, new tasks and pages. A repeated request runs again, so a repeated message
// appears twice.
// - It refuses requests for a chat that it doesn't have. A subscription to such a chat stays silent, even after the
// chat is created.
// - Lists and requested chats are one second old. Changes of subscribed tasks arrive one second late.
// - It sends a subscribed chat again completely whenever the chat's agent starts or becomes idle.
// - Approvals and questions arrive without their `lifecycleGeneration`. Phones have to read it from the chat's own
// record, because answers without it are refused.
// - The event of a new message doesn't say that an agent or a task has sent it. Only the complete chat does.
// - An edited message keeps its id (see `areas/threadCommands.ts`). Its changes are held for 50 ms, which is usually
// longer than the response to the edit takes.
// - The lines of new files aren't counted (see `areas/git.ts`).
// - In lists, `latestUserMessageAt` has only whole seconds and leaves out messages from tasks and agents.
// - Lists of tasks and to-dos contain null for fields that other responses and events leave out.
// - The versions of a page don't include the current one.
// - It refuses a second to-do or group message with the same id, even if the first one's response was lost.
// - The response to an upload doesn't contain the size (see `areas/attachments.ts`). A message is refused if it contains
// a wrong one.
// - It has a scheduled task of its own, which phones have to hide. It is marked only by what it watches.
// - It has a project of a kind that phones don't know. They have to hide the project and its chat.
// - It doesn't report why a turn was interrupted: the activity `turn.aborted` is missing (see `agent/agentRunner.ts`).
import { randomUUID } from 'node:crypto'
import type { AutomationStore } from './areas/automations.ts'
import { projectAndThreadListEndpoints } from './areas/projectAndThreadLists.ts'
import type { Clock } from './clock.ts'
import { DISPATCH_COMMAND_REQUEST_TAG, type EndpointRegistry } from './service/endpointRegistry.ts'
import type { RequestHandler, StreamHandler, StreamSubscriber } from './service/endpoints.ts'
import { asJsonObjectOrEmpty, type JsonObject, readTextField } from './service/fields.ts'
import { RequestError } from './service/requestError.ts'
import type { DesktopWorkspace, ThreadStore } from './workspace/desktopWorkspace.ts'
import type { ShellChange, Thread, ThreadActivity, ThreadSummary } from './workspace/workspaceTypes.ts'

const DELAY_MS = 1000
const EDIT_DELAY_MS = 50
const DESKTOP_CALLER = { deviceId: 'desktop', origin: '' }

interface ThreadSnapshot {
  thread: Thread
  snapshotSequence: number
}

export function createPlainService(
  service: EndpointRegistry,
  workspace: DesktopWorkspace,
  automations: AutomationStore,
  clock: Clock,
): EndpointRegistry {
  addSystemTask(automations)
  addProjectOfNewKind(workspace)

  const requests = new Map<string, RequestHandler>()
  const streams = new Map<string, StreamHandler>()

  const toPlainSummary = (thread: ThreadSummary): ThreadSummary => {
    const messages = workspace.findThreadStore(thread.id)?.current.messages
    const last = messages?.findLast(({ role, dispatchOrigin }) => role === 'user' && !dispatchOrigin)
    return { ...thread, latestUserMessageAt: last?.createdAt.replace(/\.\d+/, '') ?? null }
  }
  const listEndpoints = projectAndThreadListEndpoints(workspace).requests!
  const currentLists = () => {
    const lists = listEndpoints['orchestration.getShellSnapshot']!({}, DESKTOP_CALLER) as JsonObject
    return { ...lists, threads: (lists.threads as ThreadSummary[]).map(toPlainSummary) }
  }
  let visibleLists = currentLists()
  const listSubscribers = new Set<StreamSubscriber>()
  const visibleThreads = new Map<string, ThreadSnapshot>()
  const trackedThreads = new WeakSet<ThreadStore>()
  const trackThread = (id: string) => {
    const threadStore = workspace.findThreadStore(id)
    if (!threadStore || trackedThreads.has(threadStore)) return
    trackedThreads.add(threadStore)
    const publishLater = () => {
      const threadThen = snapshotOf(threadStore)
      clock.after(
        DELAY_MS,
        () => workspace.findThreadStore(id) === threadStore && visibleThreads.set(id, threadThen),
      )
    }
    threadStore.subscribe(publishLater)
    publishLater()
  }
  for (const { id } of workspace.allThreads()) {
    visibleThreads.set(id, snapshotOf(workspace.findThreadStore(id)!))
    trackThread(id)
  }
  workspace.subscribe((shellChange: ShellChange) => {
    const listsThen = currentLists()
    const change =
      shellChange.kind === 'thread-upserted'
        ? { ...shellChange, thread: toPlainSummary(shellChange.thread) }
        : shellChange
    if (change.kind === 'thread-upserted') trackThread(change.thread.id)
    clock.after(DELAY_MS, () => {
      visibleLists = listsThen
      if (change.kind === 'thread-removed') visibleThreads.delete(change.threadId)
      for (const subscriber of listSubscribers) subscriber.send(change)
    })
  })

  requests.set('orchestration.getShellSnapshot', () => visibleLists)
  streams.set('orchestration.subscribeShell', (_, subscriber) => {
    subscriber.send({ kind: 'snapshot', snapshot: visibleLists })
    listSubscribers.add(subscriber)
    return () => listSubscribers.delete(subscriber)
  })
  requests.set('orchestration.getThreadDetailSnapshot', payload => {
    const id = readTextField(payload, 'threadId')
    const snapshot = visibleThreads.get(id)
    if (!snapshot) throw new RequestError(`There is no thread ${id}.`, { code: 'NOT_FOUND' })
    return withoutGenerations(snapshot)
  })
  /**
   * Changes of threads whose message is being edited, by thread id. They are held for 50 ms, which is usually longer
   * than the response to the edit takes.
   */
  const heldChanges = new Map<string, (() => void)[]>()
  streams.set('orchestration.subscribeThread', (payload, subscriber, caller) => {
    const threadId = readTextField(payload, 'threadId')
    const threadStore = workspace.findThreadStore(threadId)
    if (!threadStore) return () => {}
    const send = (item: unknown) => {
      const sendNow = () => subscriber.send(toPlainItem(item))
      const held = heldChanges.get(threadId)
      if (held) held.push(sendNow)
      else sendNow()
    }
    const stops = [
      service.streamHandler('orchestration.subscribeThread')!(payload, { ...subscriber, send }, caller),
      threadStore.subscribe(
        ({ type }) =>
          type === 'thread.session-set' && send({ kind: 'snapshot', snapshot: snapshotOf(threadStore) }),
      ),
    ]
    return () => {
      for (const stop of stops) stop()
    }
  })
  streams.set('automation.subscribe', (payload, subscriber, caller) => {
    const send = (item: unknown) => void clock.after(DELAY_MS, () => subscriber.send(item))
    return service.streamHandler('automation.subscribe')!(payload, { ...subscriber, send }, caller)
  })
  requests.set(DISPATCH_COMMAND_REQUEST_TAG, (command, caller) => {
    const message = asJsonObjectOrEmpty(command.message)
    if (/\.respond$/.test(String(command.type)) && !command.lifecycleGeneration)
      throw new RequestError('This request is no longer open.', { code: 'NOT_PENDING' })
    const knownMessages = workspace.findThreadStore(String(command.threadId))?.current.messages ?? []
    const isKnown = knownMessages.some(({ id }) => id === message.messageId)
    const threadId = String(command.threadId)
    if (command.type === 'thread.message.edit-and-resend' && !heldChanges.has(threadId)) {
      heldChanges.set(threadId, [])
      clock.after(EDIT_DELAY_MS, () => {
        const changes = heldChanges.get(threadId) ?? []
        heldChanges.delete(threadId)
        for (const sendNow of changes) sendNow()
      })
    }
    return service.requestHandler(DISPATCH_COMMAND_REQUEST_TAG)!(
      {
        ...command,
        commandId: randomUUID(),
        ...(isKnown && { message: { ...message, messageId: randomUUID() } }),
      },
      caller,
    )
  })

  for (const tag of ['automation.create', 'pages.mutate'])
    requests.set(tag, (payload, caller) =>
      service.requestHandler(tag)!({ ...payload, requestId: randomUUID() }, caller),
    )

  const usedIds = new Set<unknown>()
  for (const tag of ['todo.create', 'tarnbotRoom.send'])
    requests.set(tag, (payload, caller) => {
      const id = payload.requestId ?? payload.id
      if (usedIds.has(id)) throw new RequestError('This id is already in use.', { code: 'message_conflict' })
      const response = service.requestHandler(tag)!(payload, caller)
      usedIds.add(id)
      return response
    })
  requests.set('pages.versions', (payload, caller) => {
    const { page } = workspace.space.getPage(readTextField(payload, 'pageId'))
    return service.requestHandler('pages.versions')!({ beforeRevision: page.revision, ...payload }, caller)
  })
  for (const [tag, name, emptyFields] of [
    ['automation.list', 'definitions', { watch: null }],
    ['todo.list', 'todos', { projectId: null, dueDate: null }],
  ] as const)
    requests.set(tag, async (payload, caller) => {
      const response = asJsonObjectOrEmpty(await service.requestHandler(tag)!(payload, caller))
      return { ...response, [name]: (response[name] as object[]).map(item => ({ ...emptyFields, ...item })) }
    })

  return {
    ...service,
    streamHandler: tag => streams.get(tag) ?? service.streamHandler(tag),
    requestHandler: tag => requests.get(tag) ?? service.requestHandler(tag),
  }
}

/** Adds a task that the desktop itself manages, with an unread run. */
function addSystemTask(automations: AutomationStore): void {
  const [task] = automations.current.definitions
  const [run] = automations.current.runs
  if (!task || !run) return
  const id = 'task-system'
  const watch = { mode: 'on-change', sources: [{ type: 'project-events' as const }] }
  const definition = { ...task, id, schedule: { type: 'manual' }, nextRunAt: null, watch }
  automations.record({ type: 'definition-upserted', definition })
  automations.record({
    type: 'run-upserted',
    run: { ...run, id: 'run-system', automationId: id, result: { unread: true } },
  })
}

/** Adds copies of a project and its chat. */
function addProjectOfNewKind(workspace: DesktopWorkspace): void {
  const [project] = workspace.projects.current
  const [thread] = workspace.allThreads()
  if (!project || !thread) return
  const id = 'project-new-kind'
  workspace.saveProject({ ...project, id, kind: 'new-kind' })
  workspace.addThread({ ...thread, id: 'thread-new-kind', projectId: id, title: 'Hidden chat' })
}

const snapshotOf = ({ current: thread, sequence }: ThreadStore): ThreadSnapshot => ({
  thread,
  snapshotSequence: sequence,
})

function toPlainItem(item: unknown): unknown {
  const { snapshot, event, events } = item as {
    snapshot?: ThreadSnapshot
    event?: JsonObject
    events?: JsonObject[]
  }
  return {
    ...(item as object),
    ...(snapshot && { snapshot: withoutGenerations(snapshot) }),
    ...(event && { event: toPlainEvent(event) }),
    ...(events && { events: events.map(toPlainEvent) }),
  }
}

const withoutGenerations = ({ thread, ...rest }: ThreadSnapshot) => ({
  ...rest,
  thread: { ...thread, activities: thread.activities.map(toPlainActivity) },
})

function toPlainEvent(event: JsonObject): JsonObject {
  const { activity, dispatchOrigin: _, ...payload } = asJsonObjectOrEmpty(event.payload)
  return { ...event, payload: activity ? { activity: toPlainActivity(activity as ThreadActivity) } : payload }
}

function toPlainActivity(activity: ThreadActivity): ThreadActivity {
  const { lifecycleGeneration, ...payload } = activity.payload
  return lifecycleGeneration === undefined ? activity : { ...activity, payload }
}
