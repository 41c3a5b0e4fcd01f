/*
 * Checks how connector URLs are validated and stripped of API keys, and how names become server
 * names and mention paths. The presets go through the same functions as user input, so a preset
 * that breaks their rules fails here.
 */
import { expect, test } from 'vitest'
import {
  defaultMcpConnectorName,
  findMcpConnectorPreset,
  MCP_CONNECTOR_PRESETS,
  mcpConnectorMentionPath,
  mcpConnectorServerName,
  mcpConnectorSlug,
  normalizeMcpConnectorUrl,
  serverNameFromMcpConnectorMentionPath,
  splitMcpConnectorUrlApiKey,
} from './mcpConnectors.ts'

const long = (length: number) => `https://a.example/${'x'.repeat(length - 18)}`

// The rows follow the order of the checks, and each passes all checks before its own. ":secret@"
// has an empty user name, so only the password gives it away.
test.each([
  ['  ', 'Enter the server URL.'],
  [long(2049), 'The URL is too long.'],
  ['mcp.example.com/mcp', 'Enter a full URL, like https://mcp.example.com/mcp.'],
  ['http://mcp.example.com/', 'The URL must start with https://.'],
  ['https://:secret@mcp.example.com/', 'Remove the user name or password from the URL.'],
  ['https://nas/mcp', "Use the server's public address."],
  ['https://[::1]/mcp', "Use the server's public address."],
])('%o is not a valid server URL', (typed, reason) => {
  expect(normalizeMcpConnectorUrl(typed)).toEqual({ ok: false, reason })
})

// Spaces are trimmed before the length is measured, so 2048 characters plus two spaces still fit.
test.each([
  [` ${long(2048)} `, long(2048)],
  [' HTTPS://MCP.Example.com:443#top ', 'https://mcp.example.com/'],
  ['https://mcp.example.com/a b?q=1&p=2#', 'https://mcp.example.com/a%20b?q=1&p=2'],
])('%o is a valid server URL', (typed, url) => {
  expect(normalizeMcpConnectorUrl(typed)).toEqual({ ok: true, url })
})

test('every preset has a normalized, unique URL and a valid server name', () => {
  for (const { id, url } of MCP_CONNECTOR_PRESETS) {
    expect(normalizeMcpConnectorUrl(url)).toEqual({ ok: true, url })
    // An id with a hyphen, a capital or a leading digit would give null on the way back.
    const path = mcpConnectorMentionPath(mcpConnectorServerName(id))
    expect(serverNameFromMcpConnectorMentionPath(path)).toBe(`${id}_connector`)
  }
  // Two presets with the same URL would make the set smaller than 25.
  expect(new Set(MCP_CONNECTOR_PRESETS.map(({ url }) => url)).size).toBe(25)
  expect(findMcpConnectorPreset('constructor')).toBeUndefined()
})

test('removes only the API key from a URL', () => {
  // The blank token is skipped and stays, rewritten as "+" when the query is serialized again.
  // Deleting "KEY" removes both of its values, but only the first is returned.
  expect(splitMcpConnectorUrlApiKey('https://a.example/?token=%20&q=1&KEY=%20s%2Fcret&KEY=2')).toEqual({
    url: 'https://a.example/?token=+&q=1',
    apiKey: { param: 'KEY', value: 's/cret' },
  })
  expect(splitMcpConnectorUrlApiKey('https://a.example?ak=1').url).toBe('https://a.example/')
  // Without a key, the text comes back untouched, not even normalized.
  const without = 'https://A.example?q=a b'
  expect(splitMcpConnectorUrlApiKey(without)).toEqual({ url: without, apiKey: null })
})

test('names a connector after its host, without a prefix such as "mcp"', () => {
  // Only one prefix is removed, so "api." stays.
  expect(defaultMcpConnectorName('https://mcp.api.example.com/v1')).toBe('api.example.com')
  expect(defaultMcpConnectorName(`https://${'a'.repeat(63)}.example/`)).toBe('a'.repeat(60))
})

// Names without Latin letters or digits shrink to nothing and become "mcp". The cut at 24
// characters comes last, after any prefix is added.
test.each([
  ['Café', 'cafe'],
  ['我的工具', 'mcp'],
  ['123 Tools', 'mcp_123_tools'],
  ['Tarnish', 'custom_tarnish'],
  ['a name that is cut after twenty four', 'a_name_that_is_cut_after'],
  ['a name of some 23 letters + more', 'a_name_of_some_23_letter'],
  ['--', 'mcp'],
])('creates a valid server name from %o', (name, slug) => {
  expect(mcpConnectorSlug(name)).toBe(slug)
  expect(serverNameFromMcpConnectorMentionPath(`connector://${slug}_connector`)).not.toBeNull()
})

// Without the `m` flag, `$` doesn't match before a final line break, so "mail\n" is rejected.
test.each(['connector://', 'connector://Mail', 'connector://2mail', 'connector://mail\n', 'app://mail'])(
  "%o doesn't refer to a server",
  path => {
    expect(serverNameFromMcpConnectorMentionPath(path)).toBeNull()
  },
)
