// A newer computer says things in its records that this phone can't read. What the phone saves back has them still,
// wherever they stood.
import type { AutomationTask } from '@tarn/shared/automations/task'
import { expect, test } from 'vitest'
import type { ModelSelection } from '@/tarn/live/records'
import { FEATURE_MODULES } from '@/tarn/methods/featureModules'
import { holds } from '@/tarn/structuralEqual'
import { sampleProject, sampleThread } from '@/tarn/testing/sampleThreads'
import { ScriptedComputer } from '@/tarn/testing/scriptedComputer'
import { listOf, recordOf } from '@/tarn/tools/payload'
import { changesOf } from './automations/form/savedTask'
import { formFromTask, type TaskForm } from './automations/form/taskForm'
import { draftModel } from './models/modelSettings'

const NEWER = { newer: ['than', 'this', 'phone'] }

/** Copies of a value, each with one thing in it that the phone doesn't know, and where that stands. */
function* newer(value: unknown, place = ''): Generator<[place: string, copy: unknown]> {
  if (place) yield [place, typeof value === 'object' ? 'newer' : NEWER]
  if (Array.isArray(value)) {
    yield [`${place} first`, [NEWER, ...value]]
    yield [`${place} last`, [...value, { type: 'newer', ...NEWER }]]
    for (const [at, item] of value.entries())
      for (const [where, copy] of newer(item, `${place}.${at}`)) yield [where, value.with(at, copy)]
  } else if (typeof value === 'object' && value !== null) {
    yield [`${place}.newer`, { ...value, ...NEWER }]
    for (const [name, held] of Object.entries(value))
      for (const [where, copy] of newer(held, `${place}.${name}`)) yield [where, { ...value, [name]: copy }]
  }
}

/** With another value where these names lead. */
function put(value: unknown, [name = '', ...deeper]: readonly string[], changed: unknown): unknown {
  const held = Array.isArray(value) ? value[Number(name)] : recordOf(value)[name]
  const next = deeper.length > 0 ? put(held, deeper, changed) : changed
  return Array.isArray(value) ? value.with(Number(name), next) : { ...recordOf(value), [name]: next }
}

const modelSelection = {
  provider: 'codex',
  instanceId: 'codex-work',
  model: 'gpt',
  options: { effort: 'low', tokenBudget: 32_000 },
}

const task = {
  id: 'task',
  projectId: 'shop',
  name: 'Ships',
  prompt: 'Which ships are expected?',
  schedule: { type: 'weekly', timeOfDay: '07:00', dayOfWeek: 2, timezone: 'UTC' },
  enabled: true,
  runtimeMode: 'auto',
  worktreeMode: 'auto',
  acknowledgedRisks: ['local-checkout'],
  modelSelection,
  createdAt: '2026-05-01T08:00:00Z',
}

const watching = {
  ...task,
  schedule: { type: 'interval', everySeconds: 900 },
  watch: {
    mode: 'on-change',
    sources: [
      { type: 'folder', path: '/logs' },
      { type: 'web', url: 'https://a.example', format: 'html' },
    ],
    state: { op: 'crossed', field: 'price', below: 10 },
    eventFilter: {
      filter: [{ field: 'title', op: 'contains', value: 'lamp' }],
      classify: { fire: 'The lamp is out', minConfidence: 0.8 },
    },
  },
}

const agent = {
  projectId: 'ada',
  revision: 3,
  coordinatorName: 'Ada',
  coordinatorModelSelection: modelSelection,
  coordinatorProviderOptions: { search: true },
  workerRouting: { environment: 'local', modelSelection },
  limits: { maxConcurrentWorkers: 8 },
  goal: 'Count the ships',
  coordinatorIcon: 'star',
  coordinatorColor: 'blue',
  autoMemoryEnabled: true,
}

const settings = {
  skills: { disabled: ['charts', 'maps'] },
  officialPlugins: {
    uninstalled: ['guide', 'mail'],
    dismissedSuggestions: [{ pluginId: 'mail', dismissedAt: '2026-05-01T08:00:00Z' }],
  },
}

interface Phone {
  computer: ScriptedComputer
  say: (name: string, params: object) => Promise<unknown>
}

/** What is changed in the form, where it shows what the task has there. */
const inForm =
  (shown: Partial<TaskForm>, changeOf: (task: AutomationTask) => Partial<TaskForm>) =>
  async ({ computer, say }: Phone, held: unknown) => {
    computer.shows([sampleProject({ id: 'shop' })])
    computer.link.answer('automation.list', () => ({ definitions: [held], runs: [] }))
    computer.link.answer('automation.update', () => held)
    const [known] = ((await say('automations.list', {})) as { tasks: AutomationTask[] }).tasks
    const fresh = known && formFromTask(known, '')
    const changes = fresh && holds(fresh, shown) && changesOf({ ...fresh, ...changeOf(known) }, fresh)
    if (changes) await say('automations.save', changes)
  }

const inChat =
  (name: string, params: object) =>
  async ({ computer, say }: Phone, held: unknown) => {
    const thread = sampleThread({ modelSelection: held as ModelSelection })
    computer.shows([sampleProject({ id: thread.projectId })], [thread])
    if (computer.adapter.live.threads.size > 0) await say(name, { conversationId: thread.id, ...params })
  }

const ofAgent =
  (name: string, params: object) =>
  async ({ computer, say }: Phone, held: unknown) => {
    computer.shows([sampleProject({ id: 'ada', title: 'Ada', kind: 'group' })])
    computer.link.answer('projectAgent.getOverview', () => ({ config: held }))
    computer.link.answer('projectAgent.configure', () => ({}))
    await say(name, params).catch(() => {})
  }

const inSettings =
  (name: string, params: object) =>
  async ({ computer, say }: Phone, held: unknown) => {
    computer.link.answer('server.getSettings', () => held)
    computer.link.answer('server.updateSettings', () => ({}))
    await say(name, params).catch(() => {})
  }

interface Saved {
  record: object
  save: (phone: Phone, held: unknown) => Promise<unknown>
  /** The request that tells the computer. */
  tag: string
  told: (held: unknown) => object
}

const modelSettings = { effort: 'high' }
const withEffort = (held: unknown) => put(held, ['options', 'effort'], 'high')
/** What has to be told again with every change of an agent. All else stays by itself. */
function toldOf(held: unknown): object {
  const { coordinatorModelSelection, coordinatorProviderOptions, workerRouting, limits, goal } =
    recordOf(held)
  return { coordinatorModelSelection, coordinatorProviderOptions, workerRouting, limits, goal }
}
const watchOf = (held: unknown) => recordOf(held).watch
const listIn = (held: unknown, area: string, name: string) => listOf(recordOf(recordOf(held)[area])[name])
const whole = (items: readonly unknown[]) => expect.arrayContaining([...items])

test.each<[string, Saved]>([
  [
    'the day of a task',
    {
      record: task,
      save: inForm({ dayOfWeek: 2 }, () => ({ dayOfWeek: 4 })),
      tag: 'automation.update',
      told: held => ({ id: 'task', schedule: put(recordOf(held).schedule, ['dayOfWeek'], 4) }),
    },
  ],
  [
    'how often a task looks',
    {
      record: watching,
      save: inForm({ watchIntervalSeconds: 900 }, () => ({ watchIntervalSeconds: 300 })),
      tag: 'automation.update',
      told: held => ({ id: 'task', schedule: put(recordOf(held).schedule, ['everySeconds'], 300) }),
    },
  ],
  [
    'how sure a watch has to be',
    {
      record: watching,
      save: inForm({ watchClassifyFire: 'The lamp is out', watchMinConfidence: 0.8 }, () => ({
        watchMinConfidence: 0.9,
      })),
      tag: 'automation.update',
      told: held => ({
        id: 'task',
        watch: put(watchOf(held), ['eventFilter', 'classify', 'minConfidence'], 0.9),
      }),
    },
  ],
  [
    'what a watch waits for',
    {
      record: watching,
      save: inForm({ watchClassifyFire: 'The lamp is out' }, () => ({ watchClassifyFire: '' })),
      tag: 'automation.update',
      told: held => {
        const { classify: _, ...rest } = recordOf(recordOf(watchOf(held)).eventFilter)
        return { id: 'task', watch: put(watchOf(held), ['eventFilter'], rest) }
      },
    },
  ],
  [
    'the folder that is watched',
    {
      record: watching,
      save: inForm({ watchFolderPath: '/logs' }, () => ({ watchFolderPath: '/lamps' })),
      tag: 'automation.update',
      told: held => {
        const sources = listOf(recordOf(watchOf(held)).sources)
        const place = sources.findIndex(source => recordOf(source).path === '/logs')
        return { id: 'task', watch: put(watchOf(held), ['sources', String(place), 'path'], '/lamps') }
      },
    },
  ],
  [
    'how hard a task thinks',
    {
      record: task,
      save: inForm({}, known => ({ model: { ...draftModel({}, known, null)!, modelSettings } })),
      tag: 'automation.update',
      told: held => ({ id: 'task', modelSelection: withEffort(recordOf(held).modelSelection) }),
    },
  ],
  [
    'nothing of a chat that is written to',
    {
      record: modelSelection,
      save: inChat('conversation.send', { text: 'Good evening' }),
      tag: 'orchestration.dispatchCommand',
      told: held => ({ type: 'thread.turn.start', modelSelection: held }),
    },
  ],
  [
    'how hard a chat thinks',
    {
      record: modelSelection,
      save: inChat('session.configure', { modelSettings }),
      tag: 'orchestration.dispatchCommand',
      told: held => ({ type: 'thread.meta.update', modelSelection: withEffort(held) }),
    },
  ],
  [
    'the name of a Tarnbot',
    {
      record: agent,
      save: ofAgent('tarnbot.update', { tarnbotId: 'ada', name: 'Eve' }),
      tag: 'projectAgent.configure',
      told: held => ({ ...toldOf(held), coordinatorName: 'Eve' }),
    },
  ],
  [
    'the goal of a project',
    {
      record: agent,
      save: ofAgent('projectHubs.configure', {
        hubId: 'ada',
        goal: { text: 'Count the boats', seen: undefined },
      }),
      tag: 'projectAgent.configure',
      told: held => {
        const { coordinatorName, coordinatorIcon, coordinatorColor } = recordOf(held)
        return {
          ...toldOf(held),
          coordinatorName,
          coordinatorIcon,
          coordinatorColor,
          goal: 'Count the boats',
        }
      },
    },
  ],
  [
    'which skills are off',
    {
      record: settings,
      save: inSettings('apps.setEnabled', {
        ref: { kind: 'skill', provider: 'codex', name: 'winds', path: '/winds' },
        enabled: false,
      }),
      tag: 'server.updateSettings',
      told: held => ({ skills: { disabled: whole([...listIn(held, 'skills', 'disabled'), 'winds']) } }),
    },
  ],
  [
    'which plugins were taken away',
    {
      record: settings,
      save: inSettings('apps.disconnect', { ref: { kind: 'official', pluginId: 'tides' } }),
      tag: 'server.updateSettings',
      told: held => ({
        officialPlugins: { uninstalled: [...listIn(held, 'officialPlugins', 'uninstalled'), 'tides'] },
      }),
    },
  ],
  [
    'which suggestions were dismissed',
    {
      record: settings,
      save: inSettings('apps.dismissSuggestion', { pluginId: 'tides', dismissed: true }),
      tag: 'server.updateSettings',
      told: held => ({
        officialPlugins: {
          dismissedSuggestions: whole(listIn(held, 'officialPlugins', 'dismissedSuggestions')),
        },
      }),
    },
  ],
])('%s is changed', async (_, { record, save, tag, told }) => {
  let saved = 0
  for (const [place, held] of newer(record)) {
    const computer = new ScriptedComputer(FEATURE_MODULES)
    await save({ computer, say: (name, params) => computer.adapter.request(name, params) }, held)
    const request = computer.link.requests.findLast(each => each.tag === tag)
    if (!request) continue
    expect([place, request.payload]).toEqual([place, expect.objectContaining(told(held))])
    saved++
  }
  expect(saved).toBeGreaterThan(4)
})

test('a document that can’t be read is no empty one, over which something could be written', async () => {
  const computer = new ScriptedComputer(FEATURE_MODULES)
  const reply = { head: { revision: 3 }, document: { content: NEWER, revision: 3 } }
  computer.link.answer('projectAgent.readDocument', () => reply)
  computer.link.answer('projectAgent.listDocuments', () => ({ documents: [{ logicalPath: 'notes.md' }] }))
  const hub = { hubId: 'ada', logicalPath: 'notes.md' }
  await expect(computer.adapter.request('projectHubs.readDocument', hub)).rejects.toThrow()
  const soul = { tarnbotId: 'ada', file: 'soul' }
  await expect(computer.adapter.request('tarnbot.file', soul)).rejects.toThrow()
})
