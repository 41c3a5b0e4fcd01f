// Describes managed models in the format of the Codex engine's own model catalog. That engine defines the field names.
import type { ManagedModelDefinition } from './managedModelTable.ts'
import { REASONING_EFFORT_DESCRIPTIONS, type ReasoningEffort } from './reasoningEfforts.ts'

const DEFAULT_OUTPUT_RESERVE_TOKENS = 128_000
const MIN_RESERVE_TOKENS = 8192
const MAX_COMPACT_LIMIT_TOKENS = 680_000

/**
 * Number of tokens at which the context is compacted. The rest of the context window has room for a complete response.
 */
export function tarnAutoCompactTokenLimit(
  contextWindow: number,
  outputReserve = DEFAULT_OUTPUT_RESERVE_TOKENS,
): number {
  // One percent of the window exceeds the minimum only above 819,200 tokens.
  const reserve = Math.max(MIN_RESERVE_TOKENS, Math.floor(contextWindow * 0.01))
  // In a window smaller than the reserve, nothing is left for the output. The maximum with 0
  // prevents a negative number, and the next line still returns at least 1.
  const output = Math.min(outputReserve, Math.max(0, contextWindow - reserve))
  const remaining = Math.max(1, contextWindow - reserve - output)
  // The smallest of three limits wins. With the default output reserve, a window of 200,000 leaves
  // 200,000 - 8192 - 128,000 = 63,808, which is less than 65% (130,000). A window of 1,000,000
  // leaves 862,000, so 65% (650,000) applies. The fixed maximum takes effect from about 1,046,000
  // tokens.
  return Math.min(Math.floor(contextWindow * 0.65), remaining, MAX_COMPACT_LIMIT_TOKENS)
}

/**
 * Used for models without reasoning, so that the entry still has a default level and a list that
 * contains it.
 */
const NO_REASONING: { levels: readonly ReasoningEffort[]; default: ReasoningEffort } = {
  levels: ['none'],
  default: 'none',
}

export function buildTarnCodexModelCatalogEntry(definition: ManagedModelDefinition, priority: number) {
  const reasoning = definition.reasoning ?? NO_REASONING
  // Support for summaries is read from the definition itself, because `reasoning` is already
  // replaced by the fallback here. Spreading false adds nothing, so models without fast mode have
  // no `additional_speed_tiers` field at all.
  return {
    slug: definition.id,
    display_name: definition.displayName,
    description: `${definition.displayName} via Tarn`,
    default_reasoning_level: reasoning.default,
    supported_reasoning_levels: reasoning.levels.map(effort => ({
      effort,
      description: REASONING_EFFORT_DESCRIPTIONS[effort],
    })),
    shell_type: 'shell_command',
    visibility: 'list',
    supported_in_api: true,
    priority,
    base_instructions: '',
    supports_reasoning_summaries: definition.reasoning !== null,
    default_reasoning_summary: 'none',
    support_verbosity: definition.family === 'openai',
    apply_patch_tool_type: 'freeform',
    experimental_supported_tools: [],
    truncation_policy: { mode: 'tokens', limit: 10_000 },
    supports_parallel_tool_calls: definition.supportsParallelToolCalls,
    input_modalities: [...definition.inputModalities],
    context_window: definition.contextWindow,
    max_context_window: definition.contextWindow,
    effective_context_window_percent: 95,
    auto_compact_token_limit: tarnAutoCompactTokenLimit(definition.contextWindow, definition.maxOutputTokens),
    ...(definition.supportsFastMode && { additional_speed_tiers: ['fast'] }),
  }
}
