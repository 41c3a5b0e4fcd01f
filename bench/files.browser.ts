// Large folders, long files, a full library and a page of a development server, in a browser slowed like a phone.
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { type Browser, chromium, type Page } from '@playwright/test'
import { type DemoDesktop, startDemoDesktop } from '@tarn/demo-desktop'
import { sunsetPicture } from '../packages/demo-desktop/src/samples/pictures.ts'
import { findBrowser } from '../scripts/browser.ts'
import { buildWeb } from '../scripts/webBuild.ts'
import { report } from './report.ts'
import { unwatchedPhone } from './unwatchedPhone.ts'

const SLOWDOWN = 6
const ROUNDS = 7
const ENTRIES = 5000
const LIBRARY = 2000
const PROJECT = 'projectId=project-lighthouse'

function fill(folder: string): void {
  const project = path.join(folder, 'home/lighthouse')
  const line = (index: number) => `line ${index} of the log of the lamp\n`
  const text = (length: number) => {
    let whole = ''
    for (let index = 1; whole.length < length; index++) whole += line(index)
    return whole
  }
  mkdirSync(path.join(project, 'many'), { recursive: true })
  for (let index = 0; index < ENTRIES; index++) writeFileSync(path.join(project, `many/${index}.txt`), '')
  writeFileSync(path.join(project, 'short.txt'), text(1000))
  writeFileSync(path.join(project, 'long.txt'), text(1_000_000))
  const library = path.join(folder, 'home/Library')
  mkdirSync(library, { recursive: true })
  const picture = sunsetPicture()
  for (let index = 0; index < LIBRARY; index++) writeFileSync(path.join(library, `${index}.png`), picture)
}

async function slowPhone(browser: Browser, desktop: DemoDesktop): Promise<Page> {
  const page = await (await browser.newContext({ viewport: { width: 390, height: 844 } })).newPage()
  await page.goto(await desktop.newPairingLink())
  await page.waitForURL(`${desktop.origin}/`)
  const session = await page.context().newCDPSession(page)
  await session.send('Emulation.setCPUThrottlingRate', { rate: SLOWDOWN })
  return page
}

async function folders(page: Page, desktop: DemoDesktop): Promise<boolean> {
  await page.goto(`${desktop.origin}/files?${PROJECT}`)
  const many = page.getByRole('button', { name: 'many', exact: true })
  const frames: number[] = []
  await many.waitFor()
  await page.waitForLoadState('networkidle')
  await page.waitForTimeout(2000)
  for (let round = 0; round < ROUNDS; round++) {
    frames.push(
      await many.evaluate(async button => {
        button.dispatchEvent(new MouseEvent('click', { bubbles: true }))
        for (let frame = 1; ; frame++) {
          await new Promise(requestAnimationFrame)
          if (document.querySelector('[aria-label="0.txt"]')) return frame
        }
      }),
    )
    const rows = await page.locator('[aria-label$=".txt"]').count()
    if (round === 0 && !report(`rows there of ${ENTRIES}`, [rows], 80)) return false
    await many.click()
    await page.locator('[aria-label="0.txt"]').waitFor({ state: 'detached' })
  }
  return report('frames until a folder that was read ahead is open', frames, 1)
}

async function texts(desktop: DemoDesktop): Promise<boolean> {
  const phone = await unwatchedPhone(await desktop.newPairingLink())
  const ratios: number[] = []
  const open = async (name: string) => {
    await phone.goto(`${desktop.origin}/files?${PROJECT}`)
    await phone.see('many')
    await wait(1500)
    return phone.opening(`/file?${PROJECT}&path=${name}`, 'line 3 of the log')
  }
  await open('short.txt')
  for (let round = 0; round < ROUNDS; round++)
    ratios.push((await open('long.txt')) / (await open('short.txt')))
  await phone.close()
  return report('first lines of a file of 1 MB, against one of 1 KB', ratios, 1.5)
}

async function library(page: Page, desktop: DemoDesktop): Promise<boolean> {
  await desktop.ask('library.sync')
  const count = async (tag: string) => (await desktop.received(tag)).length
  const [lists, pictures] = [await count('library.list'), await count('GET /api/local-image')]
  await page.goto(`${desktop.origin}/settings/library`)
  await page.getByRole('img', { name: '.png' }).first().waitFor()
  await page.waitForLoadState('networkidle')
  await page.waitForTimeout(2000)
  return [
    report(`listings for ${LIBRARY} files`, [(await count('library.list')) - lists], 1),
    report('thumbnails that were fetched', [(await count('GET /api/local-image')) - pictures], 40),
  ].every(Boolean)
}

/** The page of a small app as development servers send it: a few modules, and something to draw. */
async function devPage(desktop: DemoDesktop): Promise<boolean> {
  let seen = () => {}
  const server = createServer((request, response) => {
    const name = request.url ?? ''
    if (name.startsWith('/seen')) seen()
    const isScript = name.endsWith('.js')
    response.writeHead(200, { 'content-type': isScript ? 'text/javascript' : 'text/html' })
    const next = Number(/(\d+)\.js/.exec(name)?.[1] ?? 0) + 1
    const module = next < 12 ? `import '/${next}.js'\n${'// a comment\n'.repeat(4000)}` : ''
    const draw = `document.body.append('The app')
      requestAnimationFrame(() => requestAnimationFrame(() => fetch('/seen')))`
    response.end(
      isScript
        ? module + (next === 2 ? draw : '')
        : '<!doctype html><body><script type="module" src="/1.js"></script>',
    )
  })
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`
  const timed = async (go: () => Promise<unknown>) => {
    const sight = new Promise<void>(resolve => {
      seen = resolve
    })
    const start = performance.now()
    await go()
    await sight
    return performance.now() - start
  }
  // The agent takes up what is said to it, and so names the page in its answer.
  const threadId = 'thread-eggs'
  const id = crypto.randomUUID()
  await desktop.ask('orchestration.dispatchCommand', {
    type: 'thread.turn.start',
    commandId: id,
    threadId,
    message: { messageId: id, role: 'user', text: `See [the page](${address})`, attachments: [] },
    createdAt: new Date().toISOString(),
  })
  const phone = await unwatchedPhone(await desktop.newPairingLink())
  const ratios: number[] = []
  for (let round = 0; round <= ROUNDS; round++) {
    await phone.goto(`${desktop.origin}/project/project-home/session/${threadId}`)
    await phone.see('You said: “See')
    await wait(2500)
    const shown = await timed(() => phone.tapLink('the page'))
    await phone.goto('about:blank')
    await wait(500)
    const opened = await timed(() => phone.goto(address))
    // The first round loads the screen itself.
    if (round > 0) ratios.push(shown / opened)
  }
  await phone.close()
  server.close()
  server.closeAllConnections()
  return report('a page of a development server, against opening it directly', ratios, 1.3)
}

export default async function measureFiles(): Promise<boolean> {
  const web = await buildWeb()
  const folder = mkdtempSync(path.join(tmpdir(), 'tarn-'))
  const browser = await chromium.launch({ executablePath: (await findBrowser()) ?? undefined })
  // The samples come first: a folder that is there already is taken for the user's own.
  await (await startDemoDesktop({ folder })).close()
  fill(folder)
  const desktop = await startDemoDesktop({ web, folder })
  const page = await slowPhone(browser, desktop)
  const held: boolean[] = []
  for (const measure of [folders, library]) held.push(await measure(page, desktop))
  await browser.close()
  for (const measure of [texts, devPage]) held.push(await measure(desktop))
  await desktop.close()
  rmSync(folder, { recursive: true, force: true })
  return held.every(Boolean)
}
