// What a phone can do with projects and threads: every command type, applied to the workspace and its agents.
import { randomUUID } from 'node:crypto'
import { isDeepStrictEqual } from 'node:util'
import type { Agents } from '../agent/agents.ts'
import type { Decision } from '../agent/turn.ts'
import type { Area, CommandAnswer } from '../service/area.ts'
import { type Fields, fieldsOf, list, oneOf, optionalText, text } from '../service/fields.ts'
import { Refusal } from '../service/refusal.ts'
import { emptyThread } from '../workspace/emptyThread.ts'
import {
  type AppMention,
  type AttachmentRef,
  type DesktopProject,
  type ModelSelection,
  RUNTIME_MODES,
  type Thread,
  type ThreadSummary,
} from '../workspace/records.ts'
import type { KeptThread, Workspace } from '../workspace/workspace.ts'
import type { Attachments } from './attachments.ts'

const interactionModes = ['default', 'plan'] as const
const projectKinds = ['project', 'chat', 'group'] as const

const RUN = ['modelSelection', 'runtimeMode', 'interactionMode']
const PLACE = ['projectId', 'title', 'branch', 'worktreePath', 'sidechatSourceThreadId']
const ANSWERED = ['requestId', 'lifecycleGeneration']

/** What each command may carry, beside what all do. Anything else would have no effect, and is refused. */
const FIELDS: Readonly<Record<string, readonly string[]>> = {
  'project.create': ['projectId', 'kind', 'title', 'workspaceRoot', 'createWorkspaceRootIfMissing'],
  'project.meta.update': ['projectId', 'kind', 'title'],
  'thread.create': [...RUN, ...PLACE],
  'thread.fork.create': [...RUN, ...PLACE, 'sourceThreadId', 'envMode', 'throughMessageId'],
  'thread.meta.update': ['title', 'modelSelection'],
  'thread.runtime-mode.set': ['runtimeMode'],
  'thread.interaction-mode.set': ['interactionMode'],
  'thread.turn.start': [...RUN, 'message', 'dispatchMode'],
  'thread.message.edit-and-resend': [...RUN, 'messageId', 'text'],
  'thread.turn.interrupt': ['requestedBy'],
  'thread.task.stop': ['taskId'],
  'thread.approval.respond': [...ANSWERED, 'decision'],
  'thread.user-input.respond': [...ANSWERED, 'answers'],
  'sidebar-section.thread.place': [
    'sectionId',
    'destination',
    'beforeThreadId',
    'sectionCreatedAt',
    'expectedSidebarOrderRevision',
  ],
}

function expectKnown(type: string, command: Fields): void {
  const known = ['type', 'commandId', 'createdAt', 'threadId', ...(FIELDS[type] ?? [])]
  const strange = Object.keys(command).find(name => command[name] !== undefined && !known.includes(name))
  if (strange) throw new Refusal(`This desktop doesn’t support "${strange}".`)
}

/** Whether agents can reach what a message mentions. */
type Reaches = (mentioned: { name: string; server: string }) => boolean

export function threadCommands(...given: Parameters<typeof commandsOn>): Area {
  const strict = Object.entries(commandsOn(...given)).map(([type, answer]): [string, CommandAnswer] => [
    type,
    (command, caller) => {
      expectKnown(type, command)
      return answer(command, caller)
    },
  ])
  return { commands: Object.fromEntries(strict) }
}

function commandsOn(
  workspace: Workspace,
  agents: Agents,
  uploads: Attachments,
  plain: boolean,
  reaches: Reaches,
): Record<string, CommandAnswer> {
  const threadOf = (command: Fields): KeptThread => {
    const id = text(command, 'threadId')
    const kept = workspace.thread(id)
    if (!kept) throw new Refusal(`There is no thread ${id}.`, { code: 'NOT_FOUND' })
    return kept
  }
  /** By the sender's clock, which may be another one. */
  const sentAt = (command: Fields): string => {
    const createdAt = optionalText(command, 'createdAt') ?? workspace.at()
    if (Number.isNaN(Date.parse(createdAt))) throw new Refusal('"createdAt" must be a time.')
    return createdAt
  }
  const update = (kept: KeptThread, change: Partial<ThreadSummary>) => {
    if (
      Object.entries(change).every(([name, value]) =>
        isDeepStrictEqual(value, kept.now[name as keyof Thread]),
      )
    )
      return
    kept.record({ type: 'thread.meta-updated', payload: { ...change, updatedAt: workspace.at() } })
  }
  const copyOf = (command: Fields) => {
    const path = optionalText(command, 'worktreePath')
    return path ? workspace.folder(path) : null
  }
  const newThread = (command: Fields, project: DesktopProject): Thread => ({
    ...emptyThread({
      id: text(command, 'threadId'),
      projectId: project.id,
      title: text(command, 'title'),
      modelSelection: modelOf(command),
      at: sentAt(command),
    }),
    ...settings(command),
    branch: optionalText(command, 'branch') ?? null,
    worktreePath: copyOf(command),
    sidechatSourceThreadId: optionalText(command, 'sidechatSourceThreadId') ?? null,
  })
  const projectOf = (command: Fields): DesktopProject => {
    const id = text(command, 'projectId')
    const project = workspace.project(id)
    if (!project) throw new Refusal(`There is no project ${id}.`, { code: 'NOT_FOUND' })
    return project
  }
  const add = (thread: Thread) => {
    if (workspace.thread(thread.id)) throw new Refusal(`The thread ${thread.id} already exists.`)
    workspace.addThread(thread)
  }

  return {
    'project.create'(command) {
      const { disk } = workspace
      const workspaceRoot = disk.shown(disk.real(text(command, 'workspaceRoot')))
      const used = workspace.projects.now.find(project => project.workspaceRoot === workspaceRoot)
      if (used) {
        // Phones read the other project's id out of exactly these words.
        throw new Refusal(
          `Orchestration command invariant failed (project.create): Project '${used.id}' already uses workspace root '${workspaceRoot}'.`,
        )
      }
      if (command.createWorkspaceRootIfMissing === true) disk.makeFolder(workspaceRoot)
      if (!disk.isFolder(workspaceRoot)) throw new Refusal(`There is no folder ${workspaceRoot}.`)
      const at = workspace.at()
      const project: DesktopProject = {
        id: text(command, 'projectId'),
        title: text(command, 'title'),
        workspaceRoot,
        kind: oneOf(command, 'kind', projectKinds) ?? 'project',
        isPinned: false,
        createdAt: at,
        updatedAt: at,
      }
      workspace.putProject(project)
    },
    'project.meta.update'(command) {
      const title = optionalText(command, 'title')
      const kind = oneOf(command, 'kind', projectKinds)
      const changed = { ...(title && { title }), ...(kind && { kind }), updatedAt: workspace.at() }
      workspace.putProject({ ...projectOf(command), ...changed })
    },
    'thread.create': command => add(newThread(command, projectOf(command))),
    'thread.fork.create'(command) {
      const sourceId = text(command, 'sourceThreadId')
      const source = workspace.thread(sourceId)?.now
      if (!source) throw new Refusal(`There is no thread ${sourceId}.`, { code: 'NOT_FOUND' })
      const through = optionalText(command, 'throughMessageId')
      const place = oneOf(command, 'envMode', ['worktree', 'local'])
      if (place && (place === 'worktree') !== Boolean(command.worktreePath)) {
        throw new Refusal(`"worktreePath" doesn't match "envMode".`)
      }
      add({ ...newThread(command, projectOf(command)), ...historyOf(source, through) })
    },
    'thread.meta.update'(command) {
      const title = command.title === undefined ? undefined : written(command, 'title')
      const modelSelection = command.modelSelection ? modelOf(command) : undefined
      update(threadOf(command), { ...(title && { title }), ...(modelSelection && { modelSelection }) })
    },
    'thread.runtime-mode.set'(command) {
      const kept = threadOf(command)
      update(kept, { runtimeMode: settings(command, kept.now).runtimeMode })
    },
    'thread.interaction-mode.set'(command) {
      const kept = threadOf(command)
      update(kept, { interactionMode: settings(command, kept.now).interactionMode })
    },
    'thread.archive'(command) {
      const kept = threadOf(command)
      agents.interrupt(kept.now.id)
      update(kept, { archivedAt: workspace.at() })
    },
    'thread.delete'(command) {
      const { id } = threadOf(command).now
      agents.interrupt(id)
      workspace.removeThread(id)
    },
    'thread.turn.start'(command) {
      const kept = threadOf(command)
      const message = fieldsOf(command.message)
      const id = text(message, 'messageId')
      // The same message under a new command id is still the same message.
      if (kept.now.messages.some(each => each.id === id)) return
      update(kept, settings(command, kept.now))
      oneOf(message, 'role', ['user'])
      const mentions = list(message, 'mentions').map(each => mentioned(reaches, each))
      const attachments = list(message, 'attachments').map(each => uploaded(uploads, each))
      agents.send(
        kept,
        {
          id,
          text: text(message, 'text'),
          attachments,
          createdAt: sentAt(command),
          ...(mentions.length && { mentions }),
        },
        command.dispatchMode === 'steer',
      )
    },
    async 'thread.message.edit-and-resend'(command) {
      const kept = threadOf(command)
      const messageId = text(command, 'messageId')
      const edited = kept.now.messages.find(message => message.id === messageId && message.role === 'user')
      if (!edited) throw new Refusal('This message is no longer there.', { code: 'NOT_FOUND' })
      const words = written(command, 'text')
      agents.interrupt(kept.now.id)
      await agents.quiet(kept.now.id)
      // It may have been deleted while its agent came to rest.
      threadOf(command)
      kept.record({ type: 'thread.rewound', payload: { toMessageId: messageId, at: workspace.at() } })
      update(kept, settings(command, kept.now))
      const { attachments, mentions } = edited
      const id = plain ? messageId : randomUUID()
      const again = { id, text: words, attachments, ...(mentions && { mentions }) }
      agents.send(kept, { ...again, createdAt: sentAt(command) }, false)
    },
    'thread.turn.interrupt': command => agents.interrupt(threadOf(command).now.id),
    'thread.task.stop': command => agents.stopTask(threadOf(command).now.id, text(command, 'taskId')),
    'thread.approval.respond'(command) {
      const decisions: readonly Decision[] = ['accept', 'acceptForSession', 'decline']
      const decision = oneOf(command, 'decision', decisions) ?? 'decline'
      answer(agents, threadOf(command), command, decision)
    },
    'thread.user-input.respond'(command) {
      answer(agents, threadOf(command), command, fieldsOf(command.answers))
    },
    'sidebar-section.thread.place'(command) {
      const key = `thread:${threadOf(command).now.id}`
      const { items, revision } = workspace.sidebar.now
      const expected = command.expectedSidebarOrderRevision
      if (expected !== undefined && expected !== revision) {
        throw new Refusal('The sidebar has changed in the meantime.', { code: 'CONFLICT', retryable: false })
      }
      // This desktop has no sections, and puts what is pinned last.
      for (const name of ['sectionId', 'beforeThreadId', 'sectionCreatedAt']) {
        if (optionalText(command, name) !== undefined)
          throw new Refusal(`This desktop doesn’t support "${name}".`)
      }
      const others = items.filter(item => item.key !== key)
      const placed = oneOf(command, 'destination', ['pinned', 'default']) === 'pinned'
      const sortOrder = Math.max(0, ...others.map(item => item.sortOrder + 1))
      workspace.sidebar.record({
        items: placed
          ? [...others, { itemType: 'thread', key, destination: 'pinned', sectionId: null, sortOrder }]
          : others,
        revision: revision + 1,
      })
    },
  }
}

function written(command: Fields, name: string): string {
  const words = text(command, name)
  if (!words.trim()) throw new Refusal(`"${name}" is empty.`)
  return words
}

function answer(agents: Agents, kept: KeptThread, command: Fields, reply: unknown): void {
  const requestId = text(command, 'requestId')
  const pending = kept.now.pendingInteractions.find(each => each.requestId === requestId)
  const generation = optionalText(command, 'lifecycleGeneration')
  const current = pending && (!generation || generation === pending.lifecycleGeneration)
  if (!current || !agents.answer(kept.now.id, requestId, reply)) {
    throw new Refusal('This request is no longer open.', { code: 'NOT_PENDING' })
  }
}

function settings(command: Fields, held?: Thread) {
  return {
    modelSelection: command.modelSelection || !held ? modelOf(command) : held.modelSelection,
    runtimeMode: oneOf(command, 'runtimeMode', RUNTIME_MODES) ?? held?.runtimeMode ?? 'approval-required',
    interactionMode:
      oneOf(command, 'interactionMode', interactionModes) ?? held?.interactionMode ?? 'default',
  }
}

function modelOf(command: Fields): ModelSelection {
  const selection = fieldsOf(command.modelSelection)
  const instanceId = optionalText(selection, 'instanceId')
  return {
    provider: text(selection, 'provider'),
    ...(instanceId && { instanceId }),
    model: text(selection, 'model'),
    ...(selection.options !== undefined && { options: fieldsOf(selection.options) }),
  }
}

/** As it was taken: a message can't refer to a file that isn't here, nor give it another name. */
function uploaded(uploads: Attachments, value: unknown): AttachmentRef {
  const id = text(fieldsOf(value), 'id')
  const known = uploads.now.find(each => each.id === id)
  if (!known) throw new Refusal(`There is no attachment ${id}.`, { code: 'NOT_FOUND' })
  if (!isDeepStrictEqual(known, value)) throw new Refusal(`The attachment ${id} is a different file.`)
  return known
}

function mentioned(reaches: Reaches, value: unknown): AppMention {
  const [name, path] = [text(fieldsOf(value), 'name'), text(fieldsOf(value), 'path')]
  const server = /^connector:\/\/([a-z][a-z0-9_]*)$/.exec(path)?.[1]
  if (!server || !reaches({ name, server })) throw new Refusal(`${name} is not connected on this computer.`)
  return { name, path }
}

/** What a fork takes along: everything up to and including the given message, or all of it. */
function historyOf(source: Thread, throughMessageId?: string): Partial<Thread> {
  const index = source.messages.findIndex(message => message.id === throughMessageId)
  if (throughMessageId && index < 0)
    throw new Refusal('This message is no longer there.', { code: 'NOT_FOUND' })
  const messages = index < 0 ? source.messages : source.messages.slice(0, index + 1)
  const next = index < 0 ? undefined : source.messages[index + 1]
  const activities = source.activities.filter(each => !next || each.createdAt < next.createdAt)
  return {
    messages: messages.map(message => ({ ...message, streaming: false })),
    activities,
    latestUserMessageAt: messages.findLast(message => message.role === 'user')?.createdAt ?? null,
  }
}
