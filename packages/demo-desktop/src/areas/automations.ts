// Scheduled tasks: the requests and the stream with which phones list, change and run them.
import { randomUUID } from 'node:crypto'
import { isDeepStrictEqual } from 'node:util'
import type { AutomationTask, TaskSchedule, TaskWatch } from '@tarn/shared/automations/task'
import type { AgentRunner } from '../agent/agentRunner.ts'
import { AutomationScheduler, type CreateWorktree } from '../automations/automationScheduler.ts'
import { AutomationSourceWatcher } from '../automations/automationSourceWatcher.ts'
import {
  type AutomationEvent,
  applyAutomationEvent,
  type StoredAutomations,
} from '../automations/storedAutomations.ts'
import { validateSchedule } from '../automations/taskSchedule.ts'
import type { Clock } from '../clock.ts'
import type { ProjectAgentRegistry } from '../companions/projectAgentRegistry.ts'
import type { DesktopStateStorage, PersistentStateStore } from '../desktopStateStorage.ts'
import { createSampleAutomations, sampleCliScheduledTasks } from '../samples/automations.ts'
import type { ApiEndpoints } from '../service/endpoints.ts'
import {
  asJsonObjectOrEmpty,
  type JsonObject,
  readListField,
  readNumberFieldOrDefault,
  readOptionalBooleanField,
  readOptionalChoiceField,
  readOptionalTextField,
  readTextField,
} from '../service/fields.ts'
import { RequestError } from '../service/requestError.ts'
import type { DesktopWorkspace } from '../workspace/desktopWorkspace.ts'
import { AGENT_PERMISSION_MODES } from '../workspace/workspaceTypes.ts'

const DAY_MS = 24 * 60 * 60_000
/** Rough estimate of what one run costs, in US dollars. */
const RUN_COST_USD = 0.034

const WORKTREE_MODES = ['auto', 'local', 'worktree'] as const

export type AutomationStore = PersistentStateStore<StoredAutomations, AutomationEvent>

/**
 * Unlike the attachment store, this one records small events, which `applyAutomationEvent` applies
 * to the state. The samples are dated by the given clock instead of the system's.
 */
export const openAutomationStore = (storage: DesktopStateStorage, clock: Clock): AutomationStore =>
  storage.openStore<StoredAutomations, AutomationEvent>(
    'automations',
    () => createSampleAutomations(clock.now()),
    applyAutomationEvent,
  )

interface AutomationDependencies {
  store: AutomationStore
  workspace: DesktopWorkspace
  agents: AgentRunner
  createWorktree: CreateWorktree
  clock: Clock
  projectAgents: ProjectAgentRegistry
}

/**
 * Handlers look up tasks and runs in `store.current` on each request and change them by recording
 * events. The scheduler works on the same store, so runs it records also reach subscribed phones.
 * The caller must call `close` at the end to stop the scheduling.
 */
export function automationEndpoints({
  store,
  workspace,
  agents,
  createWorktree,
  clock,
  projectAgents,
}: AutomationDependencies): ApiEndpoints {
  const sourceWatcher = new AutomationSourceWatcher(workspace, clock)
  const scheduler = new AutomationScheduler(store, {
    workspace,
    agents,
    createWorktree,
    sourceWatcher,
    clock,
    projectAgents,
  })

  // `automation.update` names the task in `id`, while the other callers use `automationId`, hence
  // the parameter.
  const requestedTask = (payload: JsonObject, name = 'automationId'): AutomationTask => {
    const id = readTextField(payload, name)
    const task = store.current.definitions.find(each => each.id === id)
    if (!task) throw new RequestError('This task is no longer there.', { code: 'NOT_FOUND' })
    return task
  }
  const requestedRun = (payload: JsonObject) => {
    const id = readTextField(payload, 'runId')
    const run = store.current.runs.find(each => each.id === id)
    if (!run) throw new RequestError('This run is no longer there.', { code: 'NOT_FOUND' })
    return run
  }
  // Creating, updating, importing and resolving a suggestion all save through here. A new task, or
  // one whose schedule, `enabled` or `proposalState` changed, gets a new run time from the
  // scheduler; otherwise the time it already carries stays. `source` holds the ids by which
  // `automation.create` and the import recognise work they have already done.
  const saveTask = (task: AutomationTask, source: { requestId?: string; externalId?: string } = {}) => {
    const previous = store.current.definitions.find(({ id }) => id === task.id)
    const planned = previous && hasSameSchedule(previous, task) ? task : scheduler.withNextRunTime(task)
    // The recorded definition is also the returned one, so callers reply with the computed run
    // time and the new `updatedAt`.
    const definition = { ...planned, updatedAt: workspace.currentIsoTime() }
    store.record({ type: 'definition-upserted', definition, ...source })
    return definition
  }
  // Merges the change into the run's result, so marking an archived run as read keeps its
  // `archivedAt`. The callers choose the defaults: without `unread` the run becomes read, and
  // without `archived` it is archived.
  const updateRunResult = (
    payload: JsonObject,
    change: { unread: boolean } | { archivedAt: string | null },
  ) => {
    const run = requestedRun(payload)
    const updated = { ...run, result: { ...run.result, ...change } }
    store.record({ type: 'run-upserted', run: updated })
    return { run: updated }
  }

  /**
   * Returns the project's id, or throws if tasks can't run in this project. If its agent is archived, they would wait
   * forever.
   */
  const checkProject = (projectId: string): string => {
    if (!workspace.findProject(projectId)) throw new RequestError('There is no such project.')
    const agent = projectAgents.find(projectId)
    // A project without an agent passes; only an archived agent blocks it.
    if (agent?.archivedAt) throw new RequestError(`${agent.coordinatorName} is archived.`)
    return projectId
  }

  /** Reads the task fields that a request contains. Invalid values are rejected instead of ignored. */
  const readTaskFields = (payload: JsonObject, before?: AutomationTask): Partial<AutomationTask> => {
    // Fields missing from the request must stay absent here, not be set to undefined. Callers
    // spread the result over a task or its defaults, and an undefined `name` would erase the
    // existing one.
    const fields: Partial<AutomationTask> = {}
    if (payload.projectId !== undefined) {
      const projectId = readTextField(payload, 'projectId')
      // An unchanged project isn't checked again. Otherwise a phone that sends all fields back
      // couldn't rename or disable a task whose project agent has been archived since.
      fields.projectId = projectId === before?.projectId ? projectId : checkProject(projectId)
    }
    for (const name of ['name', 'prompt'] as const) {
      if (payload[name] === undefined) continue
      // Trimming comes before the check, so a name made only of spaces is rejected too.
      fields[name] = readTextField(payload, name).trim()
      if (!fields[name]) throw new RequestError(`"${name}" must not be empty.`)
    }
    if (payload.schedule !== undefined) {
      // Only `type` is checked here. The other schedule fields are copied as they came, so
      // `validateSchedule` has to run before anything uses them.
      fields.schedule = {
        ...asJsonObjectOrEmpty(payload.schedule),
        type: readTextField(asJsonObjectOrEmpty(payload.schedule), 'type'),
      } as TaskSchedule
      validateSchedule(fields.schedule, clock.now())
    }
    // Null removes the watch, while a missing field leaves it as it is.
    if (payload.watch !== undefined) fields.watch = payload.watch === null ? null : readWatch(payload.watch)
    const enabled = readOptionalBooleanField(payload, 'enabled')
    // Compared with undefined because false is a meaningful value: it disables the task.
    if (enabled !== undefined) fields.enabled = enabled
    const runtimeMode = readOptionalChoiceField(payload, 'runtimeMode', AGENT_PERMISSION_MODES)
    const worktreeMode = readOptionalChoiceField(payload, 'worktreeMode', WORKTREE_MODES)
    if (runtimeMode) fields.runtimeMode = runtimeMode
    if (worktreeMode) fields.worktreeMode = worktreeMode
    // The list replaces the earlier one instead of adding to it, so a request must repeat the
    // risks that are still accepted.
    if (payload.acknowledgedRisks !== undefined)
      fields.acknowledgedRisks = readListField(payload, 'acknowledgedRisks').map(String)
    if (payload.modelSelection !== undefined) {
      const selection = asJsonObjectOrEmpty(payload.modelSelection)
      // Further fields of the selection, such as `instanceId`, are kept; only the provider and the
      // model are required.
      fields.modelSelection = {
        ...selection,
        provider: readTextField(selection, 'provider'),
        model: readTextField(selection, 'model'),
      }
    }
    return fields
  }

  return {
    requests: {
      'automation.list': () => listsForPhone(store.current),
      'automation.create'(payload) {
        const requestId = readTextField(payload, 'requestId')
        // A phone may repeat a request when it got no reply. The same `requestId` then returns the
        // task made the first time, before anything else in the request is read, instead of
        // creating a second one.
        const existing = store.current.definitions.find(({ id }) => id === store.current.requested[requestId])
        if (existing) return existing
        // The results of these two calls are dropped: they are made only to reject values that
        // aren't listed.
        readOptionalChoiceField(payload, 'interactionMode', ['default', 'plan'])
        readOptionalChoiceField(payload, 'mode', ['standalone'])
        const fields = readTaskFields(payload)
        // These fields have no default in `newTaskDefaults`, so a new task can't do without them.
        for (const name of ['projectId', 'name', 'prompt', 'schedule', 'modelSelection'] as const) {
          if (fields[name] === undefined) throw new RequestError(`"${name}" is missing.`)
        }
        // The request's fields come last and win over the defaults, so a task can be created
        // disabled.
        const task = {
          ...newTaskDefaults(randomUUID(), workspace.currentIsoTime()),
          ...fields,
        } as AutomationTask
        // The merged task is checked, not just the request. A request without `worktreeMode` gets
        // `auto`, which requires `local-checkout` to be acknowledged.
        checkRisksAcknowledged(task)
        return saveTask(task, { requestId })
      },
      'automation.update'(payload) {
        const before = requestedTask(payload, 'id')
        const fields = readTaskFields(payload, before)
        const task = { ...before, ...fields }
        // Stored acknowledgements count here. Switching from `worktree` to `local` is rejected
        // unless `local-checkout` is already in the task or sent in the same request.
        checkRisksAcknowledged(task)
        // Enabling a disabled task resets its failures.
        const isReenabled = fields.enabled === true && !before.enabled
        // The stored schedule was checked against an earlier time, so it is checked against the
        // present one even if the request contains no schedule.
        if (isReenabled) validateSchedule(task.schedule, clock.now())
        return saveTask(isReenabled ? { ...task, disabledReason: null, consecutiveFailureCount: 0 } : task)
      },
      'automation.delete'(payload) {
        const id = readTextField(payload, 'id')
        // Deleting a task that no longer exists succeeds.
        if (store.current.definitions.some(task => task.id === id))
          store.record({ type: 'definition-deleted', automationId: id })
      },
      'automation.runNow'(payload) {
        const task = requestedTask(payload)
        // The project's agent may have been archived after the task was saved, so the project is
        // checked again before a run starts.
        checkProject(task.projectId)
        return { run: scheduler.startRun(task, 'manual') }
      },
      'automation.cancelRun': payload => ({ run: scheduler.cancelRun(requestedRun(payload)) }),
      'automation.markRunRead': payload =>
        updateRunResult(payload, { unread: readOptionalBooleanField(payload, 'unread') ?? false }),
      'automation.archiveRun': payload =>
        updateRunResult(payload, {
          archivedAt:
            readOptionalBooleanField(payload, 'archived') === false ? null : workspace.currentIsoTime(),
        }),
      'automation.getMemory': payload => ({
        content: store.current.memories[requestedTask(payload).id] ?? '',
      }),
      'automation.resolveProposal'(payload) {
        const task = requestedTask(payload)
        // A suggestion can be resolved once: accepting sets the state to null and dismissing to
        // `dismissed`, and neither passes this check again.
        if (task.proposalState !== 'pending')
          throw new RequestError('This suggestion was already accepted or dismissed.')
        const isAccepted =
          readOptionalChoiceField(payload, 'resolution', ['accepted', 'dismissed']) === 'accepted'
        // Since `proposalState` changes in both cases, `saveTask` asks the scheduler for a new run
        // time.
        const proposalState = isAccepted ? null : 'dismissed'
        return { definition: saveTask({ ...task, proposalState, enabled: isAccepted }) }
      },
      'automation.getUsage'(payload) {
        const { id } = requestedTask(payload)
        // By default the period starts 7 × 86,400,000 = 604,800,000 ms before now. A run created
        // exactly then still counts.
        const since = clock.now() - readNumberFieldOrDefault(payload, 'days', 7) * DAY_MS
        const recent = store.current.runs.filter(
          run => run.automationId === id && Date.parse(run.createdAt) >= since,
        )
        const skipped = recent.filter(({ status }) => status === 'skipped').length
        // Skipped runs are counted separately and cost nothing: of 12 recent runs with 2 skipped,
        // 10 are charged, which gives about 0.34 dollars.
        const runs = recent.length - skipped
        return { runs, skipped, costUsd: runs * RUN_COST_USD, costEstimated: true }
      },
      'automation.discoverExternal': () => ({
        unimported: sampleCliScheduledTasks
          .filter(({ externalId }) => !store.current.imported.includes(externalId))
          .map(({ schedule: _, prompt: __, ...summary }) => summary),
      }),
      'automation.importExternal'(payload) {
        // Null stands for importing everything, whereas an empty list imports nothing.
        const requestedIds = payload.externalIds === undefined ? null : readListField(payload, 'externalIds')
        const knownIds = sampleCliScheduledTasks.map(({ externalId }) => externalId as unknown)
        // One unknown id rejects the whole request before any task is saved, so an import isn't
        // left half done by a wrong id.
        if (requestedIds?.some(id => !knownIds.includes(id)))
          throw new RequestError('There is no such task to import.')
        // Without a `projectId`, the tasks go to the first project, which has to pass the same
        // check.
        const projectId = checkProject(
          readOptionalTextField(payload, 'projectId') ?? workspace.projects.current[0]?.id ?? '',
        )
        // Tasks that were imported before are left out without an error, so repeating an import
        // returns an empty list. The preset `local-checkout` fits the default worktree mode
        // `auto`; without it, even renaming an imported task would fail in
        // `checkRisksAcknowledged`.
        const imported = sampleCliScheduledTasks
          .filter(({ externalId }) => !store.current.imported.includes(externalId))
          .filter(({ externalId }) => !requestedIds || requestedIds.includes(externalId))
          .map(({ externalId, name, prompt, schedule, provider }) =>
            saveTask(
              {
                ...newTaskDefaults(randomUUID(), workspace.currentIsoTime()),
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
        // The snapshot is sent first, and nothing is awaited before subscribing, so no change can
        // slip in between and be missed.
        subscriber.send({ type: 'snapshot', ...listsForPhone(store.current) })
        return store.subscribe(event => {
          // These two events concern data that isn't in the snapshot either. A saved definition is
          // sent as a new object, which leaves out the `requestId` or `externalId` that `saveTask`
          // added to the event.
          if (event.type === 'remembered' || event.type === 'watched') return
          if (event.type !== 'definition-upserted') subscriber.send(event)
          else subscriber.send({ type: event.type, definition: event.definition })
        })
      },
    },
    close: () => scheduler.stopScheduling(),
  }
}

/**
 * Whether a change leaves the task's schedule as it was. If so, the next run keeps its time: renaming a task that runs
 * every 4 hours doesn't restart the 4 hours.
 */
const hasSameSchedule = (a: AutomationTask, b: AutomationTask) =>
  isDeepStrictEqual([a.schedule, a.enabled, a.proposalState], [b.schedule, b.enabled, b.proposalState])

/**
 * Picks the two lists explicitly so that memories and the records of requests and imports stay on
 * the desktop.
 */
const listsForPhone = ({ definitions, runs }: StoredAutomations) => ({ definitions, runs })

/**
 * The result isn't a complete task: callers must add the project, name, prompt, schedule and
 * model.
 */
function newTaskDefaults(id: string, createdAt: string) {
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

function readWatch(value: unknown): TaskWatch {
  const watch = asJsonObjectOrEmpty(value)
  const sources = readListField(watch, 'sources').map(asJsonObjectOrEmpty)
  if (sources.length === 0) throw new RequestError('A watch needs at least one source.')
  // Called only for its error when a source has no `type`; the value itself isn't needed.
  for (const source of sources) readTextField(source, 'type')
  checkWatchRules(watch)
  // The checked `mode` and `sources` overwrite the raw ones, while other fields are copied from
  // the request.
  return { ...watch, mode: readTextField(watch, 'mode'), sources } as unknown as TaskWatch
}

/** Text fields that a rule needs, by its `op`. */
const TEXT_FIELDS_BY_RULE = new Map<unknown, readonly string[]>([
  ['crossed', ['field']],
  ['transition', ['field']],
  ['stale', ['timeField', 'olderThan']],
])

/** Throws if a rule is invalid. Otherwise, each check of the sources would fail and end the desktop. */
function checkWatchRules(watch: JsonObject): void {
  const state = asJsonObjectOrEmpty(watch.state)
  // A `stale` rule needs both `timeField` and `olderThan`, a `crossed` rule only `field`. A
  // missing or unlisted `op` requires no fields.
  for (const name of TEXT_FIELDS_BY_RULE.get(state.op) ?? []) readTextField(state, name)
  readOptionalTextField(state, 'keyField')
  if (readListField(state, 'watch').some(field => typeof field !== 'string'))
    throw new RequestError('"watch" must be a list of texts.')
  const { filter, classify } = asJsonObjectOrEmpty(watch.eventFilter)
  // The filter is wrapped in an object because `readListField` reads a named field of an object.
  for (const rule of readListField({ filter }, 'filter')) readTextField(asJsonObjectOrEmpty(rule), 'field')
  if (classify) readTextField(asJsonObjectOrEmpty(classify), 'fire')
}

/** Scheduled tasks run unattended, so they may only take risks that the user has accepted. */
function checkRisksAcknowledged({ runtimeMode, worktreeMode, acknowledgedRisks }: AutomationTask): void {
  // Only `worktree` avoids the second risk; `auto` counts as working in the local checkout. With
  // full access, mode `auto` and only `full-access` acknowledged, the error names
  // `local-checkout`.
  const risks = [
    ...(runtimeMode === 'full-access' ? ['full-access'] : []),
    ...(worktreeMode === 'worktree' ? [] : ['local-checkout']),
  ]
  // Reports one missing risk at a time, `full-access` first.
  const missing = risks.find(risk => !acknowledgedRisks.includes(risk))
  if (missing)
    throw new RequestError(`The risk "${missing}" was not acknowledged.`, { code: 'RISK_NOT_ACKNOWLEDGED' })
}
