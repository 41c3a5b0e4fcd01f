/*
 * Checks which sentence or label the apps screens show for a given failure, item or notice. The
 * cases concentrate on precedence: where several rules could apply, the expected text shows which
 * one wins.
 */
import { expect, test } from 'vitest'
import { TarnRpcError, unsupportedRequestError } from '@/tarn/link/requestErrors'
import { actionLabel, failureText, kindLabel, noticeText } from './appWording'

/**
 * Without a code, the property exists but is undefined. It is then looked up as the text
 * "undefined", which has no entry.
 */
const rpcError = (message: string, code?: string) => Object.assign(new TarnRpcError(message), { code })

// A known message wins over the code, as the two cases with "apps_unconfigured" show. The code
// "constructor" must not find a property that plain objects inherit, and a failure that isn't an
// Error is accepted too.
test.each([
  [rpcError('Tarn could not reach Notion.'), 'Tarn could not reach Notion.'],
  [rpcError('Notion answered with HTTP 503.'), 'Notion answered with an error (HTTP 503).'],
  [
    rpcError('Notion did not return a valid MCP initialize response.'),
    'Notion did not answer as an MCP server.',
  ],
  [rpcError('You can connect up to 20 connectors.'), 'You can connect up to 20 connectors.'],
  [rpcError('Notion refused the connection.', 'apps_unconfigured'), 'Notion refused the connection.'],
  [rpcError('No.', 'apps_unconfigured'), 'Tarn apps are not set up on this computer.'],
  [rpcError('', 'mcp-connector-api-key-required'), 'Enter the API key first.'],
  [rpcError('Something else.', 'constructor'), 'Something else.'],
  ['plain', 'plain'],
])('the failure %s is shown as "%s"', (failure, sentence) => {
  expect(failureText(failure)).toBe(sentence)
})

test('labels and notices depend on the kind of item or list', () => {
  expect(actionLabel({ kind: 'skill', state: 'connected' })).toBe('Enabled')
  expect(actionLabel({ kind: 'plugin', state: 'pending' })).toBe('Install')
  expect(actionLabel({ kind: 'app', state: 'attention' })).toBe('Reconnect')
  const skill = { kind: 'skill', source: 'Codex' } as Parameters<typeof kindLabel>[0]
  expect(kindLabel(skill)).toBe('Skill · Codex')
  // An address wins over both the kind and the source, so "Codex" isn't appended.
  expect(kindLabel({ ...skill, kind: 'connector', address: 'https://a.b/' })).toBe('Custom connector')
  expect(noticeText({ source: 'connectors', reason: 'unavailable' })).toBe(
    'Part of the list could not be loaded.',
  )
  const notice = { source: 'plugins', reason: 'unavailable', provider: 'Codex' } as const
  expect(noticeText(notice)).toBe('Codex plugins could not be listed on your computer.')
  const { message } = unsupportedRequestError()
  // The request to update is returned before the provider or the source is looked at, so both
  // lists give the same text.
  expect(noticeText({ ...notice, message })).toBe(message)
  expect(noticeText({ source: 'apps', reason: 'unavailable', message })).toBe(message)
})
