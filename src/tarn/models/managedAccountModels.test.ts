/*
 * Checks which model is sent for a combination of picked model, agent and account, and how the
 * lane is derived if the computer doesn't report it. The expected names depend on the model
 * definitions in the shared package, so a change there can require new values here.
 */
import { expect, test } from 'vitest'
import {
  inferTarnAccountLane,
  type RequestedModelAndAccount,
  resolveMobileModelSelection,
} from './managedAccountModels'

const claude = { harness: 'claude', model: 'claude-opus-5-5' }

// Accounts that aren't managed keep the picked model, even with an empty list of enabled models.
// "gpt-9" is kept because it is enabled and the app has no definition for it.
test.each<[string, RequestedModelAndAccount, string]>([
  [
    "the user's own account",
    { ...claude, accountId: 'codex_byok', accountLane: 'cn', enabledModelIds: [] },
    'claude-opus-5-5',
  ],
  ['an unmanaged default account', { ...claude, accountId: 'default' }, 'claude-opus-5-5'],
  [
    'a model of another engine',
    { harness: 'codex', model: 'claude-opus-5-5', accountId: 'codex_tarn', accountLane: 'global' },
    'gpt-6-luna',
  ],
  [
    'a lane that follows from the enabled models',
    {
      ...claude,
      accountId: 'default',
      tarnManaged: true,
      enabledModelIds: ['claude-sonnet-5-5', 'claude-opus-5-5', 'deepseek-v4-pro'],
    },
    'claude-opus-5-5',
  ],
  ['an unknown lane', { ...claude, accountId: 'claude_tarn' }, 'deepseek-v4.1-flash'],
  [
    'an agent without an engine of its own',
    { harness: 'cursor', model: 'gpt-6-luna', accountId: 'grok_tarn', accountLane: 'global' },
    'deepseek-v4.1-flash',
  ],
  [
    'an account without any known model',
    { ...claude, accountId: 'claude_tarn', enabledModelIds: ['mine'] },
    'claude-opus-5-5',
  ],
  [
    'a model that is newer than the app',
    { harness: 'codex', model: 'gpt-9', accountId: 'codex_tarn', enabledModelIds: ['gpt-6-luna', 'gpt-9'] },
    'gpt-9',
  ],
  [
    'a model that only an older computer has',
    {
      harness: 'claude',
      model: 'claude-opus-4-6',
      accountId: 'claude_tarn',
      enabledModelIds: ['claude-opus-4-6', 'deepseek-v4-pro'],
    },
    'claude-opus-4-6',
  ],
  [
    'a provider instead of a harness',
    { provider: 'claudeAgent', model: 'gpt-6-luna', accountId: 'claude_tarn', accountLane: 'global' },
    'claude-sonnet-5-5',
  ],
])('resolves the model for %s', (_, selection, model) => {
  expect(resolveMobileModelSelection(selection)).toBe(model)
})

test('the lane is global if at least one enabled model is international', () => {
  const laneOf = (...enabledModelIds: string[]) => inferTarnAccountLane({ enabledModelIds })
  expect(laneOf()).toBeNull()
  // The part up to the first slash is removed, so "tarn/gpt-6-luna" is found. One international
  // model among others is enough.
  expect([laneOf('tarn/gpt-6-luna'), laneOf('glm-5.3', 'gpt-5-mini')]).toEqual(['global', 'global'])
  // Ids are case-sensitive, and "a/b/gpt-6-luna" becomes "b/gpt-6-luna", which is unknown. Unknown
  // models count as not international.
  expect([laneOf('GPT-6-LUNA'), laneOf('a/b/gpt-6-luna')]).toEqual(['cn', 'cn'])
})
