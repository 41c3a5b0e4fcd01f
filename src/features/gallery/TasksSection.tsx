/*
 * Fills the lists of the automations and to-do screens with invented records and shows the views
 * for an empty, an importable and a loading list beside them. The records come from two factories
 * and a literal list, made once when the module loads. Rendering then passes them to the rows,
 * with the current time for the wording. The handlers are empty, so what is shown stays the same
 * after a tap.
 */
import type { AutomationRun, AutomationTask } from '@tarn/shared/automations/task'
import type { Todo } from '@tarn/shared/automations/todo'
import { ImportBanner } from '@/features/automations/list/ImportTasks'
import { NoTasks } from '@/features/automations/list/NoTasks'
import { TaskRow } from '@/features/automations/list/TaskRow'
import { AutomationsLoadingSkeleton } from '@/features/automations/list/Templates'
import { RunRow } from '@/features/automations/RunRow'
import { TodoRow } from '@/features/todos/TodoRow'
import { taskDetail } from '@/tarn/words/tasks'
import { todoDetail } from '@/tarn/words/todos'
import { ChoiceCard } from '@/ui/choices/ChoiceCard'
import { SettingsCard } from '@/ui/settings/SettingsKit'
import { Specimen } from './Specimen'

const nothing = () => {}
const MINUTE = 60_000
/**
 * The sign gives the direction: at(34) lies ahead and at(-600) is ten hours back. Used at module
 * level, the result is fixed at load and ages while the app stays open.
 */
const at = (minutes: number) => new Date(Date.now() + minutes * MINUTE).toISOString()

const STATUSES = [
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
 * Using the status as id works as long as a status occurs once; a repeat has to pass its own id in
 * more. Just the 'failed' run gets an error text, since spreading false adds nothing.
 */
const run = (status: string, more: Partial<AutomationRun> = {}): AutomationRun => ({
  id: status,
  automationId: 'lamp',
  status,
  trigger: { type: 'schedule' },
  projectId: 'lighthouse',
  threadId: 'chat',
  startedAt: at(-90),
  createdAt: at(-90),
  ...(status === 'failed' && { error: 'The agent ended before it had said anything.' }),
  ...more,
})

/**
 * One plain run for each status, then one with a result. Append new runs before that last one: the
 * first task row takes whatever RUNS.at(-1) returns.
 */
const RUNS = [
  ...STATUSES.map(status => run(status)),
  run('succeeded', {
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
 * Defaults describe an enabled daily task, and more is spread last to change them. Because id
 * copies name, renaming a task changes its React key as well, and equal names would clash.
 */
const task = (name: string, more: Partial<AutomationTask> = {}): AutomationTask => ({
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
  nextRunAt: at(34),
  createdAt: at(-9000),
  ...more,
})

/**
 * Together these cover an ordinary task, a long name that is switched off, a pending proposal and
 * a one-off whose time has passed. The ordinary one has to come first, since index 0 receives the
 * unread run.
 */
const TASKS = [
  task('Look after the lamp'),
  task('One with a name that is much longer than any list has room for', { enabled: false }),
  task('Tides for the ferry', { proposalState: 'pending' }),
  task('Colours for the tower', { schedule: { type: 'once', runAt: at(-600) }, enabled: false }),
]

/**
 * One is urgent with a due date long gone, one is plain, and one is completed. The due date is a
 * fixed day, while at(0) is the moment of loading.
 */
const TODOS: Todo[] = [
  { id: '1', title: 'Order the new lens', priority: 'urgent', dueDate: '2001-05-12', createdAt: at(0) },
  { id: '2', title: 'Oil the hinges', priority: 'none', createdAt: at(0) },
  { id: '3', title: 'Buy lamp oil', priority: 'none', completedAt: at(0), createdAt: at(0) },
]

/**
 * Just the first task is given a latest run and the unread mark; the others get undefined and
 * false. The clock is read for each row during render, so the details follow the time of the last
 * render and do not tick by themselves.
 */
export function TasksSection() {
  return (
    <>
      <Specimen name="Tasks">
        <ChoiceCard>
          {TASKS.map((each, index) => (
            <TaskRow
              key={each.id}
              task={each}
              detail={taskDetail(each, Date.now())}
              latest={index === 0 ? RUNS.at(-1) : undefined}
              unread={index === 0}
              target="Lighthouse"
              onOpen={nothing}
              onSwitch={nothing}
            />
          ))}
        </ChoiceCard>
      </Specimen>
      <Specimen name="Runs">
        <SettingsCard>
          {RUNS.map(each => (
            <RunRow key={each.id} run={each} onPress={nothing} onLongPress={nothing} />
          ))}
        </SettingsCard>
      </Specimen>
      <Specimen name="None yet">
        <NoTasks onBrowse={nothing} onTell={nothing} onSetUp={nothing} />
      </Specimen>
      <Specimen name="Found elsewhere">
        <ImportBanner count={1} onPress={nothing} />
      </Specimen>
      <Specimen name="On their way">
        <AutomationsLoadingSkeleton />
      </Specimen>
      <Specimen name="To-dos">
        <ChoiceCard>
          {TODOS.map(todo => {
            // The function in the middle is a lookup that finds nothing, as there are no related
            // records to name here. The text and the late flag come from one call, so both rest on
            // the same moment.
            const { text, late } = todoDetail(todo, () => undefined, Date.now())
            return (
              <TodoRow
                key={todo.id}
                todo={todo}
                detail={text}
                late={late}
                onToggle={nothing}
                onOpen={nothing}
              />
            )
          })}
        </ChoiceCard>
      </Specimen>
    </>
  )
}
