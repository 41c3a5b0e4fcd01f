// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { AppIcon, type AppListingForIcon } from './AppIcon'

;(globalThis as { IS_REACT_ACT_ENVIRONMENT?: boolean }).IS_REACT_ACT_ENVIRONMENT = true

const onFetch = vi.fn()

beforeEach(() => {
  vi.useFakeTimers()
  // The mock is shared by the whole file, so calls from an earlier test would otherwise be
  // counted.
  onFetch.mockClear()
  vi.stubGlobal('fetch', async (uri: string) => {
    onFetch(uri)
    // Both bodies are declared as PNG, so only the content can make the broken icon fail.
    return new Response(uri.includes('broken') ? '<html>' : 'picture', {
      headers: { 'content-type': 'image/png' },
    })
  })
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const item = (more: Partial<AppListingForIcon>): AppListingForIcon => ({
  id: 'app:x',
  name: 'Xylo',
  kind: 'app',
  ref: { kind: 'app' },
  ...more,
})

async function renderIcons(...items: AppListingForIcon[]) {
  const host = document.createElement('div')
  const root = createRoot(host)
  await act(async () =>
    root.render(
      items.map((listing, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the tiles never change their order
        <AppIcon key={index} item={listing} />
      )),
    ),
  )
  // Lets the request and its follow-up work finish inside `act`, so that the resulting state is
  // rendered.
  await act(() => vi.advanceTimersByTimeAsync(1))
  return { host, close: () => act(() => root.unmount()) }
}

test('a listing with built-in artwork or an unsupported icon requests nothing', async () => {
  const icon = { url: 'https://icons.example/unasked' }
  const { host, close } = await renderIcons(
    item({ ref: { kind: 'official' }, icon }),
    item({ name: 'Base', id: 'app:airtable', icon }),
    item({ icon: { url: 'https://icons.example/a.svg' } }),
  )
  expect(onFetch).not.toHaveBeenCalled()
  // Only the SVG listing falls back to its initial, X for Xylo. The second listing is named Base,
  // so a B here would mean that its id didn't lead to the artwork.
  expect(host.textContent).toBe('X')
  await close()
})

test('tiles with the same icon URL share one request, and a failed request is only repeated after 30 seconds', async () => {
  const broken = item({ icon: { url: ' https://icons.example/broken ' } })
  const { host, close } = await renderIcons(broken, broken)
  // Two tiles, one call, and the spaces around the URL are trimmed.
  expect(onFetch.mock.calls).toEqual([['https://icons.example/broken']])
  expect(host.textContent).toBe('XX')
  await close()

  // After about 29 seconds the failure is still remembered. The 2 seconds added below pass the
  // limit of 30.
  await vi.advanceTimersByTimeAsync(29000)
  await (await renderIcons(broken)).close()
  expect(onFetch).toHaveBeenCalledTimes(1)
  await vi.advanceTimersByTimeAsync(2000)
  await (await renderIcons(broken)).close()
  expect(onFetch).toHaveBeenCalledTimes(2)
})

test('a plugin from an unofficial source gets no brand artwork, whatever its name', async () => {
  const { host, close } = await renderIcons(item({ name: 'Airtable', origin: 'personal' }))
  // The initial proves that the placeholder was drawn, since brand artwork contains no text.
  expect(host.textContent).toBe('A')
  await close()
})
