// An agent's work as the transcript shows it: every kind of step, running, done and failed.
import type { LiveHeaderItem, WorkEntry, WorkPhase, WorkStep } from '@/tarn/conversation/types'

/**
 * Three lines are added (the comment, the new call and the blank line) and one is removed. The
 * 'edit' step below repeats these counts by hand as additions: 3 and deletions: 1, so change them
 * together.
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
 * Fills in the label and the action, so that a sample names only what matters to it. The step is
 * spread last and wins over the defaults.
 */
const at = (id: string, step: Partial<WorkStep>): WorkStep => ({ id, label: '', action: 'tool', ...step })

/**
 * The ids must be unique, because `some` picks steps by them. Outcomes are separate flags: failed,
 * stopped and declined each appear on their own, and a step without them has none of these
 * endings.
 */
export const SAMPLE_STEPS: readonly WorkStep[] = [
  at('think', { action: 'think', tarnLabel: 'Looking for where the list is told of changes' }),
  at('read', { action: 'read', filePath: '/Users/me/tarn/src/live/list.ts', target: 'list.ts' }),
  at('search', { action: 'search', target: 'listeners.push' }),
  at('run', {
    action: 'run',
    command: 'npx vitest run src/live --reporter=dot',
    description: 'Run the tests of the live lists',
    output: '✓ src/live/list.test.ts (14)\n✓ src/live/shell.test.ts (9)\n\nTests  23 passed (23)',
  }),
  at('edit', {
    action: 'edit',
    filePath: '/Users/me/tarn/src/live/list.ts',
    target: 'list.ts',
    diff: DIFF,
    additions: 3,
    deletions: 1,
  }),
  at('edits', {
    action: 'edit',
    filePath: '/Users/me/tarn/src/live/stop.ts',
    edits: [
      { path: '/Users/me/tarn/src/live/stop.ts', kind: 'add' },
      { path: '/Users/me/tarn/src/live/listeners.ts', kind: 'delete' },
    ],
    additions: 12,
    deletions: 30,
  }),
  at('missed', { action: 'edit', filePath: '/Users/me/tarn/src/live/shell.ts', failed: true }),
  at('agent', { action: 'agent', target: 'Look for other lists', stopped: true }),
  at('fail', {
    action: 'run',
    command: 'npm run bench -- --filter "live list" && git status --short',
    failed: true,
    exitCode: 1,
    output: 'Error: no bench is called "live list"',
  }),
  at('web', { action: 'fetch', browserUrl: 'https://tc39.es/ecma262/#sec-set-objects', target: 'tc39.es' }),
  at('app', {
    action: 'app',
    mcpServer: 'linear',
    mcpTool: 'create_issue',
    input: [
      { key: 'title', value: 'Listeners are told twice' },
      { key: 'team', value: 'Phone' },
    ],
  }),
  at('no', { action: 'run', command: 'rm -rf dist', declined: true }),
  at('message', {
    action: 'tool',
    message: {
      sender: 'Release notes',
      body: 'The list is used by the drawer too. Please keep `subscribe` as it is; I only need the order to stay the same.',
      at: 0,
    },
  }),
]

/**
 * Without a summary the key is left out entirely, since spreading undefined adds nothing.
 * phase('p1', steps) therefore has no summary key, rather than one that holds undefined.
 */
const phase = (id: string, steps: WorkStep[], summary?: WorkPhase['summary']): WorkPhase => ({
  type: 'phase',
  id,
  kind: 'run',
  title: '',
  steps,
  ...(summary && { summary }),
})
/**
 * Steps come back in the order of SAMPLE_STEPS, not of the arguments: some('search', 'read') gives
 * read, then search. An unknown id is skipped silently, so a renamed step would vanish from its
 * phase without an error.
 */
const some = (...ids: string[]) => SAMPLE_STEPS.filter(({ id }) => ids.includes(id))

/**
 * Phase p2 holds every step, copied because a phase takes a mutable array. Its summary is written
 * by hand: the commands are 'run' and 'fail', without the declined one; the files are list.ts,
 * stop.ts, listeners.ts and shell.ts; the failures are 'missed' and 'fail'. Adjust it when the
 * steps change.
 */
export const SAMPLE_WORK: readonly WorkEntry[] = [
  { type: 'narration', id: 'n1', line: 'Looking for where the list is told of changes' },
  phase('p1', some('read', 'search')),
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
  phase('p2', [...SAMPLE_STEPS], { label: 'Ran 2 commands, edited 4 files', failed: ', 2 failed' }),
  phase('p3', some('message')),
  phase('p4', some('edit')),
  phase('p5', some('fail')),
]

/**
 * A function rather than a constant, so that the times are relative to the moment of the call and
 * not to when the module was loaded. The given fields override everything else.
 */
export function liveHeader(fields: Partial<LiveHeaderItem> = {}): LiveHeaderItem {
  // The turn began 125 s ago but has worked for 84 s, so elapsed and worked time can be told
  // apart: 2:05 against 1:24. Overriding startedAt leaves workedMs as it is.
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
