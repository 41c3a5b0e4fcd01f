// The automations of a new desktop: one of each kind, with earlier runs. Their next runs are hours away, so that
// nothing starts by itself while someone tries the app.
import type { AutomationRun, AutomationTask, TaskSchedule } from '@tarn/shared/automations/task'
import { localParts } from '@tarn/shared/automations/wallClock'
import type { AutomationEvent, StoredAutomations } from '../automations/storedAutomations.ts'
import { nextRunIsoTime } from '../automations/taskSchedule.ts'

/**
 * Durations are in milliseconds, the unit of `now`, so they can be subtracted from it directly.
 */
const MINUTE = 60_000
const HOUR = 60 * MINUTE
const DAY = 24 * HOUR

/**
 * Tasks get this selection unless their `more` argument names another one, as the briefing and the
 * tower do with `codex`.
 */
const claude = { provider: 'claudeAgent', instanceId: 'claudeAgent', model: 'claude-opus-5-5' }
const codex = { provider: 'codex', instanceId: 'codex', model: 'gpt-6.2-astra' }

/** Sample tasks that were scheduled in the agents' own command-line tools instead of in Tarn. */
export const sampleCliScheduledTasks = [
  {
    externalId: 'claude:weather',
    name: 'Weather at dawn',
    source: 'claude',
    scheduleHint: 'every day at 05:30',
    sourcePath: '/home/demo/.claude/schedules/weather.json',
    provider: 'claudeAgent',
    prompt: 'Say what the weather will be like for the boats today.',
    schedule: { type: 'daily', timeOfDay: '05:30', timezone: 'UTC' },
  },
  {
    externalId: 'codex:links',
    name: 'Broken links in the handbook',
    source: 'codex',
    sourcePath: '/home/demo/.codex/automations/links.toml',
    provider: 'codex',
    prompt: 'Look for broken links in the handbook and list them.',
    schedule: { type: 'cron', expression: '15 6 * * 1', timezone: 'UTC' },
  },
]

/**
 * Builds the whole sample state from `now`, so that ages and next runs fit the moment of the call.
 * Tasks and runs are linked only by id: the second argument of `run` must equal the first argument
 * of a `task`, since both helpers add the same `task-` prefix. Thread and project ids are plain
 * strings that nothing here checks.
 */
export function createSampleAutomations(now: number): StoredAutomations {
  // The schedules and `roundedTimeIn` must share this timezone. Otherwise a time computed as hours
  // away could be read in another zone and come due much sooner. UTC steps in if the runtime
  // reports no zone.
  const timezone = Intl.DateTimeFormat().resolvedOptions().timeZone || 'UTC'
  // Takes a distance into the past, so a larger number gives an older time: `at(2 * DAY)` is two
  // days before `now`.
  const at = (before: number) => new Date(now - before).toISOString()
  /** Returns the time of day in this many hours, rounded down to a half hour. */
  const roundedTimeIn = (hours: number) => {
    // If no local time can be determined, both parts default to 0 and the result is 00:00.
    const { hour = 0, minute = 0 } = localParts(timezone, now + hours * HOUR) ?? {}
    // With a local time of 14:47 and 9 hours, the sum is 23:47 and the result "23:30". Rounding
    // down can bring the time nearer by almost half an hour, so a task that must stay hours away
    // needs a value well above that. Padding keeps the HH:MM form, for example "07:00".
    return [hour, minute < 30 ? 0 : 30].map(part => String(part).padStart(2, '0')).join(':')
  }
  // Fills in what the samples have in common. `days` is the age of the task and sets both
  // `createdAt` and `updatedAt`; `more` is spread last, so it can replace any of the defaults,
  // including the project and the model.
  const task = (
    id: string,
    days: number,
    name: string,
    prompt: string,
    schedule: TaskSchedule,
    more: Partial<AutomationTask> = {},
  ): AutomationTask => {
    // This inner `task` hides the function of the same name. It is built before the next run is
    // worked out because `more` may switch the task off or mark it as a proposal, and the line
    // below has to see the merged values.
    const task = {
      id: `task-${id}`,
      projectId: 'project-lighthouse',
      name,
      prompt,
      schedule,
      enabled: true,
      runtimeMode: 'approval-required',
      worktreeMode: 'auto',
      acknowledgedRisks: ['local-checkout'],
      modelSelection: claude,
      createdAt: at(days * DAY),
      updatedAt: at(days * DAY),
      iterationCount: 0,
      consecutiveFailureCount: 0,
      ...more,
    }
    // A next run exists only for a task that is enabled and isn't a proposal. The horn and the
    // tower are disabled, and the tides are a pending proposal as well, so all three get null. The
    // time comes from the `schedule` argument, so a schedule passed in `more` would not affect it.
    return { ...task, nextRunAt: task.enabled && !task.proposalState ? nextRunIsoTime(schedule, now) : null }
  }
  // `before` is the age of the run in milliseconds and fills all three timestamps, as if the run
  // had started exactly when it was due. Runs count as scheduled unless `more` replaces the
  // trigger, as the watch and manual samples do.
  const run = (
    id: string,
    taskId: string,
    before: number,
    status: string,
    more: Partial<AutomationRun> = {},
  ): AutomationRun => ({
    id: `run-${id}`,
    automationId: `task-${taskId}`,
    status,
    trigger: { type: 'schedule' },
    projectId: 'project-lighthouse',
    startedAt: at(before),
    scheduledFor: at(before),
    createdAt: at(before),
    ...more,
  })

  // The order matters: `createManyAutomationEvents` uses the first definition and the first run as
  // templates, so an enabled task and a successful run should stay in front. The counters are
  // written by hand and not derived from the runs. When changing the horn, keep its three failed
  // runs in step with its `consecutiveFailureCount` of 3.
  return {
    definitions: [
      task(
        'lamp',
        21,
        'Look after the lamp',
        'Read the night log and the code of the lamp.\n\nSay whether it was lit on time, what looks odd, and what should be done about it today.',
        { type: 'daily', timeOfDay: roundedTimeIn(9), timezone },
        { iterationCount: 21 },
      ),
      task(
        'papers',
        12,
        'New papers on the desk',
        'Sum up what is new, in one line for each paper.',
        { type: 'interval', everySeconds: 4 * 3600 },
        {
          iterationCount: 4,
          watch: {
            mode: 'on-change',
            sources: [
              { type: 'folder', path: '/home/demo/lighthouse/docs' },
              { type: 'github', repository: 'acme/lighthouse', pullRequest: '41' },
            ],
            state: { op: 'new_items', keyField: 'name' },
            eventFilter: {
              filter: [{ field: 'name', op: 'ne', value: 'draft.md' }],
              classify: { fire: 'The paper is about the lamp or the horn', minConfidence: 0.8 },
            },
          },
        },
      ),
      task(
        'briefing',
        30,
        'Harbour briefing',
        'Tell me which ships are expected today, and when.',
        { type: 'cron', expression: weekdayCron(roundedTimeIn(11)), timezone },
        { modelSelection: codex, iterationCount: 3, maxIterations: 100 },
      ),
      task(
        'horn',
        9,
        'Try the fog horn',
        'Start the fog horn for a second and tell me whether it made a sound or failed.',
        { type: 'weekly', dayOfWeek: 1, timeOfDay: '12:00', timezone },
        { enabled: false, disabledReason: 'failures', iterationCount: 3, consecutiveFailureCount: 3 },
      ),
      task(
        'tower',
        4,
        'Colours for the tower',
        'Suggest three colours for the tower.',
        { type: 'once', runAt: at(10 * HOUR) },
        { enabled: false, disabledReason: 'schedule', iterationCount: 1, modelSelection: codex },
      ),
      task(
        'tides',
        1,
        'Tides for the ferry',
        'Make a table of next week’s tides for the ferry company.',
        { type: 'weekly', dayOfWeek: 5, timeOfDay: '17:00', timezone },
        { proposalState: 'pending', enabled: false },
      ),
      task(
        'errands',
        14,
        'This week’s errands',
        'Tell me which errands are still open, the most urgent first.',
        { type: 'weekly', dayOfWeek: 4, timeOfDay: roundedTimeIn(11), timezone },
        { projectId: 'tarnbot-ada', targetThreadId: 'thread-tarnbot-ada', worktreeMode: 'local' },
      ),
    ],
    runs: [
      run('lamp-1', 'lamp', 2 * DAY + 3 * HOUR, 'succeeded', {
        threadId: 'thread-night',
        result: { unread: false, summary: 'Lit on time. A quiet night with one ship.' },
      }),
      run('lamp-2', 'lamp', DAY + 3 * HOUR, 'interrupted', {
        threadId: 'thread-stopped',
        error: 'Tarn was closed.',
      }),
      run('lamp-3', 'lamp', 20 * MINUTE, 'succeeded', {
        threadId: 'thread-welcome',
        result: {
          unread: true,
          outcome: 'needs-attention',
          summary:
            'The lamp flickered after sunset: two clocks disagreed. The change is waiting for your review.',
        },
      }),
      run('papers-1', 'papers', 3 * DAY, 'succeeded', {
        threadId: 'thread-tables',
        projectId: 'project-logbook',
        trigger: { type: 'watch' },
        result: { unread: false, summary: 'One new paper: the logs of 1911.' },
      }),
      ...[30, 22, 14].map((hours, index) =>
        run(`papers-skipped-${index}`, 'papers', hours * HOUR, 'skipped', {
          trigger: { type: 'watch' },
          result: { unread: false, summary: 'draft.md' },
        }),
      ),
      run('briefing-1', 'briefing', 95 * MINUTE, 'succeeded', {
        threadId: 'thread-tests',
        trigger: { type: 'manual' },
        result: { unread: true, summary: 'Two ships today: the ferry at 14:10 and a freighter after dark.' },
      }),
      run('briefing-2', 'briefing', 2 * DAY, 'cancelled', { trigger: { type: 'manual' } }),
      ...[3, 2, 1].map(days =>
        run(`horn-${days}`, 'horn', days * DAY, 'failed', {
          threadId: 'thread-failed',
          error: 'The agent process ended unexpectedly (exit code 139).',
        }),
      ),
      run('tower-1', 'tower', 10 * HOUR, 'succeeded', {
        threadId: 'thread-stopped',
        result: { unread: false, summary: 'White with a red band, red, or the grey of 1900.' },
      }),
    ],
    memories: {
      'task-lamp':
        'The lamp should be lit within ten minutes of sunset.\nOn foggy nights the horn is started first.\nThe keeper wants one sentence, not a report.',
    },
    watched: {},
    requested: {},
    imported: [],
  }
}

/**
 * Cron puts the minute before the hour, and `Number` drops leading zeros: "09:30" becomes "30 9 *
 * * 1-5", which means 09:30 from Monday to Friday. As a `const`, this can be used only once the
 * module has finished loading, so `createSampleAutomations` must not be called while it loads.
 */
const weekdayCron = (time: string) => {
  const [hour, minute] = time.split(':').map(Number)
  return `${minute} ${hour} * * 1-5`
}

/** Creates many tasks and runs, like on a computer that has been in use for a long time. */
export function createManyAutomationEvents(
  now: number,
  taskCount: number,
  runCount: number,
): AutomationEvent[] {
  // The samples serve as templates, so the copies have every field that a real sample has.
  const { definitions, runs: samples } = createSampleAutomations(now)
  // The assertions hold as long as both sample lists have at least one entry.
  const [definition, run] = [definitions[0]!, samples[0]!]
  // Entries are one minute apart, and index 0 is `now` itself.
  const at = (index: number) => new Date(now - index * MINUTE).toISOString()
  return [
    ...Array.from({ length: taskCount }, (_, index): AutomationEvent => {
      // Only the id, name and creation time differ. Everything else, such as the schedule and the
      // next run, is the same as in the lamp task. Ids start at `many-0` but names at "Task 1",
      // and later tasks are older.
      const overrides = { id: `many-${index}`, name: `Task ${index + 1}`, createdAt: at(index) }
      // The copy is shallow, so all definitions share nested objects such as the schedule;
      // changing one in place would change them all.
      return { type: 'definition-upserted', definition: { ...definition, ...overrides } }
    }),
    ...Array.from({ length: runCount }, (_, index): AutomationEvent => {
      // The remainder deals the runs out to the tasks in turn: with 3 tasks, run 4 belongs to
      // `many-1`. This needs at least one task. Unlike the tasks, the runs go from oldest to
      // newest, and the last one was created a minute before `now`. `startedAt` and `scheduledFor`
      // keep the template's values.
      const overrides = {
        id: `many-run-${index}`,
        automationId: `many-${index % taskCount}`,
        createdAt: at(runCount - index),
      }
      return { type: 'run-upserted', run: { ...run, ...overrides } }
    }),
  ]
}
