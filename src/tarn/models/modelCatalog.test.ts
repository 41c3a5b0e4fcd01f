/*
 * Checks which agent, account and model a command would use, which accounts can be picked, and
 * what the model picker gets to show. A test fills the shared variables with statuses, threads, a
 * project and model lists, and `desktop()` turns their current values into a real
 * `ModelSelectionResolver` with a stubbed model cache. The results come either straight from that
 * resolver or through `modelCatalog`, which combines it with the same lists and threads. Since
 * nothing is kept between two `desktop()` calls, a test can change a variable halfway and ask
 * again, but it has to assign before it asks.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import type { DesktopProject, ModelSelection, ProviderStatus } from '../live/projectAndThreadRecords'
import { sampleProject, sampleThread } from '../testing/sampleThreads'
import { countTarnManagedModels, modelCatalog } from './modelCatalog'
import { createModelLists } from './modelLists'
import {
  type ModelPick,
  ModelSelectionResolver,
  optionsOf,
  type ProviderAccount,
} from './modelSelectionResolver'
import type { InstanceModels, ProviderModel } from './providerInstanceModels'

let statuses: ProviderStatus[]
let threads: ReturnType<typeof sampleThread>[]
let project: DesktopProject
let lists: InstanceModels[]

// Tests replace these variables or push into them, so without new values here one test's accounts
// and lists would leak into the next.
beforeEach(() => {
  statuses = []
  threads = []
  project = sampleProject()
  lists = []
})

/**
 * The account id defaults to the provider name, which is how the default account of an agent is
 * recognised: `codex` is the default one, `codex_2` an additional one. `readiness` stays unset
 * unless a test passes it in `more`.
 */
const ready = (
  provider: string,
  instanceId = provider,
  more: Partial<ProviderStatus> = {},
): ProviderStatus => ({
  provider,
  instanceId,
  available: true,
  ...more,
})
const model = (slug: string, more: Partial<ProviderModel> = {}): ProviderModel => ({
  slug,
  name: slug,
  ...more,
})
/**
 * Describes a list that counts as certain knowledge: what it lacks, the account doesn't have.
 * Tests that need a doubtful list override `stale` or `source`.
 */
const listOf = (provider: string, instanceId: string, ...models: ProviderModel[]): InstanceModels => ({
  provider,
  instanceId,
  models,
  cached: true,
  stale: false,
  source: 'cache',
})

/**
 * Reads the shared variables at the time of the call. Threads and lists are keyed by id, so a
 * second entry with the same id would silently replace the first.
 */
function desktop() {
  const live = {
    providerStatuses: statuses,
    projects: new Map([[project.id, project]]),
    threads: new Map(threads.map(thread => [thread.id, thread])),
  }
  const modelLists = createModelLists(new Map(lists.map(list => [list.instanceId, list])))
  // Both members must come from the same lists, because `modelCatalog` takes the models by
  // provider from `loadModels` and those by account from `snapshot`.
  const models = { snapshot: () => modelLists, loadModels: async () => modelLists.byProvider }
  const choices = new ModelSelectionResolver(live, models)
  return { live, models, choices }
}

describe('the model selection of a command', () => {
  // The default for `where` is evaluated at each call, so it follows a reassigned `project`. Null
  // is different from leaving it out: it asks for a selection without any project.
  const chosen = (pick: ModelPick, where: DesktopProject | null = project) =>
    desktop().choices.rawSelectionFor(pick, where)

  test('is Claude if no model was ever chosen', () => {
    expect(chosen({})).toEqual({ provider: 'claudeAgent', model: 'default' })
    statuses = [ready('claudeAgent', 'claude_2')]
    // The padded word "default" isn't kept as an account id. It leads to `claude_2`, the only
    // account there is, although that isn't named after its provider.
    expect(chosen({ providerAccountId: ' default ' })).toEqual({
      provider: 'claudeAgent',
      model: 'default',
      instanceId: 'claude_2',
    })
  })

  test('uses an agent that is available, and the model that the phone shows', async () => {
    // `gpt-6` comes first but is disabled, so the expected model is the second one.
    lists = [listOf('codex', 'codex', model('gpt-6', { enabled: false }), model('gpt-6.2-astra'))]
    statuses = [ready('claudeAgent', 'claudeAgent', { enabled: false }), ready('codex')]
    const codex = { provider: 'codex', instanceId: 'codex', model: 'gpt-6.2-astra' }
    expect(chosen({})).toEqual(codex)
    project = sampleProject({ defaultModelSelection: { provider: 'claudeAgent', model: 'claude-opus-5-5' } })
    // The project's own default doesn't help here: it names Claude, which is turned off while
    // Codex is available.
    expect(chosen({})).toEqual(codex)
    // The picker must show the same model that a command would use, or the user would see one
    // model and run another.
    const { current } = await modelCatalog(desktop(), project.id)
    expect(current).toMatchObject({ harness: 'codex', model: 'gpt-6.2-astra' })
    // The first model in the list may be the most expensive one.
    const both = listOf('codex', 'codex', model('gpt-6.2-astra'), model('gpt-6-luna'))
    // A list's `defaultModel` wins over its first entry, so the result changes from
    // `gpt-6.2-astra` to `gpt-6-luna`.
    lists = [{ ...both, defaultModel: 'gpt-6-luna' }]
    expect(chosen({}).model).toBe('gpt-6-luna')
    // No status reports an available Codex account any more, so there is nothing to switch to and
    // the project's choice stays, even though Claude is turned off.
    statuses = [ready('claudeAgent', 'claudeAgent', { enabled: false })]
    expect(chosen({}).model).toBe('claude-opus-5-5')
    const tarn = { provider: 'claudeAgent', instanceId: 'claude_tarn', model: 'default' }
    project = sampleProject({ defaultModelSelection: tarn })
    statuses = [ready('claudeAgent'), ready('claudeAgent', 'claude_tarn')]
    // Only the list of `claudeAgent` is known. That it lacks `default` says nothing about
    // `claude_tarn`, so the selection must stay untouched.
    lists = [listOf('claudeAgent', 'claudeAgent', model('opus'))]
    expect(chosen({}), 'of another account').toEqual(tarn)
    project = sampleProject({ defaultModelSelection: { provider: 'claudeAgent', model: 'claude-opus-5-5' } })
    // The computer has just started, and is still checking whether Claude is available.
    statuses = [ready('codex'), ready('claudeAgent', 'claudeAgent', { readiness: { state: 'checking' } })]
    expect(chosen({}).model).toBe('claude-opus-5-5')
  })

  test("uses another account if the selected one certainly doesn't have the model", () => {
    const pick = { harness: 'codex', model: 'qwen4-max' }
    const codexModels = listOf('codex', 'codex', model('gpt-6-luna'))
    const tarnModels = listOf('codex', 'codex_tarn', model('gpt-6-luna'), model('qwen4-max'))
    statuses = [ready('codex'), ready('codex', 'codex_tarn')]
    lists = [codexModels, tarnModels]
    // The fresh list of `codex` lacks `qwen4-max` and exactly one other account has it, so the
    // selection moves to `codex_tarn`.
    expect(chosen(pick).instanceId).toBe('codex_tarn')
    // Having the model elsewhere too is no reason to move: both accounts list `gpt-6-luna`, and
    // the selected one keeps it.
    expect(chosen({ ...pick, model: 'gpt-6-luna' }).instanceId).toBe('codex')
    // No account lists this model, so moving wouldn't help.
    expect(chosen({ ...pick, model: 'gone' }).instanceId).toBe('codex')
    // A stale list can't prove that the model is absent, so the same pick as before now stays with
    // `codex`.
    lists = [{ ...codexModels, stale: true }, tarnModels]
    expect(chosen(pick).instanceId).toBe('codex')
    lists = [codexModels, tarnModels, listOf('codex', 'codex_work', model('qwen4-max'))]
    expect(chosen(pick).instanceId, 'two others have it').toBe('codex')
  })

  test('is the last one of the project, or else of any chat', () => {
    const ran = (id: string, projectId: string, updatedAt: string, model: string) =>
      sampleThread({ id, projectId, updatedAt, modelSelection: { provider: 'grok', model } })
    // The chat of the other project is newer. It must lose while a project is given, and win only
    // without one.
    threads = [ran('a', 'project', '2026-01-01', 'first'), ran('b', 'other', '2026-01-03', 'newest')]
    expect(chosen({}).model).toBe('first')
    expect(chosen({}, null).model).toBe('newest')
    const helper = ran('c', 'project', '2026-01-04', 'helper')
    // The newest thread of all, but it has a parent. Such threads don't count, so both answers
    // stay as they were.
    threads.push({ ...helper, parentThreadId: 'a' })
    expect([chosen({}).model, chosen({}, null).model]).toEqual(['first', 'newest'])
    // A default set on the project goes before its latest chat, which ran `first`. The picked
    // account id is then added to that default, and its options are kept.
    project = sampleProject({
      defaultModelSelection: { provider: 'pi', model: 'preset', options: { fast: true } },
    })
    expect(chosen({ providerAccountId: 'mine' })).toEqual({
      provider: 'pi',
      model: 'preset',
      options: { fast: true },
      instanceId: 'mine',
    })
  })

  // The first two columns fill the test name and the input; the third is the expected selection
  // without its provider. In the last row the replacement account doesn't list `gone`, so its
  // first model is used and the options chosen for the old model are dropped.
  test.each([
    ['ready', 'gpt-6-luna', { instanceId: 'codex_2', model: 'gpt-6-luna', options: { fast: true } }],
    ['checking', 'gpt-6-luna', { instanceId: 'codex_2', model: 'gpt-6-luna', options: { fast: true } }],
    ['needsLogin', 'gpt-6-luna', { instanceId: 'codex', model: 'gpt-6-luna', options: { fast: true } }],
    ['needsLogin', 'gone', { instanceId: 'codex', model: 'gpt-6.2-astra' }],
  ])('uses an account that works if that of the latest chat is %s and ran %s', (state, ran, expected) => {
    const selection = { provider: 'codex', instanceId: 'codex_2', model: ran, options: { fast: true } }
    threads = [sampleThread({ modelSelection: selection })]
    statuses = [ready('codex'), ready('codex', 'codex_2', { readiness: { state } })]
    // Only the list of `codex` is known, so whether `codex_2` is kept depends on its readiness
    // alone.
    lists = [listOf('codex', 'codex', model('gpt-6.2-astra'), model('gpt-6-luna'))]
    expect(chosen({}, null)).toEqual({ provider: 'codex', ...expected })
  })

  test('uses an account of the picked agent', () => {
    // The project's account belongs to Claude. It may be reused for a Claude pick but must not end
    // up in a selection for another agent.
    project = sampleProject({
      defaultModelSelection: { provider: 'claudeAgent', model: 'x', instanceId: 'claude_2' },
    })
    statuses = [ready('claudeAgent'), ready('claudeAgent', 'claude_2'), ready('codex', 'codex_2')]
    const pick = (harness: string) => chosen({ harness, model: 'm', modelSettings: {} })
    expect(pick('codex')).toEqual({ provider: 'codex', instanceId: 'codex_2', model: 'm' })
    expect(pick('claude').instanceId).toBe('claude_2')
    // Without any Grok account the pick is still honoured, just with no account id.
    expect(pick('grok')).toEqual({ provider: 'grok', model: 'm' })
  })

  // The columns are a label, the overrides for `codex_2` (null leaves the account out entirely),
  // the other accounts, and the expected account. In the last row no account works, so there is
  // nothing better than the project's own.
  test.each<[string, Partial<ProviderStatus> | null, ProviderStatus[], string]>([
    ['ready', { readiness: { state: 'ready' } }, [ready('codex')], 'codex_2'],
    ['checking', { readiness: { state: 'checking' } }, [ready('codex')], 'codex_2'],
    ['needsLogin', { readiness: { state: 'needsLogin' } }, [ready('codex')], 'codex'],
    ['turned off', { enabled: false }, [ready('codex')], 'codex'],
    ['removed', null, [ready('codex')], 'codex'],
    ['needsLogin, like all others', { readiness: { state: 'needsLogin' } }, [], 'codex_2'],
  ])(
    "uses an account that works for a picked model if the project's account is %s",
    (_, state, others, expected) => {
      const defaultModelSelection = { provider: 'codex', instanceId: 'codex_2', model: 'gpt-6-luna' }
      project = sampleProject({ defaultModelSelection })
      statuses = [...others, ...(state ? [ready('codex', 'codex_2', state)] : [])]
      // Picks the project's own model and a different one, since the choice of account must not
      // depend on whether the two match. No model lists are set, so they can't influence it
      // either.
      for (const picked of ['gpt-6-luna', 'gpt-6.2-astra'])
        expect(chosen({ harness: 'codex', model: picked })).toEqual({
          provider: 'codex',
          instanceId: expected,
          model: picked,
        })
    },
  )

  test('contains switches as booleans', () => {
    // Settings arrive as strings. Only "true" and "false" are converted; a value such as "high"
    // stays as it is.
    expect(optionsOf({ fast: 'true', slow: 'false', effort: 'high' })).toEqual({
      options: { fast: true, slow: false, effort: 'high' },
    })
    // Without settings there is no `options` value at all, rather than an empty object.
    expect(optionsOf({})).toEqual({})
  })

  test('names the model that a managed account really runs', () => {
    const resolved = (selection: ModelSelection) => desktop().choices.resolveManagedModelSelection(selection)
    const unmanagedSelection = { provider: 'codex', instanceId: 'codex', model: 'claude-opus-5-5' }
    // `toBe` compares identity: a selection that needs no change is returned as the same object,
    // not as a copy.
    expect(resolved(unmanagedSelection)).toBe(unmanagedSelection)
    lists = [listOf('codex', 'codex_tarn', model('gpt-6-luna'), model('gpt-6.2-astra', { enabled: false }))]
    const managedSelection = {
      provider: 'codex',
      instanceId: 'codex_tarn',
      model: 'gpt-6-luna',
      options: { fast: true },
    }
    expect(resolved(managedSelection)).toBe(managedSelection)
    // `gpt-6.2-astra` is in the account's list but disabled, so `gpt-6-luna` takes its place.
    // Unlike a switch to another account's first model, this keeps the options.
    expect(resolved({ ...managedSelection, model: 'gpt-6.2-astra' })).toEqual(managedSelection)
  })

  test("keeps the model of a managed account while the account's models aren't known", () => {
    const chosen = { provider: 'claudeAgent', instanceId: 'claude_tarn', model: 'claude-opus-5-5' }
    const sonnet = (account: string) => listOf('claudeAgent', account, model('claude-sonnet-5-5'))
    const tarnModels = sonnet('claude_tarn')
    // None of these lists contains the chosen model, yet none proves that it is gone: the first
    // belongs to another account, the second is stale and the third is only a static fallback.
    for (const modelList of [
      sonnet('claudeAgent'),
      { ...tarnModels, stale: true },
      { ...tarnModels, source: 'static-fallback' },
    ]) {
      lists = [modelList]
      expect(desktop().choices.resolveManagedModelSelection(chosen)).toBe(chosen)
    }
  })
})

test('accounts have labels, and the default accounts are selected', () => {
  statuses = [
    ready('codex', 'codex_2', { authLabel: 'me@work' }),
    ready('codex'),
    ready('claudeAgent', 'claude_tarn', { displayName: 'Tarn Claude' }),
    ready('claudeAgent', 'claude_3'),
    ready('claudeAgent', 'off', { enabled: false }),
    ready('claudeAgent', 'claudeAgent', { readiness: { state: 'checking' } }),
    ready('claudeAgent', 'crashed', { readiness: { state: 'error', reason: 'crashed' } }),
    ready('claudeAgent', 'unknown', { readiness: null, available: false }),
    ready('claudeAgent', 'signedOut', { readiness: { state: 'needsLogin' } }),
    ready('claudeAgent', 'missing', { readiness: { state: 'notInstalled' } }),
    ready('claudeAgent', 'disabled', { readiness: { state: 'error', reason: 'disabled' } }),
    ready('grok'),
  ]
  // Null stands for no project, so no project's preference affects which accounts are selected.
  const { accounts, selectedAccounts } = desktop().choices.accountLanes(null)
  // Hides Vitest's `describe` inside this test. It puts the checked fields into one line, so a
  // failure shows the whole account at once.
  const describe = ({ id, provider, label, isUnavailable }: ProviderAccount) =>
    `${provider} ${id}: ${label}${isUnavailable ? ' (unavailable)' : ''}`
  // The order is that of the statuses. Accounts that are turned off, signed out, not installed or
  // disabled are left out, as is Grok, while those that are checking, crashed or of unknown state
  // stay in the list as unavailable.
  expect(accounts.map(describe)).toEqual([
    'codex codex_2: me@work',
    'codex codex: Codex',
    'claude claude_tarn: Tarn',
    'claude claude_3: claude_3',
    'claude claudeAgent: Claude (unavailable)',
    'claude crashed: crashed (unavailable)',
    'claude unknown: unknown (unavailable)',
  ])
  // The keys are agent ids such as `claude`, not provider names. `codex` wins over `codex_2`,
  // although it comes later, but `claudeAgent` can't be selected while it is unavailable.
  expect(selectedAccounts).toEqual({ codex: 'codex', claude: 'claude_tarn' })
})

describe('the model catalog', () => {
  const catalog = (conversationId?: string) => modelCatalog(desktop(), project.id, conversationId)

  test('of a new computer is empty, but says what a chat would use', async () => {
    // Compares the whole object, so it also fails if `modelsByAccount`, `told`, `accounts` or
    // `selectedAccounts` appear as empty values instead of being absent.
    expect(await catalog()).toEqual({
      harnesses: [],
      models: [],
      runtimeModes: [
        { id: 'supervised', label: 'Ask first', hint: 'Asks before commands and edits' },
        { id: 'auto', label: 'Auto', hint: 'Routine work runs; risky steps ask first' },
        { id: 'full-access', label: 'Full access', hint: 'Runs commands and edits files without asking' },
      ],
      current: {
        harness: 'claude',
        model: 'default',
        modelSettings: {},
        runtimeMode: 'supervised',
        interactionMode: 'default',
      },
    })
  })

  test('shows the models of the account that the chat uses', async () => {
    statuses = [ready('codex')]
    lists = [listOf('codex', 'codex', model('a')), listOf('codex', 'codex_tarn', model('gpt-6-luna'))]
    // `codex_tarn` has no status, only a list, and that list lacks `gpt-5-mini`. The catalog
    // therefore has to take the account from the chat and replace the model with one the account
    // offers.
    const selection = {
      provider: 'codex',
      instanceId: 'codex_tarn',
      model: 'gpt-5-mini',
      options: { fast: true },
    }
    threads = [
      sampleThread({ modelSelection: selection, runtimeMode: 'approval-required', interactionMode: 'plan' }),
      sampleThread({ id: 'gone', modelSelection: { ...selection, instanceId: 'gone' } }),
    ]
    const { models, modelsByAccount, selectedAccounts, current } = await catalog('thread')
    expect(models).toEqual([
      { id: 'gpt-6-luna', harness: 'codex', name: 'gpt-6-luna', tarnManaged: true, settings: [] },
    ])
    expect(Object.keys(modelsByAccount ?? {})).toEqual(['codex', 'codex_tarn'])
    // The selected account remains `codex` even though the chat runs on `codex_tarn`: one is the
    // default for the agent, the other appears in `current.providerAccountId`.
    expect(selectedAccounts).toEqual({ codex: 'codex' })
    // Values are translated for the phone: the option `true` becomes the string "true", and
    // `approval-required` becomes `supervised`.
    expect(current).toEqual({
      harness: 'codex',
      model: 'gpt-6-luna',
      modelSettings: { fast: 'true' },
      runtimeMode: 'supervised',
      providerAccountId: 'codex_tarn',
      interactionMode: 'plan',
    })
    // This chat's account has no list, so the models shown are those of the selected account,
    // `codex`.
    expect((await catalog('gone')).models.map(({ id }) => id)).toEqual(['a'])
  })

  // Each expected tuple holds a setting's id, its preset value and its number of choices. A single
  // effort yields no setting because there is nothing to choose. Without a default effort "medium"
  // is preset if offered, so low and medium give `medium`. A descriptor called `thinking` already
  // covers the effort, so no second setting is added. Switches get two choices, off and on, though
  // their descriptors list none.
  test.each<[string, Partial<ProviderModel>, [id: string, value: string, choices: number][]]>([
    ['one effort', { supportedReasoningEfforts: [{ value: 'low' }] }, []],
    [
      'two efforts',
      { supportedReasoningEfforts: [{ value: 'low' }, { value: 'medium' }] },
      [['reasoningEffort', 'medium', 2]],
    ],
    [
      'a default effort',
      { supportedReasoningEfforts: [{ value: 'low' }, { value: 'high' }], defaultReasoningEffort: 'high' },
      [['reasoningEffort', 'high', 2]],
    ],
    [
      'an effort under another name',
      {
        supportedReasoningEfforts: [{ value: 'low' }, { value: 'high' }],
        optionDescriptors: [
          { id: 'thinking', label: 'T', type: 'select', options: [{ id: 'x', label: 'X' }] },
        ],
      },
      [['thinking', 'x', 1]],
    ],
    [
      'switches',
      {
        optionDescriptors: [
          { id: 'fast', label: 'Fast', type: 'boolean' },
          { id: 'web', label: 'Web', type: 'boolean', currentValue: true },
        ],
      },
      [
        ['fast', 'false', 2],
        ['web', 'true', 2],
      ],
    ],
  ])('lists the settings of a model with %s', async (_, fields, settings) => {
    lists = [listOf('pi', 'pi', model('m', fields))]
    // If the catalog had no model, `entry` would be undefined and the comparison would fail, even
    // for the row that expects an empty list.
    const [entry] = (await catalog()).models
    expect(entry?.settings.map(({ id, value, options }) => [id, value, options.length])).toEqual(settings)
  })

  test("counts each model of Tarn's own accounts once", async () => {
    const count = async () => countTarnManagedModels(await catalog())
    lists = [listOf('codex', 'codex', model('a'))]
    expect(await count()).toBe(0)
    lists.push(
      listOf('codex', 'codex_tarn', model('a'), model('b')),
      listOf('claudeAgent', 'claude_tarn', model('b')),
    )
    // The accounts list `a`, `b` and `b` again, which makes two different ids. The `a` of the
    // plain `codex` account doesn't count, as the 0 above shows.
    expect(await count()).toBe(2)
  })
})
