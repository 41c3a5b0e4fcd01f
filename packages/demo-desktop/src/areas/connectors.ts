// MCP connectors: remote servers whose tools all agents of this computer may use. Keys and secrets that a phone
// sends are tried and let go of: nothing here keeps or returns one.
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
import type { Memory } from '../keep.ts'
import {
  exampleServers,
  type SampleServer,
  SOUND_KEY,
  toolsOf,
  unknownServer,
} from '../samples/connectors.ts'
import type { Area } from '../service/area.ts'
import { type Fields, fieldsOf, optionalText, text } from '../service/fields.ts'
import { Refusal } from '../service/refusal.ts'
import type { Settings } from './settings.ts'
import type { SignInPages } from './signInPages.ts'

const MOST_CONNECTORS = 20

interface Connector {
  connectorId: string
  presetId: string | null
  name: string
  url: string
  status: 'connected' | 'needs-auth'
  serverName: string
  authKind: 'none' | 'api-key' | 'oauth'
  usesOwnOAuthApp: boolean
}

/** What is to be connected, before anybody knows whether it works. */
type Target = Pick<Connector, 'presetId' | 'name' | 'url'> & { server: SampleServer; keyInAddress?: string }

export interface Connectors extends Area {
  /** Whether agents see a server of that name. */
  serves(serverName: string): boolean
}

export function connectorsArea(memory: Memory, settings: Settings, signIns: SignInPages): Connectors {
  const kept = memory.value<Connector[]>('connectors', sampleConnectors)

  const put = (target: Target, how: Pick<Connector, 'authKind' | 'usesOwnOAuthApp'>): Connector => {
    const before = kept.now.find(each => isSame(each, target))
    const { presetId, name, url } = target
    const connector: Connector = {
      connectorId: before?.connectorId ?? randomUUID(),
      presetId,
      name,
      url,
      status: 'connected',
      serverName: before?.serverName ?? freeServerName(target, kept.now),
      ...how,
    }
    kept.record(
      before ? kept.now.map(each => (each === before ? connector : each)) : [...kept.now, connector],
    )
    return connector
  }
  const connectorOf = (payload: Fields) => {
    const id = text(payload, 'connectorId')
    const connector = kept.now.find(each => each.connectorId === id)
    if (!connector) throw new Refusal('This connector is no longer there.', { code: 'NOT_FOUND' })
    return connector
  }

  return {
    serves: name => kept.now.some(each => each.serverName === name && each.status === 'connected'),
    requests: {
      'server.listMcpConnectors': () => kept.now,
      'server.getMcpConnectorSetup'(_, { origin }) {
        // At home a desktop may take sign-ins back at its own address only, which no phone can open.
        const atHome = fieldsOf(settings.now.connectors).signInsEndAtHome === true
        const port = new URL(origin).port
        return { redirectUrl: `${atHome ? `http://127.0.0.1:${port}` : origin}/oauth/mcp/callback` }
      },
      'server.listMcpConnectorTools'(payload) {
        const { presetId, status, name } = connectorOf(payload)
        if (status !== 'connected') throw new Refusal(`${name} is not connected.`)
        return { tools: toolsOf(presetId), truncated: false }
      },
      'server.connectMcpConnector'(payload, caller) {
        const target = targetOf(payload)
        const { name, server } = target
        if (server.fault) throw new Refusal(server.fault.replace('{name}', () => name))
        if (kept.now.length >= MOST_CONNECTORS && !kept.now.some(each => isSame(each, target))) {
          throw new Refusal(`You can connect up to ${MOST_CONNECTORS} connectors.`)
        }
        const key = optionalText(payload, 'apiKey') ?? target.keyInAddress
        const clientId = optionalText(payload, 'clientId')
        const clientSecret = optionalText(payload, 'clientSecret')
        if (clientSecret && !clientId) throw new Refusal('"clientSecret" belongs to a "clientId".')
        const needsSignIn = server.door === 'browser' || server.door === 'own app'
        if (key) {
          if (needsSignIn || !SOUND_KEY.test(key)) {
            throw new Refusal(
              `${name} did not accept this key. Check that it is correct and enabled for its MCP service.`,
            )
          }
          return { connector: put(target, { authKind: 'api-key', usesOwnOAuthApp: false }) }
        }
        if (server.door === 'key') {
          throw new Refusal('An API key is required.', { code: 'mcp-connector-api-key-required' })
        }
        if (!needsSignIn) {
          if (clientId) throw new Refusal(`${name} did not offer a sign-in page.`)
          return { connector: put(target, { authKind: 'none', usesOwnOAuthApp: false }) }
        }
        if (server.door === 'own app' && !clientId) {
          throw new Refusal(`${name} needs your own OAuth app. Enter its client ID and secret.`, {
            code: 'mcp-connector-client-required',
          })
        }
        return {
          authorizationUrl: signIns.begin(caller, name, () =>
            put(target, { authKind: 'oauth', usesOwnOAuthApp: Boolean(clientId) }),
          ),
        }
      },
      'server.disconnectMcpConnector'(payload) {
        const gone = connectorOf(payload)
        kept.record(kept.now.filter(each => each !== gone))
      },
    },
  }
}

const isSame = (one: Pick<Connector, 'presetId' | 'url'>, other: Pick<Connector, 'presetId' | 'url'>) =>
  one.presetId === other.presetId && (one.presetId !== null || one.url === other.url)

function targetOf(payload: Fields): Target {
  const presetId = optionalText(payload, 'presetId')
  if (presetId) {
    if (payload.url !== undefined) throw new Refusal('Give either "presetId" or "url".')
    const preset = findMcpConnectorPreset(presetId)
    if (!preset) throw new Refusal(`There is no connector ${presetId}.`, { code: 'NOT_FOUND' })
    return targetOfPreset(preset)
  }
  const checked = normalizeMcpConnectorUrl(text(payload, 'url'))
  if (!checked.ok) throw new Refusal(checked.reason)
  const { url, apiKey } = splitMcpConnectorUrlApiKey(checked.url)
  const keyInAddress = apiKey ? { keyInAddress: apiKey.value } : {}
  const preset = MCP_CONNECTOR_PRESETS.find(each => each.url === url)
  if (preset) return { ...targetOfPreset(preset), ...keyInAddress }
  const name = optionalText(payload, 'name')?.trim() || defaultMcpConnectorName(url)
  if (name.length > MCP_CONNECTOR_MAX_NAME_LENGTH) throw new Refusal('"name" is too long.')
  return {
    presetId: null,
    name,
    url,
    server: exampleServers[new URL(url).hostname] ?? unknownServer,
    ...keyInAddress,
  }
}

function targetOfPreset({ id, name, url, apiKey, requiresOwnApp }: McpConnectorPreset): Target {
  return {
    presetId: id,
    name,
    url,
    server: { door: apiKey ? 'key' : requiresOwnApp ? 'own app' : 'browser' },
  }
}

function freeServerName({ presetId, name }: Target, others: readonly Connector[]): string {
  const slug = presetId ?? mcpConnectorSlug(name)
  for (let number = 1; ; number++) {
    const serverName = mcpConnectorServerName(number === 1 ? slug : `${slug}_${number}`)
    if (!others.some(each => each.serverName === serverName)) return serverName
  }
}

/** One that works, and one whose sign-in has ended. */
function sampleConnectors(): Connector[] {
  return (['linear', 'sentry'] as const).map(id => {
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
