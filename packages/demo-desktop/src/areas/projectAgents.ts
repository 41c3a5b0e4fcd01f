// Requests with which phones list and change Tarnbots and hubs. Both are agents that have their own project.
import { mkdirSync, readdirSync, statSync } from 'node:fs'
import path from 'node:path'
import { isThreadRunning, type ProjectAgentRegistry } from '../companions/projectAgentRegistry.ts'
import {
  AGENT_INSTRUCTIONS_PATH,
  type AgentKnowledgeDocument,
  newProjectAgentDefaults,
  type ProjectAgent,
  type WorkerAgentSettings,
} from '../companions/projectAgentState.ts'
import { RequestDeduplicator } from '../companions/requestDeduplicator.ts'
import type { DesktopStateStorage } from '../desktopStateStorage.ts'
import type { ApiEndpoints, RequestHandler } from '../service/endpoints.ts'
import {
  asJsonObjectOrEmpty,
  type JsonObject,
  readOptionalBooleanField,
  readOptionalChoiceField,
  readOptionalTextField,
  readTextField,
} from '../service/fields.ts'
import { RequestError } from '../service/requestError.ts'
import { AGENT_PERMISSION_MODES, type ModelSelection, type Thread } from '../workspace/workspaceTypes.ts'
import type { AutomationStore } from './automations.ts'

/**
 * Answers requests about agents from one registry and the workspace behind it. A handler reads and
 * checks its fields and looks up the agent or project before it changes anything. Requests that
 * change an agent are wrapped in `idempotent`; those that only read it are plain handlers.
 * Configuration and documents also have revision numbers, so a phone that sends an outdated one
 * gets a CONFLICT error instead of overwriting newer data. The subscription only says that an
 * agent changed, so the phone has to request the new state itself.
 */
const MAX_NAME_LENGTH = 160
/**
 * Compared with the trimmed text, in UTF-16 units, so most emoji count as two or more.
 */
const MAX_INSTRUCTIONS_LENGTH = 16_000
/** Estimated size of the instructions that an agent gets before the first message. */
const SYSTEM_PROMPT_TOKENS = 6400

/** All fields that "projectAgent.configure" accepts. */
const CONFIG_FIELDS: ReadonlySet<string> = new Set([
  'agentKind',
  'requestId',
  'projectId',
  'expectedRevision',
  'coordinatorName',
  'coordinatorModelSelection',
  'coordinatorProviderOptions',
  'workerRouting',
  'limits',
  'importedInstructions',
  'goal',
  'coordinatorIcon',
  'coordinatorColor',
  'autoMemoryEnabled',
  'captureEnabled',
  'libraryPushOnChange',
  'userLocale',
])

export function projectAgentEndpoints(
  projectAgents: ProjectAgentRegistry,
  storage: DesktopStateStorage,
  automations: AutomationStore,
): ApiEndpoints {
  const { workspace } = projectAgents
  const { disk } = workspace
  // Shared by all handlers that `idempotent` creates, which is why each call also passes its tag.
  const requestDeduplicator = new RequestDeduplicator(
    storage,
    'done-for-agents',
    'This request id belongs to another request.',
  )
  /** Creates a handler that runs a repeated request only once. */
  const idempotent = (
    tag: string,
    handler: (payload: JsonObject) => unknown,
  ): Record<string, RequestHandler> => ({
    // Returns an object with a single entry, so that the result can be spread into `requests`
    // below. The handler is passed as a function because the deduplicator decides whether it runs.
    [tag]: payload => requestDeduplicator.runOnce(tag, payload, () => handler(payload)),
  })
  // Callers destructure the result without a check, so they depend on `get` never returning an
  // empty value.
  const requestedAgent = (payload: JsonObject) => projectAgents.get(readTextField(payload, 'projectId'))
  // The field name is a parameter because linking looks up a second project, from
  // `linkedProjectId`.
  const requestedProject = (payload: JsonObject, name = 'projectId') => {
    const project = workspace.findProject(readTextField(payload, name))
    if (!project) throw new RequestError('There is no such project.', { code: 'NOT_FOUND' })
    return project
  }
  // Requires that the agent's project still exists. Deleting removes the project and the agent
  // together.
  const libraryFolderOf = ({ projectId }: ProjectAgent) =>
    `${workspace.findProject(projectId)!.workspaceRoot}/library`

  // A pause takes precedence over running work. A chat that can't be found counts as idle.
  const statusOf = ({ pausedAt, coordinatorThreadId }: ProjectAgent) => {
    if (pausedAt) return 'paused'
    const chat = workspace.findThreadStore(coordinatorThreadId)?.current
    return chat && isThreadRunning(chat) ? 'running' : 'idle'
  }

  // Builds the short form of an agent for the list. Status and workers are looked up on each call
  // and not stored with the agent.
  const summaryOf = (agent: ProjectAgent) => {
    const workers = projectAgents.workerThreadsOf(agent)
    const chat = workspace.findThreadStore(agent.coordinatorThreadId)?.current
    // Threads that wait for an approval or an answer from the user. The agent's own chat comes
    // first, if it exists, followed by the workers.
    const waiting = [...(chat ? [chat] : []), ...workers].filter(
      ({ hasPendingApprovals, hasPendingUserInput }) => hasPendingApprovals || hasPendingUserInput,
    )
    return {
      agentKind: agent.agentKind,
      projectId: agent.projectId,
      configured: true,
      coordinatorName: agent.coordinatorName,
      coordinatorThreadId: agent.coordinatorThreadId,
      coordinatorIcon: agent.coordinatorIcon,
      coordinatorColor: agent.coordinatorColor,
      coordinatorStatus: statusOf(agent),
      pausedAt: agent.pausedAt,
      archivedAt: agent.archivedAt,
      revision: agent.revision,
      memberThreadIds: workers.map(({ id }) => id),
      needsYouThreadIds: waiting.map(({ id }) => id),
      linkedProjectIds: agent.linkedProjectIds,
    }
  }

  return {
    requests: {
      'projectAgent.listSummaries': () => ({ summaries: projectAgents.store.current.map(summaryOf) }),
      'projectAgent.getOverview'(payload) {
        const project = requestedProject(payload)
        // Uses `find` instead of `requestedAgent`, because a project without an agent is a normal
        // case here and gets an empty overview. An unknown project is still an error.
        const agent = projectAgents.find(project.id)
        if (!agent) return { config: null, coordinatorStatus: 'stopped', workers: [] }
        // Leaves out the documents, which have requests of their own, and the two id lists, which
        // the reply covers with `workers` and `linkedProjectIds`.
        const { documents: _, linkedProjectIds: __, workerThreadIds: ___, ...config } = agent
        const workers = projectAgents.workerThreadsOf(agent).map(worker => {
          // False while the worker runs, and empty if it never had a turn. Spreading such a value
          // adds no fields, so the outcome and summary appear only after a finished turn.
          const finishedTurn = !isThreadRunning(worker) && worker.latestTurn
          // The summary below takes the first 200 characters of this reply. It spreads the text
          // into code points first, so that the cut can't split an emoji's surrogate pair.
          const lastReply = worker.messages?.findLast(({ role }) => role === 'assistant')?.text ?? ''
          return {
            threadId: worker.id,
            title: worker.title,
            needsYou: Boolean(worker.hasPendingApprovals || worker.hasPendingUserInput),
            settledAt: isThreadRunning(worker) ? null : (worker.latestTurn?.completedAt ?? worker.createdAt),
            ...(finishedTurn && {
              settleOutcome: finishedTurn.state,
              resultSummary: [...lastReply].slice(0, 200).join(''),
            }),
            createdAt: worker.createdAt,
            updatedAt: worker.updatedAt,
          }
        })
        // The usage list starts with the agent's own chat, and `flatMap` drops it if it doesn't
        // exist.
        return {
          config,
          coordinatorStatus: statusOf(agent),
          workers,
          linkedProjectIds: agent.linkedProjectIds,
          contextUsage: {
            threads: [
              workspace.findThreadStore(agent.coordinatorThreadId)?.current,
              ...projectAgents.workerThreadsOf(agent),
            ].flatMap(thread => (thread ? estimateTokenUsage(thread) : [])),
          },
        }
      },

      ...idempotent('projectAgent.configure', payload => {
        // An unknown field is an error and isn't ignored, so the phone can't believe that a
        // setting was saved. A new setting has to be added to `CONFIG_FIELDS` and to `readConfig`.
        const unknownField = Object.keys(payload).find(name => !CONFIG_FIELDS.has(name))
        if (unknownField) throw new RequestError(`This desktop doesn’t support "${unknownField}".`)
        const project = requestedProject(payload)
        if (project.kind !== 'group') throw new RequestError('Only a group project has an agent of its own.')
        const before = projectAgents.find(project.id)
        // Without an expected revision, the check passes. If the agent is at revision 3, a request
        // that expects 2 is a conflict. For a project without an agent, any sent revision is a
        // conflict.
        const { expectedRevision = before?.revision } = payload
        if (expectedRevision !== before?.revision)
          throw new RequestError('The agent was changed in the meantime.', { code: 'CONFLICT' })
        const config = readConfig(payload)
        // A request that changes an existing agent may omit the kind, which then stays the same.
        const agentKind =
          readOptionalChoiceField(payload, 'agentKind', ['tarnbot', 'hub']) ?? before?.agentKind
        // Text that consists only of spaces counts as no instructions.
        const instructions = readOptionalTextField(payload, 'importedInstructions')?.trim() ?? ''
        if (instructions.length > MAX_INSTRUCTIONS_LENGTH)
          throw new RequestError('The instructions are too long.')
        if (before) {
          if (agentKind !== before.agentKind) throw new RequestError('An agent’s kind can’t be changed.')
          if (instructions) throw new RequestError('To change an agent’s instructions, edit its document.')
          // The order of the spreads matters: `config` has only the fields that were sent, so the
          // others keep their values from `before`. Revision 3 becomes 4.
          projectAgents.save({ ...before, ...config, revision: before.revision + 1 })
          return {}
        }
        const { coordinatorName, coordinatorModelSelection } = config
        // From here on, the agent is new, so fields that are optional for a change are required.
        if (!agentKind || !coordinatorName || !coordinatorModelSelection)
          throw new RequestError('A new agent needs a kind, a name and a model.')
        // A hub may start without instructions. It still gets the document below, with empty
        // content.
        if (agentKind === 'tarnbot' && !instructions)
          throw new RequestError('A new Tarnbot needs instructions.')
        disk.createFolder(`${project.workspaceRoot}/library`)
        // Later entries win, so the defaults apply only where the request has no value.
        // `createChat` runs while this object is built, after all checks, so a rejected request
        // leaves no chat behind.
        projectAgents.save({
          ...newProjectAgentDefaults,
          ...config,
          agentKind,
          coordinatorName,
          coordinatorModelSelection,
          projectId: project.id,
          coordinatorThreadId: projectAgents.createChat(
            project.id,
            coordinatorName,
            coordinatorModelSelection,
          ),
          documents: [
            {
              logicalPath: AGENT_INSTRUCTIONS_PATH,
              content: instructions,
              revision: 1,
              updatedAt: workspace.currentIsoTime(),
            },
          ],
        })
        return {}
      }),

      ...idempotent('projectAgent.linkProject', payload => {
        const { projectId, linkedProjectIds } = requestedAgent(payload)
        const linked = requestedProject(payload, 'linkedProjectId')
        if (linked.kind !== 'project') throw new RequestError('An agent can only work in ordinary projects.')
        // The set keeps ids unique: linking `b` to an agent with `a` and `b` changes nothing.
        projectAgents.update(projectId, { linkedProjectIds: [...new Set([...linkedProjectIds, linked.id])] })
        return {}
      }),
      ...idempotent('projectAgent.unlinkProject', payload => {
        const { projectId, linkedProjectIds } = requestedAgent(payload)
        // The id isn't looked up, so a link to a project that no longer exists can be removed too.
        // An id that isn't linked leaves the list as it is.
        const linkedId = readTextField(payload, 'linkedProjectId')
        projectAgents.update(projectId, { linkedProjectIds: linkedProjectIds.filter(id => id !== linkedId) })
        return {}
      }),

      // Stops all running work. The chat stays, and its next message starts a new session.
      ...idempotent('projectAgent.restartCoordinator', payload => {
        projectAgents.interruptProjectThreads(requestedAgent(payload).projectId)
        return {}
      }),
      ...idempotent('projectAgent.pause', payload => {
        const { projectId } = requestedAgent(payload)
        projectAgents.interruptProjectThreads(projectId)
        // From this moment, `statusOf` reports the agent as paused, whatever its chat does.
        projectAgents.update(projectId, { pausedAt: workspace.currentIsoTime() })
        return {}
      }),
      ...idempotent('projectAgent.resume', payload => {
        // Only removes the mark. This handler doesn't restart the work that the pause interrupted.
        projectAgents.update(requestedAgent(payload).projectId, { pausedAt: null })
        return {}
      }),
      ...idempotent('projectAgent.archive', payload => {
        const { projectId } = requestedAgent(payload)
        projectAgents.interruptProjectThreads(projectId)
        // Kept apart from `pausedAt`, so an agent that was paused before is still paused after it
        // leaves the archive.
        projectAgents.update(projectId, { archivedAt: workspace.currentIsoTime() })
        return {}
      }),
      ...idempotent('projectAgent.unarchive', payload => {
        projectAgents.update(requestedAgent(payload).projectId, { archivedAt: null })
        return {}
      }),
      ...idempotent('projectAgent.delete', payload => {
        // Looks up the project and not the agent, so a group that never got an agent can be
        // deleted too.
        const project = requestedProject(payload)
        if (project.kind !== 'group') throw new RequestError('This project has no agent of its own.')
        // The title has to match exactly, including upper and lower case.
        if (readTextField(payload, 'confirmName') !== project.title)
          throw new RequestError('The name doesn’t match.')
        // Empty means that the project has neither an agent nor threads. This matters only if the
        // request sets `requireEmpty`.
        const isEmpty =
          !projectAgents.find(project.id) && projectAgents.threadsOfProject(project.id).length === 0
        if (readOptionalBooleanField(payload, 'requireEmpty') && !isEmpty)
          throw new RequestError('The project is in use.')
        projectAgents.deleteProjectAndAgent(project.id)
        // Automations are in a separate store, so those of the deleted project are removed here,
        // with one event for each.
        for (const { id, projectId } of automations.current.definitions) {
          if (projectId === project.id) automations.record({ type: 'definition-deleted', automationId: id })
        }
        return {}
      }),

      // ---- Documents and library

      'projectAgent.readDocument'(payload) {
        const { content, revision, updatedAt } = findDocument(
          requestedAgent(payload),
          readLogicalPath(payload),
        )
        return { document: { content, revision, updatedAt }, head: { revision, updatedAt } }
      },
      ...idempotent('projectAgent.writeDocument', payload => {
        const { projectId, documents } = requestedAgent(payload)
        const logicalPath = readLogicalPath(payload)
        // For a new path the index is -1, so the lookup below finds nothing and the current
        // revision is 0.
        const index = documents.findIndex(each => each.logicalPath === logicalPath)
        const currentRevision = documents[index]?.revision ?? 0
        // Unlike in `projectAgent.configure`, the expected revision is required. A new document is
        // written with 0 and gets revision 1; a request that expects 0 for an existing document is
        // a conflict.
        if (payload.expectedRevision !== currentRevision)
          throw new RequestError('The document was changed in the meantime.', { code: 'CONFLICT' })
        const revision = currentRevision + 1
        const updatedAt = workspace.currentIsoTime()
        const document = { logicalPath, content: readTextField(payload, 'content'), revision, updatedAt }
        // `with` returns a copy in which the document keeps its position, so the stored array
        // isn't modified.
        projectAgents.update(projectId, {
          documents: index < 0 ? [...documents, document] : documents.with(index, document),
        })
        return { head: { revision, updatedAt } }
      }),
      'projectAgent.listDocuments': payload => ({
        documents: requestedAgent(payload).documents.map(({ content: _, ...document }) => document),
      }),
      'projectAgent.library.list'(payload) {
        const root = libraryFolderOf(requestedAgent(payload))
        // `join` resolves `..` before the check. `docs/../..` leads to the project folder and is
        // rejected, while `docs/..` is the library itself.
        const folder = path.posix.join(root, readOptionalTextField(payload, 'relativePath') ?? '')
        // The added slash keeps out neighbors such as `library2`.
        if (folder !== root && !folder.startsWith(`${root}/`))
          throw new RequestError('This folder is outside the library.', { code: 'FORBIDDEN' })
        const real = disk.toRealPath(folder)
        // Creates a missing library, so that its list is empty and not an error. A missing
        // subfolder isn't created and ends in the error below.
        mkdirSync(disk.toRealPath(root), { recursive: true })
        if (!disk.isFolder(folder)) throw new RequestError('There is no such folder.', { code: 'NOT_FOUND' })
        // An entry read from the folder has a name and a kind but no size or time, so each one
        // needs its own `statSync`. `relativePath` starts at the library and not at the listed
        // folder, as in `docs/a.md`, so it can be sent back to open a subfolder.
        const entries = readdirSync(real, { withFileTypes: true }).map(entry => {
          const { size, mtime } = statSync(path.join(real, entry.name))
          return {
            name: entry.name,
            relativePath: path.posix.relative(root, `${folder}/${entry.name}`),
            kind: entry.isDirectory() ? 'directory' : 'file',
            sizeBytes: entry.isDirectory() ? 0 : size,
            modifiedAt: mtime.toISOString(),
          }
        })
        return { root, entries }
      },
    },
    streams: {
      'projectAgent.subscribe'(payload, subscriber) {
        // The snapshot is sent before subscribing, so it precedes any change event. It contains
        // the revision, which the change events don't.
        const { projectId, revision } = requestedAgent(payload)
        subscriber.send({ type: 'snapshot', projectId, revision })
        return projectAgents.subscribe(projectId, () => subscriber.send({ type: 'changed', projectId }))
      },
    },
  }
}

/**
 * Estimates the tokens that a chat has used. A token has about four characters, and the input of each reply includes
 * all earlier messages.
 */
function estimateTokenUsage({ id: threadId, title, messages = [] }: Thread) {
  // With messages of 40, 80, 4 and 8 characters, starting with the user and alternating, the
  // tokens are 10, 20, 1 and 2. The replies have inputs of 6400 + 10 and 6400 + 31, so the input
  // is 12,841, the output 22 and the total 12,863.
  let contextTokens = 0
  let inputTokens = 0
  let outputTokens = 0
  for (const { role, text } of messages) {
    const tokens = Math.ceil(text.length / 4)
    // Must come before the message is added to the context, because a reply isn't part of its own
    // input.
    if (role === 'assistant') {
      inputTokens += SYSTEM_PROMPT_TOKENS + contextTokens
      outputTokens += tokens
    }
    contextTokens += tokens
  }
  return { threadId, title, inputTokens, outputTokens, totalTokens: inputTokens + outputTokens }
}

/**
 * Compares paths as plain text, so `a/b.md` and `a//b.md` are different documents.
 */
function findDocument({ documents }: ProjectAgent, logicalPath: string): AgentKnowledgeDocument {
  const document = documents.find(each => each.logicalPath === logicalPath)
  if (!document) throw new RequestError(`There is no document ${logicalPath}.`, { code: 'NOT_FOUND' })
  return document
}

/**
 * Only whole `..` segments are rejected: `notes/../a.md` fails, but `a..b.md` is accepted. The
 * path is returned unchanged.
 */
function readLogicalPath(payload: JsonObject): string {
  const logicalPath = readTextField(payload, 'logicalPath')
  if (!logicalPath || logicalPath.startsWith('/') || logicalPath.split('/').includes('..'))
    throw new RequestError('This isn’t the path of a document.')
  return logicalPath
}

/** Returns only fields that the request contains, so that all others keep their values. */
function readConfig(payload: JsonObject): Partial<ProjectAgent> {
  // Undefined means that the name wasn't sent, which is fine here. A name that is empty after
  // trimming is an error.
  const name = readOptionalTextField(payload, 'coordinatorName')?.trim()
  if (name !== undefined && (!name || name.length > MAX_NAME_LENGTH))
    throw new RequestError('A name has 1 to 160 characters.')
  const goal = readOptionalTextField(payload, 'goal')
  const userLocale = readOptionalChoiceField(payload, 'userLocale', ['en', 'zh-CN'])
  const records = ['coordinatorProviderOptions', 'limits'] as const
  const flags = ['autoMemoryEnabled', 'captureEnabled', 'libraryPushOnChange'] as const
  // A field that wasn't sent must be missing from the result, not undefined. Otherwise, the spread
  // in `projectAgent.configure` would overwrite the stored value. Spreading false or undefined
  // adds no field.
  return {
    ...(name && { coordinatorName: name }),
    ...(payload.coordinatorModelSelection !== undefined && {
      coordinatorModelSelection: readModelSelection(payload.coordinatorModelSelection),
    }),
    ...(payload.workerRouting !== undefined && { workerRouting: readWorkerRouting(payload.workerRouting) }),
    ...(payload.coordinatorIcon !== undefined && {
      coordinatorIcon: readOptionalTextField(payload, 'coordinatorIcon') ?? null,
    }),
    ...(payload.coordinatorColor !== undefined && {
      coordinatorColor: readOptionalTextField(payload, 'coordinatorColor') ?? null,
    }),
    ...(goal !== undefined && { goal }),
    ...(userLocale && { userLocale }),
    ...Object.fromEntries(
      records.flatMap(field =>
        payload[field] === undefined ? [] : [[field, asJsonObjectOrEmpty(payload[field])]],
      ),
    ),
    ...Object.fromEntries(
      flags.flatMap(field => {
        // False is a real value that turns a setting off, so the check is for undefined.
        const value = readOptionalBooleanField(payload, field)
        return value === undefined ? [] : [[field, value]]
      }),
    ),
  }
}

/**
 * The result replaces the stored routing as a whole. A request that sends only `runtimeMode`
 * therefore drops an earlier model selection.
 */
function readWorkerRouting(value: unknown): WorkerAgentSettings {
  const routing = asJsonObjectOrEmpty(value)
  const runtimeMode = readOptionalChoiceField(routing, 'runtimeMode', AGENT_PERMISSION_MODES)
  return {
    environment: readOptionalChoiceField(routing, 'environment', ['local']) ?? 'local',
    ...(routing.modelSelection !== undefined && {
      modelSelection: readModelSelection(routing.modelSelection),
    }),
    ...(runtimeMode && { runtimeMode }),
  }
}

/**
 * Used for the agent's own chat and for its workers. Optional parts are left out if they weren't
 * sent.
 */
function readModelSelection(value: unknown): ModelSelection {
  const selection = asJsonObjectOrEmpty(value)
  const instanceId = readOptionalTextField(selection, 'instanceId')
  return {
    provider: readTextField(selection, 'provider'),
    ...(instanceId && { instanceId }),
    model: readTextField(selection, 'model'),
    ...(selection.options !== undefined && { options: asJsonObjectOrEmpty(selection.options) }),
  }
}
