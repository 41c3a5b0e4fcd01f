/*
 * Checks the rules behind the model picker with plain function calls, without rendering anything.
 * Small builders make a model or a catalog in which Codex is the agent unless a case says
 * otherwise, and a case overrides just the fields that it is about. The first group covers the
 * list: its rows, names, split and descriptions. The second group passes the user's picks and a
 * catalog to the functions that work out the account, the model and the settings of a chat.
 */
import { describe, expect, test } from 'vitest'
import type { ModelCatalog, ModelEntry, ModelSetting } from '@/tarn/models/modelCatalog'
import { agentRows } from '../agentRows'
import type { ModelPick } from '../modelSettings'
import {
  accountForHarness,
  displayedAccountId,
  effectiveModelPick,
  type ModelPickerData,
  settingOptions,
} from './effectiveModelChoice'
import {
  CODEX_DEFAULT_ROW_ID,
  type ModelRow,
  modelDescription,
  modelNameOf,
  modelsForActiveAccount,
  splitPrimaryModels,
} from './modelRows'

const entry = (id: string, more: Partial<ModelRow> = {}): ModelRow => ({
  id,
  harness: 'codex',
  name: id,
  settings: [],
  ...more,
})

/**
 * The first model is also the current one. Each call builds a new "current" object, so a case can
 * change it without affecting the others.
 */
const catalogOf = (models: ModelEntry[], more: Partial<ModelCatalog> = {}): ModelCatalog => ({
  harnesses: [],
  models,
  runtimeModes: [],
  current: {
    harness: 'codex',
    model: models[0]?.id ?? '',
    modelSettings: {},
    runtimeMode: 'auto',
    interactionMode: 'default',
  },
  ...more,
})

describe('the list of models', () => {
  const ids = (catalog: ModelCatalog, harness = 'codex', accountId?: string) =>
    modelsForActiveAccount({ catalog, harness, accountId, language: 'en' }).map(({ id }) => id)

  test('contains the models of the account, after the default row of Codex', () => {
    const catalog = catalogOf([entry('a'), entry('opus', { harness: 'claude' })], {
      modelsByAccount: { work: [entry('b')], empty: [] },
      selectedAccounts: { codex: 'work' },
    })
    expect(ids(catalog)).toEqual([CODEX_DEFAULT_ROW_ID, 'b'])
    // The id "default" stands for the selected account, so the result is the same as without an
    // id.
    expect(ids(catalog, 'codex', 'default')).toEqual([CODEX_DEFAULT_ROW_ID, 'b'])
    // An empty list counts as no list, so the account falls back to the Codex models of the whole
    // catalog.
    expect(ids(catalog, 'codex', 'empty')).toEqual([CODEX_DEFAULT_ROW_ID, 'a'])
    // Plain objects inherit a property with this name. Without the check for own keys, the lookup
    // would return a function, which has no filter method.
    expect(ids(catalog, 'codex', 'constructor')).toEqual([CODEX_DEFAULT_ROW_ID, 'a'])
    expect(ids(catalog, 'claude')).toEqual(['opus'])
    // Without any model, there is nothing that a default row could select, so the list stays
    // empty.
    expect(ids(catalog, 'grok')).toEqual([])
    // The list already has a default entry, so no second one is added.
    expect(ids(catalogOf([entry('default')]))).toEqual(['default'])
  })

  test('uses the model names of the account that runs the chat', () => {
    const catalog = catalogOf([entry('luna', { name: 'Luna' })], {
      modelsByAccount: { codex_tarn: [entry('qwen', { name: 'Qwen' })] },
    })
    const named = (model: string, instanceId?: string) =>
      modelNameOf({ provider: 'codex', instanceId, model }, catalog)
    // The second lookup misses in the account's own list and finds "Luna" in the general one. The
    // last finds nothing and returns the model id itself.
    expect([named('qwen', 'codex_tarn'), named('luna', 'codex_tarn'), named('luna'), named('gone')]).toEqual([
      'Qwen',
      'Luna',
      'Luna',
      'gone',
    ])
  })

  test('starts with the model that a managed account really runs', () => {
    const models = ['claude-opus-5-5', 'gpt-6-luna'].map(id => entry(id, { tarnManaged: true }))
    const catalog = catalogOf(models, { accountLane: 'global' })
    const [first] = modelsForActiveAccount({
      catalog,
      harness: 'codex',
      accountId: 'codex_tarn',
      language: 'zh',
    })
    // The target is the second model, not the first: the default row must point to what the
    // account runs when it is asked for the first one.
    expect(first).toMatchObject({ name: '默认', isDefaultRow: true, targetModel: { id: 'gpt-6-luna' } })
  })

  // Up to 7 models stay together. From 8 on, 4 are shown at the top, or 5 if the first is a
  // default entry, whose id is compared without regard to case.
  test.each([
    [7, 'm', 7],
    [8, 'm', 4],
    [8, 'Default', 5],
    [60, 'auto', 5],
  ])(
    'with %i models and %j as the first, the first %i are shown at the top',
    (count, first, primaryCount) => {
      const rows = [entry(first), ...Array.from({ length: count - 1 }, (_, n) => entry(`m${n}`))]
      const { primary, other } = splitPrimaryModels(rows)
      // Joining both groups must give back the input, so no row is lost, repeated or moved.
      expect([primary.length, [...primary, ...other]]).toEqual([primaryCount, rows])
    },
  )

  // If a name contains two families, the earlier one in the family table wins. Families match
  // whole words only, so "opuscule" has none, and they count only for Claude, so "opus" of Codex
  // shows its trimmed provider.
  test.each([
    [entry('x', { harness: 'claude', name: 'Opus, not sonnet' }), 'Complex work and everyday tasks'],
    [entry('opuscule', { harness: 'claude' }), null],
    [entry('opus', { provider: ' Maker ' }), 'Maker'],
    [entry('x', { provider: '  ' }), null],
    [entry('default'), 'Recommended set of models'],
  ])('describes %j as %j', (row, description) => {
    expect(modelDescription(row, 'en')).toBe(description)
  })
})

test('the list of agents names an unavailable agent once for each reason, not for each account', () => {
  const claude = (reason: string) => ({ harness: 'claude', name: 'Claude', reason })
  const missing = [claude('Not signed in'), claude('Not signed in'), claude('Disabled')]
  const rows = agentRows({ harnesses: [{ id: 'codex', label: 'Codex' }], models: [entry('a')] }, missing)
  expect(rows.map(({ name, line }) => `${name}: ${line}`)).toEqual([
    'Codex: 1 model',
    'Claude: Not signed in',
    'Claude: Disabled',
  ])
})

describe('a chat', () => {
  const createPickerData = (more: Partial<ModelPickerData> = {}): ModelPickerData => ({
    catalog: catalogOf([entry('a')], { selectedAccounts: { codex: 'selected' } }),
    chosen: undefined,
    accounts: new Map(),
    exists: false,
    ...more,
  })
  const running = catalogOf([entry('a')], { selectedAccounts: { codex: 'selected' } })
  // Only a chat that already exists may use this account. A new one ignores it and takes the
  // selected account.
  running.current.providerAccountId = 'running'
  /** The user has picked the account "mine". The computer doesn't list it. */
  const withoutMine = (selectedAccounts: ModelCatalog['selectedAccounts'], exists = false) =>
    createPickerData({
      catalog: catalogOf([entry('a')], {
        accounts: [{ id: 'selected', provider: 'codex', label: 'Selected' }],
        selectedAccounts,
      }),
      accounts: new Map([['codex', 'mine']]),
      exists,
    })

  // The last two columns are the account that is sent and the one that is shown. They differ if
  // the user picked "default": the list shows that choice, while the selected account is sent.
  test.each([
    ['the picked account', createPickerData({ accounts: new Map([['codex', 'mine']]) }), 'mine', 'mine'],
    [
      'the default account if the user picked it',
      createPickerData({ accounts: new Map([['codex', 'default']]) }),
      'selected',
      'default',
    ],
    [
      'its own account if it already exists',
      createPickerData({ catalog: running, exists: true }),
      'running',
      'running',
    ],
    ['the selected account if it is new', createPickerData({ catalog: running }), 'selected', 'selected'],
    ['no account if nothing is known', createPickerData({ catalog: null }), undefined, 'default'],
    [
      'the selected account after signing out of the picked one',
      withoutMine({ codex: 'selected' }),
      'selected',
      'selected',
    ],
    ['the picked account if no other can be used', withoutMine({ claude: 'c' }), 'mine', 'mine'],
    ['the picked account while the catalog may be outdated', withoutMine(undefined), 'mine', 'mine'],
    ['the account of an existing chat in any case', withoutMine({ codex: 'selected' }, true), 'mine', 'mine'],
  ])('chooses the account: %s', (_, pickerData, sentAccount, shownAccount) => {
    expect([accountForHarness(pickerData, 'codex'), displayedAccountId(pickerData, 'codex')]).toEqual([
      sentAccount,
      shownAccount,
    ])
  })

  test('uses the picked model, unless a managed account runs another one instead', () => {
    const chosen: ModelPick = { harness: 'codex', model: 'unserved', modelSettings: { effort: 'high' } }
    // The same object must come back, not an equal copy, when nothing has to be replaced.
    expect(effectiveModelPick(createPickerData({ chosen }))).toBe(chosen)
    expect(effectiveModelPick(createPickerData({ chosen, catalog: null }))).toBe(chosen)
    expect(effectiveModelPick(createPickerData())).toMatchObject({ model: 'a' })
    const managedAccount = { accountLane: 'global', told: ['codex'] }
    const managed = catalogOf([entry('gpt-6-luna', { tarnManaged: true })], managedAccount)
    // Only the model is replaced. The effort that the user chose stays.
    expect(effectiveModelPick(createPickerData({ chosen, catalog: managed }))).toEqual({
      ...chosen,
      model: 'gpt-6-luna',
    })
  })

  test('shows its effort first, then fast mode, then the other settings', () => {
    const setting = (id: string, values: string[], kind: ModelSetting['kind'] = 'select'): ModelSetting => ({
      id,
      label: id,
      kind,
      value: values[0]!,
      options: values.map(value => ({ value, label: value })),
    })
    // The settings are deliberately out of order here, so the expected order can't come from the
    // model itself.
    const model = entry('a', {
      settings: [setting('tone', ['dry', 'warm']), setting('fast', ['false', 'true'], 'toggle')].concat(
        setting('effort', ['low', 'max']),
      ),
    })
    const choice = { harness: 'codex', model: 'a', modelSettings: { fast: 'true' } }
    const options = settingOptions(model, choice, { fast: 'Fast', off: 'Off', on: 'On' })
    expect(options.map(({ id, value, control }) => [id, value, control])).toEqual([
      ['effort', 'low', 'slider'],
      ['fast', 'true', 'switch'],
      ['tone', 'dry', undefined],
    ])
    expect(options[0]?.choices).toEqual([
      { value: 'low', label: 'low' },
      { value: 'max', label: 'max', warm: true },
    ])
  })
})
