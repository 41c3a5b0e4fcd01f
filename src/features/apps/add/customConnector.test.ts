import { expect, test } from 'vitest'
import { connectorItems } from '@/tarn/apps/connectorItems'
import { addedConnectorItem } from './customConnector'

test.each([
  ['of a server of one’s own', null, 'connector:custom:c'],
  ['of a service at another address than this app has', 'workos', 'connector:workos'],
  ['of a service that this app lists by no name', 'luckin', 'connector:custom:c'],
])('a sign-in that was begun at the address %s is seen to be done', (_, presetId, id) => {
  const url = 'https://mcp.service.example/v2'
  const connector = {
    connectorId: 'c',
    presetId,
    name: 'Service',
    url,
    serverName: 's',
    usesOwnOAuthApp: false,
  }
  const after = (status: string) =>
    addedConnectorItem(
      connectorItems([{ ...connector, status }], null, 'global'),
      `${url}?key=lamp&token=oil`,
    )
  expect(after('needs-auth')).toBeUndefined()
  expect(after('connected')?.id).toBe(id)
})
