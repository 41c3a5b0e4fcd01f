/*
 * Checks how the app shows files of the computer, pages of web servers running there, and the
 * library. The tests pair first, then open an address or tap their way to it, and look either at
 * the app's own page or, through embeddedPage, at the content two frames further in. For web
 * pages, serveAndOpen starts a small server inside the test and opens it in the preview; the
 * request handler decides what is answered, delayed or recorded, and the test closes the server at
 * its end. Several tests break the loading on purpose and check the message as well as the
 * recovery.
 */
import { createServer, type RequestListener, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import type { Page } from '@playwright/test'
import { everywhere } from './everywhere'
import { expect, type Phone, test } from './phone'
import { timeoutFactor } from './timeoutFactor'

/** Returns the content of a web page that the app shows. The page is in a frame of its own inside the app's frame. */
const embeddedPage = (page: Page) => page.frameLocator('iframe').frameLocator('iframe')

/**
 * The path is encoded because it is a single query value: data/tides.csv becomes data%2Ftides.csv.
 */
const fileUrl = (name: string) => `/file?projectId=project-lighthouse&path=${encodeURIComponent(name)}`

everywhere('files open from their folder, and a CSV file is shown as a table', async ({ phone }) => {
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  await phone.tap('Chat options')
  await phone.tap('More')
  await phone.tap('Files')
  await phone.tap('data')
  await phone.tap('tides.csv')
  await phone.sees('Showing 4 of 4 rows')
  // Close returns to the list of folders, so the next folder can be tapped without going through
  // the chat's menu again.
  await phone.tap('Close')
  await phone.tap('site')
  await phone.tap('index.html')
  await phone.sees('Show source')
  // This text follows the table in the Word file.
  await phone.open(fileUrl('papers/handbook.docx'))
  await phone.sees('灯塔值班')
})

test("the user can open a chat's folders, search in files, and jump to the line that was found", async ({
  phone,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  await page.getByRole('button', { name: 'Chat options' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'More' }).click()
  await page.getByRole('button', { name: 'Files', exact: true }).click()
  await page.getByRole('button', { name: 'src', exact: true }).click()
  await expect(page.getByRole('button', { name: 'sensor.ts' })).toBeVisible()

  await page.getByRole('textbox', { name: 'Search files' }).fill('lamp')
  await expect(page.getByRole('button', { name: 'src/lamp.ts', exact: true })).toBeVisible()
  // The search finds files by name, like src/lamp.ts above, and also single lines by their
  // content, like this one.
  await page.getByRole('button', { name: 'lamp.ts, line 10' }).click()
  // Being visible isn't enough here: a line far down in the file counts as visible even when it is
  // scrolled out of sight. Only the viewport check proves the jump.
  await expect(page.getByText('export function tick(lamp').last()).toBeInViewport()
  await page.getByRole('button', { name: 'Close', exact: true }).last().click()
  await page.getByRole('button', { name: 'Clear search' }).click()
  // The src folder was opened before the search and isn't tapped again, so clearing the search
  // must bring the list back with that folder still open.
  await expect(page.getByRole('button', { name: 'sensor.ts' })).toBeVisible()
})

test('CSV, HTML, Word, Excel, PowerPoint and PDF files are shown formatted', async ({ phone }) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open(fileUrl('data/tides.csv'))
  await expect(page.getByRole('columnheader', { name: 'high' })).toBeVisible()
  // Five rows are the header and the four rows of data that the preview counts as "4 of 4".
  await expect(page.getByRole('row')).toHaveCount(5)
  await page.getByRole('button', { name: 'Show source' }).click()
  await expect(page.getByText('2026-01-05,06:12,12:31')).toBeVisible()
  await page.getByRole('button', { name: 'Show preview' }).click()
  await expect(page.getByText('Showing 4 of 4 rows')).toBeVisible()

  await phone.open(fileUrl('site/index.html'))
  // The label changes only if the script of the HTML file runs inside the preview.
  await embeddedPage(page).getByRole('button', { name: 'Light the lamp' }).click()
  await expect(embeddedPage(page).getByRole('button', { name: 'The lamp is lit' })).toBeVisible()

  await phone.open(fileUrl('papers/handbook.docx'))
  await expect(page.getByRole('heading', { name: 'Lighting the lamp' })).toBeVisible()
  await phone.open(fileUrl('papers/lamp-hours.xlsx'))
  await page.getByRole('tab', { name: 'Ships' }).click()
  await expect(page.getByText('Showing 500 of 620 rows')).toBeVisible()
  // With 500 rows, a single column would already make 500 cells. Fewer than 300 means that only a
  // part of the rows is in the document at a time.
  expect(await page.getByRole('cell').count()).toBeLessThan(300)
  await phone.open(fileUrl('papers/new-lens.pptx'))
  await expect(page.getByText('Speaker notes').first()).toBeVisible()
  // Simulates a browser that is a year old and doesn't have this method yet.
  await page.addInitScript('delete Map.prototype.getOrInsertComputed')
  await phone.open(fileUrl('papers/harbour-rules.pdf'))
  await expect(embeddedPage(page).getByRole('img', { name: /Every skipper who ties up here/ })).toBeVisible()
})

test('an HTML preview that failed to load can be loaded again', async ({ phone }) => {
  const { page } = phone
  await phone.wasPaired()
  await page.route('**/api/local-html/**', route => route.abort())
  await phone.open(fileUrl('site/index.html'))
  await phone.sees("Couldn't load preview.")
  // The block must stay until the message has been seen, and must be gone before "Try again",
  // which would otherwise fail as well.
  await page.unrouteAll()
  await phone.tap('Try again')
  await expect(embeddedPage(page).getByRole('button', { name: 'Light the lamp' })).toBeVisible()
})

test("an HTML file in a tab of its own has no access to the app's origin", async ({ phone }) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open(fileUrl('site/index.html'))
  await expect(embeddedPage(page).getByRole('button', { name: 'Light the lamp' })).toBeVisible()
  // The preview's own address is taken from its frame, so that it can be opened without the app
  // around it.
  const address =
    page
      .frames()
      .find(frame => frame.url().includes('/api/'))
      ?.url() ?? ''
  // A tab of the same context shares the cookies and storage of the app's origin. Here no frame of
  // the app surrounds the file, so its separation has to come from the response itself.
  const tab = await page.context().newPage()
  await tab.goto(address)
  await expect(tab.getByRole('button', { name: 'Light the lamp' })).toBeVisible()
  // Browsers report the origin of a page without access to any origin as the text "null".
  expect(await tab.evaluate(() => self.origin)).toBe('null')
})

test('a page of a web server on the computer opens from a chat, and can be loaded again after the server was restarted', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  const thread = await phone.openChat('lamp flicker')
  await phone.say('Start the website, please')
  await page.getByRole('link', { name: 'open it here' }).last().click()
  await expect(embeddedPage(page).getByRole('button', { name: 'Light the lamp' })).toBeVisible()
  // Sends the message from the computer, since the preview covers the chat on the phone. The text
  // also serves as the id of the message and of the command, so each text is used only once.
  // Waiting before and after keeps turns from overlapping and lets the server stop or start before
  // the test goes on.
  const sendMessage = async (text: string) => {
    await desktop.untilIdle(thread)
    const message = { messageId: text, role: 'user', text, attachments: [] }
    await desktop.request('orchestration.dispatchCommand', {
      type: 'thread.turn.start',
      commandId: text,
      threadId: thread,
      message,
    })
    await desktop.untilIdle(thread)
  }
  await sendMessage('Stop the website')
  await page.getByRole('button', { name: 'Refresh' }).click()
  await expect(page.getByRole('alert')).toContainText("Couldn't reach local dev server")
  await sendMessage('Start the website')
  await page.getByRole('button', { name: 'Try again' }).click()
  await expect(embeddedPage(page).getByRole('button', { name: 'Light the lamp' })).toBeVisible()

  // The earlier requests are kept for comparison, because the local page opened above has already
  // asked for sessions. An address that isn't on the computer must show an alert without adding
  // another request. The alert is awaited first, since the lists would be equal anyway before the
  // app has reacted.
  const earlierRequests = await desktop.receivedRequests('POST /api/local-preview/session')
  await phone.open(`/preview?url=${encodeURIComponent('http://example.com/')}`)
  await expect(page.getByRole('alert')).toBeVisible()
  expect(await desktop.receivedRequests('POST /api/local-preview/session')).toEqual(earlierRequests)
})

/** Starts a web server on the computer and opens its page in the app. */
async function serveAndOpen(phone: Phone, onRequest: RequestListener): Promise<Server> {
  const server = createServer(onRequest)
  // Port 0 lets the system pick a free port, so tests can run side by side. The port is known only
  // once the server listens, which is why the address is read after this wait.
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  const { port } = server.address() as AddressInfo
  await phone.wasPaired()
  await phone.open(`/preview?url=${encodeURIComponent(`http://localhost:${port}/`)}`)
  // The address alone doesn't load the page; it has to be confirmed with Open first. Closing the
  // returned server is up to the caller.
  await phone.page.getByRole('button', { name: 'Open', exact: true }).click()
  return server
}

test("a loading indicator is shown until a slow server responds, and the page's login form works", async ({
  phone,
}) => {
  const { page } = phone
  const login = '<form action="/login" method="post"><button>Log in</button></form>'
  // Holds the answer to the page's first request until the test calls it, so the test decides how
  // long the server is slow.
  let build: (() => void) | undefined
  const site = await serveAndOpen(phone, ({ method, url, headers }, response) => {
    // The login answers with a redirect and a cookie. /lamp then shows the lit lamp only if the
    // cookie header is exactly key=7, so the preview must keep the cookie, send it back, and add
    // no others.
    if (method === 'POST')
      return response.writeHead(303, { location: '/lamp', 'set-cookie': 'key=7; HttpOnly' }).end()
    response.setHeader('content-type', 'text/html')
    // HEAD requests are answered at once, so a mere check of the address neither hangs nor sets
    // build. Only a real request for the page does.
    if (method === 'HEAD') response.end()
    else if (url === '/lamp') response.end(headers.cookie === 'key=7' ? 'The lamp is lit.' : login)
    else build = () => response.end(login)
  })
  // The indicator is checked only after the request has arrived and while its answer is held back,
  // so it can't be missed by being too late.
  await expect.poll(() => build).toBeDefined()
  await expect(page.getByRole('progressbar')).toBeVisible()
  build?.()
  await embeddedPage(page).getByRole('button', { name: 'Log in' }).click()
  await expect(embeddedPage(page).getByText('The lamp is lit.')).toBeVisible()
  await expect(page.getByRole('progressbar')).toHaveCount(0)
  site.close()
})

test('a page that is reloaded while the computer is offline says so, and loads when the computer is back', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  const site = await serveAndOpen(phone, (_, response) =>
    response.writeHead(200, { 'content-type': 'text/html' }).end('The lamp is lit.'),
  )
  await expect(embeddedPage(page).getByText('The lamp is lit.')).toBeVisible()
  // Only the connection to the computer is cut. The small web server keeps running, so the page
  // can load again as soon as the connection is back.
  await desktop.goOffline()
  await page.getByRole('button', { name: 'Refresh' }).click()
  await expect(page.getByText(/^This isn’t available offline yet/)).toBeVisible({
    timeout: 20_000 * timeoutFactor,
  })
  // Being offline is told as a plain notice, not as the alert that a stopped web server causes.
  await expect(page.getByRole('alert')).toHaveCount(0)
  await desktop.goOnline()
  // Nothing is tapped after the computer has returned, so the app must load the page by itself.
  await expect(embeddedPage(page).getByText('The lamp is lit.')).toBeVisible()
  site.close()
})

test('images that a page or its scripts add are loaded, and all links and forms work', async ({ phone }) => {
  const { page } = phone
  // Adds addresses in the ways scripts commonly do: as a property, as a URL object, in parsed HTML
  // with src and srcset, as an attribute, and in a style element. The style's text is read back
  // into a visible paragraph, where a changed address would show.
  const drawScript = `document.body.append(Object.assign(new Image(), { src: '/lamp.svg', alt: 'Set' }))
    document.body.append(Object.assign(new Image(), { src: new URL('/lamp.svg', location.href), alt: 'Whole' }))
    const html = '<img alt="Written" src="/lamp.svg"><img alt="Sharp" srcset="/lamp.svg 1x, /lamp.svg 3x">'
    document.body.append(document.createRange().createContextualFragment(html))
    const link = document.createElement('a')
    link.setAttribute('href', '/hall')
    link.append('Hall')
    document.body.append(link)
    const style = document.createElement('style')
    style.append('body { background: url(/wall.svg) }')
    const sampleHtml = '<p>Write <b>' + style.textContent + '</b></p>'
    document.body.append(style, document.createRange().createContextualFragment(sampleHtml))`
  // Each page leads to the next in a different way: a full address that opens a new tab, a script
  // that sets the location, and a button with its own form address. The origin is a parameter
  // because the port is known only at run time.
  const htmlByPath = (origin: string) => ({
    '/': '<body><script type="module" src="/draw.js"></script>',
    '/hall': `<a href="${origin}/stairs" target="_blank">Stairs</a><p>url(/a) onclick="location.href='/b'"</p>`,
    '/stairs': `<button onclick="location.href='/top'">Top</button>`,
    '/top': `<form><button formaction="/roof">Roof</button></form>`,
    '/roof': `<p>The roof</p>`,
  })
  const requestedUrls: string[] = []
  const site = await serveAndOpen(phone, ({ url = '', headers }, response) => {
    requestedUrls.push(url)
    // Paths not listed, such as /wall.svg, get an empty HTML answer. That is enough for the
    // background, of which only the request is checked.
    const [kind, text] =
      url === '/draw.js'
        ? ['text/javascript', drawScript]
        : url === '/lamp.svg'
          ? ['image/svg+xml', '<svg xmlns="http://www.w3.org/2000/svg" width="70" height="70"/>']
          : [
              'text/html',
              Object.entries(htmlByPath(`http://${headers.host}`)).find(([room]) => room === url)?.[1],
            ]
    response.setHeader('content-type', kind!).end(text)
  })
  // An image that failed to load has a natural width of 0, so 70 proves that the drawing itself
  // arrived.
  for (const lamp of ['Set', 'Whole', 'Written', 'Sharp'])
    await expect(embeddedPage(page).getByAltText(lamp)).toHaveJSProperty('naturalWidth', 70)
  await expect.poll(() => requestedUrls).toContain('/wall.svg')
  // URLs in text that is only displayed aren't rewritten.
  await expect(embeddedPage(page).getByText('body { background: url(/wall.svg) }')).toBeVisible()
  await embeddedPage(page).getByText('Hall', { exact: true }).click()
  await expect(embeddedPage(page).getByText(`url(/a) onclick="location.href='/b'"`)).toBeVisible()
  // Each label exists only on the page that the click before it has opened, so one broken link
  // stops the whole chain.
  for (const label of ['Stairs', 'Top', 'Roof'])
    await embeddedPage(page).getByText(label, { exact: true }).click()
  await expect(embeddedPage(page).getByText('The roof')).toBeVisible()
  site.close()
})

test('the whole page can be used while its last image is still loading', async ({ phone }) => {
  const { page } = phone
  const site = await serveAndOpen(phone, ({ url }, response) => {
    // This request is never answered, so the page never finishes loading and the progress bar
    // stays.
    if (url === '/late.png') return
    response.setHeader('content-type', 'text/html')
    response.end(
      '<button style="width:100%;height:300px" onclick="textContent = 1">0</button><img src="/late.png">',
    )
  })
  await expect(embeddedPage(page).getByRole('button', { name: '0' })).toBeVisible()
  const progressBox = (await page.getByRole('progressbar').boundingBox())!
  // Clicks at coordinates, so the topmost element at that point gets the click. The button below
  // is as wide as the page and 300 pixels high; it turns from 0 to 1 only if the bar lets the
  // click through.
  await page.mouse.click(progressBox.x + progressBox.width / 2, progressBox.y + progressBox.height / 2)
  await expect(embeddedPage(page).getByRole('button', { name: '1' })).toBeVisible()
  // The request for the image is still open, and close alone would wait for it.
  site.closeAllConnections()
  site.close()
})

test('if the session of a page has expired, a link loads the page again instead of showing an error', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  const site = await serveAndOpen(phone, (_, response) =>
    response.setHeader('content-type', 'text/html').end('<a href="/next">Next room</a>'),
  )
  const link = embeddedPage(page).getByRole('link', { name: 'Next room' })
  await expect(link).toBeVisible()
  await page.route('**/api/local-preview/*/next', route => route.fulfill({ status: 404 }))
  // Sets the clock 61 minutes ahead, while the route above answers the link with 404 as for a
  // session that is gone.
  await page.clock.setSystemTime(Date.now() + 61 * 60_000)
  await link.click()
  // The first session request came from opening the page. Waiting for the second matters, because
  // the link was already visible before the click and would prove nothing by itself.
  await desktop.untilReceived('POST /api/local-preview/session', 2)
  await expect(link).toBeVisible()
  site.close()
})

test('files in the library can be renamed, moved, deleted and restored', async ({ phone }) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/settings/library')
  const tapFileAction = async (name: string, action: string) => {
    await page.getByRole('button', { name: `Actions for ${name}` }).click()
    // The action may be shown as a button or as a menu item, so both are accepted. The last match
    // is taken in case the page has a button of the same name.
    await page
      .getByRole('button', { name: action, exact: true })
      .or(page.getByRole('menuitem', { name: action, exact: true }))
      .last()
      .click()
  }
  const rename = async (currentName: string, newName: string) => {
    await tapFileAction(currentName, 'Rename')
    // The field must hold the current name before it is filled, otherwise a late default could
    // overwrite the new one.
    await expect(page.getByRole('textbox')).toHaveValue(currentName)
    await page.getByRole('textbox').fill(newName)
    // Searched within the sheet, because the action that opened it is called Rename too.
    await page.getByTestId('text-prompt-sheet').getByRole('button', { name: 'Rename', exact: true }).click()
    await expect(page.getByTestId('text-prompt-sheet')).toBeHidden()
  }
  // The file keeps its extension, so this changes nothing.
  await rename('Night log.md', 'Night log')
  await rename('Night log.md', 'Winter log')
  await expect(page.getByRole('button', { name: 'Winter log.md', exact: true })).toBeVisible()
  await tapFileAction('Winter log.md', 'Move to Harbour')
  await page.getByRole('button', { name: 'Harbour 3' }).click()
  await expect(page.getByRole('button', { name: 'Winter log.md', exact: true })).toBeVisible()
  await tapFileAction('Winter log.md', 'Move to trash')
  await page.getByRole('button', { name: 'Trash', exact: true }).click()
  await tapFileAction('Winter log.md', 'Restore')
  // The file was in Harbour when it was deleted, so Restore must put it back there and not where
  // it was first. Its text must have survived all the steps.
  await page.getByRole('button', { name: 'Harbour 3' }).click()
  await page.getByRole('button', { name: 'Winter log.md', exact: true }).click()
  await expect(page.getByText('fog, horn on')).toBeVisible()
})

test('a URL without a valid file shows a message', async ({ phone }) => {
  await phone.wasPaired()
  // In turn: no path at all, a path given twice, media that is an empty object, and media that is
  // the list [1] together with a line that isn't a number.
  for (const address of ['/file', '/file?path=a&path=b', '/file?media={}', '/file?media=%5B1%5D&line=x']) {
    await phone.open(address)
    await phone.sees("This link doesn't point to a file.")
  }
})
