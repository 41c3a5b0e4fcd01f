// Benchmarks large folders, long files, a library with many files and the page of a development server, in a browser
// with a CPU as slow as a phone's.
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { type Browser, chromium, type Page } from '@playwright/test'
import { type DemoDesktop, startDemoDesktop } from '@tarn/demo-desktop'
import { createSunsetPng } from '../packages/demo-desktop/src/samples/sunsetPng.ts'
import { findBrowser } from '../scripts/findBrowser.ts'
import { buildWeb } from '../scripts/webBuild.ts'
import { reportMedian } from './reportMedian.ts'
import { openUninstrumentedPhone } from './uninstrumentedPhone.ts'

const CPU_SLOWDOWN = 6
const ROUNDS = 7
const FOLDER_ENTRIES = 5000
const LIBRARY_FILES = 2000
const PROJECT_QUERY = 'projectId=project-lighthouse'

/**
 * Writes a folder with thousands of empty files, a short and a long text, and a library of
 * pictures that all have the same bytes.
 */
function createFiles(folder: string): void {
  const project = path.join(folder, 'home/lighthouse')
  const line = (index: number) => `line ${index} of the log of the lamp\n`
  const text = (length: number) => {
    let content = ''
    for (let index = 1; content.length < length; index++) content += line(index)
    return content
  }
  mkdirSync(path.join(project, 'many'), { recursive: true })
  for (let index = 0; index < FOLDER_ENTRIES; index++)
    writeFileSync(path.join(project, `many/${index}.txt`), '')
  writeFileSync(path.join(project, 'short.txt'), text(1000))
  writeFileSync(path.join(project, 'long.txt'), text(1_000_000))
  const library = path.join(folder, 'home/Library')
  mkdirSync(library, { recursive: true })
  const picture = createSunsetPng()
  for (let index = 0; index < LIBRARY_FILES; index++)
    writeFileSync(path.join(library, `${index}.png`), picture)
}

/**
 * Slows the CPU down only after the app has opened, so pairing runs at full speed and everything
 * measured on the returned page runs slowly.
 */
async function openSlowPhone(browser: Browser, desktop: DemoDesktop): Promise<Page> {
  const page = await (await browser.newContext({ viewport: { width: 390, height: 844 } })).newPage()
  await page.goto(await desktop.newPairingLink())
  await page.waitForURL(`${desktop.origin}/`)
  const session = await page.context().newCDPSession(page)
  await session.send('Emulation.setCPUThrottlingRate', { rate: CPU_SLOWDOWN })
  return page
}

/**
 * Each round opens the folder, counts the frames until its first file is there, and closes it
 * again.
 */
async function measureFolder(page: Page, desktop: DemoDesktop): Promise<boolean> {
  await page.goto(`${desktop.origin}/files?${PROJECT_QUERY}`)
  const folderButton = page.getByRole('button', { name: 'many', exact: true })
  const frames: number[] = []
  await folderButton.waitFor()
  // Gives the app time to read the folder ahead. A click before that would also measure the
  // request for its entries.
  await page.waitForLoadState('networkidle')
  await page.waitForTimeout(2000)
  for (let round = 0; round < ROUNDS; round++) {
    // The click and the counting happen in one call inside the page. Otherwise the round trips
    // between Playwright and the browser would count as frames.
    frames.push(
      await folderButton.evaluate(async button => {
        button.dispatchEvent(new MouseEvent('click', { bubbles: true }))
        // The result is 1 if the row is already in the document at the first animation frame after
        // the click.
        for (let frame = 1; ; frame++) {
          await new Promise(requestAnimationFrame)
          if (document.querySelector('[aria-label="0.txt"]')) return frame
        }
      }),
    )
    // Counts the rows in the document, not the files in the folder. A list that rendered all 5000
    // entries would exceed the limit of 80, and the other rounds would be skipped.
    const rows = await page.locator('[aria-label$=".txt"]').count()
    if (round === 0 && !reportMedian(`rows there of ${FOLDER_ENTRIES}`, [rows], 80)) return false
    await folderButton.click()
    // The next round looks for the same row, so it must be gone first. Otherwise that round would
    // end at its first frame.
    await page.locator('[aria-label="0.txt"]').waitFor({ state: 'detached' })
  }
  return reportMedian('frames until a folder that was read ahead is open', frames, 1)
}

async function measureTextFiles(desktop: DemoDesktop): Promise<boolean> {
  const phone = await openUninstrumentedPhone(await desktop.newPairingLink())
  const ratios: number[] = []
  // Starts from the list of files each time, so that both files are opened from the same screen.
  const open = async (name: string) => {
    await phone.goto(`${desktop.origin}/files?${PROJECT_QUERY}`)
    await phone.waitForText('many')
    await wait(1500)
    return phone.openingTime(`/file?${PROJECT_QUERY}&path=${name}`, 'line 3 of the log')
  }
  // The time of this first opening is dropped, because it may include work that later openings
  // don't repeat.
  await open('short.txt')
  // Both files are opened in every round, and only their ratio is kept. With 300 ms for the long
  // file and 200 ms for the short one, it is 1.5, so the speed of the machine largely cancels out.
  for (let round = 0; round < ROUNDS; round++)
    ratios.push((await open('long.txt')) / (await open('short.txt')))
  await phone.close()
  return reportMedian('first lines of a file of 1 MB, against one of 1 KB', ratios, 1.5)
}

async function measureLibrary(page: Page, desktop: DemoDesktop): Promise<boolean> {
  // Comes before the first counts, so that requests made by then aren't attributed to the page.
  await desktop.request('library.sync')
  const countRequests = async (tag: string) => (await desktop.receivedRequests(tag)).length
  // The desktop's counts also include earlier requests. These starting values are subtracted at
  // the end, which leaves what opening the page caused.
  const [lists, pictures] = [await countRequests('library.list'), await countRequests('GET /api/local-image')]
  await page.goto(`${desktop.origin}/settings/library`)
  await page.getByRole('img', { name: '.png' }).first().waitFor()
  await page.waitForLoadState('networkidle')
  await page.waitForTimeout(2000)
  return [
    reportMedian(`listings for ${LIBRARY_FILES} files`, [(await countRequests('library.list')) - lists], 1),
    reportMedian(
      'thumbnails that were fetched',
      [(await countRequests('GET /api/local-image')) - pictures],
      40,
    ),
  ].every(Boolean)
}

/**
 * The page of a small app, as development servers send it: a chain of modules, each of which imports the next one, and
 * a text that one of them shows.
 */
async function measureDevServerPage(desktop: DemoDesktop): Promise<boolean> {
  // Does nothing until `timeUntilSeen` replaces it with the function that ends the current wait.
  let onPageSeen = () => {}
  const server = createServer((request, response) => {
    const name = request.url ?? ''
    if (name.startsWith('/seen')) onPageSeen()
    const isScript = name.endsWith('.js')
    response.writeHead(200, { 'content-type': isScript ? 'text/javascript' : 'text/html' })
    // The address `/` has no number and gives 1, `/1.js` gives 2, and `/11.js` gives 12, which
    // ends the chain: that module is empty. The ten modules before it each carry about 52,000
    // characters of comments.
    const next = Number(/(\d+)\.js/.exec(name)?.[1] ?? 0) + 1
    const module = next < 12 ? `import '/${next}.js'\n${'// a comment\n'.repeat(4000)}` : ''
    // The second animation frame comes after the frame with the text was drawn, so the request to
    // `/seen` isn't sent before the text could be seen.
    const draw = `document.body.append('The app')
      requestAnimationFrame(() => requestAnimationFrame(() => fetch('/seen')))`
    // Only `/1.js` draws the text. A module runs after those it imports, so the text appears once
    // the whole chain has loaded.
    response.end(
      isScript
        ? module + (next === 2 ? draw : '')
        : '<!doctype html><body><script type="module" src="/1.js"></script>',
    )
  })
  // Port 0 lets the system choose a free port, which can only be read once the server listens.
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`
  const timeUntilSeen = async (openPage: () => Promise<unknown>) => {
    // The wait is set up before the page is opened, so that even a very early request to `/seen`
    // ends it.
    const whenSeen = new Promise<void>(resolve => {
      onPageSeen = resolve
    })
    const start = performance.now()
    await openPage()
    await whenSeen
    return performance.now() - start
  }
  // The demo agent repeats the user's message, so its reply contains a link to the page.
  const threadId = 'thread-eggs'
  const id = crypto.randomUUID()
  await desktop.request('orchestration.dispatchCommand', {
    type: 'thread.turn.start',
    commandId: id,
    threadId,
    message: { messageId: id, role: 'user', text: `See [the page](${address})`, attachments: [] },
    createdAt: new Date().toISOString(),
  })
  const phone = await openUninstrumentedPhone(await desktop.newPairingLink())
  const ratios: number[] = []
  // Runs one round more than `ROUNDS`, because the first one isn't kept: eight rounds give seven
  // ratios.
  for (let round = 0; round <= ROUNDS; round++) {
    await phone.goto(`${desktop.origin}/project/project-home/session/${threadId}`)
    await phone.waitForText('You said: “See')
    await wait(2500)
    const inAppMs = await timeUntilSeen(() => phone.tapLink('the page'))
    // Leaves the app, so that the direct opening starts from an empty page.
    await phone.goto('about:blank')
    await wait(500)
    const directMs = await timeUntilSeen(() => phone.goto(address))
    // Skip the first round, which also loads the code of the screen.
    if (round > 0) ratios.push(inAppMs / directMs)
  }
  await phone.close()
  server.close()
  // `close` accepts no new connections but leaves busy ones open. This ends those as well.
  server.closeAllConnections()
  return reportMedian('a page of a development server, against opening it directly', ratios, 1.3)
}

export default async function measureFiles(): Promise<boolean> {
  const web = await buildWeb()
  const folder = mkdtempSync(path.join(tmpdir(), 'tarn-'))
  const browser = await chromium.launch({ executablePath: (await findBrowser()) ?? undefined })
  // Start the demo desktop once before creating the files. It doesn't add its sample files to folders that already
  // exist.
  await (await startDemoDesktop({ folder })).close()
  createFiles(folder)
  const desktop = await startDemoDesktop({ web, folder })
  const page = await openSlowPhone(browser, desktop)
  const results: boolean[] = []
  // One after the other, since both navigate the same page. The browser is closed before the
  // remaining measurements, which open a phone of their own, so that it doesn't compete with them
  // for the CPU.
  for (const measure of [measureFolder, measureLibrary]) results.push(await measure(page, desktop))
  await browser.close()
  for (const measure of [measureTextFiles, measureDevServerPage]) results.push(await measure(desktop))
  await desktop.close()
  // Only after the desktop has closed, because it works in this folder.
  rmSync(folder, { recursive: true, force: true })
  return results.every(Boolean)
}
