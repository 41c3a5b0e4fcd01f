// MCP connectors: remote servers whose tools all agents on this computer can use. Keys and secrets that phones send are
// checked, but never stored or returned.
import { randomUUID } from 'node:crypto'
import {
  defaultMcpConnectorName,
  findMcpConnectorPreset,
  MCP_CONNECTOR_MAX_NAME_LENGTH,
  MCP_CONNECTOR_PRESETS,
  type McpConnectorPreset,
  mcpConnectorServerName,
  mcpConnectorSlug,
  normalizeMcpConnectorUrl,
  splitMcpConnectorUrlApiKey,
} from '@tarn/shared/mcpConnectors'
import type { DesktopStateStorage } from '../desktopStateStorage.ts'
import {
  ACCEPTED_API_KEY_PATTERN,
  type SampleMcpServer,
  sampleMcpServers,
  toolsOfConnectorPreset,
  unreachableMcpServer,
} from '../samples/connectors.ts'
import type { ApiEndpoints } from '../service/endpoints.ts'
import {
  asJsonObjectOrEmpty,
  type JsonObject,
  readOptionalTextField,
  readTextField,
} from '../service/fields.ts'
import { RequestError } from '../service/requestError.ts'
import type { DesktopSettingsStore } from './settings.ts'
import type { SignInPageServer } from './signInPageServer.ts'

/**
 * Keeps the list of connected MCP servers and answers requests to list, connect and disconnect
 * them. A connect request is first resolved to a target by `readTarget`, then checked for faults,
 * the limit and credentials, and finally saved by `saveConnector`, either at once or from a
 * callback handed to the sign-in page. The stored list is the shared state; it is replaced with a
 * new array, not edited in place. Keys and client secrets help to choose the outcome, but stay out
 * of the saved record.
 */
const MAX_CONNECTORS = 20

interface Connector {
  connectorId: string
  presetId: string | null
  name: string
  url: string
  /**
   * Only `connected` lets agents use the server and lets its tools be listed.
   */
  status: 'connected' | 'needs-auth'
  serverName: string
  authKind: 'none' | 'api-key' | 'oauth'
  usesOwnOAuthApp: boolean
}

/** A server to connect to, before it is known whether the connection works. */
type ConnectionTarget = Pick<Connector, 'presetId' | 'name' | 'url'> & {
  server: SampleMcpServer
  /**
   * The key that was split off a typed URL, so that `url` is stored without it.
   */
  keyInAddress?: string
}

export interface ConnectorEndpoints extends ApiEndpoints {
  /** Whether a server with this name is connected, so that agents can use it. */
  isServerConnected(serverName: string): boolean
}

export function createConnectorEndpoints(
  storage: DesktopStateStorage,
  settings: DesktopSettingsStore,
  signIns: SignInPageServer,
): ConnectorEndpoints {
  const store = storage.openValueStore<Connector[]>('connectors', sampleConnectors)

  const saveConnector = (
    target: ConnectionTarget,
    auth: Pick<Connector, 'authKind' | 'usesOwnOAuthApp'>,
  ): Connector => {
    // Looked up when saving, not when the request came in, because a sign-in callback can run
    // later, when the list has changed. A match keeps its ID and server name, so references to
    // either stay valid after reconnecting.
    const existing = store.current.find(each => isSameConnector(each, target))
    const { presetId, name, url } = target
    const connector: Connector = {
      connectorId: existing?.connectorId ?? randomUUID(),
      presetId,
      name,
      url,
      status: 'connected',
      serverName: existing?.serverName ?? uniqueServerName(target, store.current),
      ...auth,
    }
    store.record(
      existing
        ? store.current.map(each => (each === existing ? connector : each))
        : [...store.current, connector],
    )
    return connector
  }
  const requestedConnector = (payload: JsonObject) => {
    const id = readTextField(payload, 'connectorId')
    const connector = store.current.find(each => each.connectorId === id)
    if (!connector) throw new RequestError('This connector is no longer there.', { code: 'NOT_FOUND' })
    return connector
  }

  return {
    isServerConnected: name =>
      store.current.some(each => each.serverName === name && each.status === 'connected'),
    requests: {
      'server.listMcpConnectors': () => store.current,
      'server.getMcpConnectorSetup'(_, { origin }) {
        // Simulates desktops that accept sign-in callbacks only at a loopback address, which phones can't open.
        const isLocalOnly = asJsonObjectOrEmpty(settings.current.connectors).signInsEndAtHome === true
        const port = new URL(origin).port
        return { redirectUrl: `${isLocalOnly ? `http://127.0.0.1:${port}` : origin}/oauth/mcp/callback` }
      },
      'server.listMcpConnectorTools'(payload) {
        const { presetId, status, name } = requestedConnector(payload)
        if (status !== 'connected') throw new RequestError(`${name} is not connected.`)
        return { tools: toolsOfConnectorPreset(presetId), truncated: false }
      },
      'server.connectMcpConnector'(payload, caller) {
        const target = readTarget(payload)
        const { name, server } = target
        // A function as the replacement inserts the name literally. In a plain string, a `$&`
        // within the name would be expanded.
        if (server.fault) throw new RequestError(server.fault.replace('{name}', () => name))
        // Reconnecting adds no entry, so it is allowed at the limit: with 20 stored, one of those
        // can connect again, but a 21st is refused.
        if (
          store.current.length >= MAX_CONNECTORS &&
          !store.current.some(each => isSameConnector(each, target))
        ) {
          throw new RequestError(`You can connect up to ${MAX_CONNECTORS} connectors.`)
        }
        // A key in its own field wins over one found in the URL.
        const key = readOptionalTextField(payload, 'apiKey') ?? target.keyInAddress
        const clientId = readOptionalTextField(payload, 'clientId')
        const clientSecret = readOptionalTextField(payload, 'clientSecret')
        if (clientSecret && !clientId) throw new RequestError('"clientSecret" belongs to a "clientId".')
        const needsSignIn = server.signIn === 'browser' || server.signIn === 'own app'
        // Keys are handled before the sign-in cases. A server that signs in through a browser or
        // an own app refuses any key, while the others accept one that matches the pattern, even
        // if they would also work without it.
        if (key) {
          if (needsSignIn || !ACCEPTED_API_KEY_PATTERN.test(key)) {
            throw new RequestError(
              `${name} did not accept this key. Check that it is correct and enabled for its MCP service.`,
            )
          }
          return { connector: saveConnector(target, { authKind: 'api-key', usesOwnOAuthApp: false }) }
        }
        if (server.signIn === 'key') {
          throw new RequestError('An API key is required.', { code: 'mcp-connector-api-key-required' })
        }
        if (!needsSignIn) {
          if (clientId) throw new RequestError(`${name} did not offer a sign-in page.`)
          return { connector: saveConnector(target, { authKind: 'none', usesOwnOAuthApp: false }) }
        }
        // A `browser` server passes without a client ID. If one is given anyway, it only sets
        // `usesOwnOAuthApp`.
        if (server.signIn === 'own app' && !clientId) {
          throw new RequestError(`${name} needs your own OAuth app. Enter its client ID and secret.`, {
            code: 'mcp-connector-client-required',
          })
        }
        // Nothing is saved yet: the connector enters the list when the function given to the
        // sign-in page is called.
        return {
          authorizationUrl: signIns.createPage(caller, name, () =>
            saveConnector(target, { authKind: 'oauth', usesOwnOAuthApp: Boolean(clientId) }),
          ),
        }
      },
      'server.disconnectMcpConnector'(payload) {
        const removed = requestedConnector(payload)
        // Comparing by reference works because `removed` was taken from this same array.
        store.record(store.current.filter(each => each !== removed))
      },
    },
  }
}

/**
 * Presets match by ID alone, whatever their URL. Custom connectors, whose `presetId` is null,
 * match by URL, so a custom one never equals a preset.
 */
const isSameConnector = (
  one: Pick<Connector, 'presetId' | 'url'>,
  other: Pick<Connector, 'presetId' | 'url'>,
) => one.presetId === other.presetId && (one.presetId !== null || one.url === other.url)

function readTarget(payload: JsonObject): ConnectionTarget {
  const presetId = readOptionalTextField(payload, 'presetId')
  if (presetId) {
    if (payload.url !== undefined) throw new RequestError('Give either "presetId" or "url".')
    const preset = findMcpConnectorPreset(presetId)
    if (!preset) throw new RequestError(`There is no connector ${presetId}.`, { code: 'NOT_FOUND' })
    return presetTarget(preset)
  }
  const checked = normalizeMcpConnectorUrl(readTextField(payload, 'url'))
  if (!checked.ok) throw new RequestError(checked.reason)
  const { url, apiKey } = splitMcpConnectorUrlApiKey(checked.url)
  const optionalKeyField = apiKey ? { keyInAddress: apiKey.value } : {}
  // A typed URL that equals a preset's becomes that preset, so that one service isn't listed both
  // as a preset and as a custom connector. The name in the request is then ignored. This needs the
  // URL without its key, so the split must come first.
  const preset = MCP_CONNECTOR_PRESETS.find(each => each.url === url)
  if (preset) return { ...presetTarget(preset), ...optionalKeyField }
  // With `||` instead of `??`, a name made only of spaces also falls back to the default.
  const name = readOptionalTextField(payload, 'name')?.trim() || defaultMcpConnectorName(url)
  if (name.length > MCP_CONNECTOR_MAX_NAME_LENGTH) throw new RequestError('"name" is too long.')
  return {
    presetId: null,
    name,
    url,
    server: sampleMcpServers[new URL(url).hostname] ?? unreachableMcpServer,
    ...optionalKeyField,
  }
}

/**
 * The preset's traits decide how its server asks for access: an API key takes precedence over an
 * own app, and browser sign-in is left for the rest. No `fault` is set, so connecting a preset
 * doesn't stop at that check.
 */
function presetTarget({ id, name, url, apiKey, requiresOwnApp }: McpConnectorPreset): ConnectionTarget {
  return {
    presetId: id,
    name,
    url,
    server: { signIn: apiKey ? 'key' : requiresOwnApp ? 'own app' : 'browser' },
  }
}

/**
 * Tries the plain slug, then numbered ones, until no stored connector has the name: if `notes` is
 * taken, `notes_2` is next. The converted server names are compared, so two different slugs that
 * convert to the same name also count as a clash.
 */
function uniqueServerName({ presetId, name }: ConnectionTarget, others: readonly Connector[]): string {
  const slug = presetId ?? mcpConnectorSlug(name)
  for (let number = 1; ; number++) {
    const serverName = mcpConnectorServerName(number === 1 ? slug : `${slug}_${number}`)
    if (!others.some(each => each.serverName === serverName)) return serverName
  }
}

/** One connector that works, and one whose sign-in has expired. */
function sampleConnectors(): Connector[] {
  return (['linear', 'sentry'] as const).map(id => {
    // Both IDs must exist among the presets: the `!` only quiets the type checker, and
    // destructuring undefined would throw.
    const { name, url } = findMcpConnectorPreset(id)!
    return {
      connectorId: `sample-${id}`,
      presetId: id,
      name,
      url,
      status: id === 'sentry' ? 'needs-auth' : 'connected',
      serverName: mcpConnectorServerName(id),
      authKind: 'oauth',
      usesOwnOAuthApp: false,
    }
  })
}
