// A reply can contain any URL. The app must not send a request to that server until the user asks for it.
import { createServer, type IncomingHttpHeaders } from 'node:http'
import type { AddressInfo } from 'node:net'
import { createSunsetPng } from '../packages/demo-desktop/src/samples/sunsetPng.ts'
import { expect, test } from './phone'

interface ReceivedRequest {
  path: string
  headers: IncomingHttpHeaders
}

async function startExternalServer() {
  const receivedRequests: ReceivedRequest[] = []
  const server = createServer(({ url = '', headers }, response) => {
    receivedRequests.push({ path: url, headers })
    response.writeHead(200, { 'content-type': 'image/png', 'x-frame-options': 'deny' }).end(createSunsetPng())
  })
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  // The app treats links to `127.0.0.1` as previews of a server on the computer, so use a host name.
  const host = `pictures.localhost:${(server.address() as AddressInfo).port}`
  return { host, receivedRequests, close: () => server.close() }
}

/**
 * Start of an existing reply in the demo desktop. The test replaces this text with its own reply before it reaches the
 * app.
 */
const ORIGINAL_REPLY = 'The dimmer read the clock in UTC and'

const createReply = (host: string) => `Read this.

![Sunset](http://${host}/picture?secret=1)

A ![word](http://${host}/word?secret=2) and <img src="http://${host}/html?secret=3"> in a line.

| Cell |  |
|---|---|
| ![cell](http://${host}/cell?secret=4) | $\\color{url(http://${host}/colour?secret=5)}{x}$ |

$$
\\mmlToken{mi}[style="background: url(http://${host}/style?secret=6)"]{x}
$$

$$
\\mmlToken{mglyph}[src="http://${host}/glyph?secret=7"]{}
$$

[The page](http://${host}/page?secret=8)

`

test('a server that is named in a reply receives no request until the user taps the image', async ({
  phone,
  page,
}) => {
  const externalServer = await startExternalServer()
  const reply = JSON.stringify(createReply(externalServer.host)).slice(1, -1)
  await page.routeWebSocket(/\/ws\?/, socket => {
    const server = socket.connectToServer()
    server.onMessage(message => socket.send(String(message).replaceAll(ORIGINAL_REPLY, reply)))
  })
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  await expect(page.getByText('Read this.')).toBeVisible()
  await expect(page.getByText(`Tap to load from ${externalServer.host}`)).toBeVisible()
  await page.waitForLoadState('networkidle')
  await page.waitForTimeout(500)
  expect(externalServer.receivedRequests).toEqual([])

  // Even if a reply could insert a script or a style, the page's content security policy would block its requests to
  // other servers.
  await page.evaluate(host => {
    new Image().src = `http://${host}/script`
    document.body.style.backgroundImage = `url(http://${host}/css)`
  }, externalServer.host)
  const link = page.getByRole('link', { name: 'The page' })
  await expect(link).toHaveAttribute('href', `http://${externalServer.host}/page?secret=8`)
  await page.waitForTimeout(300)
  expect(externalServer.receivedRequests).toEqual([])

  await page.getByText(`Tap to load from ${externalServer.host}`).click()
  const picture = page.frameLocator('iframe').locator('img')
  await expect.poll(() => picture.evaluate(img => (img as HTMLImageElement).naturalWidth)).toBe(720)
  expect(externalServer.receivedRequests.map(({ path }) => path)).toEqual(['/picture?secret=1'])
  expect(externalServer.receivedRequests[0]?.headers.referer).toBeUndefined()

  const opening = page.context().waitForEvent('page')
  await link.click()
  expect((await opening).url()).toBe(`http://${externalServer.host}/page?secret=8`)
  expect(page.context().pages()).toHaveLength(2)
  // The browser also requests an icon for the page, and that request does have a referrer. So check only the page
  // itself.
  const findPageRequest = () => externalServer.receivedRequests.find(({ path }) => path === '/page?secret=8')
  await expect.poll(findPageRequest).toBeDefined()
  expect(findPageRequest()?.headers.referer).toBeUndefined()

  // The image also loads in the image viewer.
  await page.getByRole('button', { name: 'Sunset' }).click()
  const large = page.getByRole('img', { name: 'Sunset' }).frameLocator('iframe').locator('img')
  await expect(large).toHaveJSProperty('naturalWidth', 720)
  const pictures = externalServer.receivedRequests.filter(({ path }) => path === '/picture?secret=1')
  expect(pictures.some(({ headers }) => headers.referer)).toBe(false)
  externalServer.close()
})
