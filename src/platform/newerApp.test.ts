// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest'
import { isNewerAppAvailable } from './newerApp'

const pageWith = (...scripts: string[]) =>
  `<!doctype html><body>${scripts.map(src => `<script src="${src}" defer></script>`).join('')}</body>`

const runtime = '/_expo/static/js/web/runtime-a9fc.js'
const start = '/_expo/static/js/web/start-1cef.js'
/** A script that the open page loads when a video is opened. */
const player = '/_expo/static/js/web/MediaPlayer-d0a4.js'

// The open page has all three scripts. In the first case, start-7444 isn't among them, so the
// served page is newer although the runtime is the same. In the second, the missing player doesn't
// matter, since only served scripts are looked up. In the third, `/login.js` isn't under
// `/_expo/static/js/`, so nothing is compared.
test.each([
  ['a page that shares only some scripts is newer', [runtime, '/_expo/static/js/web/start-7444.js'], true],
  ["a page without the open page's later scripts isn't newer", [runtime, start], false],
  ["another program's page isn't newer", ['/login.js'], false],
])('%s', async (_, servedScripts, isNewer) => {
  vi.stubGlobal('fetch', async () => new Response(pageWith(...servedScripts)))
  const openPage = new DOMParser().parseFromString(pageWith(runtime, start, player), 'text/html')
  vi.spyOn(document, 'scripts', 'get').mockReturnValue(openPage.scripts)
  expect(await isNewerAppAvailable()).toBe(isNewer)
})
