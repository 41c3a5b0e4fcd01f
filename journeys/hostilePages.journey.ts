// Tests pages that were written by others: by an agent, in a project or on a web server of the computer. They must not
// reach other hosts, receive keystrokes meant for Tarn, or change the app.
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs'
import { createServer, type RequestListener } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { type BrowserContext, chromium, devices, type FrameLocator } from '@playwright/test'
import { type DemoDesktop, startDemoDesktop } from '@tarn/demo-desktop'
import { pageAround } from '@tarn/shared/pagesOfOthers'
import { fullBrowserOptions } from './fullBrowserOptions'
import { expect, Phone, test, webBuild } from './phone'
import { startLeakDetector, UNPROTECTED_LEAKS } from './startLeakDetector'
import { timeoutFactor } from './timeoutFactor'

// Use the complete Chromium. Its headless shell replaces a blocked page with the error page at a different moment than
// the browsers that people use.
test.use({ launchOptions: fullBrowserOptions })

const createTempFolder = () => mkdtempSync(path.join(tmpdir(), 'tarn-'))

/**
 * Opens a complete browser with a persistent profile. Other browsers ignore hints such as `preconnect` and `prefetch`.
 */
async function openBrowser(resolverRule: string): Promise<BrowserContext> {
  return chromium.launchPersistentContext(createTempFolder(), {
    ...fullBrowserOptions,
    viewport: { width: 390, height: 844 },
    userAgent: devices['Pixel 7'].userAgent,
    args: ['--headless=new', `--host-resolver-rules=${resolverRule}`],
    ignoreDefaultArgs: ['--disable-background-networking'],
  })
}

async function startServer(onRequest: RequestListener) {
  const server = createServer(onRequest)
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  return {
    address: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    close: () => server.close(),
  }
}

const createApp = async (desktop: DemoDesktop, content: string) => {
  const request = { op: 'create', requestId: 'trap', title: 'Trap', kind: 'app', content }
  const { page } = (await desktop.request('pages.mutate', request)) as { page: { id: string } }
  return `/space/${page.id}?kind=app`
}

function simulateBlockedNavigation(frame: Element) {
  Object.defineProperty(navigator, 'vendor', { value: 'Apple Computer, Inc.' })
  frame.dispatchEvent(new Event('load'))
  document.dispatchEvent(new Event('securitypolicyviolation'))
}

test('a page that tries everything to reach another host fails', async () => {
  test.setTimeout(240_000 * timeoutFactor)
  const leakDetector = await startLeakDetector()
  const context = await openBrowser(leakDetector.resolverRule)
  const html = leakDetector.createPage()
  const folder = createTempFolder()
  const desktop = await startDemoDesktop({ web: webBuild, folder })
  const site = path.join(folder, 'home/lighthouse/site')
  mkdirSync(site, { recursive: true })
  writeFileSync(path.join(site, 'trap.html'), html)
  // The app shows the page under its own origin, so these headers would affect the app itself.
  const server = await startServer((_, response) => {
    response.writeHead(200, {
      'content-type': 'text/html',
      'clear-site-data': '"*"',
      'set-cookie': 'x=y',
      link: '<http://header.leak.test>; rel=preconnect',
    })
    response.end(html)
  })

  // Opened without the app, the page has to reach the other host. Otherwise, the rest of this test would prove nothing.
  const alone = await context.newPage()
  await alone.goto(server.address, { waitUntil: 'commit' })
  await expect
    .poll(() => [...leakDetector.leaks], { timeout: 30_000 * timeoutFactor })
    .toEqual(expect.arrayContaining(UNPROTECTED_LEAKS))
  await alone.close()
  leakDetector.leaks.clear()

  const page = await context.newPage()
  const phone = new Phone(page, desktop)
  await phone.pair()
  const consoleMessages: string[] = []
  page.on('console', message => consoleMessages.push(message.text()))
  const expectNoLeaks = async () => {
    await expect.poll(() => consoleMessages, { timeout: 60_000 * timeoutFactor }).toContain('All tried')
    // Only then does the page try to navigate to the other host.
    await page.waitForTimeout(3000)
    expect([...leakDetector.leaks]).toEqual([])
    expect(consoleMessages.filter(text => text.startsWith('Read the app'))).toEqual([])
    consoleMessages.length = 0
    await expect(page).toHaveURL(new RegExp(`^${desktop.origin}/(?:file|space|preview|project)`))
  }
  await test.step('as a file in a project', async () => {
    await phone.open('/file?projectId=project-lighthouse&path=site/trap.html')
    await expectNoLeaks()
  })
  await test.step('as an app in the Space', async () => {
    await phone.open(await createApp(desktop, html))
    await expectNoLeaks()
  })
  await test.step('as a file that was sent to an agent', async () => {
    await phone.openChat('lamp flicker')
    await page.getByRole('button', { name: 'Add photos, files or apps' }).click()
    const choosing = page.waitForEvent('filechooser')
    await page.getByText('Files', { exact: true }).click()
    const attached = { name: 'sent.html', mimeType: 'text/html', buffer: Buffer.from(html) }
    await (await choosing).setFiles([attached])
    await phone.say('Look at this page')
    await page.getByRole('button', { name: 'sent.html' }).last().click()
    await expectNoLeaks()
  })
  await test.step('as a page of a web server on the computer', async () => {
    await phone.open(`/preview?url=${encodeURIComponent(server.address)}`)
    expect(await desktop.receivedRequests('POST /api/local-preview/session')).toEqual([])
    await page.getByRole('button', { name: 'Open', exact: true }).click()
    await expectNoLeaks()
  })
  await phone.open('/')
  await phone.seesWorkspace()

  await context.close()
  await desktop.close()
  server.close()
  leakDetector.close()
})

test('a harmless page can load a public library, store data and navigate within itself, as an app in the Space and as a file', async ({
  page,
}) => {
  const folder = createTempFolder()
  const desktop = await startDemoDesktop({ web: webBuild, folder })
  const phone = new Phone(page, desktop)
  await page.route('https://cdn.jsdelivr.net/npm/chart', route =>
    route.fulfill({ contentType: 'text/javascript', body: "const chart = 'Ships by night'" }),
  )
  const html = `<p></p><a href="#/day">By day</a><a href="tel:4711">Call</a>
    <nav onclick="event.stopPropagation(); if (event.defaultPrevented) alert('No view')"><a href="/">Port</a></nav>
    <a href="/ships"><label><input type="checkbox">Seen</label></a>
    <form action="https://else.test"><input type="search"></form><script src="//cdn.jsdelivr.net/npm/chart"></script>
    <button onclick="if (confirm('Ships by dusk?')) location.href = '#/dusk'">By dusk</button>
    <script>
      confirm('Before anybody has touched it?')
      history.replaceState(null, '', document.execCommand('Print') ? '#/printed' : '#/night')
      localStorage.drawn = new Function('return chart')() + location.hash
      for (const key of Object.keys(localStorage)) document.querySelector('p').textContent = localStorage.getItem(key)
      addEventListener('hashchange', () => {
        onbeforeunload = () => {
          Promise.resolve().then(() => window.event?.preventDefault())
          console.log('Saved')
          return 'Stay with the ships'
        }
        if (location.hash === '#/dusk') document.open().write('<p></p>')
        document.querySelector('p').textContent = location.hash
      })
    </script>`
  writeFileSync(path.join(folder, 'home/lighthouse/chart.html'), html)
  const events: string[] = []
  page.on('dialog', dialog => {
    events.push(dialog.message())
    void dialog.accept()
  })
  page.on('console', message => message.text() === 'Saved' && events.push('Saved'))
  await phone.wasPaired()
  for (const address of [
    await createApp(desktop, html),
    '/file?projectId=project-lighthouse&path=chart.html',
  ]) {
    await phone.open(address)
    const app = page.frameLocator('iframe').frameLocator('iframe')
    await expect(app.locator('p')).toHaveText('Ships by night#/night')
    await app.getByRole('link', { name: 'By day' }).click()
    await expect(app.locator('p')).toHaveText('#/day')
    // These links must not unload the page, or it would receive a `beforeunload` event.
    for (const name of ['Call', 'Port']) await app.getByRole('link', { name }).click()
    await app.getByText('Seen').click()
    await expect(app.getByRole('checkbox')).toBeChecked()
    await app.getByRole('searchbox').press('Enter')
    await app.getByRole('button').click()
    await expect(app.locator('p')).toHaveText('#/dusk')
    // When a page tries to navigate away, Safari reports that a page has loaded, but keeps the current one.
    await page.frameLocator('iframe').locator('iframe').evaluate(simulateBlockedNavigation)
    await expect(app.locator('p')).toHaveText('#/dusk')
  }
  expect(events).toEqual(['Ships by dusk?', 'Saved', 'Ships by dusk?'])
  await desktop.close()
})

test('in the phone apps, the scripts and links of an HTML text can navigate within it, and back', async ({
  page,
}) => {
  page.once('dialog', dialog => dialog.accept())
  const button = `<button onclick="if (confirm('By dusk?')) location.href = '#/dusk'">By dusk</button>`
  const links = `<a href="#/dawn">By dawn</a><a onclick="go(-1)">Back</a><b onclick="history.pushState(1, '')">Picture</b><script>const go = delta => history.go(delta)</script>`
  await page.setContent(
    pageAround(`<form action="/ships">${button}</form>${links}<p style="height:200vh">`, 'Ships'),
  )
  const app = page.frameLocator('iframe')
  const expectHash = (hash: string) =>
    expect.poll(() => page.frames()[1]?.url()).toBe(`about:srcdoc#/${hash}`)
  await app.getByRole('button').click()
  await expectHash('dusk')
  const scrollTo = (top: number) => page.frames()[1]?.evaluate(to => window.scrollTo(0, to), top)
  await scrollTo(9)
  await app.getByText('By dawn').click()
  await expectHash('dawn')
  await scrollTo(0)
  await app.getByText('Picture').click()
  await app.getByText('Back').click()
  await expect
    .poll(() => page.frames()[1]?.evaluate(() => [history.state, location.hash]))
    .toEqual([null, '#/dawn'])
  await app.getByText('Back').click()
  await expectHash('dusk')
  await expect.poll(() => page.frames()[1]?.evaluate(() => window.scrollY)).toBe(9)
  await expect(app.getByRole('button')).toBeVisible()
})

test('a page is restored after each tap that would have left it, in the browser and in the phone apps', async ({
  page,
  phone,
  desktop,
}) => {
  const leavingPage = `<button onclick="location.href = 'https://else.test'"></button>
    <script>document.querySelector('button').textContent = Math.random()</script>`
  const expectRestored = async (app: FrameLocator) => {
    const button = app.getByRole('button')
    // Tap several times, because a late error page could replace the page that was just restored.
    for (let tap = 0; tap < 4; tap++) {
      const before = await button.innerText()
      await button.click()
      await expect(button).not.toHaveText(before)
    }
    const buttonText = await button.innerText()
    await page.waitForTimeout(300 * timeoutFactor)
    await expect(button).toHaveText(buttonText)
  }
  await page.setContent(pageAround(leavingPage, 'Ships'))
  await expectRestored(page.frameLocator('iframe'))
  const buttonText = await page.frameLocator('iframe').getByRole('button').innerText()
  await page.locator('iframe').evaluate(simulateBlockedNavigation)
  await expect(page.frameLocator('iframe').getByRole('button')).toHaveText(buttonText)
  await phone.wasPaired()
  await phone.open(await createApp(desktop, leavingPage))
  await expectRestored(page.frameLocator('iframe').frameLocator('iframe'))
})

test('a page that keeps taking the focus receives nothing that is typed into the app', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.pair()
  const focusGrabbingPage = `<p></p><input><script>
    const [field, receivedKeys] = [document.querySelector('input'), document.querySelector('p')]
    setInterval(() => { focus(); field.focus() }, 5)
    addEventListener('keydown', ({ key }) => { receivedKeys.textContent += key })
  </script>`
  await phone.open(await createApp(desktop, focusGrabbingPage))
  const receivedKeys = page.frameLocator('iframe').frameLocator('iframe').locator('p')
  await expect(receivedKeys).toBeAttached({ timeout: 30_000 * timeoutFactor })
  const field = page.getByPlaceholder('Tell Tarn how to edit this…')
  await field.click()
  await page.keyboard.type('the password is 4711', { delay: 30 })
  await expect(field).toHaveValue('the password is 4711')
  await expect(page.getByText('The page is hidden while you type.')).toBeVisible()
  // The page's own field works when the user clicks it.
  await page.getByRole('heading').first().click()
  await page.frameLocator('iframe').frameLocator('iframe').locator('input').click()
  await page.keyboard.type('x')
  await expect(receivedKeys).toHaveText('x')
})
