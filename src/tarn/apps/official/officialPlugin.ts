// What the official plugins have in common: texts in both languages, skills, and whether they are installed.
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
  /** Examples of what to ask for. */
  defaultPrompt: readonly string[]
}

export interface OfficialSkill {
  name: string
  /** Tells agents when to use it. */
  description: string
  displayName: LocalizedText
  shortDescription: LocalizedText
  /** What agents read, in markdown. */
  body: string
}

/** A first message that is ready to be sent. */
export interface StarterPrompt {
  id: string
  label: LocalizedText
  prompt: LocalizedText
}

/** What the computer's settings say of official plugins. Both may be missing. */
export interface OfficialPluginSettings {
  officialPlugins?: {
    /** The ids or bare names of those that the user took away. */
    uninstalled?: readonly string[]
    dismissedSuggestions?: readonly DismissedPluginSuggestion[]
  }
}

export interface DismissedPluginSuggestion {
  pluginId: string
  /** In ISO 8601, as the computer has it. */
  dismissedAt: string
}

/** They come with the workspace, so that one is installed unless the settings name it. */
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

/** A skill as the file that agents load. The marker tells whose it is. */
export function formatSkillFile(
  { name, description, body }: Pick<OfficialSkill, 'name' | 'description' | 'body'>,
  marker: string,
): string {
  const quoted = JSON.stringify(description)
  return `---\nname: ${name}\ndescription: ${quoted}\n---\n\n${marker}\n\n${body.trim()}\n`
}
