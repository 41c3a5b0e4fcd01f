// What screens can ask of the computer's automations and to-dos. Lists that follow every change are in `live`
// (`tasks`, `todos`); what is changed here shows there as soon as the computer confirmed it.

import type { AutomationRun, AutomationTask, TaskSchedule, TaskWatch } from '@tarn/shared/automations/task'
import type { Todo } from '@tarn/shared/automations/todo'
import { onlyVisible } from '@/i18n/visibleText'
import { expectAsSeen, expectNothingNew, JUST_BEFORE } from '../adapter/asSeen'
import type { Computer } from '../adapter/computer'
import { expectOffered } from '../adapter/expectOffered'
import type { FeatureModule } from '../adapter/featureModule'
import { modelName } from '../adapter/rows'
import { afterStops, stopKey, stopsOf } from '../adapter/stops'
import { harnessOf, providerOf } from '../agentProviders'
import { type AskOptions, type Done, done, doneIf, type JustBefore } from '../link/ask'
import { deliveryAfter, ifUnsupported, ProjectGone } from '../link/failures'
import { automationRun, automationTask, todo } from '../live/taskShapes'
import { isRunActive, type TarnbotScope, type TaskSnapshot } from '../live/tasks'
import { type ModelPick, overHeld } from '../models/modelChoices'
import {
  asItCame,
  flag,
  id,
  list,
  nullable,
  number,
  optional,
  or,
  record,
  type Shaped,
  text,
} from '../shapes/shapes'
import { holds } from '../structuralEqual'
import { agentNow } from '../tarnbots/agentList'
import { agentSummaries } from '../tarnbots/summaries'
import { timeOf } from '../tools/payload'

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

interface TaskFields {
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
  /** When a new one was asked for first, if it may be there. */
  askedAt?: number
}

/** A new task, or what changes of one that is there and was `seen`. */
export type TaskSaveInput =
  | (TaskFields & { id?: undefined; seen?: undefined })
  | (Partial<TaskFields> & { id: string; seen?: AutomationTask })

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
const discovered = record({ unimported: or(list(externalTask), []) })

const changedRun = record({ run: automationRun })

/** These show what the computer confirmed at once. */
const showTodo = (computer: Computer, ask: () => Promise<Todo>): Promise<Todo> =>
  computer.live.todos.change(ask, changed => ({ type: 'todo-upserted', todo: changed }))
const showTask = (computer: Computer, ask: () => Promise<AutomationTask>): Promise<AutomationTask> =>
  computer.live.tasks.change(ask, definition => ({ type: 'definition-upserted', definition }))

const showRun = async (
  computer: Computer,
  ask: () => Promise<{ run: AutomationRun }>,
): Promise<AutomationRun> =>
  (await computer.live.tasks.change(ask, ({ run }) => ({ type: 'run-upserted', run }))).run

/** The task as it is by now, once it is as wished. */
async function taskThat(
  { live }: Computer,
  taskId: string,
  isAsWished: (task: AutomationTask) => boolean,
): Promise<AutomationTask | null> {
  const { tasks } = await live.tasks.read()
  return tasks.find(task => task.id === taskId && isAsWished(task)) ?? null
}

/** What is to be done. Whether it is, and who is at it, changes while agents work. */
const contentOf = ({ title, projectId, priority, dueDate }: Todo) => [title, projectId, priority, dueDate]

/** All that decides what a task does, when and where. */
const orderOf = (task: AutomationTask | undefined) =>
  task && [
    ...[task.name, task.prompt, task.schedule, task.watch, task.projectId],
    ...[task.modelSelection, task.runtimeMode, task.worktreeMode],
  ]

const orderIn = ({ tasks }: TaskSnapshot, taskId: string) => orderOf(tasks.find(({ id }) => id === taskId))

/** The tasks that were there when another one like them was asked for first. Whoever asks again means none of these. */
const others = new Set<string>()

/** It runs by itself, and an agent may have written another order just now. Screens show at once what is read here. */
async function expectTask(
  computer: Computer,
  seen: AutomationTask | undefined,
  options: JustBefore = JUST_BEFORE,
): Promise<void> {
  if (seen) expectAsSeen(orderOf(seen), orderIn(await computer.live.tasks.read(options), seen.id))
}

const changeTask = (
  computer: Computer,
  changes: { id: string } & Partial<AutomationTask>,
  seen: AutomationTask | undefined,
  options?: AskOptions,
) => {
  const look = () => taskThat(computer, changes.id, task => holds(asItCame(task), asItCame(changes)))
  const expectSeen = seen && ((now: JustBefore) => expectTask(computer, seen, now))
  return showTask(computer, () =>
    computer.replace('automation.update', changes, automationTask, look, expectSeen ?? null, options),
  )
}

/** A run that is marked, put away or stopped. `look` is null for whoever looks himself. */
function changeRun(
  computer: Computer,
  tag: 'automation.markRunRead' | 'automation.archiveRun' | 'automation.cancelRun',
  change: { runId: string; unread?: boolean; archived?: boolean },
  isAsWished: ((run: AutomationRun) => boolean) | null,
): Promise<AutomationRun> {
  const { tasks } = computer.live
  const look = async () => {
    const { runs } = await tasks.read()
    const run = runs.find(({ id }) => id === change.runId)
    return run && isAsWished?.(run) ? { run } : null
  }
  return showRun(computer, () => computer.set(tag, change, changedRun, isAsWished && look))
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
      return showTodo(computer, () => computer.make('todo.create', wanted, todo))
    },

    'todos.update': (computer: Computer, change: { id: string; completed: boolean }) =>
      showTodo(computer, () =>
        computer.set('todo.update', change, todo, async () => {
          const todos = await computer.live.todos.read()
          return (
            todos.find(({ id, completedAt }) => id === change.id && !!completedAt === change.completed) ??
            null
          )
        }),
      ),

    'todos.delete': (computer: Computer, { id: todoId, seen }: { id: string; seen: Todo }): Promise<Done> => {
      const { todos } = computer.live
      const look = async () => doneIf(!(await todos.read()).some(({ id }) => id === todoId))
      return todos.change(
        () =>
          computer.replace('todo.delete', { id: todoId }, done, look, async now => {
            const there = (await todos.read(now)).find(({ id }) => id === todoId)
            expectNothingNew(contentOf(seen), there && contentOf(there))
          }),
        () => ({
          type: 'todo-deleted',
          todoId,
        }),
      )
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
        ? await computer
            .ask('projectAgent.listSummaries', {}, agentSummaries)
            .catch(ifUnsupported({ summaries: [] }))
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
      const own = await agentNow(computer, tarnbotId)
      return {
        projectId: tarnbotId,
        coordinatorThreadId: own?.coordinatorThreadId ?? null,
        memberThreadIds: own?.memberThreadIds ?? [],
      }
    },

    async 'automations.save'(
      computer: Computer,
      { id: taskId, model, seen, isWanted, askedAt, ...input }: TaskSaveInput & Pick<AskOptions, 'isWanted'>,
      commandId: string,
    ): Promise<AutomationTask> {
      const { prompt, projectId } = input
      const fields = { ...input, ...(prompt !== undefined && { prompt: onlyVisible(prompt) }) }
      await computer.live.whenShellReady()
      const before = computer.live.tasks.snapshot().state.tasks.find(({ id }) => id === taskId)
      const project = computer.live.projects.get(projectId ?? before?.projectId ?? '')
      const choice = async () => {
        if (!project) throw new ProjectGone()
        const held = before?.modelSelection
        const isOwn =
          held && typeof model?.harness === 'string' && providerOf(model.harness) === held.provider
        const account =
          isOwn && computer.choices.accountWith(String(model.model), held.provider, held.instanceId)
        const pick = { ...(account && { providerAccountId: account }), ...model }
        const modelSelection = computer.choices.selectionFor(pick, project)
        await expectOffered(computer, modelSelection, pick)
        return { modelSelection: overHeld(held, modelSelection) }
      }
      if (taskId) {
        const changes = { id: taskId, ...fields, ...(model && (await choice())) }
        // It gets other rights only with the order that the user agreed to.
        return changeTask(computer, changes, seen, { isWanted })
      }
      const wanted = {
        ...fields,
        ...(await choice()),
        interactionMode: 'default',
        mode: 'standalone',
        requestId: commandId,
      }
      // The rest may have been changed at the computer since.
      const order = { projectId, name: wanted.name, prompt: wanted.prompt }
      const alike = ({ tasks }: TaskSnapshot) => tasks.filter(task => holds(task, order))
      if (askedAt === undefined)
        for (const { id } of alike(computer.live.tasks.snapshot().state)) others.add(id)
      const look = async (since: number, options: AskOptions) => {
        const isMade = ({ id, createdAt }: AutomationTask) => timeOf(createdAt) > since && !others.has(id)
        return alike(await computer.live.tasks.read(options)).find(isMade) ?? null
      }
      return showTask(computer, () =>
        computer.make('automation.create', wanted, automationTask, { isWanted, askedAt, look }),
      )
    },

    /** Switching it off waits for no look at it. */
    'automations.setEnabled': (
      computer: Computer,
      { id: taskId, enabled, seen }: { id: string; enabled: boolean; seen?: AutomationTask },
    ) => changeTask(computer, { id: taskId, enabled: enabled === true }, enabled ? seen : undefined),

    'automations.delete': (
      computer: Computer,
      { id: automationId, seen }: { id: string; seen: AutomationTask },
    ): Promise<Done> => {
      const { tasks } = computer.live
      const look = async () => doneIf(!(await tasks.read()).tasks.some(({ id }) => id === automationId))
      return tasks.change(
        () =>
          computer.replace('automation.delete', { id: automationId }, done, look, async now =>
            expectNothingNew(orderOf(seen), orderIn(await tasks.now(now), automationId)),
          ),
        () => ({
          type: 'definition-deleted',
          automationId,
        }),
      )
    },

    /** The computer runs it as often as it is asked to. */
    async 'automations.runNow'(
      computer: Computer,
      { id: automationId, seen }: { id: string; seen?: AutomationTask },
    ): Promise<AutomationRun> {
      await afterStops(computer)
      await expectTask(computer, seen)
      const { tasks } = computer.live
      const { runs: before } = tasks.snapshot().known ? tasks.snapshot().state : await tasks.read()
      const look = async () => {
        const { runs } = await tasks.read()
        const run = runs.find(
          ({ id: runId, automationId: of, trigger }) =>
            of === automationId && trigger.type === 'manual' && !before.some(({ id }) => id === runId),
        )
        return run ? { run } : null
      }
      return showRun(computer, () => computer.set('automation.runNow', { automationId }, changedRun, look))
    },

    /** Resolves once the computer has confirmed it, however long that takes. */
    'automations.cancelRun': (computer: Computer, { runId }: { runId: string }) =>
      stopsOf(computer).press(stopKey('run', runId), computer.phone.clock.now(), async () => {
        try {
          await changeRun(computer, 'automation.cancelRun', { runId }, null)
        } catch (failure) {
          const run = computer.live.tasks.snapshot().state.runs.find(each => each.id === runId)
          // It ended by itself, and the computer refuses to stop it.
          if (deliveryAfter(failure) !== 'refused' || (run && isRunActive(run))) throw failure
        }
      }),

    'automations.markRunRead': (
      computer: Computer,
      { runId, unread = false }: { runId: string; unread?: boolean },
    ) =>
      changeRun(
        computer,
        'automation.markRunRead',
        { runId, unread },
        ({ result }) => (result?.unread ?? false) === unread,
      ),

    'automations.archiveRun': (
      computer: Computer,
      { runId, archived = true }: { runId: string; archived?: boolean },
    ) =>
      changeRun(
        computer,
        'automation.archiveRun',
        { runId, archived },
        ({ result }) => !!result?.archivedAt === archived,
      ),

    async 'automations.memory'(computer: Computer, { id: automationId }: { id: string }) {
      const shape = or(record({ content: or(text, '') }), { content: '' })
      return { memory: (await computer.ask('automation.getMemory', { automationId }, shape)).content }
    },

    /** Whatever is not plainly a refusal accepts. */
    async 'automations.resolveProposal'(
      computer: Computer,
      { id: automationId, accept, seen }: { id: string; accept?: boolean; seen?: AutomationTask },
    ) {
      if (accept !== false) await expectTask(computer, seen)
      const resolution = accept === false ? 'dismissed' : 'accepted'
      const shape = record({ definition: automationTask })
      const look = async () => {
        const definition = await taskThat(computer, automationId, task => task.proposalState !== 'pending')
        return definition && { definition }
      }
      return showTask(computer, async () => {
        const decision = { automationId, resolution }
        return (await computer.set('automation.resolveProposal', decision, shape, look)).definition
      })
    },

    'automations.usage': (
      computer: Computer,
      { id: automationId, days = 7 }: { id: string; days?: number },
    ) => computer.ask('automation.getUsage', { automationId, days }, usage),

    'automations.discoverExternal': (computer: Computer) =>
      computer.ask('automation.discoverExternal', {}, discovered),

    async 'automations.importExternal'(
      computer: Computer,
      { seen, projectId }: { seen: readonly ExternalCliTask[]; projectId?: string },
    ) {
      const externalIds = seen.map(({ externalId }) => externalId)
      const { unimported } = await computer.ask('automation.discoverExternal', {}, discovered, JUST_BEFORE)
      expectAsSeen(
        seen,
        externalIds.flatMap(id => unimported.find(({ externalId }) => externalId === id) ?? []),
      )
      const shape = record({ imported: or(list(record({ id: optional(id) })), []) })
      const wanted = { externalIds, ...(projectId && { projectId }) }
      const { tasks } = computer.live
      const before = await tasks.read()
      const look = async () => {
        const imported = (await tasks.read()).tasks.filter(
          ({ id }) => !before.tasks.some(task => task.id === id),
        )
        return imported.length > 0 ? { imported } : null
      }
      const imported = await computer.set('automation.importExternal', wanted, shape, look)
      // The stream tells of them, too.
      await tasks.read().catch(() => {})
      return imported
    },
  },
} satisfies FeatureModule
