// The sample agents of this computer (ready, signed out, broken and missing ones), with their models and usage limits.

interface ModelOption {
  id: string
  label: string
  /**
   * In these samples, a `select` lists its choices in `options` and marks the default there, while
   * a `boolean` carries its state in `currentValue`.
   */
  type: 'boolean' | 'select'
  description?: string
  currentValue?: string | boolean
  options?: { id: string; label: string; isDefault?: true }[]
}

/**
 * Reasoning effort comes in two forms. The Claude models offer it as a `select` among the option
 * descriptors, the Codex models as a list of supported efforts with a separate default.
 */
export interface ProviderModel {
  slug: string
  name: string
  /**
   * Can only be absent or false, so a model without this field counts as enabled.
   */
  enabled?: false
  optionDescriptors?: ModelOption[]
  supportedReasoningEfforts?: { value: string; label: string }[]
  defaultReasoningEffort?: string
}

export interface AgentProvider {
  provider: string
  /**
   * Tells apart several setups of the same agent. `claudeAgent` and `codex` each appear twice as
   * `provider`, but no two entries share an `instanceId`.
   */
  instanceId: string
  displayName?: string
  version?: string
  readiness: { state: 'ready' | 'needsLogin' | 'notInstalled' | 'error'; reason?: string }
  models: ProviderModel[]
  /**
   * Absent for agents that report nothing at all. When present it needs `limits`, which is an
   * empty list if usage is unsupported or failed to load.
   */
  usage?: {
    planName?: string
    status?: 'unsupported' | 'error'
    detail?: string
    limits: {
      /**
       * The agent's own name for the window, while `windowId` is the common one: `five_hour` and
       * `primary` both have the id `5h`.
       */
      window: string
      windowId: '5h' | 'daily' | 'weekly'
      usedPercent: number
      /** Time from the start of the desktop until the first reset. */
      resetsInMinutes: number
    }[]
  }
}

/**
 * Makes a label by raising the first letter, so `xhigh` becomes `Xhigh`. The values must not be
 * empty, because there would be no first letter.
 */
const efforts = (...values: string[]) =>
  values.map(value => ({ value, label: value[0]!.toUpperCase() + value.slice(1) }))

/**
 * The first Claude model and the first Codex model share this one object, so a change to it would
 * show up in both.
 */
const fast: ModelOption = {
  id: 'fast',
  label: 'Fast mode',
  type: 'boolean',
  description: 'Faster replies, but uses more of your limit',
  currentValue: false,
}

/**
 * The order matters. Only the first model gets the fast mode, and the work account takes the first
 * three, which leaves out Haiku. The default effort is `high` for each of them.
 */
const claudeModels: ProviderModel[] = [
  ['claude-opus-5-5', 'Claude Opus 5.5'],
  ['claude-sonnet-5-5', 'Claude Sonnet 5.5'],
  ['claude-fable-5-2', 'Claude Fable 5.2'],
  ['claude-haiku-5', 'Claude Haiku 5'],
].map(([slug, name], index) => ({
  slug: slug!,
  name: name!,
  optionDescriptors: [
    {
      id: 'effort',
      label: 'Effort',
      type: 'select',
      options: ['low', 'medium', 'high', 'max'].map(id => ({
        id,
        label: id[0]!.toUpperCase() + id.slice(1),
        ...(id === 'high' && { isDefault: true as const }),
      })),
    },
    ...(index === 0 ? [fast] : []),
  ],
}))

/**
 * The two models differ on purpose-relevant points: the first has a fourth effort, `xhigh`, and
 * the fast mode, and the second has neither.
 */
const codexModels: ProviderModel[] = [
  {
    slug: 'gpt-6.2-astra',
    name: 'GPT-6.2 Astra',
    supportedReasoningEfforts: efforts('low', 'medium', 'high', 'xhigh'),
    defaultReasoningEffort: 'medium',
    optionDescriptors: [fast],
  },
  {
    slug: 'gpt-6-luna',
    name: 'GPT-6 Luna',
    supportedReasoningEfforts: efforts('low', 'medium', 'high'),
    defaultReasoningEffort: 'medium',
  },
]

/**
 * Ten families with six sizes each make the sixty models of the `opencode` entry, enough for a
 * long model list.
 */
const MODEL_FAMILIES = [
  'Alder',
  'Birch',
  'Cedar',
  'Dogwood',
  'Elm',
  'Fir',
  'Ginkgo',
  'Hazel',
  'Iris',
  'Juniper',
]
/**
 * `Alder` with `Max Thinking` becomes the slug `alder/max-thinking`. Only the first space is
 * replaced, which is enough because no family contains a space and no size more than one.
 */
const sixtyModels: ProviderModel[] = MODEL_FAMILIES.flatMap(maker =>
  ['Nano', 'Mini', 'Base', 'Pro', 'Max', 'Max Thinking'].map(size => ({
    slug: `${maker}/${size}`.toLowerCase().replace(' ', '-'),
    name: `${maker} ${size}`,
  })),
)

/**
 * `as const` keeps the state as the literal `ready`. As a plain string it would not fit the type
 * of `readiness`.
 */
const ready = { state: 'ready' } as const

/**
 * Covers the states a list of agents has to show: all four kinds of readiness, two accounts of one
 * agent, usage from 12% up to a used-up 100%, and usage that is unsupported, failed or absent.
 */
export const sampleAgentProviders: readonly AgentProvider[] = [
  {
    provider: 'claudeAgent',
    instanceId: 'claudeAgent',
    displayName: 'Claude',
    version: '4.2.0',
    readiness: ready,
    models: claudeModels,
    usage: {
      planName: 'Max',
      limits: [
        { window: 'five_hour', windowId: '5h', usedPercent: 74, resetsInMinutes: 131 },
        { window: 'seven_day', windowId: 'weekly', usedPercent: 31, resetsInMinutes: 4210 },
      ],
    },
  },
  {
    provider: 'claudeAgent',
    instanceId: 'claude_work',
    displayName: 'Claude (work)',
    version: '4.2.0',
    readiness: ready,
    models: claudeModels.slice(0, 3),
    usage: {
      planName: 'Team',
      limits: [{ window: 'five_hour', windowId: '5h', usedPercent: 90, resetsInMinutes: 48 }],
    },
  },
  {
    provider: 'codex',
    instanceId: 'codex',
    version: '0.91.2',
    readiness: ready,
    models: codexModels,
    usage: {
      planName: 'Plus',
      limits: [
        { window: 'primary', windowId: '5h', usedPercent: 12, resetsInMinutes: 260 },
        { window: 'secondary', windowId: 'weekly', usedPercent: 75, resetsInMinutes: 2900 },
      ],
    },
  },
  {
    provider: 'codex',
    instanceId: 'codex_tarn',
    displayName: 'Tarn',
    version: '0.91.2',
    readiness: ready,
    models: [...codexModels, { slug: 'qwen4-max', name: 'Qwen4 Max' }],
    usage: {
      planName: 'Tarn',
      limits: [{ window: 'daily', windowId: 'daily', usedPercent: 100, resetsInMinutes: 700 }],
    },
  },
  {
    provider: 'opencode',
    instanceId: 'opencode',
    version: '2.0.4',
    readiness: ready,
    models: sixtyModels,
    usage: { status: 'unsupported', limits: [] },
  },
  {
    provider: 'pi',
    instanceId: 'pi',
    version: '1.3.0',
    readiness: ready,
    models: [{ slug: 'pi-1', name: 'Pi One' }],
  },
  { provider: 'cursor', instanceId: 'cursor', readiness: { state: 'needsLogin' }, models: [] },
  {
    provider: 'grok',
    instanceId: 'grok',
    version: '0.8.1',
    readiness: { state: 'error', reason: 'crashed' },
    models: [],
    usage: { status: 'error', detail: 'The agent didn’t respond.', limits: [] },
  },
  { provider: 'devin', instanceId: 'devin', readiness: { state: 'notInstalled' }, models: [] },
]
