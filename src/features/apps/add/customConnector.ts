// A server that the user adds by its address: what he typed, and what is asked of the computer.
import {
  defaultMcpConnectorName,
  MCP_CONNECTOR_MAX_NAME_LENGTH,
  MCP_CONNECTOR_PRESETS,
  normalizeMcpConnectorUrl,
} from '@tarn/shared/mcpConnectors'
import type { TextKey } from '@/i18n'
import type { AppItem, CustomConnectorRequest } from '@/tarn/apps/records'
import { withoutKey } from '@/tarn/apps/webAddress'

export type ConnectorAuth = 'auto' | 'key' | 'ownApp'

export interface CustomConnectorForm {
  url: string
  name: string
  auth: ConnectorAuth
  /** What is typed for one way of signing in stays while another is chosen, and isn't sent. */
  apiKey: string
  clientId: string
  clientSecret: string
}

export const EMPTY_CUSTOM_CONNECTOR: CustomConnectorForm = {
  url: '',
  name: '',
  auth: 'auto',
  apiKey: '',
  clientId: '',
  clientSecret: '',
}

export type CustomConnectorCheck =
  | { ok: true; request: CustomConnectorRequest }
  | { ok: false; field: Exclude<keyof CustomConnectorForm, 'auth'>; reason: string }

const LONGEST_KEY = 512
const LONGEST_CLIENT_ID = 256

export function checkCustomConnector(form: CustomConnectorForm): CustomConnectorCheck {
  const address = normalizeMcpConnectorUrl(form.url)
  if (!address.ok) return { ok: false, field: 'url', reason: address.reason }
  const name = form.name.trim()
  if (name.length > MCP_CONNECTOR_MAX_NAME_LENGTH) {
    return wrong('name', 'Use a shorter name (60 characters at most).')
  }
  const request = { url: address.url, ...(name && { name }) }
  switch (form.auth) {
    case 'auto':
      return { ok: true, request }
    case 'key': {
      const apiKey = form.apiKey.trim()
      if (!apiKey) return wrong('apiKey', 'Enter the API key or token.')
      if (apiKey.length > LONGEST_KEY) return wrong('apiKey', 'This key is too long.')
      return { ok: true, request: { ...request, apiKey } }
    }
    case 'ownApp': {
      const clientId = form.clientId.trim()
      const clientSecret = form.clientSecret.trim()
      if (!clientId) return wrong('clientId', "Enter your OAuth app's client ID.")
      if (clientId.length > LONGEST_CLIENT_ID) return wrong('clientId', 'This client ID is too long.')
      if (clientSecret.length > LONGEST_KEY) return wrong('clientSecret', 'This client secret is too long.')
      return { ok: true, request: { ...request, clientId, ...(clientSecret && { clientSecret }) } }
    }
  }
}

const wrong = (field: Exclude<keyof CustomConnectorForm, 'auth'>, reason: TextKey): CustomConnectorCheck => ({
  ok: false,
  field,
  reason,
})

/** Empty while the address says nothing yet. */
export function customConnectorDefaultName(url: string): string {
  const address = normalizeMcpConnectorUrl(url)
  return address.ok ? defaultMcpConnectorName(address.url) : ''
}

/**
 * The connector that was added at an address, once it works. The computer lists it without a key that stood in it, and may
 * know the address of a service better than this app does.
 */
export function addedConnectorItem(items: readonly AppItem[], address: string): AppItem | undefined {
  const url = withoutKey(address)
  const preset = MCP_CONNECTOR_PRESETS.find(each => each.url === url)
  return items.find(({ state, ref, endpoint }) => {
    if (ref.kind !== 'connector' || state !== 'connected') return false
    return endpoint === url || (preset && ref.presetId === preset.id)
  })
}
