/*
 * Checks how `describeChatModel` turns a choice, a catalog and a project into the label, account
 * and effort that a chat shows. The tests share one small catalog, and each replaces only the
 * inputs that matter to it. The first tests follow the label through its fallbacks, from the
 * chosen name to the product name. The last one gives an agent two accounts with different models,
 * and checks that the account and the model shown fit together.
 */
import { expect, test } from 'vitest'
import { noProject } from '@/features/sessions/chatProject'
import type { ModelCatalog } from '@/tarn/models/modelCatalog'
import { type DescribeChatModelOptions, describeChatModel } from './chatAgentModel'

/**
 * `current` has no `modelSettings`, so the effort comes from the setting's own value, `medium`.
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
 * `more` is spread last, so it replaces whole fields: a test that passes `choice` must also supply
 * `accounts`.
 */
const createInput = (more: Partial<DescribeChatModelOptions>): DescribeChatModelOptions => ({
  project: noProject(),
  isNewChat: true,
  choice: { chosen: undefined, accounts: new Map() },
  catalog,
  ...more,
})

test('shows the chosen model, else the computer’s current model, else "Tarn"', () => {
  expect(describeChatModel(createInput({}))).toMatchObject({
    label: 'GPT',
    harness: 'codex',
    hasEffort: true,
  })
  expect(describeChatModel(createInput({ catalog: null })).label).toBe('Tarn')
  // The catalog has no model `other`, so this label can only come from the name stored with the
  // choice.
  const chosen = { pick: { harness: 'codex', model: 'other', modelSettings: {} }, name: 'Other' }
  expect(describeChatModel(createInput({ choice: { chosen, accounts: new Map() } })).label).toBe('Other')
})

test('shows the name of a model for which the computer has only sent an id', () => {
  // The name equals the model id, which marks it as a placeholder, so the catalog's name `GPT` is
  // used.
  const chosen = { pick: { harness: 'codex', model: 'gpt', modelSettings: {} }, name: 'gpt' }
  const choice = { chosen, accounts: new Map() }
  expect(describeChatModel(createInput({ isNewChat: false, choice })).label).toBe('GPT')
})

test('shows the agent’s name for a model that is only called "default"', () => {
  // Both the id and the name start with "default", so neither is fit for display and the label of
  // the agent `codex` is used.
  const chosen = {
    pick: { harness: 'codex', model: 'default', modelSettings: {} },
    name: 'Default (recommended)',
  }
  expect(describeChatModel(createInput({ choice: { chosen, accounts: new Map() } })).label).toBe('Codex')
})

test('shows the model that the account of a new chat will use, and chooses an account that has the selected model', () => {
  const [gpt] = catalog.models
  const qwen = {
    id: 'qwen4-max',
    harness: 'codex',
    name: 'Qwen4 Max',
    tarnManaged: true as const,
    settings: [],
  }
  const luna = { ...qwen, id: 'gpt-6-luna', name: 'GPT-6 Luna' }
  // `models` still holds only `gpt`. The other two can be found only through the list of the
  // account `codex_tarn`.
  const both = {
    ...catalog,
    modelsByAccount: { codex: [gpt!], codex_tarn: [luna, qwen] },
    told: ['codex', 'codex_tarn'],
    selectedAccounts: { codex: 'codex' },
  }
  // Passing no `account` leaves the map empty, as if the user had not chosen one for this agent.
  const modelSummary = (model: string, account?: string, told = both.told) => {
    const chosen = { pick: { harness: 'codex', model, modelSettings: {} }, name: model }
    const accounts = new Map(account ? [['codex', account]] : [])
    const choice = { chosen, accounts }
    const { label, accountId, hasEffort } = describeChatModel(
      createInput({ catalog: { ...both, told }, choice }),
    )
    return [label, accountId, hasEffort]
  }
  expect(modelSummary('qwen4-max', 'codex_tarn')).toEqual(['Qwen4 Max', 'codex_tarn', false])
  // The selected account is `codex`, but only `codex_tarn` lists this model, so the model decides
  // the account.
  expect(modelSummary('qwen4-max')).toEqual(['Qwen4 Max', 'codex_tarn', false])
  expect(modelSummary('gpt')).toEqual(['GPT', 'codex', true])
  // No account lists `gone`, so the first model of the chosen account is shown, here `luna`.
  expect(modelSummary('gone', 'codex_tarn')).toEqual(['GPT-6 Luna', 'codex_tarn', false])
  // With `told` empty, the same missing model is not replaced: its id stays as the label, and
  // without an entry there is no effort.
  expect(modelSummary('gone', 'codex_tarn', [])).toEqual(['gone', 'codex_tarn', false])
})
