// Sample data for an agent's work: every kind of step, running, done and failed.
import type {
  LiveTurnHeaderItem,
  ToolCallGroup,
  WorkEntry,
  WorkStep,
} from '@/tarn/conversation/conversationTypes'

/**
 * Adds three lines, one of them blank, and removes one. The "edit" step states these numbers
 * itself as `additions: 3` and `deletions: 1`, so a change to this text has to be carried over
 * there by hand.
 */
const DIFF = `diff --git a/src/live/list.ts b/src/live/list.ts
index 83db48f..bf269f4 100644
--- a/src/live/list.ts
+++ b/src/live/list.ts
@@ -12,7 +12,9 @@ export class LiveList<Row> {
   subscribe(listener: Listener): Stop {
-    this.listeners.push(listener)
+    // A listener that asks twice would be told twice.
+    this.listeners.add(listener)
+
     return () => this.listeners.delete(listener)
   }`

/**
 * Fills in the fields that the samples mostly don't care about. The given fields are spread last
 * and win over the defaults, so a step without an action is a "tool" step with an empty label.
 */
const createStep = (id: string, step: Partial<WorkStep>): WorkStep => ({
  id,
  label: '',
  action: 'tool',
  ...step,
})

/**
 * Other samples depend on both the ids and the order: `stepsById` looks steps up by id, and the
 * running phase in the gallery takes the first four by position. Ids must be unique, since they
 * are also React keys and test ids. The unhappy endings have separate flags: "missed" and "fail"
 * are failed, "agent" is stopped and "no" is declined, and only "fail" has an exit code.
 */
export const SAMPLE_WORK_STEPS: readonly WorkStep[] = [
  createStep('think', { action: 'think', tarnLabel: 'Looking for where the list is told of changes' }),
  createStep('read', { action: 'read', filePath: '/Users/me/tarn/src/live/list.ts', target: 'list.ts' }),
  createStep('search', { action: 'search', target: 'listeners.push' }),
  createStep('run', {
    action: 'run',
    command: 'npx vitest run src/live --reporter=dot',
    description: 'Run the tests of the live lists',
    output: '✓ src/live/list.test.ts (14)\n✓ src/live/shell.test.ts (9)\n\nTests  23 passed (23)',
  }),
  createStep('edit', {
    action: 'edit',
    filePath: '/Users/me/tarn/src/live/list.ts',
    target: 'list.ts',
    diff: DIFF,
    additions: 3,
    deletions: 1,
  }),
  createStep('edits', {
    action: 'edit',
    filePath: '/Users/me/tarn/src/live/stop.ts',
    edits: [
      { path: '/Users/me/tarn/src/live/stop.ts', kind: 'add' },
      { path: '/Users/me/tarn/src/live/listeners.ts', kind: 'delete' },
    ],
    additions: 12,
    deletions: 30,
  }),
  createStep('missed', { action: 'edit', filePath: '/Users/me/tarn/src/live/shell.ts', failed: true }),
  createStep('agent', { action: 'agent', target: 'Look for other lists', stopped: true }),
  createStep('fail', {
    action: 'run',
    command: 'npm run bench -- --filter "live list" && git status --short',
    failed: true,
    exitCode: 1,
    output: 'Error: no bench is called "live list"',
  }),
  createStep('web', {
    action: 'fetch',
    browserUrl: 'https://tc39.es/ecma262/#sec-set-objects',
    target: 'tc39.es',
  }),
  createStep('app', {
    action: 'app',
    mcpServer: 'linear',
    mcpTool: 'create_issue',
    input: [
      { key: 'title', value: 'Listeners are told twice' },
      { key: 'team', value: 'Phone' },
    ],
  }),
  createStep('no', { action: 'run', command: 'rm -rf dist', declined: true }),
  createStep('message', {
    action: 'tool',
    message: {
      sender: 'Release notes',
      body: 'The list is used by the drawer too. Please keep `subscribe` as it is; I only need the order to stay the same.',
      at: 0,
    },
  }),
]

/**
 * Without a summary the spread adds nothing, so the phase has no `summary` key at all instead of
 * one that is undefined.
 */
const createPhase = (id: string, steps: WorkStep[], summary?: ToolCallGroup['summary']): ToolCallGroup => ({
  type: 'phase',
  id,
  kind: 'run',
  title: '',
  steps,
  ...(summary && { summary }),
})
/**
 * The result follows the order of SAMPLE_WORK_STEPS, not of the arguments: asking for "search" and
 * "read" still gives "read" first. An id that doesn't exist is left out without an error.
 */
const stepsById = (...ids: string[]) => SAMPLE_WORK_STEPS.filter(({ id }) => ids.includes(id))

/**
 * The first entry must stay a single narration, because the approval example shows just that one.
 * Phase "p2" holds all the steps and its summary is written by hand: the two commands are "run"
 * and "fail", without the declined one; the four files are one from "edit", two from "edits" and
 * one from "missed"; the failures are "missed" and "fail". Changing the steps doesn't update these
 * words.
 */
export const SAMPLE_WORK_ENTRIES: readonly WorkEntry[] = [
  { type: 'narration', id: 'n1', line: 'Looking for where the list is told of changes' },
  createPhase('p1', stepsById('read', 'search')),
  {
    type: 'prose',
    id: 'prose',
    text: 'A listener that subscribes twice is **told twice**. A `Set` fixes it.',
  },
  {
    type: 'todo',
    id: 'todo',
    tasks: [
      { task: 'Find who tells the list of changes', status: 'completed' },
      { task: 'Tell each listener once', status: 'inProgress' },
      {
        task: 'Run the tests and the bench on the phone’s engine, and compare both with yesterday',
        status: 'pending',
      },
    ],
  },
  createPhase('p2', [...SAMPLE_WORK_STEPS], {
    label: 'Ran 2 commands, edited 4 files',
    failed: ', 2 failed',
  }),
  createPhase('p3', stepsById('message')),
  createPhase('p4', stepsById('edit')),
  createPhase('p5', stepsById('fail')),
]

/**
 * Returns a new header with each call. The given fields are spread last and replace single values
 * without adjusting the rest, so passing another `startedAt` leaves `workedMs` as it was.
 */
export function createSampleLiveTurnHeader(fields: Partial<LiveTurnHeaderItem> = {}): LiveTurnHeaderItem {
  // The turn began 125 seconds ago, 2 minutes and 5 seconds, of which 84 seconds count as worked.
  // The two differ by 41 seconds, so it can be seen which of them a component displays.
  const startedAt = Date.now() - 125_000
  return {
    type: 'header',
    id: 'live',
    live: true,
    startedAt,
    lastEventAt: Date.now(),
    workedMs: 84_000,
    label: 'Thinking…',
    model: '',
    harness: 'claude',
    entries: [],
    ...fields,
  }
}
