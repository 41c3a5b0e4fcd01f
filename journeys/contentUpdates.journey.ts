// Content that has changed at the computer is updated on the phone, without moving the text that the user is reading.
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { createSunsetPng, startDemoDesktop } from '@tarn/demo-desktop'
import { withEveryDesktop } from './everywhere'
import { expect, Phone, test, webBuild } from './phone'
import { timeoutFactor } from './timeoutFactor'

/** An open page checks for changes every ten seconds. */
const WITHIN_NEXT_POLL = { timeout: 20_000 * timeoutFactor }

test('an open document offers its newer version, and shows it only when the user asks for it', async ({
  desktop,
  phone,
}) => {
  const { page } = phone
  const pageId = 'page-evening'
  // The revision is needed for the change below, which names the revision it builds on. The
  // content is kept so that the new version only adds a line.
  const { page: storedPage, content } = (await desktop.request('pages.read', { pageId })) as {
    page: { revision: number }
    content: string
  }
  await phone.wasPaired()
  await phone.open(`/space/${pageId}`)
  await phone.sees('1 AI draft edit')
  const change = { op: 'update', pageId, expectedRevision: storedPage.revision, requestId: 'at the computer' }
  await desktop.request('pages.mutate', {
    ...change,
    title: 'The lamp',
    content: `${content}\n\nRing the bell.`,
  })
  const newer = page.getByRole('button', { name: 'Show newer version' })
  await expect(newer).toBeVisible(WITHIN_NEXT_POLL)
  // While the newer version is only offered, its text must not be on the page yet.
  await expect(page.getByText('Ring the bell.')).toHaveCount(0)
  await newer.click()
  await expect(page.getByText('Ring the bell.')).toBeVisible()
  await expect(page.getByText('The lamp', { exact: true }).first()).toBeVisible()
  await expect(newer).toHaveCount(0)

  // A newer version of the text doesn't prevent the user from unpinning the document.
  const again = { ...change, expectedRevision: storedPage.revision + 1, requestId: 'there once more' }
  // The first change has raised the revision by one, so this one expects the stored revision plus
  // one. It also has its own request ID, which keeps it apart from the first.
  await desktop.request('pages.mutate', { ...again, content: 'Only the bell.' })
  await expect(newer).toBeVisible(WITHIN_NEXT_POLL)
  // The document is unpinned while the phone still shows the older text. The change must go
  // through despite the outdated revision, and the newer text then appears without a tap on the
  // offer.
  await phone.tap('More options')
  await phone.tap('Unpin')
  await expect(page.getByText('Only the bell.')).toBeVisible()
  // Asks the computer itself, since the phone could show the change before it is stored.
  expect(await desktop.request('pages.read', { pageId })).toMatchObject({ page: { pinned: false } })
})

withEveryDesktop(
  'a document that is opened offline shows the latest version as soon as the phone reconnects',
  async ({ desktop, phone }) => {
    const pageId = 'page-evening'
    await phone.wasPaired()
    await phone.open('/space')
    // Opens the document once so that the phone has a copy. Without it, there would be nothing to
    // show offline.
    await phone.tap(/^How the lamp is lit, /)
    await phone.sees('1 AI draft edit')
    await phone.tap('Back')
    const { page: storedPage } = (await desktop.request('pages.read', { pageId })) as {
      page: { revision: number }
    }
    const change = {
      op: 'update',
      pageId,
      expectedRevision: storedPage.revision,
      requestId: 'at the computer',
    }
    await desktop.request('pages.mutate', { ...change, content: 'Ring the bell.' })
    // The change was made while the document was closed, and the connection is cut right after it.
    // The copy that is opened next can therefore be outdated.
    await desktop.goOffline()
    await phone.tap(/^How the lamp is lit, /)
    await desktop.goOnline()
    await phone.sees('Ring the bell.')
    // The user has only just opened the document, so the new text replaces the old one directly
    // instead of being offered.
    await phone.seesNoMore('Show newer version')
  },
)

test('switching to the newer version of a long file keeps the scroll position', async ({ page }) => {
  // The desktop gets a folder of the test's own, so the test can change the project's files
  // directly on the disk.
  const folder = mkdtempSync(path.join(tmpdir(), 'tarn-newest-'))
  const desktop = await startDemoDesktop({ web: webBuild, folder })
  const phone = new Phone(page, desktop)
  // 400 numbered lines, which make 401 with the title. The newer version has a title of two lines,
  // so it has 402 and each night moves down by one line.
  const nights = Array.from({ length: 400 }, (_, index) => `Night ${index + 1}: the lamp was lit on time`)
  const write = (title: string) =>
    writeFileSync(path.join(folder, 'home/lighthouse/nights.txt'), [title, ...nights].join('\n'))
  write('This year')
  await phone.wasPaired()
  await phone.open('/file?path=nights.txt&projectId=project-lighthouse')
  await phone.sees('This year')
  await expect(page.getByText('401 lines')).toBeVisible()
  // The wheel scrolls what is under the pointer, so the pointer has to be above the text first.
  await page.mouse.move(195, 500)
  await page.mouse.wheel(0, 5000)
  const visibleLine = page.getByText('Night 260: the lamp was lit on time')
  await expect(visibleLine).toBeInViewport()
  write('This year\nand the last')
  const newer = page.getByRole('button', { name: 'Show newer version' })
  await expect(newer).toBeVisible(WITHIN_NEXT_POLL)
  // Looks for the line in each frame while the versions are switched. The mark is never removed,
  // so a single frame without the line is enough to fail the test, even if the position is right
  // again at the end.
  await page.evaluate(() => {
    const checkFrame = () => {
      if (!document.body.textContent.includes('Night 260:')) document.body.dataset.was = 'away'
      requestAnimationFrame(checkFrame)
    }
    checkFrame()
  })
  await newer.click()
  await expect(page.getByText('402 lines')).toBeVisible()
  await expect(visibleLine).toBeInViewport()
  expect(await page.locator('body').getAttribute('data-was')).toBeNull()
  // The desktop is closed first, because it still uses the folder that is deleted next.
  await desktop.close()
  rmSync(folder, { recursive: true })
})

test('files that an agent creates or changes appear in open folders, preloaded folders and open files', async ({
  page,
}) => {
  const folder = mkdtempSync(path.join(tmpdir(), 'tarn-newest-'))
  const desktop = await startDemoDesktop({ web: webBuild, folder })
  const phone = new Phone(page, desktop)
  const write = (name: string, text: string) =>
    writeFileSync(path.join(folder, 'home/lighthouse', name), text)
  mkdirSync(path.join(folder, 'home/lighthouse/drawings'), { recursive: true })
  await phone.wasPaired()
  await phone.open('/files?projectId=project-lighthouse')
  await phone.sees('drawings')
  // Written after the list with the folder is on the screen, when the phone may already have
  // loaded the folder as empty. Opening it must show the new file all the same.
  write('drawings/plan.md', 'The plan')
  await page.getByText('drawings', { exact: true }).click()
  await phone.sees('plan.md')
  // This time the folder is already open, so the file has to appear without any action by the
  // user.
  write('today.txt', 'Oil the lamp')
  await expect(page.getByText('today.txt')).toBeVisible(WITHIN_NEXT_POLL)

  await page.getByText('today.txt').click()
  await phone.sees('Oil the lamp')
  write('today.txt', 'Oil the lamp\nand the hinges')
  const newer = page.getByRole('button', { name: 'Show newer version' })
  await expect(newer).toBeVisible(WITHIN_NEXT_POLL)
  await expect(page.getByText('and the hinges')).toHaveCount(0)
  await newer.click()
  await expect(page.getByText('and the hinges')).toBeVisible()
  rmSync(path.join(folder, 'home/lighthouse/today.txt'))
  await expect(page.getByText('There is no file')).toBeVisible(WITHIN_NEXT_POLL)
  // Deleting the file adds a message but doesn't take away the text that the user may still be
  // reading.
  await expect(page.getByText('and the hinges')).toBeVisible()
  await desktop.close()
  rmSync(folder, { recursive: true })
})

/**
 * The test tells its charts apart by their width: this one is 1 pixel wide, the sunset is wider.
 */
const ONE_PIXEL_PNG = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  'base64',
)

test('a report shows the current version of its chart when it is opened again, and with its newer version', async ({
  page,
}) => {
  const folder = mkdtempSync(path.join(tmpdir(), 'tarn-newest-'))
  const desktop = await startDemoDesktop({ web: webBuild, folder })
  const phone = new Phone(page, desktop)
  // The chart is written before the report. When the phone notices the new report, the chart that
  // belongs to it is already in place.
  const write = (text: string, chart: Buffer) => {
    writeFileSync(path.join(folder, 'home/lighthouse/chart.png'), chart)
    writeFileSync(path.join(folder, 'home/lighthouse/report.md'), `${text}\n\n![The chart](chart.png)`)
  }
  const chartWidth = () =>
    page
      .locator('img')
      .and(page.getByRole('img', { name: 'The chart' }))
      // While the new image fades in, the old one is still there.
      .last()
      .evaluate(image => (image as HTMLImageElement).naturalWidth)
  write('One night', ONE_PIXEL_PNG)
  await phone.wasPaired()
  await phone.open('/files?projectId=project-lighthouse')
  const open = () => page.getByText('report.md', { exact: true }).click()
  await open()
  await phone.sees('One night')
  // The width is polled, because the image loads later than the text around it.
  await expect.poll(chartWidth).toBe(1)
  await page.getByRole('button', { name: 'Close' }).click()
  await phone.seesNoMore('One night')

  // Both files change while the report is closed. The chart keeps its name, so an image that was
  // stored under it would show the old width of 1.
  write('Two nights', createSunsetPng())
  await open()
  await phone.sees('Two nights')
  await expect.poll(chartWidth).toBeGreaterThan(1)

  write('Three nights', ONE_PIXEL_PNG)
  const newer = page.getByRole('button', { name: 'Show newer version' })
  await expect(newer).toBeVisible(WITHIN_NEXT_POLL)
  // Checked once, without polling: as long as the newer report is only offered, the chart has to
  // stay as old as the text beside it.
  expect(await chartWidth()).toBeGreaterThan(1)
  await newer.click()
  await phone.sees('Three nights')
  await expect.poll(chartWidth).toBe(1)
  await desktop.close()
  rmSync(folder, { recursive: true })
})

test('an app that is connected from a chat can be mentioned there immediately, and no longer after it is disconnected', async ({
  phone,
}) => {
  const { page } = phone
  await phone.pair()
  await phone.write('@Gm')
  await phone.tap('Browse apps & skills')
  const connect = page.getByRole('button', { name: 'Connect Gmail' })
  // Waiting for the new page starts together with the click. If it started afterwards, the page
  // could already be open and the wait would miss it.
  const [signIn] = await Promise.all([page.context().waitForEvent('page'), connect.click()])
  await signIn.getByRole('button', { name: 'Allow' }).click()
  await expect(signIn.getByText('You can close this page')).toBeVisible()
  await signIn.close()
  await expect(page.getByRole('button', { name: 'Connected Gmail' })).toBeVisible()
  await page.goBack()
  await phone.write('Ask @Gma')
  await page.getByText('Read, search, write and label your mail.').last().click()
  // The suggestion replaces the unfinished name and adds a space, so the user can go on typing.
  await expect(phone.field).toHaveValue('Ask @Gmail ')

  await phone.write('Ask @Gmail @zzz')
  await phone.tap('Browse apps & skills')
  await page.getByText('Gmail', { exact: true }).last().click()
  await phone.tap('Disconnect')
  // The page behind the sheet has a button with the same name, so the search is limited to the
  // sheet.
  await page.getByTestId('confirm-bottom-sheet').getByRole('button', { name: 'Disconnect' }).click()
  await expect(page.getByRole('button', { name: 'Connect', exact: true })).toBeVisible()
  await page.goBack()
  // The list that was opened before the disconnection has to offer the connection again, not the
  // state it had when the user left it.
  await expect(connect).toBeVisible()
  await page.goBack()
  await phone.write('Ask @Gma')
  await phone.sees('Browse apps & skills')
})
