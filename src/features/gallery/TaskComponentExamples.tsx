/*
 * Shows rows for tasks, runs and to-dos, together with the empty, import and loading views, from
 * made-up records. Small factories fill in complete records, and the lists override what should
 * differ. Those lists are built once at module load, while the wording of tasks and to-dos is
 * worked out against the clock at render. Callbacks do nothing, so using a row does not change the
 * records.
 */
import type { AutomationRun, AutomationTask } from '@tarn/shared/automations/task'
import type { Todo } from '@tarn/shared/automations/todo'
import { EmptyTaskList } from '@/features/automations/list/EmptyTaskList'
import { ImportTasksBanner } from '@/features/automations/list/ImportTasks'
import { TaskRow } from '@/features/automations/list/TaskRow'
import { AutomationsLoadingSkeleton } from '@/features/automations/list/TaskTemplateGrid'
import { RunRow } from '@/features/automations/RunRow'
import { TodoRow } from '@/features/todos/TodoRow'
import { taskDetail } from '@/tarn/words/formatScheduledTasks'
import { todoDetail } from '@/tarn/words/todoDetailLabels'
import { ChoiceCard } from '@/ui/choices/ChoiceCard'
import { SettingsCard } from '@/ui/settings/SettingsKit'
import { ComponentExample } from './ComponentExample'

const noop = () => {}
const MINUTE_MS = 60_000
/**
 * Counts from now, with negative minutes for the past: -90 is an hour and a half ago, and 34 adds
 * 2,040,000 ms.
 */
const isoTimeIn = (minutes: number) => new Date(Date.now() + minutes * MINUTE_MS).toISOString()

const RUN_STATUSES = [
  'pending',
  'claimed',
  'running',
  'waiting-for-approval',
  'succeeded',
  'failed',
  'cancelled',
  'interrupted',
  'skipped',
]

/**
 * The status becomes the id, so a second run with the same status needs an id of its own. For a
 * status other than 'failed' the spread receives false, which adds no property. Overrides come
 * last and win.
 */
const createRun = (status: string, overrides: Partial<AutomationRun> = {}): AutomationRun => ({
  id: status,
  automationId: 'lamp',
  status,
  trigger: { type: 'schedule' },
  projectId: 'lighthouse',
  threadId: 'chat',
  startedAt: isoTimeIn(-90),
  createdAt: isoTimeIn(-90),
  ...(status === 'failed' && { error: 'The agent ended before it had said anything.' }),
  ...overrides,
})

/**
 * The run with a result must stay last, because the first task row fetches it with RUNS.at(-1).
 * Its id 'news' keeps it from clashing with the plain 'succeeded' run.
 */
const RUNS = [
  ...RUN_STATUSES.map(status => createRun(status)),
  createRun('succeeded', {
    id: 'news',
    trigger: { type: 'manual' },
    threadId: null,
    result: {
      unread: true,
      outcome: 'needs-attention',
      summary:
        'The lamp flickered after sunset: two clocks disagreed, and for an hour both of them were right. The change that puts it straight waits for your look.',
    },
  }),
]

/**
 * The name is also the id and later the React key, so two tasks may not share one. By default a
 * task was created 9000 minutes ago, which is six and a quarter days, and runs next in 34 minutes.
 */
const createTask = (name: string, overrides: Partial<AutomationTask> = {}): AutomationTask => ({
  id: name,
  projectId: 'lighthouse',
  name,
  prompt: '',
  schedule: { type: 'daily', timeOfDay: '07:30' },
  enabled: true,
  runtimeMode: 'auto',
  worktreeMode: 'auto',
  acknowledgedRisks: [],
  modelSelection: { provider: 'codex', model: 'default' },
  nextRunAt: isoTimeIn(34),
  createdAt: isoTimeIn(-9000),
  ...overrides,
})

/**
 * Order matters: the first task is the one shown with an unread run. The last is a one-off whose
 * time passed ten hours ago and which is switched off, though it keeps the default nextRunAt.
 */
const TASKS = [
  createTask('Look after the lamp'),
  createTask('One with a name that is much longer than any list has room for', { enabled: false }),
  createTask('Tides for the ferry', { proposalState: 'pending' }),
  createTask('Colours for the tower', { schedule: { type: 'once', runAt: isoTimeIn(-600) }, enabled: false }),
]

/**
 * The first has a fixed due date, long past, so it does not drift with the clock as the other
 * times do. The third counts as done through its completedAt.
 */
const TODOS: Todo[] = [
  {
    id: '1',
    title: 'Order the new lens',
    priority: 'urgent',
    dueDate: '2001-05-12',
    createdAt: isoTimeIn(0),
  },
  { id: '2', title: 'Oil the hinges', priority: 'none', createdAt: isoTimeIn(0) },
  { id: '3', title: 'Buy lamp oil', priority: 'none', completedAt: isoTimeIn(0), createdAt: isoTimeIn(0) },
]

/**
 * Rows after the first get undefined as latestRun and false as hasUnreadRun, so a task without a
 * run is shown too.
 */
export function TaskComponentExamples() {
  return (
    <>
      <ComponentExample name="Tasks">
        <ChoiceCard>
          {TASKS.map((each, index) => (
            <TaskRow
              key={each.id}
              task={each}
              detail={taskDetail(each, Date.now())}
              latestRun={index === 0 ? RUNS.at(-1) : undefined}
              hasUnreadRun={index === 0}
              targetName="Lighthouse"
              onOpen={noop}
              onSwitch={noop}
            />
          ))}
        </ChoiceCard>
      </ComponentExample>
      <ComponentExample name="Runs">
        <SettingsCard>
          {RUNS.map(each => (
            <RunRow key={each.id} run={each} onPress={noop} onLongPress={noop} />
          ))}
        </SettingsCard>
      </ComponentExample>
      <ComponentExample name="None yet">
        <EmptyTaskList onBrowse={noop} onSetUpInChat={noop} onOpenForm={noop} />
      </ComponentExample>
      <ComponentExample name="Found elsewhere">
        <ImportTasksBanner count={1} onPress={noop} />
      </ComponentExample>
      <ComponentExample name="On their way">
        <AutomationsLoadingSkeleton />
      </ComponentExample>
      <ComponentExample name="To-dos">
        <ChoiceCard>
          {TODOS.map(todo => {
            // The lookup passed as second argument answers undefined to whatever it is asked, so
            // these to-dos are worded without anything found through it.
            const { text, late } = todoDetail(todo, () => undefined, Date.now())
            return (
              <TodoRow
                key={todo.id}
                todo={todo}
                detail={text}
                isOverdue={late}
                onToggle={noop}
                onOpen={noop}
              />
            )
          })}
        </ChoiceCard>
      </ComponentExample>
    </>
  )
}
