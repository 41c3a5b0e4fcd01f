/*
 * Checks how a chat's model is chosen, from the lane, engine and model id of a request down to the
 * upstream service that runs the model. Two tables of cases cover the choice for a request and the
 * replacement of retired ids, and the last test queries the routing functions directly. The
 * expected ids and counts come from the real model table and upstream settings, not from fixtures,
 * so a change to that data can break these tests although the logic is the same.
 */
import { expect, test } from 'vitest'
import {
  type EffectiveModelRequest,
  resolveTarnEffectiveModel,
  resolveTarnModelReplacement,
  tarnLaneEngineLineup,
  tarnLaneModelIds,
  tarnVendorLightModel,
} from './effectiveModel.ts'
import {
  isTarnModelInScope,
  resolveTarnUpstreamCandidatesForModel,
  resolveTarnUpstreamForModel,
} from './modelRouting.ts'
import { TARN_REALM_FAMILY_UPSTREAM_OVERRIDES, TARN_REALM_UPSTREAMS } from './upstreams.ts'

/**
 * Without `enabledModelIds` the table decides what is enabled, whereas an empty list allows
 * nothing. An undefined engine skips the engine check and takes the lane's default for Codex.
 */
const createRequest = (
  lane: string | undefined,
  engine: string | undefined,
  requestedModel?: string,
  enabledModelIds?: string[],
): EffectiveModelRequest => ({ lane, engine, requestedModel, enabledModelIds })

// The cases with enabled ids show the order of the fallbacks. With GLM-5.3 and qwen3.8-flash on
// "cn", the lane's default is unusable, so the light qwen3.8-flash wins over the flagship glm-5.3,
// which comes earlier in the table. With glm-5.3 alone, no light model is left, so the first
// usable one is taken.
test.each<[string, EffectiveModelRequest, string | null]>([
  [
    'a retired model whose successor is disabled on the lane',
    createRequest('global', 'codex', 'tarn/kimi-k2.5'),
    'tarn/gpt-6-luna',
  ],
  ['a model id in capitals', createRequest('global', 'codex', 'Tarn/GPT-5'), 'tarn/gpt-6.2-astra'],
  [
    "a model id with a vendor's path",
    createRequest('global', 'codex', 'openai/gpt-6.2-astra'),
    'gpt-6.2-astra',
  ],
  [
    'a Claude model on an engine that cannot use it',
    createRequest('global', 'codex', 'claude-opus-5-5'),
    'gpt-6-luna',
  ],
  [
    'a GPT model on an engine that cannot use it',
    createRequest('global', 'claude-code', 'gpt-6.2-astra'),
    'claude-sonnet-5-5',
  ],
  [
    'a model that is not allowed on the lane',
    createRequest('cn', 'codex', 'gpt-6.2-astra'),
    'deepseek-v4.1-flash',
  ],
  ['an empty request', createRequest(undefined, undefined, ''), 'deepseek-v4.1-flash'],
  ['an unknown engine', createRequest('global', 'cursor', 'gpt-6-luna'), 'deepseek-v4.1-flash'],
  ['an enterprise account', createRequest('enterprise', 'codex', 'kimi-k3.1-pro'), 'kimi-k3.1-pro'],
  ['a retired model', createRequest('enterprise', 'claude-code', 'claude-opus-4-6'), 'claude-opus-5-5'],
  ['an unknown model', createRequest('global', 'claude-code', 'nothing-known'), 'claude-sonnet-5-5'],
  ['an unknown lane', createRequest('constructor', 'codex'), null],
  [
    'an account whose enabled models lack the default',
    createRequest('cn', 'codex', '', ['tarn/GLM-5.3', 'qwen3.8-flash']),
    'qwen3.8-flash',
  ],
  [
    'an account with a single enabled model',
    createRequest('cn', 'codex', 'qwen4-max', ['glm-5.3']),
    'glm-5.3',
  ],
  [
    'a model that the account enables although the lane disables it',
    createRequest('global', 'codex', 'kimi-k3.1-pro', ['kimi-k3.1-pro', 'gpt-6-luna']),
    'kimi-k3.1-pro',
  ],
  ['an account without enabled models', createRequest('global', 'codex', 'gpt-6-luna', []), null],
])('chooses the model for %s', (_, request, model) => {
  expect(resolveTarnEffectiveModel(request)).toBe(model)
})

test('each lane offers the models that it can reach, with its default first', () => {
  // Nine domestic and five international models make 14 for "enterprise". "cn" gets only the nine,
  // and "global" loses the two that are disabled there: 14 - 2 = 12.
  expect(['cn', 'global', 'enterprise'].map(lane => tarnLaneModelIds(lane).length)).toEqual([9, 12, 14])
  expect(tarnLaneEngineLineup('global', 'claude-code')).toEqual([
    'claude-sonnet-5-5',
    'deepseek-v4-pro',
    'deepseek-v4.1-flash',
    'glm-5.3',
    'glm-5.3-flash',
    'minimax-m3',
    'qwen4-max',
    'qwen3.8-flash',
    'claude-opus-5-5',
    'claude-fable-5-2',
  ])
  // All 14 models except the three Claude ones, which Codex can't use.
  expect(tarnLaneEngineLineup('enterprise', 'codex')).toHaveLength(11)
  // Kimi has only a flagship in the table, and the GLM account below hasn't enabled the light
  // model.
  expect(tarnVendorLightModel('kimi')).toBeNull()
  expect(tarnVendorLightModel('glm', { enabledModelIds: ['glm-5.3'] })).toBeNull()
})

test.each<[string, string | undefined, string | undefined, string]>([
  ['Claude-Opus-4-6', undefined, undefined, 'claude-opus-5-5'],
  ['vendor/claude-opus-4-6', undefined, undefined, 'vendor/claude-opus-5-5'],
  ['kimi-k2.5', 'global', undefined, 'gpt-6-luna'],
  ['kimi-k2.5', 'global', 'claude-code', 'claude-sonnet-5-5'],
  ['kimi-k2.5', 'cn', undefined, 'kimi-k3.1-pro'],
  [' Kimi-K2.5 ', 'global', 'opencode', 'deepseek-v4.1-flash'],
  [' ', 'global', undefined, ' '],
  [' Tarn/MiniMax-M3', undefined, undefined, ' Tarn/MiniMax-M3'],
])('resolves %j on lane %s with engine %s to %s', (model, lane, engine, successor) => {
  // On "global" the successor of kimi-k2.5 is disabled, so the engine's default replaces it, with
  // Codex assumed if no engine is given. Ids that aren't retired keep even their spaces and
  // capitals.
  expect(resolveTarnModelReplacement(model, lane, engine)).toBe(successor)
})

test('models use the upstream service that their realm prefers', () => {
  const { cn, global } = TARN_REALM_UPSTREAMS
  const overrides = TARN_REALM_FAMILY_UPSTREAM_OVERRIDES
  // The preferred service needn't be the first candidate, as the next assertion shows.
  expect(resolveTarnUpstreamForModel('deepseek-v4-pro', cn, overrides.cn)).toBe('openrouter')
  expect(resolveTarnUpstreamCandidatesForModel('deepseek-v4-pro', cn, overrides.cn)).toEqual([
    'deepseek',
    'openrouter',
  ])
  // Routing alone finds a service for a GPT model in this realm. The check of the model's lanes
  // happens in `effectiveModel.ts`.
  expect(resolveTarnUpstreamForModel('gpt-6-luna', cn, overrides.cn)).toBe('apimart')
  expect(resolveTarnUpstreamCandidatesForModel('gpt-6-luna', cn, overrides.cn)).toEqual(['apimart'])
  expect(resolveTarnUpstreamCandidatesForModel('qwen4-max', global, overrides.global)).toEqual(['apimart'])
  expect(resolveTarnUpstreamCandidatesForModel('deepseek-v4-pro', ['apimart', 'deepseek'])).toEqual([
    'deepseek',
    'apimart',
  ])
  expect(resolveTarnUpstreamForModel('gpt-6-luna', [])).toBeNull()
  // An unknown model counts as in scope, so true doesn't prove that the model exists.
  expect(isTarnModelInScope('no-such-model', 'domestic')).toBe(true)
  expect(isTarnModelInScope('gpt-6-luna', 'domestic')).toBe(false)
})
