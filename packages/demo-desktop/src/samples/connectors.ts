// Sample MCP servers: those of the presets, and an example address for each way in which a server may respond. Real
// servers are never contacted.

/** How the desktop signs in to a server. "own app" needs an OAuth app that the user has registered. */
type ServerSignIn = 'open' | 'key' | 'browser' | 'own app'

export interface SampleMcpServer {
  signIn?: ServerSignIn
  /** Error message if the server can't be connected. "{name}" is replaced with the server's name. */
  fault?: string
}

export const sampleMcpServers: Readonly<Record<string, SampleMcpServer>> = {
  'mcp.example.com': { signIn: 'open' },
  'key.example.com': { signIn: 'key' },
  'login.example.com': { signIn: 'browser' },
  'own-app.example.com': { signIn: 'own app' },
  'closed.example.com': { fault: '{name} refused the connection.' },
  'website.example.com': { fault: '{name} did not return a valid MCP initialize response.' },
  'busy.example.com': { fault: '{name} answered with HTTP 503.' },
  'strict.example.com': { fault: "{name} did not accept Tarn's sign-in request." },
  'silent.example.com': { fault: '{name} did not offer a sign-in page.' },
}

/** Used for all other addresses, because the demo desktop never contacts real servers. */
export const unreachableMcpServer: SampleMcpServer = { fault: 'Tarn could not reach {name}.' }

/**
 * Demo servers accept any key that matches this pattern. They refuse all others, as if the user had mistyped the key.
 */
export const ACCEPTED_API_KEY_PATTERN = /^[\w.-]{8,}$/

interface Tool {
  name: string
  title?: string
  description?: string
}

const tool = (name: string, title: string, description: string): Tool => ({ name, title, description })

const presetTools: Readonly<Record<string, Tool[]>> = {
  linear: [
    tool('list_issues', 'List issues', 'Issues of a team, a project or a person, newest first.'),
    tool('create_issue', 'Create issue', 'Creates an issue with a title, a description and a team.'),
    tool('update_issue', 'Update issue', 'Changes the state, assignee or text of an issue.'),
    tool('list_comments', 'List comments', 'The discussion of one issue.'),
    { name: 'list_teams' },
  ],
  notion: [
    tool('search', 'Search', 'Searches pages and databases.'),
    tool('fetch', 'Read page', 'The content of a page as markdown.'),
    tool('create_pages', 'Create pages', 'Creates one or more pages under a page or in a database.'),
  ],
}

const defaultTools: Tool[] = [
  tool('search', 'Search', 'Searches entries.'),
  tool('read', 'Read', 'Returns a full entry.'),
  { name: 'status' },
]

export const toolsOfConnectorPreset = (presetId: string | null): Tool[] =>
  presetTools[presetId ?? ''] ?? defaultTools
