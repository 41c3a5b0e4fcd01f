// Tasks that run by themselves: what phones can see and change of them.
import { randomUUID } from 'node:crypto'
import { isDeepStrictEqual } from 'node:util'
import type { AutomationTask, TaskSchedule, TaskWatch } from '@tarn/shared/automations/task'
import type { Agents } from '../agent/agents.ts'
import { checkSchedule } from '../automations/nextRun.ts'
import { type AutomationEvent, type Automations, applyAutomationEvent } from '../automations/records.ts'
import { type CopyOf, Scheduler } from '../automations/scheduler.ts'
import { Watches } from '../automations/watches.ts'
import type { Clock } from '../clock.ts'
import type { ProjectAgents } from '../companions/projectAgents.ts'
import type { Kept, Memory } from '../keep.ts'
import { cliTasks, sampleAutomations } from '../samples/automations.ts'
import type { Area } from '../service/area.ts'
import {
  type Fields,
  fieldsOf,
  list,
  numberOr,
  oneOf,
  optionalFlag,
  optionalText,
  text,
} from '../service/fields.ts'
import { Refusal } from '../service/refusal.ts'
import { RUNTIME_MODES } from '../workspace/records.ts'
import type { Workspace } from '../workspace/workspace.ts'

const DAY = 24 * 60 * 60_000
/** What a run costs in dollars, as far as anyone can tell. */
const COST_OF_A_RUN = 0.034

const worktreeModes = ['auto', 'local', 'worktree'] as const

export type KeptAutomations = Kept<Automations, AutomationEvent>

export const openAutomations = (memory: Memory, clock: Clock): KeptAutomations =>
  memory.keep<Automations, AutomationEvent>(
    'automations',
    () => sampleAutomations(clock.now()),
    applyAutomationEvent,
  )

interface Needs {
  state: KeptAutomations
  workspace: Workspace
  agents: Agents
  copyOf: CopyOf
  clock: Clock
  companions: ProjectAgents
}

export function automationsArea({ state, workspace, agents, copyOf, clock, companions }: Needs): Area {
  const watches = new Watches(workspace, clock)
  const scheduler = new Scheduler(state, { workspace, agents, copyOf, watches, clock, companions })

  const taskOf = (payload: Fields, name = 'automationId'): AutomationTask => {
    const id = text(payload, name)
    const task = state.now.definitions.find(each => each.id === id)
    if (!task) throw new Refusal('This task is no longer there.', { code: 'NOT_FOUND' })
    return task
  }
  const runOf = (payload: Fields) => {
    const id = text(payload, 'runId')
    const run = state.now.runs.find(each => each.id === id)
    if (!run) throw new Refusal('This run is no longer there.', { code: 'NOT_FOUND' })
    return run
  }
  const save = (task: AutomationTask, from: { requestId?: string; externalId?: string } = {}) => {
    const before = state.now.definitions.find(({ id }) => id === task.id)
    const planned = before && hasSameTimes(before, task) ? task : scheduler.planned(task)
    const definition = { ...planned, updatedAt: workspace.at() }
    state.record({ type: 'definition-upserted', definition, ...from })
    return definition
  }
  const markRun = (payload: Fields, mark: { unread: boolean } | { archivedAt: string | null }) => {
    const run = runOf(payload)
    const marked = { ...run, result: { ...run.result, ...mark } }
    state.record({ type: 'run-upserted', run: marked })
    return { run: marked }
  }

  /** Where a task may be put. In an archived agent it would wait for ever. */
  const placeFor = (projectId: string): string => {
    if (!workspace.project(projectId)) throw new Refusal('There is no such project.')
    const agent = companions.find(projectId)
    if (agent?.archivedAt) throw new Refusal(`${agent.coordinatorName} is archived.`)
    return projectId
  }

  /** What a phone names of a task. Everything it names has its effect or is refused. */
  const fieldsFrom = (payload: Fields, before?: AutomationTask): Partial<AutomationTask> => {
    const read: Partial<AutomationTask> = {}
    if (payload.projectId !== undefined) {
      const projectId = text(payload, 'projectId')
      read.projectId = projectId === before?.projectId ? projectId : placeFor(projectId)
    }
    for (const name of ['name', 'prompt'] as const) {
      if (payload[name] === undefined) continue
      read[name] = text(payload, name).trim()
      if (!read[name]) throw new Refusal(`"${name}" must not be empty.`)
    }
    if (payload.schedule !== undefined) {
      read.schedule = {
        ...fieldsOf(payload.schedule),
        type: text(fieldsOf(payload.schedule), 'type'),
      } as TaskSchedule
      checkSchedule(read.schedule, clock.now())
    }
    if (payload.watch !== undefined) read.watch = payload.watch === null ? null : watchFrom(payload.watch)
    const enabled = optionalFlag(payload, 'enabled')
    if (enabled !== undefined) read.enabled = enabled
    const runtimeMode = oneOf(payload, 'runtimeMode', RUNTIME_MODES)
    const worktreeMode = oneOf(payload, 'worktreeMode', worktreeModes)
    if (runtimeMode) read.runtimeMode = runtimeMode
    if (worktreeMode) read.worktreeMode = worktreeMode
    if (payload.acknowledgedRisks !== undefined)
      read.acknowledgedRisks = list(payload, 'acknowledgedRisks').map(String)
    if (payload.modelSelection !== undefined) {
      const selection = fieldsOf(payload.modelSelection)
      read.modelSelection = {
        ...selection,
        provider: text(selection, 'provider'),
        model: text(selection, 'model'),
      }
    }
    return read
  }

  return {
    requests: {
      'automation.list': () => told(state.now),
      'automation.create'(payload) {
        const requestId = text(payload, 'requestId')
        const made = state.now.definitions.find(({ id }) => id === state.now.requested[requestId])
        if (made) return made
        oneOf(payload, 'interactionMode', ['default', 'plan'])
        oneOf(payload, 'mode', ['standalone'])
        const named = fieldsFrom(payload)
        for (const name of ['projectId', 'name', 'prompt', 'schedule', 'modelSelection'] as const) {
          if (named[name] === undefined) throw new Refusal(`"${name}" is missing.`)
        }
        const task = { ...emptyTask(randomUUID(), workspace.at()), ...named } as AutomationTask
        checkConsent(task)
        return save(task, { requestId })
      },
      'automation.update'(payload) {
        const before = taskOf(payload, 'id')
        const named = fieldsFrom(payload, before)
        const task = { ...before, ...named }
        checkConsent(task)
        // A new try begins at nothing.
        const isNewTry = named.enabled === true && !before.enabled
        if (isNewTry) checkSchedule(task.schedule, clock.now())
        return save(isNewTry ? { ...task, disabledReason: null, consecutiveFailureCount: 0 } : task)
      },
      'automation.delete'(payload) {
        const id = text(payload, 'id')
        // One that is gone already is as good as deleted.
        if (state.now.definitions.some(task => task.id === id))
          state.record({ type: 'definition-deleted', automationId: id })
      },
      'automation.runNow'(payload) {
        const task = taskOf(payload)
        placeFor(task.projectId)
        return { run: scheduler.run(task, 'manual') }
      },
      'automation.cancelRun': payload => ({ run: scheduler.cancel(runOf(payload)) }),
      'automation.markRunRead': payload =>
        markRun(payload, { unread: optionalFlag(payload, 'unread') ?? false }),
      'automation.archiveRun': payload =>
        markRun(payload, { archivedAt: optionalFlag(payload, 'archived') === false ? null : workspace.at() }),
      'automation.getMemory': payload => ({ content: state.now.memories[taskOf(payload).id] ?? '' }),
      'automation.resolveProposal'(payload) {
        const task = taskOf(payload)
        if (task.proposalState !== 'pending')
          throw new Refusal('This suggestion was already accepted or dismissed.')
        const isAccepted = oneOf(payload, 'resolution', ['accepted', 'dismissed']) === 'accepted'
        const proposalState = isAccepted ? null : 'dismissed'
        return { definition: save({ ...task, proposalState, enabled: isAccepted }) }
      },
      'automation.getUsage'(payload) {
        const { id } = taskOf(payload)
        const since = clock.now() - numberOr(payload, 'days', 7) * DAY
        const recent = state.now.runs.filter(
          run => run.automationId === id && Date.parse(run.createdAt) >= since,
        )
        const skipped = recent.filter(({ status }) => status === 'skipped').length
        const runs = recent.length - skipped
        return { runs, skipped, costUsd: runs * COST_OF_A_RUN, costEstimated: true }
      },
      'automation.discoverExternal': () => ({
        unimported: cliTasks
          .filter(({ externalId }) => !state.now.imported.includes(externalId))
          .map(({ schedule: _, prompt: __, ...found }) => found),
      }),
      'automation.importExternal'(payload) {
        const wanted = payload.externalIds === undefined ? null : list(payload, 'externalIds')
        const known = cliTasks.map(({ externalId }) => externalId as unknown)
        if (wanted?.some(id => !known.includes(id))) throw new Refusal('There is no such task to import.')
        const projectId = placeFor(optionalText(payload, 'projectId') ?? workspace.projects.now[0]?.id ?? '')
        const imported = cliTasks
          .filter(({ externalId }) => !state.now.imported.includes(externalId))
          .filter(({ externalId }) => !wanted || wanted.includes(externalId))
          .map(({ externalId, name, prompt, schedule, provider }) =>
            save(
              {
                ...emptyTask(randomUUID(), workspace.at()),
                projectId,
                name,
                prompt,
                schedule,
                acknowledgedRisks: ['local-checkout'],
                modelSelection: { provider, instanceId: provider, model: 'default' },
              },
              { externalId },
            ),
          )
        return { imported }
      },
    },
    streams: {
      'automation.subscribe'(_, subscriber) {
        subscriber.send({ type: 'snapshot', ...told(state.now) })
        return state.follow(event => {
          if (event.type === 'remembered' || event.type === 'watched') return
          if (event.type !== 'definition-upserted') subscriber.send(event)
          else subscriber.send({ type: event.type, definition: event.definition })
        })
      },
    },
    close: () => scheduler.close(),
  }
}

/** A task that is only renamed keeps its turn: "every 4 hours" doesn't begin anew. */
const hasSameTimes = (a: AutomationTask, b: AutomationTask) =>
  isDeepStrictEqual([a.schedule, a.enabled, a.proposalState], [b.schedule, b.enabled, b.proposalState])

const told = ({ definitions, runs }: Automations) => ({ definitions, runs })

function emptyTask(id: string, createdAt: string) {
  return {
    id,
    enabled: true,
    runtimeMode: 'approval-required',
    worktreeMode: 'auto',
    acknowledgedRisks: [] as string[],
    iterationCount: 0,
    consecutiveFailureCount: 0,
    createdAt,
  }
}

function watchFrom(value: unknown): TaskWatch {
  const watch = fieldsOf(value)
  const sources = list(watch, 'sources').map(fieldsOf)
  if (sources.length === 0) throw new Refusal('A watch needs at least one source.')
  for (const source of sources) text(source, 'type')
  return { ...watch, mode: text(watch, 'mode'), sources } as unknown as TaskWatch
}

/** Nothing runs by itself with more rights than the user agreed to. */
function checkConsent({ runtimeMode, worktreeMode, acknowledgedRisks }: AutomationTask): void {
  const risks = [
    ...(runtimeMode === 'full-access' ? ['full-access'] : []),
    ...(worktreeMode === 'worktree' ? [] : ['local-checkout']),
  ]
  const missing = risks.find(risk => !acknowledgedRisks.includes(risk))
  if (missing)
    throw new Refusal(`The risk "${missing}" was not acknowledged.`, { code: 'RISK_NOT_ACKNOWLEDGED' })
}
