import { expect, test } from 'vitest'
import { connectorItems } from '@/tarn/apps/connectorItems'
import { addedConnectorItem } from './customConnectorValidation'

test.each([
  ['a custom server', null, 'connector:custom:c'],
  ['a known service with another URL than in this app', 'workos', 'connector:workos'],
  ['a known service that this app does not list', 'luckin', 'connector:custom:c'],
])('finds the new connector once the user has signed in: %s', (_, presetId, id) => {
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
