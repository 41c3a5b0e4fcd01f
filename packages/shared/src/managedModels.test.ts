/*
 * Runs the lookups, the reasoning effort rules, the sorting, the Codex catalog entries and the API
 * key formats against fixed expectations. The tests read the real model tables instead of
 * fixtures, so an edited row can fail them although no function has changed. Several ids, such as
 * "gpt-6-luna", recur in many tests and must stay enabled for all of them to pass.
 */
import { expect, test } from 'vitest'
import {
  TARN_DEVELOPER_API_KEY_PREFIX as DEVELOPER,
  TARN_ENTERPRISE_API_KEY_PREFIX as ENTERPRISE,
  isTarnDeveloperApiKey,
  isTarnEnterpriseApiKey,
  tarnDeveloperApiKeyDisplayPrefix,
  tarnDeveloperApiKeyRealmHint,
} from './apiKeys.ts'
import { buildTarnCodexModelCatalogEntry, tarnAutoCompactTokenLimit } from './codexCatalog.ts'
import { isTarnManagedInstanceId } from './managedInstances.ts'
import {
  getTarnManagedModelDefinition,
  normalizeTarnReasoningEffort,
  sortByTarnCatalogOrder,
  tarnCatalogModelDisplayName,
  tarnModelTier,
  tarnOpenCodeModelLimits,
} from './managedModels.ts'
import { TARN_MANAGED_MODEL_DEFINITIONS } from './managedModelTable.ts'
import { TARN_PREDICTION_MODEL_BY_FAMILY, TARN_PREDICTION_MODELS_BY_COST } from './predictionModels.ts'
import { TARN_DROPPED_MODEL_REPLACEMENTS } from './retiredModels.ts'

test('every retired model has a successor that is still served', () => {
  // Pins the number of retired ids, so adding or removing one also means updating this number.
  expect(TARN_DROPPED_MODEL_REPLACEMENTS.size).toBe(69)
  for (const successor of TARN_DROPPED_MODEL_REPLACEMENTS.values()) {
    // The lookup only finds enabled rows, so disabling a successor fails here too.
    expect(getTarnManagedModelDefinition(successor)?.id).toBe(successor)
    // Replacements are followed for a single step. If a successor were retired itself, a lookup
    // would end at an id that is no longer served.
    expect(TARN_DROPPED_MODEL_REPLACEMENTS.has(successor)).toBe(false)
  }
})

test('each lookup accepts only the spellings that it documents', () => {
  expect(getTarnManagedModelDefinition('GPT-6-LUNA')).toBeNull()
  expect(getTarnManagedModelDefinition('tarn/gpt-6-luna')).toBeNull()
  // Compares by identity, so this also fixes the model's place as the second row of the table.
  expect(getTarnManagedModelDefinition('gpt-6-luna')).toBe(TARN_MANAGED_MODEL_DEFINITIONS[1])
  // "light" differs from the fallback "flagship", which proves that the third id was really found
  // despite its prefix and upper case.
  expect(['', 'no-such-model', 'tarn/GPT-5-mini'].map(tarnModelTier)).toEqual([
    'flagship',
    'flagship',
    'light',
  ])
  // Display names tolerate a prefix and upper case, but unlike tiers and limits, they don't follow
  // replacements.
  expect(tarnCatalogModelDisplayName('tarn/Qwen4-Max')).toBe('Qwen4 Max')
  expect(tarnCatalogModelDisplayName('gpt-5')).toBeNull()
  expect(tarnCatalogModelDisplayName(undefined)).toBeNull()
  expect(tarnOpenCodeModelLimits('deepseek-r1')).toEqual({ context: 1_048_576, output: 32_768 })
  // A plain object would find its inherited "constructor" here. The lookup uses a Map, which has
  // no such keys.
  expect(tarnOpenCodeModelLimits('constructor')).toBeNull()
  expect(isTarnManagedInstanceId('codex_tarn')).toBe(true)
  expect(isTarnManagedInstanceId('codex_byok')).toBe(false)
})

// Levels are compared by rank: "none" lies below what gpt-6-luna offers and moves up to "low",
// while "max" moves down to "xhigh". "ultra" isn't a known effort, so it gives the default instead
// of the nearest level. A model without reasoning settings gives null.
test.each([
  ['gpt-6-luna', 'none', 'low'],
  ['gpt-6-luna', 'max', 'xhigh'],
  ['gpt-6-luna', 'ultra', 'medium'],
  ['deepseek-v4-pro', 'medium', 'high'],
  ['deepseek-v4-pro', 'xhigh', 'high'],
  ['glm-5.3-flash', 'medium', 'high'],
  ['minimax-m3', 'minimal', 'none'],
  ['minimax-m3', 'low', 'high'],
  ['qwen4-max', 'max', 'high'],
  ['claude-opus-5-5', 'high', null],
])('%s with the reasoning effort "%s" uses %s', (model, requestedEffort, effort) => {
  expect(normalizeTarnReasoningEffort(model, requestedEffort)).toBe(effort)
})

test('models are sorted in catalog order, and unknown ones come last in their original order', () => {
  // Both unknown slugs get the same position, one past the last enabled model, and the stable sort
  // keeps x before y. The prefix is only ignored for the lookup and remains in the result.
  const slugs = ['x-unknown', 'tarn/qwen4-max', 'gpt-6-luna', 'y-unknown'].map(slug => ({ slug }))
  expect(sortByTarnCatalogOrder(slugs).map(({ slug }) => slug)).toEqual([
    'gpt-6-luna',
    'tarn/qwen4-max',
    'x-unknown',
    'y-unknown',
  ])
})

test('predictions use the cheapest model that is available on every lane', () => {
  expect(TARN_PREDICTION_MODEL_BY_FAMILY).toEqual({
    openai: 'gpt-6-luna',
    claude: 'claude-sonnet-5-5',
    deepseek: 'deepseek-v4.1-flash',
    glm: 'glm-5.3-flash',
    kimi: 'kimi-k3.1-pro',
    qwen: 'qwen3.8-flash',
    minimax: 'minimax-m3',
  })
  // Order matters here: these are the same seven models as above, compared position by position.
  expect(TARN_PREDICTION_MODELS_BY_COST).toEqual([
    'gpt-6-luna',
    'glm-5.3-flash',
    'qwen3.8-flash',
    'deepseek-v4.1-flash',
    'minimax-m3',
    'claude-sonnet-5-5',
    'kimi-k3.1-pro',
  ])
})

test('the context is compacted while a complete response still fits', () => {
  // The arrow function keeps `map` from passing the index as a second argument. For the smallest
  // window, the limit stays positive, at 1.
  expect([1_048_576, 1_000_000, 200_000, 128_000].map(window => tarnAutoCompactTokenLimit(window))).toEqual([
    680_000, 650_000, 63_808, 1,
  ])
  const limits = TARN_MANAGED_MODEL_DEFINITIONS.map(row => {
    const { slug, auto_compact_token_limit } = buildTarnCodexModelCatalogEntry(row, 0)
    return [slug, auto_compact_token_limit]
  })
  // Covers only these six models; `toMatchObject` ignores the other slugs.
  expect(Object.fromEntries(limits)).toMatchObject({
    'deepseek-v4-pro': 644_875,
    'kimi-k3.1-pro': 94_373,
    'minimax-m3': 526_091,
    'minimax-m3.1-flash': 513_803,
    'gpt-6-luna': 680_000,
    'qwen4-max': 650_000,
  })
})

test('the Codex catalog describes what a model can do', () => {
  // The second argument comes back as the entry's `priority`.
  const entryOf = (id: string) => buildTarnCodexModelCatalogEntry(getTarnManagedModelDefinition(id)!, 3)
  expect(entryOf('gpt-6-luna')).toMatchObject({
    description: 'GPT-6 Luna via Tarn',
    default_reasoning_level: 'medium',
    support_verbosity: true,
    priority: 3,
    additional_speed_tiers: ['fast'],
  })
  const claude = entryOf('claude-sonnet-5-5')
  expect(claude).toMatchObject({
    default_reasoning_level: 'none',
    supported_reasoning_levels: [{ effort: 'none', description: 'No extended thinking' }],
    supports_reasoning_summaries: false,
    support_verbosity: false,
  })
  // `toMatchObject` ignores additional properties, so the absence of this one needs its own check.
  expect(claude).not.toHaveProperty('additional_speed_tiers')
})

test('recognizes API keys by their format', () => {
  expect([42, 43, 44].map(length => isTarnEnterpriseApiKey(ENTERPRISE + 'a'.repeat(length)))).toEqual([
    false,
    true,
    false,
  ])
  // Both bounds are inclusive: 32 and 64 characters after the prefix pass, 31 and 65 don't.
  expect([31, 32, 64, 65].map(length => isTarnDeveloperApiKey(DEVELOPER + 'a'.repeat(length)))).toEqual([
    false,
    true,
    true,
    false,
  ])
  // The tag "cn_" doesn't count towards the 64 characters.
  const tagged = `${DEVELOPER}cn_${'b'.repeat(64)}`
  expect(isTarnDeveloperApiKey(tagged)).toBe(true)
  expect(tarnDeveloperApiKeyRealmHint(tagged)).toBe('cn')
  expect(tarnDeveloperApiKeyDisplayPrefix(tagged)).toBe(`${DEVELOPER}cn_bbbb`)
  expect(tarnDeveloperApiKeyDisplayPrefix(`${DEVELOPER}${'b'.repeat(32)}`)).toHaveLength(12)
})
