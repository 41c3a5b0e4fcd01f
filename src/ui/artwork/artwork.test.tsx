// @vitest-environment happy-dom
import { renderToStaticMarkup } from 'react-dom/server'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import * as browserDownload from '@/platform/iconDownload'
import * as phoneDownload from '@/platform/iconDownload.ts'
import { KNOWN_BRAND_ARTWORK, readableBrandColor, resolveBrandArtwork } from './brandLogos'
import { drawableSvg, PROVIDER_SVGS, ProviderLogo } from './ProviderLogo'
import { isUnsupportedIconUri, probeRemoteIcon } from './renderableIconSource'
import { TarnMark } from './TarnMark'

const brand = (key: string) => KNOWN_BRAND_ARTWORK.get(key)

// A brand may be a single word of the name or stand at its start or end, but `xairtabley` has
// letters on both sides and doesn't match. In the row with `Vercel`, the exact match of the later
// name wins over the partial match of the earlier one. `constructor` and `toString` are inherited
// by plain objects, so a careless lookup would find something for them.
test.each([
  [['Airtable'], 'airtable'],
  [['My Airtable base'], 'airtable'],
  [['airtableprod'], 'airtable'],
  [['prodairtable'], 'airtable'],
  [['tarn-image-gen@marketplace'], 'tarnimagegen'],
  [['tarnnanobanana2x'], 'tarnnanobanana2'],
  [['myairtable', 'Vercel'], 'vercel'],
  [['Plug', 'app:airtable', 'airtable'], 'airtable'],
  [[null, '', '高德地图'], undefined],
  [['xairtabley'], undefined],
  [['constructor', 'toString'], undefined],
])('the names %j resolve to the artwork of %s', (names, key) => {
  // `toBe` compares identity, so the result must be the very object stored in the map.
  expect(resolveBrandArtwork(names)).toBe(key && brand(key))
})

// The limit for greys lies between #454545 and #464646. A color that passes is returned as it was
// written, so `0000ff` gets no # added.
test.each([
  ['#18BFFF', true],
  ['0000ff', true],
  ['#464646', true],
  ['#454545', false],
  ['#000080', false],
  ['#fff', false],
  ['red', false],
])('color %s is visible on every background: %s', (color, readable) => {
  expect(readableBrandColor(color)).toBe(readable ? color : undefined)
})

// Without chroma, the linear value is the cube of the lightness: 0.7 gives 0.343, which sRGB
// encodes as 158, or 9e. The alpha value is dropped. A chroma of 0.4 at hue 150 lies outside sRGB,
// so red and blue end at 00. The form with commas isn't valid CSS and stays unchanged.
test.each([
  ['oklch(0.7 0 0)', '#9e9e9e'],
  ['oklch(70% 0 0 / 0.5)', '#9e9e9e'],
  ['oklch(1 0 0)', '#ffffff'],
  ['OKLCH(0.65 0.2 30DEG)', '#f0503d'],
  ['oklch(0.6 0.15 250)', '#2784d5'],
  ['oklch(0.7 0.4 150)', '#00d600'],
  ['oklch(0.7, 0, 0)', 'oklch(0.7, 0, 0)'],
])('%s in an SVG is converted to %s', (original, converted) => {
  expect(drawableSvg(`<path fill="${original}"/>`)).toBe(`<path fill="${converted}"/>`)
})

test('each rendered logo refers to its own gradients and masks', () => {
  for (const harness of ['omp', 'antigravity']) {
    const host = document.createElement('div')
    host.innerHTML = renderToStaticMarkup(
      <>
        <ProviderLogo harness={harness} />
        <ProviderLogo harness={harness} />
      </>,
    )
    const ids = [...host.querySelectorAll('[id]')].map(({ id }) => id)
    // Both copies of the logo are in one document, so a shared id would make the set smaller.
    expect(new Set(ids).size).toBe(ids.length)
    const referred = [...host.innerHTML.matchAll(/url\(#([^)]+)\)/g)].map(([, id]) => id)
    // Comparing sorted lists also catches a reference whose prefix differs from that of its id.
    expect(referred.toSorted()).toEqual(ids.toSorted())
  }
})

test('only monochrome logos are tinted, and an unknown agent has no logo', () => {
  const draw = (harness: string) => renderToStaticMarkup(<ProviderLogo harness={harness} color="#123456" />)
  for (const harness of Object.keys(PROVIDER_SVGS)) expect(draw(harness)).toContain('<svg')
  expect(draw('codex')).toContain('#123456')
  expect(draw('claude')).not.toContain('#123456')
  expect(draw('tarn')).toContain('#d63d2b')
  // `getLogo` checks `Object.hasOwn`, otherwise `constructor` would find an inherited function.
  for (const harness of ['', 'constructor']) expect(draw(harness)).toBe('')
})

test('a logo in a single color has no folds', () => {
  expect(renderToStaticMarkup(<TarnMark color="#000000" />).match(/<path/g)).toHaveLength(1)
  // One path for the blades and four for the folds.
  expect(renderToStaticMarkup(<TarnMark />).match(/<path/g)).toHaveLength(5)
})

// These hooks also apply to the tests above, because they are registered for the whole file.
beforeEach(() => vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const PNG = new Uint8Array([0x89, 0x50, 0x4e, 0x47, 1, 2, 3])

// The first HTML row starts with whitespace and claims to be a PNG, so the body has to be
// examined. The SVG row is the reverse: its bytes pass in other rows, and the declared type alone
// rules it out.
test.each([
  ['an image', PNG, { 'content-type': 'image/png' }, 200, true],
  ['an image without a content type', PNG, {}, 200, true],
  ['an HTML page declared as an image', '  \n<!DOCTYPE html>', { 'content-type': 'image/png' }, 200, false],
  ['an HTML page', '<html>', { 'content-type': 'text/html' }, 200, false],
  ['an SVG', PNG, { 'content-type': 'image/svg+xml' }, 200, false],
  ['an empty response', '', { 'content-type': 'image/png' }, 200, false],
  ['an image with status 403', PNG, { 'content-type': 'image/png' }, 403, false],
])('checks whether %s can be used as an icon', async (_, body, headers, status, drawable) => {
  vi.stubGlobal('fetch', async () => {
    const response = new Response(body, { status })
    // A `Response` made from a string sets a text content type by itself, which would spoil the
    // rows that declare none or another.
    response.headers.delete('content-type')
    for (const [name, value] of Object.entries(headers)) response.headers.set(name, value)
    return response
  })
  // The browser's policy allows data URLs, but no images from other servers.
  const copy = 'data:application/octet-stream;base64,iVBORwECAw=='
  expect(await probeRemoteIcon({ uri: 'https://icons.example/a' })).toBe(drawable ? copy : null)
})

test.each([
  ['phones only download its beginning', phoneDownload, 300, 'https://icons.example/endless'],
  ['browsers stop at a limit and show nothing', browserDownload, 600_000, null],
])('of an endless image, %s', async (_, download, maxBytes, shownUri) => {
  // `doMock` only affects later imports, so the module is loaded anew below to pick up the
  // download variant of this row.
  vi.resetModules()
  vi.doMock('@/platform/iconDownload', () => download)
  const { probeRemoteIcon } = await import('./renderableIconSource')
  let sentBytes = 0
  const endless = new ReadableStream({
    // The stream asks for a chunk only when there is room for one, so `sentBytes` shows roughly
    // how much was read.
    pull(controller) {
      sentBytes += PNG.length
      controller.enqueue(PNG)
    },
  })
  vi.stubGlobal('fetch', async () => new Response(endless, { headers: { 'content-type': 'image/png' } }))
  expect(await probeRemoteIcon({ uri: 'https://icons.example/endless' })).toBe(shownUri)
  // Chunks have 7 bytes, so the phone variant may take at most 42 of them, or 294 bytes.
  expect(sentBytes).toBeLessThan(maxBytes)
})

test("a server that doesn't respond within four seconds counts as failed", async () => {
  // This request settles only when its signal is aborted, so getting an answer at all depends on
  // the timeout.
  vi.stubGlobal(
    'fetch',
    (_: string, { signal }: RequestInit) =>
      new Promise((_, reject) => signal?.addEventListener('abort', () => reject(signal.reason))),
  )
  // Not awaited yet, because the fake clock must first be advanced.
  const answer = probeRemoteIcon({ uri: 'https://icons.example/slow' })
  await vi.advanceTimersByTimeAsync(4000)
  expect(await answer).toBeNull()
})

// The end of the path decides, whatever its case and query: `x.SVG?v=2` is refused, but
// `x.svg.png` is not.
test.each([
  ['https://a.example/x.svg', true],
  ['https://a.example/x.SVG?v=2', true],
  ['data:image/svg+xml;base64,AAAA', true],
  [' ', true],
  ['https://a.example/x.svg.png', false],
  ['data:image/png;base64,AAAA', false],
])('%j is rejected without a request: %s', (uri, refused) => {
  expect(isUnsupportedIconUri(uri)).toBe(refused)
})
