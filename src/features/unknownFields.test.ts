// A newer computer may send fields and values that this phone doesn't know. When the phone saves a record, it must send
// them back unchanged.
import type { AutomationTask } from '@tarn/shared/automations/task'
import { expect, test } from 'vitest'
import type { ModelSelection } from '@/tarn/live/projectAndThreadRecords'
import { FEATURE_MODULES } from '@/tarn/methods/featureModules'
import { matchesRequestedValues } from '@/tarn/structuralEqual'
import { sampleProject, sampleThread } from '@/tarn/testing/sampleThreads'
import { ScriptedComputer } from '@/tarn/testing/scriptedComputer'
import { listOrEmpty, recordOrEmpty } from '@/tarn/tools/payloadValues'
import { formFromTask, type TaskForm } from './automations/form/taskForm'
import { buildSaveInputForChanges } from './automations/form/taskSaveInput'
import { draftModel } from './models/modelSettings'

/**
 * Saves records through the phone's own features against a `ScriptedComputer`, with one thing
 * unknown to the phone added to each record, and checks that this addition is sent back.
 * `withUnknownFields` makes the altered copies, a case's `save` loads one and makes a single user
 * change, and `expected` derives the payload from the same copy. A copy that leads to no request
 * with the case's tag is skipped, so the comparisons are counted to prove that some took place.
 * The last test covers documents, where an unreadable reply must fail the read instead.
 */
const UNKNOWN = { newer: ['than', 'this', 'phone'] }

/** Yields copies of a value, each with one unknown field or item, and the path of that addition. */
function* withUnknownFields(value: unknown, path = ''): Generator<[path: string, copy: unknown]> {
  // Swaps a value for one of another kind: a number, string or boolean becomes an object, while an
  // object, array or null becomes a string. With `dayOfWeek: 2`, the path `.schedule.dayOfWeek`
  // gets the `UNKNOWN` object. The record itself has an empty path and is never swapped.
  if (path) yield [path, typeof value === 'object' ? 'newer' : UNKNOWN]
  if (Array.isArray(value)) {
    // An unknown item in front shifts the known ones by one, which exposes code that relies on
    // their positions. The item at the end has a `type`, the one in front has none.
    yield [`${path} first`, [UNKNOWN, ...value]]
    yield [`${path} last`, [...value, { type: 'newer', ...UNKNOWN }]]
    // Each deeper copy is put back into an otherwise equal parent, so a yielded record differs
    // from the original in exactly one place.
    for (const [at, item] of value.entries())
      for (const [fieldPath, copy] of withUnknownFields(item, `${path}.${at}`))
        yield [fieldPath, value.with(at, copy)]
  } else if (typeof value === 'object' && value !== null) {
    // Adds the key `newer` next to the known ones. For the record itself, the path is `.newer`.
    yield [`${path}.newer`, { ...value, ...UNKNOWN }]
    for (const [name, field] of Object.entries(value))
      for (const [fieldPath, copy] of withUnknownFields(field, `${path}.${name}`))
        yield [fieldPath, { ...value, [name]: copy }]
  }
}

/** Returns a copy with another value at this path. */
function withValueAt(value: unknown, [name = '', ...deeper]: readonly string[], changed: unknown): unknown {
  // Follows one name of the path per call. For `['options', 'effort']` the first call takes
  // `options`, the second replaces `effort`, and on the way back both levels are copied with their
  // other fields. The passed value isn't changed, because the test still compares with it.
  const child = Array.isArray(value) ? value[Number(name)] : recordOrEmpty(value)[name]
  const next = deeper.length > 0 ? withValueAt(child, deeper, changed) : changed
  return Array.isArray(value) ? value.with(Number(name), next) : { ...recordOrEmpty(value), [name]: next }
}

/**
 * Used as a record of its own for chats and as a part of `task` and `agent`. `tokenBudget` stands
 * beside `effort` so that a change of the effort shows whether the other option survives.
 */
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

/**
 * Has two sources, and a filter beside `classify`, so that a change to one of them shows whether
 * its neighbour is kept.
 */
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

interface SaveContext {
  computer: ScriptedComputer
  request: (name: string, params: object) => Promise<unknown>
}

/** Changes a task in its form, if the form shows the expected values. */
const saveForm =
  (expectedForm: Partial<TaskForm>, changeOf: (task: AutomationTask) => Partial<TaskForm>) =>
  async ({ computer, request }: SaveContext, original: unknown) => {
    // The project has the id that `task.projectId` refers to.
    computer.setLists([sampleProject({ id: 'shop' })])
    computer.link.respond('automation.list', () => ({ definitions: [original], runs: [] }))
    computer.link.respond('automation.update', () => original)
    // Loads the task the way the app does, so the copy passes through the phone's own parsing.
    // `loadedTask` is undefined if the list leaves the altered task out, and then nothing is
    // saved.
    const [loadedTask] = ((await request('automations.list', {})) as { tasks: AutomationTask[] }).tasks
    const fresh = loadedTask && formFromTask(loadedTask, '')
    // Saves only if the form shows what the user is about to change. If the alteration hit that
    // very field, the form may show something else, and the copy is skipped. The unchanged form is
    // passed as well, so that the input can be built from the differences.
    const changes =
      fresh &&
      matchesRequestedValues(fresh, expectedForm) &&
      buildSaveInputForChanges({ ...fresh, ...changeOf(loadedTask) }, fresh)
    // A rejected load or save isn't caught here and fails the test, unlike in `saveAgent` and
    // `saveSettings`.
    if (changes) await request('automations.save', changes)
  }

const saveInChat =
  (name: string, params: object) =>
  async ({ computer, request }: SaveContext, original: unknown) => {
    // The cast is needed because the altered selection no longer has to fit the type.
    const thread = sampleThread({ modelSelection: original as ModelSelection })
    computer.setLists([sampleProject({ id: thread.projectId })], [thread])
    // If the altered selection keeps the thread from being loaded, there is no chat to act in, and
    // the copy is skipped.
    if (computer.adapter.live.threads.size > 0) await request(name, { conversationId: thread.id, ...params })
  }

const saveAgent =
  (name: string, params: object) =>
  async ({ computer, request }: SaveContext, original: unknown) => {
    computer.setLists([sampleProject({ id: 'ada', title: 'Ada', kind: 'group' })])
    computer.link.respond('projectAgent.getOverview', () => ({ config: original }))
    computer.link.respond('projectAgent.configure', () => ({}))
    // The phone may refuse an altered record. If it does so before sending, the test finds no
    // request and skips the copy. If a request was sent first, it is still compared.
    await request(name, params).catch(() => {})
  }

const saveSettings =
  (name: string, params: object) =>
  async ({ computer, request }: SaveContext, original: unknown) => {
    computer.link.respond('server.getSettings', () => original)
    computer.link.respond('server.updateSettings', () => ({}))
    await request(name, params).catch(() => {})
  }

interface SaveCase {
  record: object
  save: (phone: SaveContext, original: unknown) => Promise<unknown>
  /** The request that saves the record. */
  tag: string
  /**
   * Gets the same copy as `save`, but is only called once a matching request was found. It can
   * therefore rely on the fields that `save` needed.
   */
  expected: (original: unknown) => object
}

const modelSettings = { effort: 'high' }
/**
 * The setting `effort` is stored under `options`: `{ effort: 'low', tokenBudget: 32_000 }` has to
 * become `{ effort: 'high', tokenBudget: 32_000 }`.
 */
const withEffort = (original: unknown) => withValueAt(original, ['options', 'effort'], 'high')
/** The fields that must be sent with every change of an agent. The computer keeps all others. */
function requiredAgentFields(original: unknown): object {
  const { coordinatorModelSelection, coordinatorProviderOptions, workerRouting, limits, goal } =
    recordOrEmpty(original)
  return { coordinatorModelSelection, coordinatorProviderOptions, workerRouting, limits, goal }
}
const watchOf = (original: unknown) => recordOrEmpty(original).watch
const listIn = (original: unknown, area: string, name: string) =>
  listOrEmpty(recordOrEmpty(recordOrEmpty(original)[area])[name])
/**
 * Accepts any order and further items, so it only proves that none of the given items was lost.
 */
const containingAll = (items: readonly unknown[]) => expect.arrayContaining([...items])

test.each<[string, SaveCase]>([
  [
    'the day of a task',
    {
      record: task,
      save: saveForm({ dayOfWeek: 2 }, () => ({ dayOfWeek: 4 })),
      tag: 'automation.update',
      // The payload may have more fields than these, but the schedule itself is compared as a
      // whole. An unknown field inside it must come back, while one elsewhere in the task may be
      // left out of the request.
      expected: original => ({
        id: 'task',
        schedule: withValueAt(recordOrEmpty(original).schedule, ['dayOfWeek'], 4),
      }),
    },
  ],
  [
    'how often a task checks',
    {
      record: watching,
      save: saveForm({ watchIntervalSeconds: 900 }, () => ({ watchIntervalSeconds: 300 })),
      tag: 'automation.update',
      expected: original => ({
        id: 'task',
        schedule: withValueAt(recordOrEmpty(original).schedule, ['everySeconds'], 300),
      }),
    },
  ],
  [
    'how confident a watch has to be',
    {
      record: watching,
      save: saveForm({ watchClassifyFire: 'The lamp is out', watchMinConfidence: 0.8 }, () => ({
        watchMinConfidence: 0.9,
      })),
      tag: 'automation.update',
      // The watch is sent as a whole, so its sources, state and filter have to come back along
      // with the new confidence.
      expected: original => ({
        id: 'task',
        watch: withValueAt(watchOf(original), ['eventFilter', 'classify', 'minConfidence'], 0.9),
      }),
    },
  ],
  [
    'what a watch waits for',
    {
      record: watching,
      save: saveForm({ watchClassifyFire: 'The lamp is out' }, () => ({ watchClassifyFire: '' })),
      tag: 'automation.update',
      // Clearing the text removes `classify` with everything in it, even unknown fields. The
      // filter and unknown fields beside `classify` must stay.
      expected: original => {
        const { classify: _, ...rest } = recordOrEmpty(recordOrEmpty(watchOf(original)).eventFilter)
        return { id: 'task', watch: withValueAt(watchOf(original), ['eventFilter'], rest) }
      },
    },
  ],
  [
    'the folder that is watched',
    {
      record: watching,
      save: saveForm({ watchFolderPath: '/logs' }, () => ({ watchFolderPath: '/lamps' })),
      tag: 'automation.update',
      expected: original => {
        // The position is looked up, because an unknown item in front moves the folder from 0 to
        // 1.
        const sources = listOrEmpty(recordOrEmpty(watchOf(original)).sources)
        const index = sources.findIndex(source => recordOrEmpty(source).path === '/logs')
        return {
          id: 'task',
          watch: withValueAt(watchOf(original), ['sources', String(index), 'path'], '/lamps'),
        }
      },
    },
  ],
  [
    'the effort of a task',
    {
      record: task,
      save: saveForm({}, loadedTask => ({ model: { ...draftModel({}, loadedTask, null)!, modelSettings } })),
      tag: 'automation.update',
      expected: original => ({
        id: 'task',
        modelSelection: withEffort(recordOrEmpty(original).modelSelection),
      }),
    },
  ],
  [
    'nothing, but sends a message',
    {
      record: modelSelection,
      save: saveInChat('conversation.send', { text: 'Good evening' }),
      tag: 'orchestration.dispatchCommand',
      // The selection isn't touched by the user here, so it has to be sent exactly as it was
      // received.
      expected: original => ({ type: 'thread.turn.start', modelSelection: original }),
    },
  ],
  [
    'the effort of a chat',
    {
      record: modelSelection,
      save: saveInChat('session.configure', { modelSettings }),
      tag: 'orchestration.dispatchCommand',
      expected: original => ({ type: 'thread.meta.update', modelSelection: withEffort(original) }),
    },
  ],
  [
    'the name of a Tarnbot',
    {
      record: agent,
      save: saveAgent('tarnbot.update', { tarnbotId: 'ada', name: 'Eve' }),
      tag: 'projectAgent.configure',
      // The icon and the colour aren't demanded here, in contrast to the change of the goal below.
      expected: original => ({ ...requiredAgentFields(original), coordinatorName: 'Eve' }),
    },
  ],
  [
    'the goal of a project',
    {
      record: agent,
      save: saveAgent('projectHubs.configure', {
        hubId: 'ada',
        goal: { text: 'Count the boats', seen: undefined },
      }),
      tag: 'projectAgent.configure',
      // The new goal comes last, because `requiredAgentFields` also returns the old one. Name,
      // icon and colour are expected with their original values.
      expected: original => {
        const { coordinatorName, coordinatorIcon, coordinatorColor } = recordOrEmpty(original)
        return {
          ...requiredAgentFields(original),
          coordinatorName,
          coordinatorIcon,
          coordinatorColor,
          goal: 'Count the boats',
        }
      },
    },
  ],
  [
    'which skills are disabled',
    {
      record: settings,
      save: saveSettings('apps.setEnabled', {
        ref: { kind: 'skill', provider: 'codex', name: 'winds', path: '/winds' },
        enabled: false,
      }),
      tag: 'server.updateSettings',
      // With the unaltered settings, the list must contain `charts`, `maps` and `winds`, in any
      // order.
      expected: original => ({
        skills: { disabled: containingAll([...listIn(original, 'skills', 'disabled'), 'winds']) },
      }),
    },
  ],
  [
    'which plugins were removed',
    {
      record: settings,
      save: saveSettings('apps.disconnect', { ref: { kind: 'official', pluginId: 'tides' } }),
      tag: 'server.updateSettings',
      // Here the order counts too: `['guide', 'mail']` must become `['guide', 'mail', 'tides']`.
      expected: original => ({
        officialPlugins: { uninstalled: [...listIn(original, 'officialPlugins', 'uninstalled'), 'tides'] },
      }),
    },
  ],
  [
    'which suggestions were dismissed',
    {
      record: settings,
      save: saveSettings('apps.dismissSuggestion', { pluginId: 'tides', dismissed: true }),
      tag: 'server.updateSettings',
      // Only the earlier suggestions are compared. The entry for `tides` itself isn't checked.
      expected: original => ({
        officialPlugins: {
          dismissedSuggestions: containingAll(listIn(original, 'officialPlugins', 'dismissedSuggestions')),
        },
      }),
    },
  ],
])('keeps unknown fields when the user changes %s', async (_, { record, save, tag, expected }) => {
  let saved = 0
  for (const [path, original] of withUnknownFields(record)) {
    // A new computer for each copy keeps the requests of earlier copies out of the search below.
    const computer = new ScriptedComputer(FEATURE_MODULES)
    await save({ computer, request: (name, params) => computer.adapter.request(name, params) }, original)
    // Takes the last match, since other requests with the same tag may come before the save.
    const request = computer.link.requests.findLast(each => each.tag === tag)
    if (!request) continue
    // The path is on both sides only so that a failure shows which alteration was lost.
    expect([path, request.payload]).toEqual([path, expect.objectContaining(expected(original))])
    saved++
  }
  // Without this, a case whose copies were all skipped would pass without having compared
  // anything. At least five comparisons are required.
  expect(saved).toBeGreaterThan(4)
})

test("rejects a document that can't be read, because an empty one could be saved over it", async () => {
  const computer = new ScriptedComputer(FEATURE_MODULES)
  // Only the content is unreadable: it is an object instead of text, while both revisions are
  // plain numbers and agree.
  const reply = { head: { revision: 3 }, document: { content: UNKNOWN, revision: 3 } }
  computer.link.respond('projectAgent.readDocument', () => reply)
  computer.link.respond('projectAgent.listDocuments', () => ({ documents: [{ logicalPath: 'notes.md' }] }))
  const hub = { hubId: 'ada', logicalPath: 'notes.md' }
  // The same replies are read through a project and through a Tarnbot, and both ways have to
  // reject.
  await expect(computer.adapter.request('projectHubs.readDocument', hub)).rejects.toThrow()
  const soul = { tarnbotId: 'ada', file: 'soul' }
  await expect(computer.adapter.request('tarnbot.file', soul)).rejects.toThrow()
})
