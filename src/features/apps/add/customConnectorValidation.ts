// Values of the form for a custom connector, their validation, and the request for the computer.
import {
  defaultMcpConnectorName,
  MCP_CONNECTOR_MAX_NAME_LENGTH,
  MCP_CONNECTOR_PRESETS,
  normalizeMcpConnectorUrl,
} from '@tarn/shared/mcpConnectors'
import type { TextKey } from '@/i18n'
import type { AppItem, CustomConnectorRequest } from '@/tarn/apps/appsListingTypes'
import { withoutApiKey } from '@/tarn/apps/webUrls'

export type ConnectorSignInMethod = 'auto' | 'key' | 'ownApp'

export interface CustomConnectorForm {
  url: string
  name: string
  auth: ConnectorSignInMethod
  /** `apiKey`, `clientId` and `clientSecret` are only sent if they belong to the selected sign-in method. */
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

const MAX_KEY_LENGTH = 512
const MAX_CLIENT_ID_LENGTH = 256

export function checkCustomConnector(form: CustomConnectorForm): CustomConnectorCheck {
  const urlResult = normalizeMcpConnectorUrl(form.url)
  if (!urlResult.ok) return { ok: false, field: 'url', reason: urlResult.reason }
  const name = form.name.trim()
  if (name.length > MCP_CONNECTOR_MAX_NAME_LENGTH) {
    return invalidField('name', 'Use a shorter name (60 characters at most).')
  }
  const request = { url: urlResult.url, ...(name && { name }) }
  switch (form.auth) {
    case 'auto':
      return { ok: true, request }
    case 'key': {
      const apiKey = form.apiKey.trim()
      if (!apiKey) return invalidField('apiKey', 'Enter the API key or token.')
      if (apiKey.length > MAX_KEY_LENGTH) return invalidField('apiKey', 'This key is too long.')
      return { ok: true, request: { ...request, apiKey } }
    }
    case 'ownApp': {
      const clientId = form.clientId.trim()
      const clientSecret = form.clientSecret.trim()
      if (!clientId) return invalidField('clientId', "Enter your OAuth app's client ID.")
      if (clientId.length > MAX_CLIENT_ID_LENGTH)
        return invalidField('clientId', 'This client ID is too long.')
      if (clientSecret.length > MAX_KEY_LENGTH)
        return invalidField('clientSecret', 'This client secret is too long.')
      return { ok: true, request: { ...request, clientId, ...(clientSecret && { clientSecret }) } }
    }
  }
}

const invalidField = (
  field: Exclude<keyof CustomConnectorForm, 'auth'>,
  reason: TextKey,
): CustomConnectorCheck => ({
  ok: false,
  field,
  reason,
})

/** Returns the name for a connector that the user doesn't name, or an empty text until the URL is valid. */
export function customConnectorDefaultName(url: string): string {
  const urlResult = normalizeMcpConnectorUrl(url)
  return urlResult.ok ? defaultMcpConnectorName(urlResult.url) : ''
}

/**
 * Finds the connector that was added with this URL, once it is connected. Also compares the id of the preset, because
 * the computer may use a newer URL for a known service.
 */
export function addedConnectorItem(items: readonly AppItem[], addedServerUrl: string): AppItem | undefined {
  const url = withoutApiKey(addedServerUrl)
  const preset = MCP_CONNECTOR_PRESETS.find(each => each.url === url)
  return items.find(({ state, ref, endpoint }) => {
    if (ref.kind !== 'connector' || state !== 'connected') return false
    return endpoint === url || (preset && ref.presetId === preset.id)
  })
}
