// The MCP server that gives agents access to the user's connected apps, and readable names for its tools.
export const TARN_APPS_SERVER_NAME = 'tarn_apps'
export const TARN_APPS_DISPLAY_NAME = 'Tarn Apps'
export const TARN_APPS_CALLBACK_PATH = '/oauth/tarn-apps/callback'

/**
 * Keys must be uppercase, because tarnAppsToolAction uppercases the name before the lookup.
 */
const ACTIONS: ReadonlyMap<string, string> = new Map([
  ['COMPOSIO_SEARCH_TOOLS', 'Find app actions'],
  ['COMPOSIO_GET_TOOL_SCHEMAS', 'Read app action details'],
  ['COMPOSIO_MULTI_EXECUTE_TOOL', 'Run app actions'],
  ['COMPOSIO_MANAGE_CONNECTIONS', 'Check app connections'],
  ['COMPOSIO_REMOTE_WORKBENCH', 'Use the app workbench'],
  ['COMPOSIO_REMOTE_BASH_TOOL', 'Run an app workbench command'],
])

/**
 * Case and outer spaces don't matter, but punctuation does: " Tarn_Apps " matches and "tarn-apps"
 * doesn't. A missing name gives false.
 */
export function isTarnAppsServer(mcpServerName: string | null | undefined): boolean {
  return mcpServerName?.trim().toLowerCase() === TARN_APPS_SERVER_NAME
}

export function tarnAppsToolAction(toolName: string): string {
  const name = toolName.trim()
  const fixedLabel = ACTIONS.get(name.toUpperCase())
  if (fixedLabel) return fixedLabel
  // Without a fixed label, the name itself becomes the text: "COMPOSIO_github-create issue" loses
  // its prefix, is split into github, create and issue, and ends as "Github create issue".
  const readableName = name
    .replace(/^composio_/i, '')
    .toLowerCase()
    .split(/[_\-\s]+/)
    .filter(Boolean)
    .join(' ')
  // "COMPOSIO_" leaves no words, so it gets the generic text.
  return readableName ? readableName[0]?.toUpperCase() + readableName.slice(1) : 'Use an app'
}

export function tarnAppsToolTitle(toolName: string): string {
  return `${TARN_APPS_DISPLAY_NAME}: ${tarnAppsToolAction(toolName)}`
}
