// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { beforeEach, expect, test } from 'vitest'
import { fieldDraft } from '@/features/sessions/fieldDrafts'
import { useCustomConnectorForm } from './useCustomConnectorForm'
import { useMarketplaceForm } from './useMarketplaceForm'

;(globalThis as { IS_REACT_ACT_ENVIRONMENT?: boolean }).IS_REACT_ACT_ENVIRONMENT = true

let connector: ReturnType<typeof useCustomConnectorForm>
let marketplace: ReturnType<typeof useMarketplaceForm>

function Forms() {
  connector = useCustomConnectorForm()
  marketplace = useMarketplaceForm()
  return null
}

const storedDrafts = () => fieldDraft('new connector').read() + fieldDraft('new marketplace').read()

async function enterUrl(url: string) {
  await act(async () => {
    connector.change({ url })
    marketplace.change({ source: url })
  })
  expect([connector.form.url, marketplace.form.source]).toEqual([url, url])
}

beforeEach(async () => {
  for (const name of ['new connector', 'new marketplace']) fieldDraft(name).write('')
  const root = createRoot(document.createElement('div'))
  await act(async () => root.render(<Forms />))
  return () => act(async () => root.unmount())
})

test.each([
  'https://me:SECRET@git.example/acme/plugins.git',
  'https://SECRET@mcp.example.com/mcp',
  'me:SECRET@git.example/acme/plugins.git',
  'https://mcp.example.com/mcp?api_key=SECRET',
  ' mcp.example.com/mcp?api_key=SECRET',
  'mcp.example.com:8080/mcp?api_key=SECRET',
])('the secret in %s is shown, but not stored', async url => {
  await enterUrl('https://mcp.example.com/')
  await enterUrl(url)
  await act(async () => marketplace.change({ refName: 'main' }))
  expect(marketplace.form).toEqual({ source: url, refName: 'main' })
  expect(storedDrafts()).toContain('main')
  expect(storedDrafts()).not.toContain('SECRET')

  await act(async () => marketplace.clearForm())
  expect(marketplace.form).toEqual({ source: '', refName: '' })
})

test.each([
  'acme/plugins',
  'git@git.example:acme/plugins.git',
  'ssh://git@git.example/acme/plugins.git',
  'https://mcp.example.com/mcp?team=1',
])('%s is stored, because it contains no secret', async url => {
  await enterUrl(url)
  expect(storedDrafts().split(url)).toHaveLength(3)
})

test('a secret that an earlier version of the app has stored is deleted when the marketplace is added', async () => {
  const source = 'https://SECRET@git.example/acme/plugins.git'
  await act(async () => fieldDraft('new marketplace').write(JSON.stringify({ source, refName: '' })))
  expect(marketplace.form.source).toBe(source)
  await act(async () => marketplace.clearForm())
  expect(storedDrafts()).toBe('')
})
