// What the official plugins have in common: texts in two languages, skills, and the check whether a plugin is
// installed.
export interface LocalizedText {
  en: string
  zhCN: string
}

/** The texts of one official plugin in one language. */
export interface OfficialPluginCopy {
  displayName: string
  shortDescription: string
  longDescription: string
  category: string
  developerName: string
  capabilities: readonly string[]
  /** Example prompts. */
  defaultPrompt: readonly string[]
}

export interface OfficialSkill {
  name: string
  /** Tells agents when to use the skill. */
  description: string
  displayName: LocalizedText
  shortDescription: LocalizedText
  /** The instructions for agents, in Markdown. */
  body: string
}

/** A ready-made first message for a chat. */
export interface StarterPrompt {
  id: string
  label: LocalizedText
  prompt: LocalizedText
}

/** The part of the computer's settings that is about official plugins. */
export interface OfficialPluginSettings {
  officialPlugins?: {
    /** IDs or bare names of the plugins that the user uninstalled. */
    uninstalled?: readonly string[]
    dismissedSuggestions?: readonly DismissedPluginSuggestion[]
  }
}

export interface DismissedPluginSuggestion {
  pluginId: string
  /** An ISO 8601 date. */
  dismissedAt: string
}

/** Official plugins come with the workspace, so a plugin is installed unless the settings list it as uninstalled. */
export function isOfficialPluginInstalled(
  settings: OfficialPluginSettings | undefined,
  pluginId: string,
): boolean {
  const uninstalled = settings?.officialPlugins?.uninstalled ?? []
  return !uninstalled.includes(pluginId) && !uninstalled.includes(officialPluginName(pluginId))
}

export function officialPluginName(pluginId: string): string {
  return pluginId.replace(/@.*$/s, '')
}

/** Formats a skill as the file that agents load. The marker shows which plugin the file belongs to. */
export function formatSkillFile(
  { name, description, body }: Pick<OfficialSkill, 'name' | 'description' | 'body'>,
  marker: string,
): string {
  const quoted = JSON.stringify(description)
  return `---\nname: ${name}\ndescription: ${quoted}\n---\n\n${marker}\n\n${body.trim()}\n`
}
