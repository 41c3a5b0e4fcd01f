/*
 * Compares agent payloads, model selections, avatar colors, folder names and document IDs with
 * fixed expected values. `newAgent` contains `modelSelection`, and tests change either one only in
 * spread copies. The request ID is passed in as a constant, which lets whole edit payloads be
 * compared exactly.
 */
import { expect, test } from 'vitest'
import { joinWorkspacePath, normalizeRootKey, slugifyGroupTitle } from '../methods/tarnbotCreation'
import { readValue, restoreUnparsed } from '../shapes/shapes'
import {
  createHubInput,
  createTarnbotInput,
  editTarnbotInput,
  modelPickOf,
  nextModelSelection,
  storedAgentConfigShape,
} from './agentConfiguration'
import { parseDocumentId } from './libraryItems'
import { tarnbotInk } from './tarnbotFaces'

/**
 * The account ID differs from the provider's name, and the options mix text with a boolean, so a
 * lost account or a wrong conversion shows up.
 */
const modelSelection = {
  provider: 'codex',
  instanceId: 'work',
  model: 'gpt',
  options: { effort: 'high', fast: true },
}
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

test('a new agent tells all that it needs, and nothing that can’t be', () => {
  const tarnbot = createTarnbotInput(newAgent)
  expect(tarnbot).toMatchObject({
    coordinatorIcon: 'tarnbot-pebble',
    importedInstructions: 'Help.',
    goal: '',
  })
  expect(tarnbot).not.toHaveProperty('coordinatorColor')
  // Blank instructions are fine for a hub and are simply left out, while the same input makes
  // `createTarnbotInput` throw below.
  const hub = createHubInput({ ...newAgent, instructions: ' ' })
  expect(hub).not.toHaveProperty('importedInstructions')
  expect(hub.limits).toEqual({ ...(tarnbot.limits as object), maxConcurrentWorkers: 3 })
  // Both sides of the range: nothing left after trimming, and one character over 160.
  for (const name of [' ', 'n'.repeat(161)])
    expect(() => createHubInput({ ...newAgent, name })).toThrow('1–160')
  expect(() => createTarnbotInput({ ...newAgent, instructions: ' ' })).toThrow('Describe how')
  expect(() => createHubInput({ ...newAgent, instructions: 'x'.repeat(16_001) })).toThrow('Keep the')
})

test('an edit gives back what the phone doesn’t know, and changes only what was named', () => {
  const held = {
    projectId: 'p',
    revision: 7,
    coordinatorName: 'Ada',
    coordinatorModelSelection: modelSelection,
    coordinatorProviderOptions: { odd: [1] },
    workerRouting: 'as it came',
    limits: null,
    goal: '',
  }
  // `toEqual` covers the whole payload, so a stored name sent along unasked would fail here.
  // Revision 7 comes back as `expectedRevision`.
  expect(editTarnbotInput(held, { color: null }, 'r')).toEqual({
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

test('an edit says that there is no goal, and gives one back that the phone can’t read', () => {
  const held = { projectId: 'p', revision: 7, coordinatorModelSelection: modelSelection }
  // `{}` leaves the goal out altogether, which must give the same '' as null. The list can't be
  // read as text, yet must come back as it was.
  const goalAfter = (goal: object) => {
    const config = readValue(storedAgentConfigShape, { ...held, ...goal }, 'config')
    return config && restoreUnparsed(editTarnbotInput(config, { name: 'Ada' }, 'r')).goal
  }
  expect([{}, { goal: null }, { goal: 'Rest.' }, { goal: ['odd'] }].map(goalAfter)).toEqual([
    '',
    '',
    'Rest.',
    ['odd'],
  ])
})

test('a choice keeps of the earlier one what can still mean something', () => {
  expect(nextModelSelection(modelSelection, {})).toEqual(modelSelection)
  const { options: _, ...plain } = modelSelection
  expect(nextModelSelection(modelSelection, { model: 'gpt-2' })).toEqual({ ...plain, model: 'gpt-2' })
  expect(nextModelSelection(modelSelection, { modelSettings: {} })).toEqual(plain)
  // Changing the agent drops the account 'work', which belongs to the earlier provider. The model
  // stays 'gpt' because none was given, and the text 'false' becomes a boolean.
  expect(nextModelSelection(modelSelection, { harness: 'claude', modelSettings: { fast: 'false' } })).toEqual(
    {
      provider: 'claudeAgent',
      model: 'gpt',
      options: { fast: false },
    },
  )
  expect(modelPickOf(modelSelection).modelSettings).toEqual({ effort: 'high', fast: 'true' })
})

// Null, undefined and '' all mean that no color was chosen. A color that is given but unknown
// doesn't fall back to the face's own.
test.each([
  [undefined, undefined, '#9955ff'],
  ['tarnbot-kid-new', null, '#ff5e4b'],
  ['tarnbot-fox', '', '#b28b4d'],
  ['tarnbot-fox', 'cyan', '#718fa8'],
  ['tarnbot-fox', '#123456', '#9955ff'],
  ['constructor', 'constructor', '#9955ff'],
])('the face %s in the colour %s is drawn in %s', (face, color, ink) => {
  expect(tarnbotInk(face, color)).toBe(ink)
})

// Accents are removed and runs of other characters become one hyphen. A title without usable
// letters still needs a folder, hence 'group'.
test.each([
  ['Café  Zürich!', 'cafe-zurich'],
  ['助手', 'group'],
  [`${'a'.repeat(71)} b`, 'a'.repeat(71)],
])('%j gets the folder %j', (name, slug) => {
  expect(slugifyGroupTitle(name)).toBe(slug)
})

test('folders are named as the computer names them', () => {
  expect(joinWorkspacePath('C:\\Tarn\\', 'ada')).toBe('C:\\Tarn\\ada')
  // A trailing slash counts as a separator even after backslashes, so no second one is added.
  expect(joinWorkspacePath('C:\\Tarn/', 'ada')).toBe('C:\\Tarn/ada')
  // Two keys are compared with each other, which leaves their format open: case, kind of separator
  // and a trailing separator must not matter.
  expect(normalizeRootKey('C:\\Tarn\\Ada\\')).toBe(normalizeRootKey('c:/tarn/ada'))
})

// The line break in the first path requires a pattern whose dot also matches newlines.
test.each([
  ['doc:p:a:b\nc.md', { source: 'doc', projectId: 'p', path: 'a:b\nc.md' }],
  ['lib::a', null],
  ['web:p:a', null],
])('the id %j names %j', (id, named) => {
  expect(parseDocumentId(id)).toEqual(named)
})
