// What screens can ask of the computer's automations and to-dos. Lists that follow every change are in `live`
// (`tasks`, `todos`); what is changed here shows there as soon as the computer confirmed it.

import type { AutomationTask, TaskSchedule, TaskWatch } from '@tarn/shared/automations/task'
import { onlyVisible } from '@/i18n/visibleText'
import type { Computer } from '../adapter/computer'
import type { FeatureModule } from '../adapter/featureModule'
import { modelName } from '../adapter/rows'
import { stopKey, stopsOf } from '../adapter/stops'
import { unavailable } from '../adapter/unavailable'
import { harnessOf } from '../agentProviders'
import type { Done } from '../link/ask'
import { deliveryAfter } from '../link/failures'
import { automationRun, automationTask, todo } from '../live/taskShapes'
import { isRunActive, type TarnbotScope } from '../live/tasks'
import type { ModelPick } from '../models/modelChoices'
import { flag, id, list, nullable, number, optional, or, record, type Shaped, text } from '../shapes/shapes'
import { agentSummaries } from '../tarnbots/summaries'

/** Where tasks run. */
export interface TaskTarget {
  id: string
  name: string
  kind: 'project' | 'tarnbot' | 'hub'
  /** A new task can run there. Hubs, and agents that were archived, keep those that they have. */
  offered: boolean
  /** Why its tasks wait, until it is resumed or brought back. */
  rests: 'paused' | 'archived' | null
}

export interface TaskSaveInput {
  /** Absent for a new task. */
  id?: string
  projectId: string
  name: string
  prompt: string
  schedule: TaskSchedule
  /** Null takes it away; left out, it stays as it is. */
  watch?: TaskWatch | null
  enabled: boolean
  runtimeMode: string
  worktreeMode: string
  acknowledgedRisks: string[]
  /** Left out, a task keeps its own and a new one has the project's. */
  model?: ModelPick
}

/** A task as lists of the phone name its agent and model. */
export type ListedTask = AutomationTask & { harness: string; modelName: string }

const usage = record({
  runs: or(number, 0),
  skipped: or(number, 0),
  costUsd: or(number, 0),
  costEstimated: or(flag, false),
})
export type AutomationUsage = Shaped<typeof usage>

/** A scheduled task of an agent's own command-line tool. */
const externalTask = record({
  externalId: id,
  name: or(text, ''),
  source: or(text, ''),
  scheduleHint: nullable(text),
  sourcePath: or(text, ''),
})
export type ExternalCliTask = Shaped<typeof externalTask>

const changedRun = record({ run: automationRun })

/** A short loss of the link may heal. Later nobody expects a task to begin any more, and the user is asked again. */
const SOON = { leavesWithinMs: 5000 } as const

async function saved(computer: Computer, asked: Promise<AutomationTask>): Promise<AutomationTask> {
  const definition = await asked
  computer.live.tasks.apply({ type: 'definition-upserted', definition })
  return definition
}

async function runSaved(computer: Computer, tag: string, payload: object, options?: { once: boolean }) {
  const { run } = await computer.make(tag, payload, changedRun, options)
  computer.live.tasks.apply({ type: 'run-upserted', run })
  return run
}

export const automationsModule = {
  methods: {
    // ---- To-dos

    'todos.list': async (computer: Computer) => ({ todos: await computer.live.todos.read() }),

    /** The same command id makes the same to-do. */
    async 'todos.add'(
      computer: Computer,
      { title, projectId }: { title: string; projectId?: string },
      commandId: string,
    ) {
      const wanted = { id: commandId, title: onlyVisible(title).trim(), ...(projectId && { projectId }) }
      const made = await computer.make('todo.create', wanted, todo)
      computer.live.todos.apply({ type: 'todo-upserted', todo: made })
      return made
    },

    async 'todos.update'(computer: Computer, changes: { id: string; completed?: boolean }) {
      const changed = await computer.make('todo.update', changes, todo)
      computer.live.todos.apply({ type: 'todo-upserted', todo: changed })
      return changed
    },

    async 'todos.delete'(computer: Computer, { id: todoId }: { id: string }): Promise<Done> {
      await computer.tell('todo.delete', { id: todoId })
      computer.live.todos.apply({ type: 'todo-deleted', todoId })
      return {}
    },

    // ---- Automations

    async 'automations.list'(computer: Computer) {
      const { tasks, runs } = await computer.live.tasks.read()
      const listed = tasks.map(
        (task): ListedTask => ({
          ...task,
          harness: harnessOf(task.modelSelection.provider),
          modelName: modelName(computer, task.modelSelection),
        }),
      )
      return { tasks: listed, runs }
    },

    async 'automations.targets'(computer: Computer): Promise<{ targets: TaskTarget[] }> {
      await computer.live.whenShellReady()
      const projects = [...computer.live.projects.values()]
      // Tarnbots and hubs look the same among the projects.
      const { summaries } = projects.some(({ kind }) => kind === 'group')
        ? await computer.ask('projectAgent.listSummaries', {}, agentSummaries)
        : { summaries: [] }
      const agents = new Map(summaries.map(summary => [summary.projectId, summary]))
      const targets = projects.flatMap(({ id, title: name, kind = 'project' }): TaskTarget[] => {
        if (kind === 'project') return [{ id, name, kind, offered: true, rests: null }]
        const agent = agents.get(id)
        if (kind !== 'group' || !agent) return []
        const isTarnbot = agent.agentKind === 'tarnbot'
        const rests = agent.archivedAt ? 'archived' : agent.pausedAt ? 'paused' : null
        const offered = isTarnbot && rests !== 'archived'
        return [{ id, name, kind: isTarnbot ? 'tarnbot' : 'hub', offered, rests }]
      })
      return { targets: targets.sort((a, b) => a.name.localeCompare(b.name)) }
    },

    async 'automations.tarnbot'(
      computer: Computer,
      { tarnbotId }: { tarnbotId: string },
    ): Promise<TarnbotScope> {
      const { summaries } = await computer.ask('projectAgent.listSummaries', {}, agentSummaries)
      const own = summaries.find(({ projectId }) => projectId === tarnbotId)
      return {
        projectId: tarnbotId,
        coordinatorThreadId: own?.coordinatorThreadId ?? null,
        memberThreadIds: own?.memberThreadIds ?? [],
      }
    },

    /** The same command id makes the same new task. */
    async 'automations.save'(
      computer: Computer,
      { id: taskId, model, ...input }: TaskSaveInput,
      commandId: string,
    ): Promise<AutomationTask> {
      const fields = { ...input, prompt: onlyVisible(input.prompt) }
      await computer.live.whenShellReady()
      const project = computer.live.projects.get(fields.projectId)
      if (!project) throw unavailable()
      const choice = () => ({ modelSelection: computer.choices.selectionFor(model ?? {}, project) })
      if (taskId) {
        const changes = { id: taskId, ...fields, ...(model && choice()) }
        return saved(computer, computer.make('automation.update', changes, automationTask))
      }
      const wanted = {
        ...fields,
        ...choice(),
        interactionMode: 'default',
        mode: 'standalone',
        requestId: commandId,
      }
      return saved(computer, computer.make('automation.create', wanted, automationTask))
    },

    'automations.setEnabled': (
      computer: Computer,
      { id: taskId, enabled }: { id: string; enabled: boolean },
    ) =>
      saved(
        computer,
        computer.make('automation.update', { id: taskId, enabled: enabled === true }, automationTask, SOON),
      ),

    async 'automations.delete'(computer: Computer, { id: automationId }: { id: string }): Promise<Done> {
      await computer.tell('automation.delete', { id: automationId })
      computer.live.tasks.apply({ type: 'definition-deleted', automationId })
      return {}
    },

    /** The answer is the run as it began: what was told of it meanwhile is newer. */
    async 'automations.runNow'(computer: Computer, { id: automationId }: { id: string }) {
      const { tasks } = computer.live
      const { runs: before } = tasks.snapshot().known ? tasks.snapshot().state : await tasks.read()
      // The computer runs it as often as it is asked to.
      const found = async () => {
        const { runs } = await tasks.read()
        const run = runs.find(
          ({ id: runId, automationId: of, trigger }) =>
            of === automationId && trigger.type === 'manual' && !before.some(({ id }) => id === runId),
        )
        return run ? { run } : null
      }
      const { run } = await computer.make('automation.runNow', { automationId }, changedRun, {
        ...SOON,
        found,
      })
      if (!tasks.snapshot().state.runs.some(({ id: runId }) => runId === run.id))
        tasks.apply({ type: 'run-upserted', run })
      return run
    },

    /** Resolves once the computer has confirmed it, however long that takes. */
    'automations.cancelRun': (computer: Computer, { runId }: { runId: string }) =>
      stopsOf(computer).press(stopKey('run', runId), computer.phone.clock.now(), async () => {
        try {
          await runSaved(computer, 'automation.cancelRun', { runId }, { once: true })
        } catch (failure) {
          const run = computer.live.tasks.snapshot().state.runs.find(each => each.id === runId)
          // It ended by itself, and the computer refuses to stop it.
          if (deliveryAfter(failure) !== 'refused' || (run && isRunActive(run))) throw failure
        }
      }),

    'automations.markRunRead': (computer: Computer, { runId, unread }: { runId: string; unread?: boolean }) =>
      runSaved(computer, 'automation.markRunRead', { runId, unread: unread === true }),

    'automations.archiveRun': (
      computer: Computer,
      { runId, archived }: { runId: string; archived?: boolean },
    ) => runSaved(computer, 'automation.archiveRun', { runId, archived: archived !== false }),

    async 'automations.memory'(computer: Computer, { id: automationId }: { id: string }) {
      const shape = or(record({ content: or(text, '') }), { content: '' })
      return { memory: (await computer.ask('automation.getMemory', { automationId }, shape)).content }
    },

    /** Whatever is not plainly a refusal accepts. */
    async 'automations.resolveProposal'(
      computer: Computer,
      { id: automationId, accept }: { id: string; accept?: boolean },
    ) {
      const resolution = accept === false ? 'dismissed' : 'accepted'
      const shape = record({ definition: automationTask })
      const found = async () => {
        const { tasks } = await computer.live.tasks.read()
        const definition = tasks.find(({ id }) => id === automationId)
        return definition && definition.proposalState !== 'pending' ? { definition } : null
      }
      const decision = { automationId, resolution }
      const asked = computer.make('automation.resolveProposal', decision, shape, { ...SOON, found })
      return saved(
        computer,
        asked.then(({ definition }) => definition),
      )
    },

    'automations.usage': (
      computer: Computer,
      { id: automationId, days = 7 }: { id: string; days?: number },
    ) => computer.ask('automation.getUsage', { automationId, days }, usage),

    'automations.discoverExternal': (computer: Computer) =>
      computer.ask('automation.discoverExternal', {}, record({ unimported: or(list(externalTask), []) })),

    async 'automations.importExternal'(
      computer: Computer,
      { externalIds, projectId }: { externalIds?: string[]; projectId?: string },
    ) {
      const imported = await computer.make(
        'automation.importExternal',
        { ...(Array.isArray(externalIds) && { externalIds }), ...(projectId && { projectId }) },
        record({ imported: or(list(record({ id: optional(id) })), []) }),
      )
      await computer.live.tasks.read().catch(() => {})
      return imported
    },
  },
} satisfies FeatureModule
