// Commands that begin with "/": the phone's own, and those that the chat's agent offers.
import type { ProviderCommand } from '@/tarn/adapter/agentRequests'
import { ranked } from '../ranked'

export interface SlashCommand {
  id: string
  /** Without the slash. */
  name: string
  description: string
  source: 'builtin' | 'provider'
  argumentHint?: string
}

export interface ActiveSlashCommand {
  start: number
  end: number
  query: string
}

/** Only a text that is nothing but the command being typed has one. */
export function detectActiveSlashCommand(text: string): ActiveSlashCommand | null {
  const query = /^\s*\/([^\s/]{0,32})$/.exec(text)?.[1]
  if (query === undefined) return null
  return { start: text.length - query.length - 1, end: text.length, query }
}

/** The name in a message that is a command and nothing else. */
export function typedCommand(text: string): string | null {
  return /^\/([^\s/]+)$/.exec(text)?.[1]?.toLowerCase() ?? null
}

const BUILT_IN: readonly (readonly [name: string, english: string, chinese: string])[] = [
  ['compact', 'Compact conversation context', '压缩上下文'],
  ['model', 'Switch agent or model', '切换智能体或模型'],
  ['plan', 'Enter plan mode before acting', '先制定计划再动手'],
  ['fork', 'Fork conversation from here', '从当前位置分叉对话'],
  ['review', 'Review current changes', '代码审查当前改动'],
  ['status', 'Inspect context and session status', '查看上下文与会话状态'],
  ['clear', 'Start a fresh chat', '清空输入并开始新话题'],
]

export function defaultSlashCommands(isChinese: boolean): SlashCommand[] {
  return BUILT_IN.map(([name, english, chinese]) => ({
    id: `builtin:${name}`,
    name,
    description: isChinese ? chinese : english,
    source: 'builtin',
  }))
}

/** The phone's own come first and win over others of their name. `own` names those that the chat can run. */
export function mergeSlashCommands(
  offered: readonly ProviderCommand[],
  isChinese: boolean,
  own?: readonly string[],
): SlashCommand[] {
  const commands = defaultSlashCommands(isChinese).filter(({ name }) => !own || own.includes(name))
  const known = new Set(commands.map(({ name }) => name))
  for (const { name: rawName, description, argumentHint } of offered) {
    const name = rawName.trim().replace(/^\/+/, '')
    const key = name.toLowerCase()
    if (!name || known.has(key)) continue
    known.add(key)
    commands.push({
      id: `provider:${key}`,
      name,
      description: description?.trim() || (isChinese ? '智能体指令' : 'Provider command'),
      source: 'provider',
      ...(argumentHint && { argumentHint }),
    })
  }
  return commands
}

export function filterSlashCommands(commands: readonly SlashCommand[], query: string) {
  return ranked(commands, query, ({ name, description }) => [name, description])
}
