/*
 * Checks the requests that create and edit project agents, and the small helpers around them:
 * model selections, avatar colors, folder names and document IDs. Two fixtures are shared, and
 * tests vary them through spread copies, so no test depends on another having run. Most tests call
 * a function directly and compare its plain result; the account test first builds a real resolver
 * from provider statuses and chats.
 */
import { expect, test } from 'vitest'
import { joinWorkspacePath, normalizeRootKey, slugifyGroupTitle } from '../methods/createTarnbotOrHub'
import { ModelSelectionResolver } from '../models/modelSelectionResolver'
import { readValue, reattachUnparsedData } from '../shapes/shapes'
import { sampleThread } from '../testing/sampleThreads'
import {
  createHubInput,
  createTarnbotInput,
  editTarnbotInput,
  modelPickOf,
  nextModelSelection,
  selectionFrom,
  storedAgentConfigShape,
} from './agentConfigRequestInputs'
import { parseDocumentId } from './agentLibrary'
import { tarnbotInk } from './tarnbotAvatarsAndColors'

const modelSelection = {
  provider: 'codex',
  instanceId: 'work',
  model: 'gpt',
  options: { effort: 'high', fast: true },
}
/**
 * The name is 162 characters long with its outer spaces and 160 without them, so it is valid only
 * if trimming comes before the length check.
 */
const newAgent = {
  projectId: 'p',
  requestId: 'r',
  name: ` ${'n'.repeat(160)} `,
  instructions: ' Help. ',
  face: '',
  color: '',
  modelSelection,
  locale: 'en',
}

test('creating an agent sends all required fields, and fails if the name or the instructions are invalid', () => {
  const tarnbot = createTarnbotInput(newAgent)
  expect(tarnbot).toMatchObject({
    coordinatorIcon: 'tarnbot-pebble',
    importedInstructions: 'Help.',
    goal: '',
  })
  // An empty color is falsy, so the key is left out of the payload instead of being sent as an
  // empty string.
  expect(tarnbot).not.toHaveProperty('coordinatorColor')
  const hub = createHubInput({ ...newAgent, instructions: ' ' })
  expect(hub).not.toHaveProperty('importedInstructions')
  // `limits` has the type `unknown` in the payload, hence the cast before spreading. A hub differs
  // from a Tarnbot in one limit: 3 concurrent workers instead of 8.
  expect(hub.limits).toEqual({ ...(tarnbot.limits as object), maxConcurrentWorkers: 3 })
  for (const name of [' ', 'n'.repeat(161)])
    expect(() => createHubInput({ ...newAgent, name })).toThrow('1–160')
  expect(() => createTarnbotInput({ ...newAgent, instructions: ' ' })).toThrow('Describe how')
  expect(() => createHubInput({ ...newAgent, instructions: 'x'.repeat(16_001) })).toThrow('Keep the')
})

test('an edit sends unknown values back unchanged, and changes only the given fields', () => {
  // `workerRouting` and `limits` hold odd values on purpose: an edit must pass them on without
  // interpreting them. The stored name is missing from the expected payload because the edit names
  // no new one, whereas a null color is a real change and is sent.
  const storedConfig = {
    projectId: 'p',
    revision: 7,
    coordinatorName: 'Ada',
    coordinatorModelSelection: modelSelection,
    coordinatorProviderOptions: { odd: [1] },
    workerRouting: 'as it came',
    limits: null,
    goal: '',
  }
  expect(editTarnbotInput(storedConfig, { color: null }, 'r')).toEqual({
    agentKind: 'tarnbot',
    requestId: 'r',
    projectId: 'p',
    expectedRevision: 7,
    coordinatorModelSelection: modelSelection,
    coordinatorProviderOptions: { odd: [1] },
    workerRouting: 'as it came',
    limits: null,
    goal: '',
    coordinatorColor: null,
  })
})

test('an edit sends an empty goal if there is none, and sends an unreadable goal back unchanged', () => {
  const storedConfig = { projectId: 'p', revision: 7, coordinatorModelSelection: modelSelection }
  // Reads the config through the stored shape, edits it and returns the goal to be sent. A missing
  // or null goal reads as ''. The list isn't text, so it has to travel beside the readable fields
  // until `reattachUnparsedData` puts it back.
  const goalAfter = (goal: object) => {
    const config = readValue(storedAgentConfigShape, { ...storedConfig, ...goal }, 'config')
    return config && reattachUnparsedData(editTarnbotInput(config, { name: 'Ada' }, 'r')).goal
  }
  expect([{}, { goal: null }, { goal: 'Rest.' }, { goal: ['odd'] }].map(goalAfter)).toEqual([
    '',
    '',
    'Rest.',
    ['odd'],
  ])
})

test('a new model selection keeps the earlier settings that still apply', () => {
  expect(nextModelSelection(modelSelection, {})).toEqual(modelSelection)
  const { options: _, ...plain } = modelSelection
  // Options belong to one model, so they go when the model changes; the account stays because the
  // provider is the same.
  expect(nextModelSelection(modelSelection, { model: 'gpt-2' })).toEqual({ ...plain, model: 'gpt-2' })
  // An empty settings object counts as given and clears the options, unlike leaving
  // `modelSettings` out.
  expect(nextModelSelection(modelSelection, { modelSettings: {} })).toEqual(plain)
  expect(nextModelSelection(modelSelection, { harness: 'claude', modelSettings: { fast: 'false' } })).toEqual(
    {
      provider: 'claudeAgent',
      model: 'gpt',
      options: { fast: false },
    },
  )
  expect(modelPickOf(modelSelection).modelSettings).toEqual({ effort: 'high', fast: 'true' })
})

// Columns: state of the default account, the user's pick, selections of existing chats, expected
// selection. A default account that is still being checked is kept; one that needs a login gives
// way to `claude_work`, even if the newest chat names it explicitly.
test.each([
  ['ready', {}, [], { provider: 'claudeAgent', model: 'default' }],
  ['ready', { harness: 'claude', model: 'opus' }, [], { provider: 'claudeAgent', model: 'opus' }],
  ['checking', {}, [], { provider: 'claudeAgent', model: 'default' }],
  ['needsLogin', {}, [], { provider: 'claudeAgent', instanceId: 'claude_work', model: 'default' }],
  [
    'needsLogin',
    { harness: 'claude', model: 'opus', modelSettings: { fast: 'true' } },
    [],
    { provider: 'claudeAgent', instanceId: 'claude_work', model: 'opus', options: { fast: true } },
  ],
  ['ready', {}, [modelSelection], modelSelection],
  [
    'needsLogin',
    {},
    [{ provider: 'claudeAgent', instanceId: 'claudeAgent', model: 'opus' }],
    { provider: 'claudeAgent', instanceId: 'claude_work', model: 'opus' },
  ],
])(
  'if the default account is %s and the user picks %j, a new agent gets an account that can run it',
  (state, pick, chatSelections, selection) => {
    const provider = 'claudeAgent'
    // The first account is the default one, because its ID equals the provider's ID.
    const providerStatuses = [
      { provider, instanceId: provider, readiness: { state } },
      { provider, instanceId: 'claude_work', readiness: { state: 'ready' } },
      { provider: 'codex', instanceId: 'work', readiness: { state: 'ready' } },
    ]
    const threads = new Map(
      chatSelections.map(modelSelection => ['chat', sampleThread({ id: 'chat', modelSelection })]),
    )
    const choices = new ModelSelectionResolver({ providerStatuses, threads }, { snapshot: () => null })
    expect(selectionFrom({ choices }, pick)).toEqual(selection)
  },
)

// An empty color falls back to the face's own color, but an unknown one such as '#123456' gives
// #9955ff, not the fox's #b28b4d. 'constructor' guards against finding inherited object properties
// in a lookup by key.
test.each([
  [undefined, undefined, '#9955ff'],
  ['tarnbot-kid-new', null, '#ff5e4b'],
  ['tarnbot-fox', '', '#b28b4d'],
  ['tarnbot-fox', 'cyan', '#718fa8'],
  ['tarnbot-fox', '#123456', '#9955ff'],
  ['constructor', 'constructor', '#9955ff'],
])('the face %s in the color %s is drawn in %s', (face, color, ink) => {
  expect(tarnbotInk(face, color)).toBe(ink)
})

// In the last row the full slug would have 73 characters with a hyphen in 72nd place, so a cut
// right there must not leave the hyphen at the end.
test.each([
  ['Café  Zürich!', 'cafe-zurich'],
  ['助手', 'group'],
  [`${'a'.repeat(71)} b`, 'a'.repeat(71)],
])('a Tarnbot named %j gets the folder %j', (name, slug) => {
  expect(slugifyGroupTitle(name)).toBe(slug)
})

test('joins and compares folders with the computer’s path separators', () => {
  expect(joinWorkspacePath('C:\\Tarn\\', 'ada')).toBe('C:\\Tarn\\ada')
  expect(joinWorkspacePath('C:\\Tarn/', 'ada')).toBe('C:\\Tarn/ada')
  expect(normalizeRootKey('C:\\Tarn\\Ada\\')).toBe(normalizeRootKey('c:/tarn/ada'))
})

// The path is whatever follows the second colon, so it may contain colons and line breaks itself.
// An empty project ID or an unknown source gives null.
test.each([
  ['doc:p:a:b\nc.md', { source: 'doc', projectId: 'p', path: 'a:b\nc.md' }],
  ['lib::a', null],
  ['web:p:a', null],
])('parses the document ID %j as %j', (id, named) => {
  expect(parseDocumentId(id)).toEqual(named)
})
