// Servers that this desktop can connect: those of the presets, and a few under example addresses, one for each way
// in which a server may answer. No real one is ever called.

/** How a server lets the desktop in. */
type ServerSignIn = 'open' | 'key' | 'browser' | 'own app'

export interface SampleMcpServer {
  signIn?: ServerSignIn
  /** What the desktop says of a server that can't be connected; "{name}" stands for its name. */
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

/** Everything else lies outside, where this desktop never goes. */
export const unreachableMcpServer: SampleMcpServer = { fault: 'Tarn could not reach {name}.' }

/** Every demo server takes any key of this form, and refuses others as a mistyped one is refused. */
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
