// Tarnbots and hubs: what phones can see and change of the agents that have a project of their own.
import { mkdirSync, readdirSync, statSync } from 'node:fs'
import path from 'node:path'
import { DoneOnce } from '../companions/once.ts'
import { isAtWork, type ProjectAgents } from '../companions/projectAgents.ts'
import {
  type AgentDocument,
  emptyAgent,
  INSTRUCTIONS,
  type ProjectAgent,
  type WorkerRouting,
} from '../companions/records.ts'
import type { Memory } from '../keep.ts'
import type { Area, RequestAnswer } from '../service/area.ts'
import { type Fields, fieldsOf, oneOf, optionalFlag, optionalText, text } from '../service/fields.ts'
import { Refusal } from '../service/refusal.ts'
import { type ModelSelection, RUNTIME_MODES, type Thread } from '../workspace/records.ts'
import type { KeptAutomations } from './automations.ts'

const LONGEST_NAME = 160
const LONGEST_INSTRUCTIONS = 16_000
/** What an agent is told before anybody speaks to it. */
const INSTRUCTION_TOKENS = 6400

/** All that "projectAgent.configure" may name. */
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

export function projectAgentsArea(agents: ProjectAgents, memory: Memory, automations: KeptAutomations): Area {
  const { workspace } = agents
  const { disk } = workspace
  const done = new DoneOnce(memory, 'done-for-agents', 'This request id belongs to another request.')
  const once = (tag: string, answer: (payload: Fields) => unknown): Record<string, RequestAnswer> => ({
    [tag]: payload => done.answer(tag, payload, () => answer(payload)),
  })
  const agentOf = (payload: Fields) => agents.get(text(payload, 'projectId'))
  const projectOf = (payload: Fields, name = 'projectId') => {
    const project = workspace.project(text(payload, name))
    if (!project) throw new Refusal('There is no such project.', { code: 'NOT_FOUND' })
    return project
  }
  const libraryOf = ({ projectId }: ProjectAgent) => `${workspace.project(projectId)!.workspaceRoot}/library`

  const statusOf = ({ pausedAt, coordinatorThreadId }: ProjectAgent) => {
    if (pausedAt) return 'paused'
    const chat = workspace.thread(coordinatorThreadId)?.now
    return chat && isAtWork(chat) ? 'running' : 'idle'
  }

  const summaryOf = (agent: ProjectAgent) => {
    const workers = agents.workersOf(agent)
    const chat = workspace.thread(agent.coordinatorThreadId)?.now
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
      'projectAgent.listSummaries': () => ({ summaries: agents.kept.now.map(summaryOf) }),
      'projectAgent.getOverview'(payload) {
        const project = projectOf(payload)
        const agent = agents.find(project.id)
        if (!agent) return { config: null, coordinatorStatus: 'stopped', workers: [] }
        const { documents: _, linkedProjectIds: __, workerThreadIds: ___, ...config } = agent
        const workers = agents.workersOf(agent).map(worker => {
          const isDone = !isAtWork(worker) && worker.latestTurn
          const said = worker.messages?.findLast(({ role }) => role === 'assistant')?.text ?? ''
          return {
            threadId: worker.id,
            title: worker.title,
            needsYou: Boolean(worker.hasPendingApprovals || worker.hasPendingUserInput),
            settledAt: isAtWork(worker) ? null : (worker.latestTurn?.completedAt ?? worker.createdAt),
            ...(isDone && { settleOutcome: isDone.state, resultSummary: said.slice(0, 200) }),
            createdAt: worker.createdAt,
            updatedAt: worker.updatedAt,
          }
        })
        return {
          config,
          coordinatorStatus: statusOf(agent),
          workers,
          linkedProjectIds: agent.linkedProjectIds,
          contextUsage: {
            threads: [workspace.thread(agent.coordinatorThreadId)?.now, ...agents.workersOf(agent)].flatMap(
              thread => (thread ? usageOf(thread) : []),
            ),
          },
        }
      },

      ...once('projectAgent.configure', payload => {
        const strange = Object.keys(payload).find(name => !CONFIG_FIELDS.has(name))
        if (strange) throw new Refusal(`This desktop doesn’t support "${strange}".`)
        const project = projectOf(payload)
        if (project.kind !== 'group') throw new Refusal('Only a group project has an agent of its own.')
        const before = agents.find(project.id)
        const { expectedRevision = before?.revision } = payload
        if (expectedRevision !== before?.revision)
          throw new Refusal('The agent was changed in the meantime.', { code: 'CONFLICT' })
        const named = configFrom(payload)
        const agentKind = oneOf(payload, 'agentKind', ['tarnbot', 'hub']) ?? before?.agentKind
        const instructions = optionalText(payload, 'importedInstructions')?.trim() ?? ''
        if (instructions.length > LONGEST_INSTRUCTIONS) throw new Refusal('The instructions are too long.')
        if (before) {
          if (agentKind !== before.agentKind) throw new Refusal('An agent’s kind can’t be changed.')
          if (instructions) throw new Refusal('To change an agent’s instructions, edit its document.')
          agents.put({ ...before, ...named, revision: before.revision + 1 })
          return {}
        }
        const { coordinatorName, coordinatorModelSelection } = named
        if (!agentKind || !coordinatorName || !coordinatorModelSelection)
          throw new Refusal('A new agent needs a kind, a name and a model.')
        if (agentKind === 'tarnbot' && !instructions) throw new Refusal('A new Tarnbot needs instructions.')
        disk.makeFolder(`${project.workspaceRoot}/library`)
        agents.put({
          ...emptyAgent,
          ...named,
          agentKind,
          coordinatorName,
          coordinatorModelSelection,
          projectId: project.id,
          coordinatorThreadId: agents.beginChat(project.id, coordinatorName, coordinatorModelSelection),
          documents: [
            { logicalPath: INSTRUCTIONS, content: instructions, revision: 1, updatedAt: workspace.at() },
          ],
        })
        return {}
      }),

      ...once('projectAgent.linkProject', payload => {
        const { projectId, linkedProjectIds } = agentOf(payload)
        const linked = projectOf(payload, 'linkedProjectId')
        if (linked.kind !== 'project') throw new Refusal('An agent can only work in ordinary projects.')
        agents.change(projectId, { linkedProjectIds: [...new Set([...linkedProjectIds, linked.id])] })
        return {}
      }),
      ...once('projectAgent.unlinkProject', payload => {
        const { projectId, linkedProjectIds } = agentOf(payload)
        const linkedId = text(payload, 'linkedProjectId')
        agents.change(projectId, { linkedProjectIds: linkedProjectIds.filter(id => id !== linkedId) })
        return {}
      }),

      // Whatever ran is over; the chat stays, and what is said in it next begins a new session.
      ...once('projectAgent.restartCoordinator', payload => {
        agents.stopEverything(agentOf(payload).projectId)
        return {}
      }),
      ...once('projectAgent.pause', payload => {
        const { projectId } = agentOf(payload)
        agents.stopEverything(projectId)
        agents.change(projectId, { pausedAt: workspace.at() })
        return {}
      }),
      ...once('projectAgent.resume', payload => {
        agents.change(agentOf(payload).projectId, { pausedAt: null })
        return {}
      }),
      ...once('projectAgent.archive', payload => {
        const { projectId } = agentOf(payload)
        agents.stopEverything(projectId)
        agents.change(projectId, { archivedAt: workspace.at() })
        return {}
      }),
      ...once('projectAgent.unarchive', payload => {
        agents.change(agentOf(payload).projectId, { archivedAt: null })
        return {}
      }),
      ...once('projectAgent.delete', payload => {
        const project = projectOf(payload)
        if (project.kind !== 'group') throw new Refusal('This project has no agent of its own.')
        if (text(payload, 'confirmName') !== project.title) throw new Refusal('The name doesn’t match.')
        const isEmpty = !agents.find(project.id) && agents.threadsOf(project.id).length === 0
        if (optionalFlag(payload, 'requireEmpty') && !isEmpty) throw new Refusal('The project is in use.')
        agents.remove(project.id)
        for (const { id, projectId } of automations.now.definitions) {
          if (projectId === project.id) automations.record({ type: 'definition-deleted', automationId: id })
        }
        return {}
      }),

      // ---- What it keeps

      'projectAgent.readDocument'(payload) {
        const { content, revision, updatedAt } = documentOf(agentOf(payload), logicalPathOf(payload))
        return { document: { content, revision, updatedAt }, head: { revision, updatedAt } }
      },
      ...once('projectAgent.writeDocument', payload => {
        const { projectId, documents } = agentOf(payload)
        const logicalPath = logicalPathOf(payload)
        const place = documents.findIndex(each => each.logicalPath === logicalPath)
        const held = documents[place]?.revision ?? 0
        if (payload.expectedRevision !== held)
          throw new Refusal('The document was changed in the meantime.', { code: 'CONFLICT' })
        const revision = held + 1
        const updatedAt = workspace.at()
        const document = { logicalPath, content: text(payload, 'content'), revision, updatedAt }
        agents.change(projectId, {
          documents: place < 0 ? [...documents, document] : documents.with(place, document),
        })
        return { head: { revision, updatedAt } }
      }),
      'projectAgent.listDocuments': payload => ({
        documents: agentOf(payload).documents.map(({ content: _, ...document }) => document),
      }),
      'projectAgent.library.list'(payload) {
        const root = libraryOf(agentOf(payload))
        const folder = path.posix.join(root, optionalText(payload, 'relativePath') ?? '')
        if (folder !== root && !folder.startsWith(`${root}/`))
          throw new Refusal('This folder is outside the library.', { code: 'FORBIDDEN' })
        const real = disk.real(folder)
        mkdirSync(disk.real(root), { recursive: true })
        if (!disk.isFolder(folder)) throw new Refusal('There is no such folder.', { code: 'NOT_FOUND' })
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
        const { projectId, revision } = agentOf(payload)
        subscriber.send({ type: 'snapshot', projectId, revision })
        return agents.follow(projectId, () => subscriber.send({ type: 'changed', projectId }))
      },
    },
  }
}

/** Four letters make about one token, and each reply is written with all that was said before it. */
function usageOf({ id: threadId, title, messages = [] }: Thread) {
  let said = 0
  let inputTokens = 0
  let outputTokens = 0
  for (const { role, text } of messages) {
    const tokens = Math.ceil(text.length / 4)
    if (role === 'assistant') {
      inputTokens += INSTRUCTION_TOKENS + said
      outputTokens += tokens
    }
    said += tokens
  }
  return { threadId, title, inputTokens, outputTokens, totalTokens: inputTokens + outputTokens }
}

function documentOf({ documents }: ProjectAgent, logicalPath: string): AgentDocument {
  const document = documents.find(each => each.logicalPath === logicalPath)
  if (!document) throw new Refusal(`There is no document ${logicalPath}.`, { code: 'NOT_FOUND' })
  return document
}

function logicalPathOf(payload: Fields): string {
  const logicalPath = text(payload, 'logicalPath')
  if (!logicalPath || logicalPath.startsWith('/') || logicalPath.split('/').includes('..'))
    throw new Refusal('This isn’t the path of a document.')
  return logicalPath
}

/** What is named has its effect; what is left out stays. */
function configFrom(payload: Fields): Partial<ProjectAgent> {
  const name = optionalText(payload, 'coordinatorName')?.trim()
  if (name !== undefined && (!name || name.length > LONGEST_NAME))
    throw new Refusal('A name has 1 to 160 characters.')
  const goal = optionalText(payload, 'goal')
  const userLocale = oneOf(payload, 'userLocale', ['en', 'zh-CN'])
  const records = ['coordinatorProviderOptions', 'limits'] as const
  const flags = ['autoMemoryEnabled', 'captureEnabled', 'libraryPushOnChange'] as const
  return {
    ...(name && { coordinatorName: name }),
    ...(payload.coordinatorModelSelection !== undefined && {
      coordinatorModelSelection: modelFrom(payload.coordinatorModelSelection),
    }),
    ...(payload.workerRouting !== undefined && { workerRouting: workersFrom(payload.workerRouting) }),
    ...(payload.coordinatorIcon !== undefined && {
      coordinatorIcon: optionalText(payload, 'coordinatorIcon') ?? null,
    }),
    ...(payload.coordinatorColor !== undefined && {
      coordinatorColor: optionalText(payload, 'coordinatorColor') ?? null,
    }),
    ...(goal !== undefined && { goal }),
    ...(userLocale && { userLocale }),
    ...Object.fromEntries(
      records.flatMap(field => (payload[field] === undefined ? [] : [[field, fieldsOf(payload[field])]])),
    ),
    ...Object.fromEntries(
      flags.flatMap(field => {
        const value = optionalFlag(payload, field)
        return value === undefined ? [] : [[field, value]]
      }),
    ),
  }
}

function workersFrom(value: unknown): WorkerRouting {
  const routing = fieldsOf(value)
  const runtimeMode = oneOf(routing, 'runtimeMode', RUNTIME_MODES)
  return {
    environment: oneOf(routing, 'environment', ['local']) ?? 'local',
    ...(routing.modelSelection !== undefined && { modelSelection: modelFrom(routing.modelSelection) }),
    ...(runtimeMode && { runtimeMode }),
  }
}

function modelFrom(value: unknown): ModelSelection {
  const selection = fieldsOf(value)
  const instanceId = optionalText(selection, 'instanceId')
  return {
    provider: text(selection, 'provider'),
    ...(instanceId && { instanceId }),
    model: text(selection, 'model'),
    ...(selection.options !== undefined && { options: fieldsOf(selection.options) }),
  }
}
