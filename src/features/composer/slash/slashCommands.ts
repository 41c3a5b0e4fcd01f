// Commands that begin with "/": the phone's own commands and those of the chat's agent.
import type { Language, PerLanguage } from '@/i18n'
import { isSingleWordName } from '@/i18n/names'
import type { ProviderCommand } from '@/tarn/adapter/slashCommandsAndVisuals'
import { rankMatches } from '../rankMatches'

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

/** Returns the command that the user is typing, or null if the text contains anything else. */
export function detectActiveSlashCommand(text: string): ActiveSlashCommand | null {
  const query = /^\s*\/([^\s/]{0,32})$/.exec(text)?.[1]
  if (query === undefined) return null
  return { start: text.length - query.length - 1, end: text.length, query }
}

/** Returns the name of the command if the message consists only of a command, otherwise null. */
export function parseSlashCommandName(text: string): string | null {
  return /^\/([^\s/]+)$/.exec(text)?.[1]?.toLowerCase() ?? null
}

const MAX_NAME_LENGTH = 80

const BUILT_IN: readonly (readonly [name: string, description: PerLanguage])[] = [
  ['compact', { en: 'Compact conversation context', zh: '压缩上下文' }],
  ['model', { en: 'Switch agent or model', zh: '切换智能体或模型' }],
  ['plan', { en: 'Enter plan mode before acting', zh: '先制定计划再动手' }],
  ['fork', { en: 'Fork conversation from here', zh: '从当前位置分叉对话' }],
  ['review', { en: 'Review current changes', zh: '代码审查当前改动' }],
  ['status', { en: 'Inspect context and session status', zh: '查看上下文与会话状态' }],
  ['clear', { en: 'Start a fresh chat', zh: '清空输入并开始新话题' }],
]

export function defaultSlashCommands(language: Language): SlashCommand[] {
  return BUILT_IN.map(([name, description]) => ({
    id: `builtin:${name}`,
    name,
    description: description[language],
    source: 'builtin',
  }))
}

/**
 * Combines the commands of the phone and the agent. If two have the same name, the phone's command is used.
 * `supportedBuiltIns` lists the phone's commands that the chat supports.
 */
export function mergeSlashCommands(
  providerCommands: readonly ProviderCommand[],
  language: Language,
  supportedBuiltIns?: readonly string[],
): SlashCommand[] {
  const commands = defaultSlashCommands(language).filter(
    ({ name }) => !supportedBuiltIns || supportedBuiltIns.includes(name),
  )
  const takenNames = new Set(commands.map(({ name }) => name))
  for (const { name: rawName, description, argumentHint } of providerCommands) {
    const name = rawName.trim().replace(/^\/+/, '')
    const key = name.toLowerCase()
    // Ignore names with several words. The name is inserted into the user's message, and could contain an instruction
    // that the user didn't write.
    if (!isSingleWordName(name, MAX_NAME_LENGTH) || takenNames.has(key)) continue
    takenNames.add(key)
    commands.push({
      id: `provider:${key}`,
      name,
      description: description?.trim() || { en: 'Provider command', zh: '智能体指令' }[language],
      source: 'provider',
      ...(argumentHint && { argumentHint }),
    })
  }
  return commands
}

export function filterSlashCommands(commands: readonly SlashCommand[], query: string) {
  return rankMatches(commands, query, ({ name, description }) => [name, description])
}
