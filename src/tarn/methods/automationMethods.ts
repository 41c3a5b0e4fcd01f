// Methods for automations and to-dos. The lists that screens show are in `live.tasks` and `live.todos`.

import type { AutomationRun, AutomationTask, TaskSchedule, TaskWatch } from '@tarn/shared/automations/task'
import type { Todo } from '@tarn/shared/automations/todo'
import { removeInvisibleCharacters } from '@/i18n/invisibleCharacters'
import type { ComputerClient } from '../adapter/computerClient'
import type { FeatureModule } from '../adapter/computerFeatureModule'
import { expectSelectionAvailable } from '../adapter/expectSelectionAvailable'
import { expectUnchanged, expectUnchangedOrDeleted, SEND_PROMPTLY } from '../adapter/expectUnchanged'
import { modelName } from '../adapter/listedProjectsAndChats'
import { checkRequestOutcomeWithRetry } from '../adapter/lostResponses'
import { pendingStopRequestsOf, stopRequestKey, waitForStops } from '../adapter/pendingStops'
import { harnessOf, providerOf } from '../agentProviders'
import { deliveryStatus, ProjectGoneError, returnFallbackIfRequestUnsupported } from '../link/requestErrors'
import {
  done,
  doneIf,
  type EmptyResponse,
  type RequestOptionsWithTimeout,
  type SendTimeLimit,
} from '../link/validatedRequests'
import { isRunActive, type TarnbotScope, type TaskSnapshot } from '../live/automationTasks'
import { automationRunShape, automationTaskShape, todoShape } from '../live/taskShapes'
import { type ModelPick, mergeModelSelection } from '../models/modelSelectionResolver'
import {
  flag,
  hasRequestedValues,
  id,
  list,
  nullable,
  number,
  optional,
  or,
  record,
  type ShapeValue,
  text,
} from '../shapes/shapes'
import { matchesRequestedValues } from '../structuralEqual'
import { agentSummariesShape, isAgentPaused } from '../tarnbots/agentSummaries'
import { fetchAgentSummary } from '../tarnbots/agentSummaryCache'
import { parseIsoTime } from '../tools/payloadValues'

/** A project, Tarnbot or hub in which tasks run. */
export interface TaskTarget {
  id: string
  name: string
  kind: 'project' | 'tarnbot' | 'hub'
  /** Whether the user can create new tasks here. Hubs and archived Tarnbots only keep their existing tasks. */
  canAddTasks: boolean
  /** Why the tasks don't run at the moment; null if they do. */
  inactiveReason: 'paused' | 'archived' | null
}

interface TaskFields {
  projectId: string
  name: string
  prompt: string
  schedule: TaskSchedule
  /** Null removes the watch. If omitted, the watch stays unchanged. */
  watch?: TaskWatch | null
  enabled: boolean
  runtimeMode: string
  worktreeMode: string
  acknowledgedRisks: string[]
  /** If omitted, an existing task keeps its model and a new task uses the project's model. */
  model?: ModelPick
  /** Time of the first attempt to create this task. Only set if that attempt may have succeeded. */
  askedAt?: number
}

/** A new task, or changes to an existing one. `seen` is the existing task as the user saw it. */
export type TaskSaveInput =
  | (TaskFields & { id?: undefined; seen?: undefined })
  | (Partial<TaskFields> & { id: string; seen?: AutomationTask })

/** A task with the display names of its agent and model. */
export type TaskWithDisplayNames = AutomationTask & { harness: string; modelName: string }

const runCountAndCostShape = record({
  runs: or(number, 0),
  skipped: or(number, 0),
  costUsd: or(number, 0),
  costEstimated: or(flag, false),
})
export type AutomationUsage = ShapeValue<typeof runCountAndCostShape>

/** A scheduled task of an agent's own command-line tool. */
const externalTask = record({
  externalId: id,
  name: or(text, ''),
  source: or(text, ''),
  scheduleHint: nullable(text),
  sourcePath: or(text, ''),
})
export type ExternalCliTask = ShapeValue<typeof externalTask>
const discoveredTasks = record({ unimported: or(list(externalTask), []) })

const runResponse = record({ run: automationRunShape })

/** The next three functions send a change, and update the live lists as soon as the computer confirms it. */
const sendTodoChange = (computer: ComputerClient, send: () => Promise<Todo>): Promise<Todo> =>
  computer.live.todos.sendChange(send, changed => ({ type: 'todo-upserted', todo: changed }))
const sendTaskChange = (
  computer: ComputerClient,
  send: () => Promise<AutomationTask>,
): Promise<AutomationTask> =>
  computer.live.tasks.sendChange(send, definition => ({ type: 'definition-upserted', definition }))

const sendRunChange = async (
  computer: ComputerClient,
  send: () => Promise<{ run: AutomationRun }>,
): Promise<AutomationRun> =>
  (await computer.live.tasks.sendChange(send, ({ run }) => ({ type: 'run-upserted', run }))).run

/**
 * Requests the current tasks, and returns the one with this id if `isAsRequested` accepts it. Otherwise returns null.
 */
async function fetchMatchingTask(
  { live }: ComputerClient,
  taskId: string,
  isAsRequested: (task: AutomationTask) => boolean,
): Promise<AutomationTask | null> {
  const { tasks } = await live.tasks.fetchState()
  return tasks.find(task => task.id === taskId && isAsRequested(task)) ?? null
}

/** The fields that define what has to be done. Other fields, such as the completion date, change while agents work. */
const todoContent = ({ title, projectId, priority, dueDate }: Todo) => [title, projectId, priority, dueDate]

/** All fields that decide what a task does, when and where. */
const taskDefinition = (task: AutomationTask | undefined) =>
  task && [
    ...[task.name, task.prompt, task.schedule, task.watch, task.projectId],
    ...[task.modelSelection, task.runtimeMode, task.worktreeMode],
  ]

const findTaskDefinition = ({ tasks }: TaskSnapshot, taskId: string) =>
  taskDefinition(tasks.find(({ id }) => id === taskId))

/**
 * Similar tasks that already existed when the user requested a new one. A retry must not mistake one of them for the
 * new task.
 */
const preexistingTaskIds = new Set<string>()

/** Fails if the task has changed since the user saw it. An agent may have just changed it, and tasks run unattended. */
async function expectTaskUnchanged(
  computer: ComputerClient,
  seenTask: AutomationTask | undefined,
  options: SendTimeLimit = SEND_PROMPTLY,
): Promise<void> {
  if (seenTask)
    expectUnchanged(
      taskDefinition(seenTask),
      findTaskDefinition(await computer.live.tasks.fetchState(options), seenTask.id),
    )
}

const changeTask = (
  computer: ComputerClient,
  changes: { id: string } & Partial<AutomationTask>,
  seenTask: AutomationTask | undefined,
  options?: RequestOptionsWithTimeout,
) => {
  const checkOutcome = () =>
    fetchMatchingTask(computer, changes.id, task => hasRequestedValues(task, changes))
  const checkUnchanged =
    seenTask && ((deadline: SendTimeLimit) => expectTaskUnchanged(computer, seenTask, deadline))
  return sendTaskChange(computer, () =>
    computer.sendIfUnchanged(
      'automation.update',
      changes,
      automationTaskShape,
      checkOutcome,
      checkUnchanged ?? null,
      options,
    ),
  )
}

/**
 * Marks, archives or cancels a run. If the response is lost, `isAsRequested` checks whether the run was changed. Pass
 * null if the caller checks this itself.
 */
function changeRun(
  computer: ComputerClient,
  tag: 'automation.markRunRead' | 'automation.archiveRun' | 'automation.cancelRun',
  change: { runId: string; unread?: boolean; archived?: boolean },
  isAsRequested: ((run: AutomationRun) => boolean) | null,
): Promise<AutomationRun> {
  const { tasks } = computer.live
  const checkOutcome = async () => {
    const { runs } = await tasks.fetchState()
    const run = runs.find(({ id }) => id === change.runId)
    return run && isAsRequested?.(run) ? { run } : null
  }
  return sendRunChange(computer, () =>
    computer.sendOnce(tag, change, runResponse, isAsRequested && checkOutcome),
  )
}

export const automationsModule = {
  methods: {
    // ---- To-dos

    'todos.list': async (computer: ComputerClient) => ({ todos: await computer.live.todos.fetchState() }),

    /** The to-do gets the command id as its own id, so a retry can't create a second one. */
    async 'todos.add'(
      computer: ComputerClient,
      { title, projectId }: { title: string; projectId?: string },
      commandId: string,
    ) {
      const payload = {
        id: commandId,
        title: removeInvisibleCharacters(title).trim(),
        ...(projectId && { projectId }),
      }
      return sendTodoChange(computer, async () => {
        try {
          return await computer.sendWithRetry('todo.create', payload, todoShape)
        } catch (failure) {
          if (deliveryStatus(failure) !== 'refused') throw failure
          // The computer may already have the to-do, from an attempt whose response was lost.
          const todo = await checkRequestOutcomeWithRetry(
            computer.phone.clock,
            async () => (await computer.live.todos.fetchState()).find(({ id }) => id === commandId) ?? null,
          )
          if (!todo) throw failure
          return todo
        }
      })
    },

    'todos.update': (computer: ComputerClient, change: { id: string; completed: boolean }) =>
      sendTodoChange(computer, () =>
        computer.sendOnce('todo.update', change, todoShape, async () => {
          const todos = await computer.live.todos.fetchState()
          return (
            todos.find(({ id, completedAt }) => id === change.id && !!completedAt === change.completed) ??
            null
          )
        }),
      ),

    'todos.delete': (
      computer: ComputerClient,
      { id: todoId, seen }: { id: string; seen: Todo },
    ): Promise<EmptyResponse> => {
      const { todos } = computer.live
      const checkOutcome = async () => doneIf(!(await todos.fetchState()).some(({ id }) => id === todoId))
      return todos.sendChange(
        () =>
          computer.sendIfUnchanged('todo.delete', { id: todoId }, done, checkOutcome, async deadline => {
            const currentTodo = (await todos.fetchState(deadline)).find(({ id }) => id === todoId)
            expectUnchangedOrDeleted(todoContent(seen), currentTodo && todoContent(currentTodo))
          }),
        () => ({
          type: 'todo-deleted',
          todoId,
        }),
      )
    },

    // ---- Automations

    async 'automations.list'(computer: ComputerClient) {
      const { tasks, runs } = await computer.live.tasks.fetchState()
      const listed = tasks.map(
        (task): TaskWithDisplayNames => ({
          ...task,
          harness: harnessOf(task.modelSelection.provider),
          modelName: modelName(computer, task.modelSelection),
        }),
      )
      return { tasks: listed, runs }
    },

    async 'automations.targets'(computer: ComputerClient): Promise<{ targets: TaskTarget[] }> {
      await computer.live.whenShellReady()
      const projects = [...computer.live.projects.values()]
      // The list of projects doesn't distinguish Tarnbots from hubs.
      const { summaries } = projects.some(({ kind }) => kind === 'group')
        ? await computer
            .query('projectAgent.listSummaries', {}, agentSummariesShape)
            .catch(returnFallbackIfRequestUnsupported({ summaries: [] }))
        : { summaries: [] }
      const agents = new Map(summaries.map(summary => [summary.projectId, summary]))
      const targets = projects.flatMap(({ id, title: name, kind = 'project' }): TaskTarget[] => {
        if (kind === 'project') return [{ id, name, kind, canAddTasks: true, inactiveReason: null }]
        const agent = agents.get(id)
        if (kind !== 'group' || !agent) return []
        const isTarnbot = agent.agentKind === 'tarnbot'
        const inactiveReason = agent.archivedAt ? 'archived' : isAgentPaused(agent) ? 'paused' : null
        const canAddTasks = isTarnbot && inactiveReason !== 'archived'
        return [{ id, name, kind: isTarnbot ? 'tarnbot' : 'hub', canAddTasks, inactiveReason }]
      })
      return { targets: targets.sort((a, b) => a.name.localeCompare(b.name)) }
    },

    async 'automations.tarnbot'(
      computer: ComputerClient,
      { tarnbotId }: { tarnbotId: string },
    ): Promise<TarnbotScope> {
      const agent = await fetchAgentSummary(computer, tarnbotId)
      return {
        projectId: tarnbotId,
        coordinatorThreadId: agent?.coordinatorThreadId ?? null,
        memberThreadIds: agent?.memberThreadIds ?? [],
      }
    },

    async 'automations.save'(
      computer: ComputerClient,
      {
        id: taskId,
        model,
        seen,
        isWanted,
        askedAt,
        ...input
      }: TaskSaveInput & Pick<RequestOptionsWithTimeout, 'isWanted'>,
      commandId: string,
    ): Promise<AutomationTask> {
      const { prompt, projectId } = input
      const fields = { ...input, ...(prompt !== undefined && { prompt: removeInvisibleCharacters(prompt) }) }
      await computer.live.whenShellReady()
      // The tasks may not have arrived yet. Until then, use the task that the user saw.
      const existingTask = computer.live.tasks.snapshot().state.tasks.find(({ id }) => id === taskId) ?? seen
      const project = computer.live.projects.get(projectId ?? existingTask?.projectId ?? '')
      const resolveModel = async () => {
        if (!project) throw new ProjectGoneError()
        const currentSelection = existingTask?.modelSelection
        const isSameProvider =
          currentSelection &&
          typeof model?.harness === 'string' &&
          providerOf(model.harness) === currentSelection.provider
        const account =
          isSameProvider &&
          computer.choices.accountForModel(
            String(model.model),
            currentSelection.provider,
            computer.choices.replacementAccountFor(currentSelection, project) ?? currentSelection.instanceId,
          )
        const pick = { ...(account && { providerAccountId: account }), ...model }
        const modelSelection = computer.choices.selectionFor(pick, project)
        await expectSelectionAvailable(computer, modelSelection, pick)
        return { modelSelection: mergeModelSelection(currentSelection, modelSelection) }
      }
      if (taskId) {
        const changes = { id: taskId, ...fields, ...(model && (await resolveModel())) }
        // Pass `seen`, so that this fails if the task has changed. New permissions must apply only to the task that the
        // user saw.
        return changeTask(computer, changes, seen, { isWanted })
      }
      const payload = {
        ...fields,
        ...(await resolveModel()),
        interactionMode: 'default',
        mode: 'standalone',
        requestId: commandId,
      }
      // Compare only these fields, because others may have been changed on the computer since the task was created.
      const identifyingFields = { projectId, name: payload.name, prompt: payload.prompt }
      const findSimilarTasks = ({ tasks }: TaskSnapshot) =>
        tasks.filter(task => matchesRequestedValues(task, identifyingFields))
      if (askedAt === undefined)
        for (const { id } of findSimilarTasks(computer.live.tasks.snapshot().state))
          preexistingTaskIds.add(id)
      const checkOutcome = async (since: number, options: RequestOptionsWithTimeout) => {
        const isNewTask = ({ id, createdAt }: AutomationTask) =>
          parseIsoTime(createdAt) > since && !preexistingTaskIds.has(id)
        return findSimilarTasks(await computer.live.tasks.fetchState(options)).find(isNewTask) ?? null
      }
      return sendTaskChange(computer, () =>
        computer.sendWithRetry('automation.create', payload, automationTaskShape, {
          isWanted,
          firstAttemptAt: askedAt,
          checkOutcome,
        }),
      )
    },

    /** Disabling a task skips the check for changes, so that it can't be delayed or refused. */
    'automations.setEnabled': (
      computer: ComputerClient,
      { id: taskId, enabled, seen }: { id: string; enabled: boolean; seen?: AutomationTask },
    ) => changeTask(computer, { id: taskId, enabled: enabled === true }, enabled ? seen : undefined),

    'automations.delete': (
      computer: ComputerClient,
      { id: automationId, seen }: { id: string; seen: AutomationTask },
    ): Promise<EmptyResponse> => {
      const { tasks } = computer.live
      const checkOutcome = async () =>
        doneIf(!(await tasks.fetchState()).tasks.some(({ id }) => id === automationId))
      return tasks.sendChange(
        () =>
          computer.sendIfUnchanged(
            'automation.delete',
            { id: automationId },
            done,
            checkOutcome,
            async deadline =>
              expectUnchangedOrDeleted(
                taskDefinition(seen),
                findTaskDefinition(await tasks.getSyncedState(deadline), automationId),
              ),
          ),
        () => ({
          type: 'definition-deleted',
          automationId,
        }),
      )
    },

    /** The computer starts another run for each request, so this is never sent twice. */
    async 'automations.runNow'(
      computer: ComputerClient,
      { id: automationId, seen }: { id: string; seen?: AutomationTask },
    ): Promise<AutomationRun> {
      const isWanted = await waitForStops(computer)
      await expectTaskUnchanged(computer, seen)
      const { tasks } = computer.live
      const { runs: runsBefore } = tasks.snapshot().isLoaded
        ? tasks.snapshot().state
        : await tasks.fetchState(SEND_PROMPTLY)
      const checkOutcome = async () => {
        const { runs } = await tasks.fetchState()
        const run = runs.find(
          ({ id: runId, automationId: runAutomationId, trigger }) =>
            runAutomationId === automationId &&
            trigger.type === 'manual' &&
            !runsBefore.some(({ id }) => id === runId),
        )
        return run ? { run } : null
      }
      return sendRunChange(computer, () =>
        computer.sendOnce('automation.runNow', { automationId }, runResponse, checkOutcome, { isWanted }),
      )
    },

    /** Resolves once the computer has confirmed that the run is cancelled, however long that takes. */
    'automations.cancelRun': (computer: ComputerClient, { runId }: { runId: string }) =>
      pendingStopRequestsOf(computer).requestStop(
        stopRequestKey('run', runId),
        computer.phone.clock.now(),
        async () => {
          try {
            await changeRun(computer, 'automation.cancelRun', { runId }, null)
          } catch (failure) {
            const run = computer.live.tasks.snapshot().state.runs.find(each => each.id === runId)
            // The computer refuses to cancel a run that has already ended. That isn't a failure.
            if (deliveryStatus(failure) !== 'refused' || (run && isRunActive(run))) throw failure
          }
        },
      ),

    'automations.markRunRead': (
      computer: ComputerClient,
      { runId, unread = false }: { runId: string; unread?: boolean },
    ) =>
      changeRun(
        computer,
        'automation.markRunRead',
        { runId, unread },
        ({ result }) => (result?.unread ?? false) === unread,
      ),

    'automations.archiveRun': (
      computer: ComputerClient,
      { runId, archived = true }: { runId: string; archived?: boolean },
    ) =>
      changeRun(
        computer,
        'automation.archiveRun',
        { runId, archived },
        ({ result }) => !!result?.archivedAt === archived,
      ),

    async 'automations.memory'(computer: ComputerClient, { id: automationId }: { id: string }) {
      const shape = or(record({ content: or(text, '') }), { content: '' })
      return { memory: (await computer.query('automation.getMemory', { automationId }, shape)).content }
    },

    /** Accepts the proposal unless `accept` is false. */
    async 'automations.resolveProposal'(
      computer: ComputerClient,
      { id: automationId, accept, seen }: { id: string; accept?: boolean; seen?: AutomationTask },
    ) {
      if (accept !== false) await expectTaskUnchanged(computer, seen)
      const resolution = accept === false ? 'dismissed' : 'accepted'
      const shape = record({ definition: automationTaskShape })
      const checkOutcome = async () => {
        const definition = await fetchMatchingTask(
          computer,
          automationId,
          task => task.proposalState !== 'pending',
        )
        return definition && { definition }
      }
      return sendTaskChange(computer, async () => {
        const decision = { automationId, resolution }
        return (await computer.sendOnce('automation.resolveProposal', decision, shape, checkOutcome))
          .definition
      })
    },

    'automations.usage': (
      computer: ComputerClient,
      { id: automationId, days = 7 }: { id: string; days?: number },
    ) => computer.query('automation.getUsage', { automationId, days }, runCountAndCostShape),

    'automations.discoverExternal': (computer: ComputerClient) =>
      computer.query('automation.discoverExternal', {}, discoveredTasks),

    async 'automations.importExternal'(
      computer: ComputerClient,
      { seen: seenTasks, projectId }: { seen: readonly ExternalCliTask[]; projectId?: string },
    ) {
      const externalIds = seenTasks.map(({ externalId }) => externalId)
      const { unimported } = await computer.query(
        'automation.discoverExternal',
        {},
        discoveredTasks,
        SEND_PROMPTLY,
      )
      expectUnchanged(
        seenTasks,
        externalIds.flatMap(id => unimported.find(({ externalId }) => externalId === id) ?? []),
      )
      const shape = record({ imported: or(list(record({ id: optional(id) })), []) })
      const payload = { externalIds, ...(projectId && { projectId }) }
      const { tasks } = computer.live
      const stateBefore = await tasks.fetchState(SEND_PROMPTLY)
      const checkOutcome = async () => {
        const imported = (await tasks.fetchState()).tasks.filter(
          ({ id }) => !stateBefore.tasks.some(task => task.id === id),
        )
        return imported.length > 0 ? { imported } : null
      }
      const imported = await computer.sendOnce('automation.importExternal', payload, shape, checkOutcome)
      // Show the imported tasks at once. If this read fails, the stream still reports them.
      await tasks.fetchState().catch(() => {})
      return imported
    },
  },
} satisfies FeatureModule
