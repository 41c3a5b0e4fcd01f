/*
 * Checks the label that `chatModel` derives from a choice and a catalog, including its fallbacks
 * to the agent's label and the product name. The tests share one catalog with a single agent and
 * model, and override only single inputs.
 */
import { expect, test } from 'vitest'
import { noProject } from '@/features/sessions/chatPlace'
import type { SessionSummary } from '@/tarn/adapter/records'
import type { ModelCatalog } from '@/tarn/models/modelCatalog'
import { type ChatModelFacts, chatModel } from './chatModel'

/**
 * The agent's label `Codex` and the model's name `GPT` both differ from their ids, so a test can
 * tell a looked-up name from a raw id.
 */
const catalog = {
  harnesses: [{ id: 'codex', label: 'Codex' }],
  models: [
    {
      id: 'gpt',
      harness: 'codex',
      name: 'GPT',
      settings: [
        {
          id: 'reasoningEffort',
          label: 'Effort',
          kind: 'select',
          value: 'medium',
          options: [
            { value: 'medium', label: 'Medium' },
            { value: 'max', label: 'Max' },
          ],
        },
      ],
    },
  ],
  runtimeModes: [],
  current: { harness: 'codex', model: 'gpt' },
} as unknown as ModelCatalog

/**
 * Describes a new chat with nothing chosen. Fields in `more` replace the defaults completely and
 * are not merged with them.
 */
const facts = (more: Partial<ChatModelFacts>): ChatModelFacts => ({
  project: noProject(),
  isNewChat: true,
  choice: { chosen: undefined, session: undefined, accounts: new Map() },
  catalog,
  ...more,
})

test('what was picked is shown, else the computer’s model, else the product', () => {
  expect(chatModel(facts({}))).toMatchObject({ label: 'GPT', harness: 'codex', hasEffort: true })
  // Without a catalog there is neither a current model nor an agent label to fall back to.
  expect(chatModel(facts({ catalog: null })).label).toBe('Tarn')
  // `other` is missing from the catalog, so its name must come from the pick.
  const chosen = { pick: { harness: 'codex', model: 'other', modelSettings: {} }, name: 'Other' }
  expect(chatModel(facts({ choice: { chosen, session: undefined, accounts: new Map() } })).label).toBe(
    'Other',
  )
})

test('the model of a chat that waits for the computer has its name', () => {
  const session = { id: 'new', harness: 'codex', model: 'gpt' } as SessionSummary
  const choice = { chosen: undefined, session, accounts: new Map() }
  expect(chatModel(facts({ isNewChat: false, choice })).label).toBe('GPT')
})

test('a model that is only called "default" goes by its agent’s name', () => {
  // The name is present but starts with "default", so it is passed over in favour of the label
  // that the catalog has for `codex`.
  const chosen = {
    pick: { harness: 'codex', model: 'default', modelSettings: {} },
    name: 'Default (recommended)',
  }
  expect(chatModel(facts({ choice: { chosen, session: undefined, accounts: new Map() } })).label).toBe(
    'Codex',
  )
})
