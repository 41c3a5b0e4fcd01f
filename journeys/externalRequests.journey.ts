// What a reply says may name any address: its host hears nothing of it until the user asks.
import { createServer, type IncomingHttpHeaders } from 'node:http'
import type { AddressInfo } from 'node:net'
import { createSunsetPng } from '../packages/demo-desktop/src/samples/pictures.ts'
import { expect, test } from './phone'

interface ReceivedRequest {
  path: string
  headers: IncomingHttpHeaders
}

async function startExternalServer() {
  const heard: ReceivedRequest[] = []
  const server = createServer(({ url = '', headers }, response) => {
    heard.push({ path: url, headers })
    response.writeHead(200, { 'content-type': 'image/png', 'x-frame-options': 'deny' }).end(createSunsetPng())
  })
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  // An address of this machine by its number would be a preview of the computer.
  const host = `pictures.localhost:${(server.address() as AddressInfo).port}`
  return { host, heard, close: () => server.close() }
}

/** How a reply of the demo desktop begins; ours takes its place on the way. */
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

test('no host hears of a reply that names it, until a picture is tapped', async ({ phone, page }) => {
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
  expect(externalServer.heard).toEqual([])

  // The page itself holds it too, whatever is drawn into it.
  await page.evaluate(host => {
    new Image().src = `http://${host}/script`
    document.body.style.backgroundImage = `url(http://${host}/css)`
  }, externalServer.host)
  const link = page.getByRole('link', { name: 'The page' })
  await expect(link).toHaveAttribute('href', `http://${externalServer.host}/page?secret=8`)
  await page.waitForTimeout(300)
  expect(externalServer.heard).toEqual([])

  await page.getByText(`Tap to load from ${externalServer.host}`).click()
  const picture = page.frameLocator('iframe').locator('img')
  await expect.poll(() => picture.evaluate(img => (img as HTMLImageElement).naturalWidth)).toBe(720)
  expect(externalServer.heard.map(({ path }) => path)).toEqual(['/picture?secret=1'])
  expect(externalServer.heard[0]?.headers.referer).toBeUndefined()

  const opening = page.context().waitForEvent('page')
  await link.click()
  expect((await opening).url()).toBe(`http://${externalServer.host}/page?secret=8`)
  expect(page.context().pages()).toHaveLength(2)
  // The page has an icon, too, and whoever asks for that says where it stands.
  const findPageRequest = () => externalServer.heard.find(({ path }) => path === '/page?secret=8')
  await expect.poll(findPageRequest).toBeDefined()
  expect(findPageRequest()?.headers.referer).toBeUndefined()

  // Whoever wants to see it large sees it there, too.
  await page.getByRole('button', { name: 'Sunset' }).click()
  const large = page.getByRole('img', { name: 'Sunset' }).frameLocator('iframe').locator('img')
  await expect(large).toHaveJSProperty('naturalWidth', 720)
  const pictures = externalServer.heard.filter(({ path }) => path === '/picture?secret=1')
  expect(pictures.some(({ headers }) => headers.referer)).toBe(false)
  externalServer.close()
})
