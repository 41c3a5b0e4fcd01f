// Selects the icons for a step, a group of steps and all work of a turn.
import type { AgentActionKind, ToolRowIcon, WorkEntry, WorkStep } from '@/tarn/conversation/conversationTypes'

export const STEP_ICONS = {
  run: 'terminal',
  read: 'note',
  search: 'search',
  web: 'globe',
  fetch: 'globe',
  browser: 'globe',
  computer: 'computerUse',
  edit: 'edit',
  write: 'edit',
  event: 'info',
  agent: 'robot',
  task: 'clock',
  skill: 'skillCube',
  plan: 'list',
  app: 'mcp',
  image: 'zap',
  video: 'video',
  look: 'image',
  think: 'bookOpen',
  tool: 'wrench',
} as const satisfies Record<AgentActionKind | 'event', string>

export const TOOL_ROW_ICON_NAMES = {
  'computer-use': 'computerUse',
  github: 'github',
  globe: 'globe',
  mcp: 'mcp',
  file: 'note',
  search: 'search',
  terminal: 'terminal',
  pencil: 'edit',
  zap: 'zap',
  eye: 'preview',
  'web-search': 'globe',
  'skill-cube': 'skillCube',
  hammer: 'wrench',
  agent: 'robot',
} as const satisfies Record<Exclude<ToolRowIcon, 'tarn'>, string>

/** "tarn" is the product's logo; all other names are icons. */
type StepIcon =
  | 'tarn'
  | (typeof STEP_ICONS)[keyof typeof STEP_ICONS]
  | (typeof TOOL_ROW_ICON_NAMES)[keyof typeof TOOL_ROW_ICON_NAMES]

export function stepIcon({ icon, action }: WorkStep): StepIcon {
  if (icon === 'tarn') return icon
  return icon ? TOOL_ROW_ICON_NAMES[icon] : STEP_ICONS[action]
}

/** Returns the steps of all phases, in order. */
export function workSteps(entriesContainingSteps: readonly WorkEntry[]): WorkStep[] {
  return entriesContainingSteps.flatMap(entry => (entry.type === 'phase' ? entry.steps : []))
}

/** The steps that the agent ran or tried to run. Thoughts and declined steps don't count. */
export function omitThoughtsAndDeclinedSteps(steps: readonly WorkStep[]): WorkStep[] {
  return steps.filter(step => step.action !== 'think' && !step.declined)
}

export function foldIcon({ live, entries }: { live: boolean; entries: readonly WorkEntry[] }): StepIcon {
  const all = workSteps(entries)
  if (live) {
    const current = all.findLast(step => step.running) ?? all.at(-1)
    return current ? stepIcon(current) : 'bookOpen'
  }
  const steps = omitThoughtsAndDeclinedSteps(all)
  const icons = new Set(steps.map(stepIcon))
  const actions = new Set(steps.map(step => step.action))
  const [icon = 'bookOpen'] = icons
  const [action = 'tool'] = actions
  if (icons.size < 2) return icon
  return actions.size === 1 ? STEP_ICONS[action] : STEP_ICONS.tool
}
