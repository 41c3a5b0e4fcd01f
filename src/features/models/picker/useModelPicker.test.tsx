// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ConnectionContext, type ConnectionValue } from '@/features/connection/useConnection'
import { accessMode } from '@/features/sessions/choice/agentAccessModes'
import {
  defaultModelsOf,
  updateDefaultModels,
  useDefaultModels,
} from '@/features/sessions/choice/defaultModels'
import { useSessionChoice } from '@/features/sessions/choice/useSessionChoice'
import { outgoingMessageManager } from '@/features/sessions/outgoingMessages'
import {
  type ObservableWorkspace,
  type PairedWorkspace,
  WorkspaceContext,
} from '@/features/sessions/useWorkspace'
import type { ModelCatalog } from '@/tarn/models/modelCatalog'
import { draftKey, fieldDraftKey } from '@/tarn/outgoing/drafts'
import { quoteDraftFieldName } from '@/tarn/outgoing/quotesAndAnswers'
import { getActiveDialog, resolveDialogAction } from '@/ui/dialogs/dialogQueue'
import { type ModelPickerState, useModelPicker } from './useModelPicker'
import { type ModelPickerActions, useModelPickerActions } from './useModelPickerActions'

/**
 * Vitest moves mocks above the imports, so the values that their factories use have to be hoisted
 * as well.
 */
const dismissTo = vi.hoisted(() => vi.fn())
const page = vi.hoisted(() => ({ isVisible: true }))
// Replaces focus with a flag. The flag is a dependency of the effect, so hiding the page and
// rendering again runs the cleanup, and showing it again runs the effect once more, as when a
// screen loses and regains focus.
vi.mock('expo-router', async () => {
  const { useEffect } = await import('react')
  const useFocusEffect = (effect: () => undefined | (() => void)) => {
    const { isVisible } = page
    useEffect(() => (isVisible ? effect() : undefined), [effect, isVisible])
  }
  return { router: { dismissTo }, useFocusEffect }
})
// Asking for an adapter throws, so code that tries to open a connection of its own gets an error
// instead of a computer.
vi.mock('@/features/connection/connectionDependencies', () => ({
  adapterFor: () => {
    throw new Error('The phone has left this computer')
  },
}))

const project = { id: 'p', name: 'P', path: '/p' }
const model = (id: string, harness = 'claude') => ({ id, harness, name: id.toUpperCase(), settings: [] })
/**
 * Both accounts belong to Claude, and "home" is the selected one. The catalog doesn't say which
 * accounts have told their models, so by default no account is known to lack a model.
 */
const catalog: ModelCatalog = {
  harnesses: [
    { id: 'claude', label: 'Claude' },
    { id: 'codex', label: 'Codex' },
  ],
  models: [model('opus'), model('haiku'), model('luna', 'codex')],
  runtimeModes: [],
  accounts: [
    { id: 'home', provider: 'claude', label: 'Home' },
    { id: 'work', provider: 'claude', label: 'Work' },
  ],
  selectedAccounts: { claude: 'home' },
  current: {
    harness: 'claude',
    model: 'opus',
    modelSettings: {},
    runtimeMode: 'auto',
    providerAccountId: 'home',
    interactionMode: 'default',
  },
}

/**
 * Tests replace the answer for one call or for all later ones. The latter lasts beyond the test,
 * because nothing resets this mock between tests.
 */
const listModels = vi.fn(async () => catalog)
/**
 * Collects what is sent to chats that exist. Choices for a new chat must leave it empty.
 */
const sessionChanges: object[] = []
const chat = { id: 'chat', projectId: 'p', harness: 'claude', model: 'opus', runtimeMode: 'auto' }
/**
 * Tests replace this object with a changed copy instead of editing it, and then call show so that
 * the hooks see the new one.
 */
let workspace = {
  sessions: [chat],
  routeProjects: [project],
  allTarnbots: [],
  listModels,
  configureSession: async (_: string, changes: object) => void sessionChanges.push(changes),
} as unknown as PairedWorkspace
/**
 * Many tests switch to another computer id. Drafts and default models are stored for each
 * computer, so a new id starts without what earlier tests left behind.
 */
let connection = {
  pairing: { desktop: { fingerprint: 'http://desk:1', deviceId: 'phone' } },
  computer: { id: 'http://desk:1', name: 'Desk' },
  deviceKey: 'phone',
  connected: true,
} as ConnectionValue

/**
 * Never notifies its subscribers. A changed workspace or connection therefore reaches the hooks
 * only with the next render.
 */
const staticSource = { subscribe: () => () => {} }
/**
 * The results of the latest render. Read them from here again after each action, because a copy
 * that was taken earlier would be outdated.
 */
let latest: {
  picker: ModelPickerState
  actions: ModelPickerActions
  next: unknown
  clearPreparedChoice: () => void
  defaults: unknown
}

/**
 * Runs the hooks of the picker next to those that a new chat reads. This way a test can make a
 * choice in the picker and check what the next chat would start with.
 */
function Probe({ sessionId }: { sessionId?: string }) {
  const picker = useModelPicker('p', sessionId)
  const actions = useModelPickerActions(picker)
  const { chosen, access, accounts, clearPreparedChoice } = useSessionChoice(workspace.routeProjects[0])
  // The map becomes a plain object, which is easier to compare with the expected accounts.
  const next = { model: chosen?.pick.model, access, accounts: Object.fromEntries(accounts) }
  latest = { picker, actions, next, clearPreparedChoice, defaults: useDefaultModels().defaults }
  return null
}

/**
 * All tests share this root. Calling show again within a test updates the mounted component and
 * keeps its state, like a change while the page stays open.
 */
const root = createRoot(document.createElement('div'))
/**
 * The async act also waits for effects and for promises that are already settled, so a loaded
 * catalog is in place once show is done. Without a session id, the picker is for a new chat.
 */
const show = (sessionId?: string) =>
  act(async () =>
    root.render(
      <ConnectionContext value={{ ...staticSource, value: () => connection }}>
        <WorkspaceContext
          value={{ ...staticSource, value: () => workspace } as unknown as ObservableWorkspace}
        >
          <Probe sessionId={sessionId} />
        </WorkspaceContext>
      </ConnectionContext>,
    ),
  )

// Resets only the recorded changes and the list of chats. A test that changes the connection, the
// projects or the models has to restore them, or the next one has to set its own.
beforeEach(() => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  sessionChanges.length = 0
  workspace = { ...workspace, sessions: [chat] } as unknown as PairedWorkspace
})
// Unmounts the hooks, so the next test starts with new component state. Stored drafts and defaults
// remain.
afterEach(() => act(async () => root.render(null)))

test('a running chat keeps its account: selecting another one opens a new chat and moves the draft there', async () => {
  // Without a chat, this is the key of the draft for a new chat.
  const draftOf = (chat?: string) => draftKey('http://desk:1', chat)
  const { drafts } = outgoingMessageManager
  drafts.writeDraft(draftOf('chat'), 'Light it')
  drafts.writeSerializedDraftOptions(draftOf('chat'), '{"image":{"ratio":"1:1"}}')
  drafts.writeSerializedDraftOptions(draftOf('chat'), '[{"id":"mail"}]', '.names')
  // The quote is stored apart from the text, under a key of its own, and has two lines to show
  // that each of them gets its quote mark.
  drafts.writeDraft(fieldDraftKey('http://desk:1', quoteDraftFieldName('chat')), 'The lamp\nturns')
  // The new chat already has options. The move has to add the image options to them and must not
  // drop the project.
  drafts.writeSerializedDraftOptions(draftOf(), '{"projectId":"p"}')
  await show('chat')
  expect(latest.picker).toMatchObject({ accountId: 'home', access: 'auto' })
  act(() => latest.actions.chooseModel(model('haiku')))
  // The computer now reports the chosen model, and the chat works in a separate copy of the
  // project. The new chat has to take over both.
  const sessions = [{ ...chat, model: 'haiku', worktreePath: '/copies/lamp' }]
  workspace = { ...workspace, sessions } as unknown as PairedWorkspace
  await show('chat')
  // Not awaited yet, because the selection waits for the user's answer. Awaiting it here would
  // block the test before it could confirm the dialog.
  const selected = act(async () => latest.picker.selectAccount('work'))
  const question = getActiveDialog()!
  expect(question.title).toBe('Start a new chat with this account?')
  resolveDialogAction(question.id, question.actions.find(({ tone }) => tone === 'primary')!)
  await selected
  const readStoredDraft = (chat?: string) => [
    drafts.readDraft(draftOf(chat)),
    drafts.readSerializedDraftOptions(draftOf(chat)),
    drafts.readSerializedDraftOptions(draftOf(chat), '.names'),
  ]
  // The text, the options and the names must all leave the old chat, or the same draft would exist
  // twice.
  expect(readStoredDraft('chat')).toEqual(['', '', ''])
  // The quote comes first, with a mark on each line, then an empty line and the text. The options
  // of both drafts are merged.
  expect(readStoredDraft()).toEqual([
    '> The lamp\n> turns\n\nLight it',
    '{"projectId":"p","image":{"ratio":"1:1"}}',
    '[{"id":"mail"}]',
  ])
  // The only change is the earlier choice of a model. Selecting "work" sends nothing to the
  // running chat, which stays on "home".
  expect(sessionChanges).toEqual([
    { harness: 'claude', model: 'haiku', modelSettings: {}, providerAccountId: 'home' },
  ])
  expect(latest.next).toEqual({ model: 'haiku', access: 'auto', accounts: { claude: 'work' } })
  // Moving a chat is no choice for later chats, so the defaults stay empty.
  expect(latest.defaults).toMatchObject({ harness: null, models: {} })
  expect(dismissTo).toHaveBeenCalledWith({ pathname: '/', params: { projectId: 'p', copy: '/copies/lamp' } })
})

// If the new chat already has text, the access of the old chat isn't carried over: "auto" becomes
// "supervised" in the first row. With no text, as in the last row, "auto" moves along.
test.each([
  ['Half a sentence', undefined, 'auto', 'supervised'],
  ['Half a sentence', 'full-access', 'full-access', 'full-access'],
  ['', undefined, 'auto', 'auto'],
])(
  'with the text “%s” and access %s in the new chat, a chat with plan mode and access %s moves there with access %s',
  async (text, draftAccess, runtimeMode, expected) => {
    connection = { ...connection, computer: { id: `http://${text.length}${draftAccess}:1`, name: 'Plan' } }
    const homeKey = draftKey(connection.computer?.id)
    const { drafts } = outgoingMessageManager
    drafts.writeDraft(homeKey, text)
    if (draftAccess) {
      drafts.writeSerializedDraftOptions(homeKey, '{"projectId":"other"}')
      // The access for the next chat is stored by project id. It belongs to "other" here, the
      // project that the draft names, not to the project of the chat.
      drafts.writeSerializedDraftOptions(homeKey, `{"other":{"runtimeMode":"${draftAccess}"}}`, '.next')
    }
    const sessions = [{ ...chat, runtimeMode, plansFirst: true }]
    workspace = { ...workspace, sessions } as unknown as PairedWorkspace
    await show('chat')
    const selected = act(async () => latest.picker.selectAccount('work'))
    const question = getActiveDialog()!
    resolveDialogAction(question.id, question.actions.find(({ tone }) => tone === 'primary')!)
    await selected
    // Plan mode moves along in every row, whatever happens to the access.
    expect(JSON.parse(drafts.readSerializedDraftOptions(homeKey))).toMatchObject({ plan: true })
    expect(latest.next).toMatchObject({ access: expected, accounts: { claude: 'work' } })
    connection = { ...connection, computer: { id: 'http://desk:1', name: 'Desk' } }
  },
)

test('a draft keeps its access if its project is deleted, and sending it clears the access', async () => {
  const { drafts } = outgoingMessageManager
  const homeKey = draftKey('http://desk:1')
  drafts.writeDraft(homeKey, 'Put it out')
  // This id is in no list of projects. The access can only be found through the project id that
  // the draft itself has stored.
  drafts.writeSerializedDraftOptions(homeKey, '{"projectId":"gone"}')
  drafts.writeSerializedDraftOptions(homeKey, '{"gone":{"runtimeMode":"full-access"}}', '.next')
  workspace = { ...workspace, routeProjects: [] as object[] } as unknown as PairedWorkspace
  await show()
  expect(latest.next).toMatchObject({ access: 'full-access' })
  // Clears what was prepared for this one chat, so the access returns to "supervised" and the next
  // chat doesn't inherit full access.
  act(() => latest.clearPreparedChoice())
  expect(latest.next).toMatchObject({ access: 'supervised' })
  // Drafts outlive a test, and later tests use the same computer, so the draft and the project
  // list are put back.
  drafts.deleteDraft(homeKey)
  workspace = { ...workspace, routeProjects: [project] } as unknown as PairedWorkspace
})

test('a chat that only has a cached catalog keeps its account', async () => {
  await show('chat')
  // The next load never finishes, so the picker has nothing but the catalog that was loaded for
  // the first chat.
  listModels.mockReturnValueOnce(new Promise(() => {}))
  await show('another')
  act(() => latest.actions.chooseModel(model('haiku')))
  // No account is sent. The "home" in the cached catalog belongs to another chat, and sending it
  // could move this chat to the wrong account.
  expect(sessionChanges).toEqual([{ harness: 'claude', model: 'haiku', modelSettings: {} }])
})

test('choices for a new chat become the defaults for later ones', async () => {
  await show()
  // Choosing an agent also chooses a model of that agent. Codex has only "luna" here.
  act(() => latest.actions.chooseAgent('codex'))
  expect(latest.picker.choice).toMatchObject({ harness: 'codex', model: 'luna' })
  expect(latest.defaults).toMatchObject({ harness: 'codex', models: { codex: { name: 'LUNA' } } })
  const choose = () => act(() => latest.actions.choosePermission(accessMode('supervised')))
  // Sets only the clock. The times decide which access wins: the choice at 10 is older than the
  // restored one at 20, and the choice at 30 is newer.
  vi.setSystemTime(10)
  await choose()
  // A restored draft brings back an earlier access mode. A later choice replaces it, even if the user chooses the same
  // mode as before.
  const back = JSON.stringify({ p: { runtimeMode: 'auto', accessAt: 20 } })
  act(() =>
    outgoingMessageManager.drafts.writeSerializedDraftOptions(draftKey('http://desk:1'), back, '.next'),
  )
  expect(latest.next).toMatchObject({ access: 'auto' })
  vi.setSystemTime(30)
  await choose()
  expect(latest.next).toMatchObject({ access: 'supervised' })
  // Gives the real clock back to the tests that follow.
  vi.useRealTimers()
  // There is no chat yet, so none of these choices may be sent to one.
  expect(sessionChanges).toEqual([])
})

test("if an account doesn't offer the chosen model, one of its own models is selected, also for later new chats", async () => {
  // Only "work" has told its models, and "haiku" isn't among them, so it is certain that this
  // account can't run it.
  const workModels = { told: ['work'], modelsByAccount: { work: [model('sonnet')] } }
  listModels.mockResolvedValue({ ...catalog, ...workModels })
  await show()
  await act(async () => latest.picker.refresh())
  act(() => latest.actions.chooseModel(model('haiku')))
  await act(async () => latest.picker.selectAccount('work'))
  // Removes what was prepared for this one chat. What remains comes from the defaults, which shows
  // that the replacement was stored for later chats, too.
  act(() => outgoingMessageManager.drafts.writeSerializedDraftOptions(draftKey('http://desk:1'), '', '.next'))
  expect(latest.next).toMatchObject({ model: 'sonnet', accounts: { claude: 'work' } })
  listModels.mockResolvedValue(catalog)
})

test("a picker that couldn't reach the computer loads its models after reconnecting", async () => {
  // A computer without a cached catalog, so the failed load leaves the picker with nothing to
  // show.
  connection = { ...connection, connected: false, computer: { id: 'http://other:1', name: 'Other' } }
  listModels.mockRejectedValueOnce(new Error('gone'))
  await show()
  expect(latest.picker).toMatchObject({ catalog: null, error: 'gone' })
  // Nobody asks for a refresh here. The change to a connected state alone has to start the second
  // load and clear the error.
  connection = { ...connection, connected: true }
  await show()
  expect(latest.picker).toMatchObject({ catalog, error: null })
})

test("a catalog that was loaded for another chat doesn't change this chat's account, plan mode, settings or model", async () => {
  connection = { ...connection, computer: { id: 'http://third:1', name: 'Third' } }
  const models = ['claude-sonnet-5-5', 'claude-opus-5-5'].map(id => ({
    ...model(id),
    tarnManaged: true as const,
  }))
  // These values differ from those of the chat on purpose: if they leaked into it, the chat would
  // show "max" effort or plan mode.
  const current = { ...catalog.current, modelSettings: { effort: 'max' }, interactionMode: 'plan' as const }
  listModels.mockResolvedValueOnce({ ...catalog, models, current })
  await show('another')
  // Later loads stay open, so everything that is checked from here on rests on the cached catalog.
  listModels.mockReturnValue(new Promise(() => {}))
  await show('chat')
  expect(latest.picker.choice).toMatchObject({ model: 'opus', modelSettings: {} })
  await show()
  // The cached catalog does name a selected account, but it may be outdated, so a new chat gets no
  // account until its own catalog has arrived.
  expect(latest.picker.accountForHarness('claude')).toBeUndefined()
  expect(latest.picker.catalog?.current.interactionMode).toBe('default')
})

test('until the catalog of a new chat is loaded, its model and effort come from the project or its latest chat', async () => {
  connection = { ...connection, computer: { id: 'http://eighth:1', name: 'Eighth' } }
  const max = { effort: 'max' }
  const current = { ...catalog.current, model: 'haiku', modelSettings: max }
  // This answer only fills the cache. Its model and effort are the last resort for a new chat,
  // behind the project's defaults and its chats.
  listModels.mockResolvedValueOnce({ ...catalog, current })
  await show('another')
  listModels.mockReturnValue(new Promise(() => {}))
  const low = { effort: 'low' }
  const older = { ...chat, model: 'opus', modelSettings: low, updatedAt: 2 }
  const oldest = { ...chat, model: 'haiku', updatedAt: 1 }
  // The newest chat that can be used, but in another project. It counts only if the project has no
  // chat of its own.
  const elsewhere = { ...chat, projectId: 'q', harness: 'codex', model: 'luna', updatedAt: 3 }
  // The newest chat of all, but the catalog has no such agent, so it must be skipped.
  const signedOut = { ...chat, harness: 'cursor', model: 'auto', updatedAt: 4 }
  const projectDefault = { defaultHarness: 'claude', defaultModel: 'haiku' }
  const choiceWith = async (sessions: object[], defaults = {}) => {
    const routeProjects = [{ ...project, ...defaults }]
    workspace = { ...workspace, sessions, routeProjects } as unknown as PairedWorkspace
    await show()
    const { model, modelSettings } = latest.picker.choice ?? {}
    return [model, modelSettings]
  }
  // The latest chat of the project wins by its time, not by its place in the list: "older" has 2,
  // "oldest" has 1, and "elsewhere" with 3 is in another project.
  expect(await choiceWith([oldest, older, elsewhere])).toEqual(['opus', low])
  expect(await choiceWith([elsewhere])).toEqual(['luna', {}])
  expect(await choiceWith([signedOut, older])).toEqual(['opus', low])
  // The default model of the project wins over its chats. The effort of the chat isn't mixed in,
  // because it was chosen for another model.
  expect(await choiceWith([older], projectDefault)).toEqual(['haiku', {}])
  expect(await choiceWith([older], { ...projectDefault, defaultModelSettings: low })).toEqual(['haiku', low])
  expect(await choiceWith([]), 'nothing else is known').toEqual(['haiku', max])
  workspace = { ...workspace, routeProjects: [project] } as unknown as PairedWorkspace
})

test('until the catalog of a new chat is loaded, it starts with an agent that can be used', async () => {
  connection = { ...connection, computer: { id: 'http://ninth:1', name: 'Ninth' } }
  // The catalog still lists the account but no longer the agent. That is how an agent that is
  // being checked differs from one that is signed out, which has neither.
  const codex = { id: 'codex', provider: 'codex', label: 'Codex', isUnavailable: true } as const
  const harnesses = catalog.harnesses.filter(({ id }) => id !== 'codex')
  listModels.mockResolvedValueOnce({ ...catalog, harnesses, accounts: [codex] })
  await show('another')
  listModels.mockReturnValue(new Promise(() => {}))
  const modelWith = async (sessions: object[], defaults = {}) => {
    const routeProjects = [{ ...project, ...defaults }]
    workspace = { ...workspace, sessions, routeProjects } as unknown as PairedWorkspace
    await show()
    return latest.picker.choice?.model
  }
  const beingChecked = { defaultHarness: 'codex', defaultModel: 'luna' }
  // The default of the project is kept although a chat with a usable agent exists.
  expect(
    await modelWith([{ ...chat, model: 'haiku' }], beingChecked),
    'the computer is still checking Codex',
  ).toBe('luna')
  const signedOut = { defaultHarness: 'cursor', defaultModel: 'auto' }
  // Nothing in the catalog belongs to this agent, so the current model of the catalog takes its
  // place.
  expect(await modelWith([], signedOut), 'no other chat').toBe('opus')
  workspace = { ...workspace, routeProjects: [project] } as unknown as PairedWorkspace
})

test('after a change of account, a new chat keeps its model, unless the account is known not to offer it', async () => {
  connection = { ...connection, computer: { id: 'http://fourth:1', name: 'Fourth' } }
  // Both lists lack "haiku", but only "work" has told its models. The list of "guessed" is no
  // proof, so the model stays there and is replaced only for "work".
  const modelsByAccount = { work: [model('opus')], guessed: [model('opus')] }
  listModels.mockResolvedValueOnce({ ...catalog, modelsByAccount, told: ['work'] })
  await show()
  act(() => latest.actions.chooseModel(model('haiku')))
  await act(async () => latest.picker.selectAccount('guessed'))
  expect(latest.next).toMatchObject({ model: 'haiku', accounts: { claude: 'guessed' } })
  await act(async () => latest.picker.selectAccount('work'))
  expect(latest.next).toMatchObject({ model: 'opus', accounts: { claude: 'work' } })
})

test("the account of a new chat is stored only if its model wouldn't lead to the same account", async () => {
  connection = { ...connection, computer: { id: 'http://fifth:1', name: 'Fifth' } }
  // "mini" and "haiku" each lead to a single account, while "sonnet" is offered by two.
  const modelIdsByAccount = { home: ['opus', 'mini'], work: ['haiku', 'sonnet'], team: ['sonnet'] }
  // The function around the call matters: passed directly, it would receive the index as its
  // second argument and use it as the agent.
  const lists = Object.entries(modelIdsByAccount).map(([id, models]) => [id, models.map(each => model(each))])
  const modelsByAccount = Object.fromEntries(lists)
  listModels.mockResolvedValueOnce({ ...catalog, modelsByAccount, told: Object.keys(modelIdsByAccount) })
  await show()
  const accountAndNextChat = () => [latest.picker.accountId, latest.next]
  const withAccounts = (accounts: object) => expect.objectContaining({ accounts })
  act(() => latest.actions.chooseModel(model('mini')))
  // Only "home" offers this model, so the model alone leads back to the account and nothing has to
  // be stored.
  expect(accountAndNextChat()).toEqual(['home', withAccounts({})])
  // The default model was changed in another project.
  const pick = { harness: 'claude', model: 'haiku', modelSettings: {} }
  act(() =>
    updateDefaultModels(defaultModelsOf('http://fifth:1', 'phone'), now => ({
      ...now,
      models: { claude: { pick, name: 'Haiku' } },
    })),
  )
  // The account follows the new default model, since only "work" offers it. A stored "home" would
  // have prevented that.
  expect(accountAndNextChat()).toEqual(['work', withAccounts({})])
  // The "team" account offers this model, too.
  act(() => latest.actions.chooseModel(model('sonnet')))
  // The model alone no longer tells which account was in use, so "work" has to be stored.
  expect(accountAndNextChat()).toEqual(['work', withAccounts({ claude: 'work' })])
})

test("a new chat gets the computer's latest model and account, also if they change while the page is open or hidden", async () => {
  connection = { ...connection, computer: { id: 'http://sixth:1', name: 'Sixth' } }
  // Changes the answer of the computer and the workspace together. The picker notices only the
  // workspace, which has to make it load the models again.
  const chooseAtComputer = (model: string, account: string, lists: object) => {
    const current = { ...catalog.current, model, providerAccountId: account }
    listModels.mockResolvedValue({ ...catalog, selectedAccounts: { claude: account }, current })
    workspace = { ...workspace, ...lists }
  }
  const modelAndAccount = () => [latest.picker.choice?.model, latest.picker.accountForHarness('claude')]
  chooseAtComputer('opus', 'home', {})
  await show()
  expect(modelAndAccount()).toEqual(['opus', 'home'])
  chooseAtComputer('haiku', 'home', { sessions: [{ ...chat, model: 'haiku' }] })
  await show()
  expect(modelAndAccount()).toEqual(['haiku', 'home'])
  chooseAtComputer('haiku', 'work', { routeProjects: [{ ...project, defaultAccountId: 'work' }] })
  await show()
  expect(modelAndAccount()).toEqual(['haiku', 'work'])

  // Only the effort differs from the previous project. The model changes to "opus" only if this
  // alone leads to a new load.
  const changedEffort = { ...project, defaultAccountId: 'work', defaultModelSettings: { effort: 'low' } }
  chooseAtComputer('opus', 'work', { routeProjects: [changedEffort] })
  await show()
  expect(modelAndAccount(), 'loaded again').toEqual(['opus', 'work'])

  // The computer changes while the page is hidden, and no list in the workspace does, so only the
  // return to the page can bring in the new model and account.
  page.isVisible = false
  await show()
  chooseAtComputer('haiku', 'home', {})
  page.isVisible = true
  await show()
  expect(modelAndAccount()).toEqual(['haiku', 'home'])
})

test('a new chat keeps the picked account while it is unavailable, but the picker offers no other unavailable one', async () => {
  connection = { ...connection, computer: { id: 'http://seventh:1', name: 'Seventh' } }
  const unavailable = { provider: 'claude', isUnavailable: true } as const
  const accounts = [
    { id: 'home', label: 'Home', provider: 'claude' as const },
    { id: 'work', label: 'Work', ...unavailable },
    { id: 'third', label: 'Third', ...unavailable },
  ]
  listModels.mockResolvedValue(catalog)
  await show()
  // The account is picked while it can still be used. It becomes unavailable only with the next
  // catalog.
  await act(() => latest.picker.selectAccount('work'))
  listModels.mockResolvedValue({ ...catalog, accounts })
  act(() => latest.picker.refresh())
  await show()
  expect(latest.picker.accountForHarness('claude')).toBe('work')
  // "work" stays in the list because it is the picked account. "third" is just as unavailable, but
  // nobody picked it, so it is left out.
  expect(latest.picker.providerAccounts.map(({ id }) => id)).toEqual(['home', 'work'])
})
