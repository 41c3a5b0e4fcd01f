// All ways to pair a new phone with a computer, and the errors for codes that don't work.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { chromium } from '@playwright/test'
import { startDemoDesktop } from '@tarn/demo-desktop'
import { everywhere, onPhones } from './everywhere'
import { HostedPhone } from './hostedPhone'
import { expect, Phone, test, webBuild } from './phone'
import { writeQrCodeVideo } from './writeQrCodeVideo'

/**
 * The request that redeems a code. Tests use this name to delay or refuse it, and to count how
 * often it reached a computer.
 */
const PAIRING_REQUEST = 'POST /api/auth/bootstrap/bearer'
const USED_OR_EXPIRED = 'This code was already used or has expired. Show a new one on your computer.'

test('opening the pairing link pairs the phone, which is still paired after a reload', async ({
  phone,
  page,
}) => {
  await phone.pairByLink()
  await phone.seesWorkspace()
  await page.reload()
  await phone.seesWorkspace()
})

test('a new pairing link works in the same tab after an old one was rejected', async ({
  phone,
  page,
  desktop,
}) => {
  await phone.open('/pair#token=used-up')
  await expect(page.getByText(USED_OR_EXPIRED)).toBeVisible()
  // The delay keeps the phone on 'Connecting…' long enough to be seen. It is removed again before
  // the workspace is expected.
  await desktop.injectFault(PAIRING_REQUEST, { kind: 'late', ms: 60_000 })
  await page.goto(await desktop.newPairingLink())
  await phone.sees('Connecting…')
  await desktop.clearFaults()
  await phone.seesWorkspace()
  // The address must be the bare origin, so the code doesn't stay in the address bar.
  await expect(page).toHaveURL(`${desktop.origin}/`)
})

test('a link that opens the app pairs the phone, and its code is redeemed only once', async ({
  phone,
  desktop,
}) => {
  // The query of the app link contains what the pairing page needs, so the test adds it to the web
  // address of that page.
  const { search } = new URL(await desktop.newPairingLink('app'))
  await phone.open(`/pair${search}`)
  await phone.seesWorkspace()
  await expect(phone.page).toHaveURL(`${desktop.origin}/`)
  // A second request with the same code could fail or pair the phone twice, so the number of
  // requests is checked as well as the result.
  expect(await desktop.receivedRequests(PAIRING_REQUEST)).toHaveLength(1)
})

test('a pasted link pairs the phone, and an expired, rejected or invalid link shows an error', async ({
  phone,
  page,
  desktop,
}) => {
  await phone.open('/')
  await phone.pasteLink(await desktop.newPairingLink('words', 1))
  await expect(page.getByText(USED_OR_EXPIRED)).toBeVisible()
  await phone.pasteLink('what is this?')
  await expect(page.getByText("That is not Tarn's sign-in code.")).toBeVisible()
  // Just one request is refused, so the last link in this test works again. A status of 500 leads
  // to a general message, not to the one about used codes.
  await desktop.refuse(PAIRING_REQUEST, 'Not now.', { status: 500 }, 1)
  await phone.pasteLink(await desktop.newPairingLink('words'))
  await expect(
    page.getByText('The computer refused the sign-in. Show a new code and try again.'),
  ).toBeVisible()
  await phone.pasteLink(await desktop.newPairingLink('words'))
  await phone.seesWorkspace()
})

test('after signing out, a phone needs a new code and can pair with another computer', async ({ page }) => {
  // The clock of this computer moves when the test advances it, so the test needn't really wait a
  // minute for the used code to become invalid.
  const first = await startDemoDesktop({ web: webBuild, time: 'by hand' })
  // The page comes from the first computer, so the other one must accept requests from that
  // origin. Otherwise the browser would block the pairing.
  const other = await startDemoDesktop({ web: webBuild, appOrigins: [first.origin] })
  const phone = new Phone(page, first)
  const code = await first.newPairingLink('words')
  await phone.open('/')
  await phone.pasteLink(code)
  await phone.seesWorkspace()

  await phone.open('/settings')
  await page.getByRole('button', { name: 'Change computer' }).click()
  await page.getByRole('button', { name: 'Back to saved chats' }).click()
  await phone.open('/settings')
  await page.getByRole('button', { name: 'Sign out' }).click()
  await page.getByTestId('confirm-bottom-sheet').getByRole('button', { name: 'Sign out' }).click()

  // For a short time, the computer accepts a used code again, in case its first response was lost.
  await first.advance(60_000)
  // This is the code that paired the phone at the beginning. Signing out must not make it valid
  // again.
  await phone.pasteLink(code)
  await expect(page.getByText(USED_OR_EXPIRED)).toBeVisible()
  await phone.pasteLink(await other.newPairingLink('words'))
  await phone.seesWorkspace()
  await phone.open('/settings/connection')
  await expect(page.getByText(`127.0.0.1:${other.port}`)).toBeVisible()
  await first.close()
  await other.close()
})

test("scanning the QR code with a browser's camera pairs the phone", async () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'tarn-film-'))
  const videoFile = path.join(folder, 'code.y4m')
  const desktop = await startDemoDesktop({ web: webBuild })
  // The video must be complete before the browser starts, because the browser plays it in place of
  // a camera.
  writeQrCodeVideo(await desktop.newPairingLink(), videoFile)
  // Chromium reads these flags when it starts, so the test launches its own browser. They replace
  // the camera with the video file and accept the camera permission without a prompt.
  const browser = await chromium.launch({
    executablePath: process.env.TARN_BROWSER,
    args: [
      '--use-fake-device-for-media-stream',
      '--use-fake-ui-for-media-stream',
      `--use-file-for-fake-video-capture=${videoFile}`,
    ],
  })
  const phone = new Phone(await browser.newPage({ viewport: { width: 390, height: 844 } }), desktop)
  await phone.open('/')
  await phone.page.getByRole('button', { name: 'Scan the code' }).click()
  await phone.seesWorkspace()
  await browser.close()
  await desktop.close()
  // The folder is deleted after the browser has closed, because the browser reads the video from
  // it.
  rmSync(folder, { recursive: true })
})

onPhones('scanning the QR code pairs the phone', async ({ phone, desktop }) => {
  await phone.start()
  // The code must be in front of the simulated camera before the scan starts.
  phone.device.visibleQrCode = await desktop.newPairingLink()
  await phone.tap('Scan the code')
  await phone.seesWorkspace()
})

const UNREACHABLE = /^Can't reach your computer\. Check that it is on/

onPhones(
  'a new iPhone can be paired, although it blocks the first request and only then asks for the local network permission',
  async ({ phone, desktop }) => {
    // Null means that the user hasn't been asked yet, in contrast to true and false, which are
    // answers.
    phone.device.hasLocalNetworkPermission = null
    await phone.start()
    await phone.pasteLink(await desktop.newPairingLink('words'))
    await phone.app.waitForPermissionPrompt()
    // The user takes a moment to read the permission prompt.
    await delay(3000)
    // Three seconds after the blocked request, the phone must still be trying, and must not show
    // an error.
    await phone.sees('Connecting…')
    phone.app.answerPermissionPrompt(true)
    await phone.seesWorkspace()
    // The blocked attempts never reached the computer, so it has received one request, and the
    // code was redeemed once.
    expect(await desktop.receivedRequests(PAIRING_REQUEST)).toHaveLength(1)
  },
  ['ios'],
)

onPhones(
  'without the local network permission, pairing shows an error, and the code can be used again',
  async ({ desktop }) => {
    // The test creates its own phone, because the failed pairing logs a problem that must be
    // checked here. It therefore also has to dispose of the phone itself.
    const phone = new HostedPhone('ios', desktop)
    phone.device.hasLocalNetworkPermission = null
    const link = await desktop.newPairingLink('app')
    await phone.start()
    phone.relaunch(link)
    await phone.tap('Pair')
    await phone.app.waitForPermissionPrompt()
    phone.app.answerPermissionPrompt(false)
    await phone.sees(UNREACHABLE)
    phone.device.hasLocalNetworkPermission = true
    // The same link works again, because the first attempt was blocked on the phone and its code
    // was never redeemed.
    await phone.pasteLink(link)
    await phone.seesWorkspace()
    expect(phone.problems).toEqual([expect.stringMatching(/pairing failed/)])
    phone.dispose()
  },
  ['ios'],
)

test('a link from another app asks for confirmation, and names the computer, before it pairs a new phone', async ({
  phone,
  page,
}) => {
  await phone.open('/')
  // The page must be open already, because its origin is read here and passed to the other
  // computer as an allowed one.
  const other = await startDemoDesktop({ web: webBuild, appOrigins: [new URL(page.url()).origin] })
  const { search } = new URL(await other.newPairingLink('app'))
  await phone.open(`/pair${search}`)
  const question = page.getByTestId('confirm-bottom-sheet')
  await expect(question).toContainText(`Pair this phone with 127.0.0.1:${other.port}?`)
  await page.getByRole('button', { name: 'Cancel' }).click()
  await phone.sees('Scan the code')
  // Nothing may be sent before the user agrees. That is also why the same link can be opened again
  // below and still works.
  expect(await other.receivedRequests(PAIRING_REQUEST)).toHaveLength(0)
  await phone.open(`/pair${search}`)
  await question.getByRole('button', { name: 'Pair' }).click()
  await phone.seesWorkspace()
  await other.close()
})

test('a link from another app asks for confirmation before it pairs the phone with another computer', async ({
  phone,
  page,
}) => {
  await phone.pair()
  await phone.seesWorkspace()
  const other = await startDemoDesktop({ web: webBuild, appOrigins: [new URL(page.url()).origin] })
  const { search } = new URL(await other.newPairingLink('app'))
  await phone.open(`/pair${search}`)
  await expect(page.getByTestId('confirm-bottom-sheet')).toContainText(`127.0.0.1:${other.port}`)
  await page.getByRole('button', { name: 'Cancel' }).click()
  await phone.seesWorkspace()
  // The workspace alone doesn't show that the other computer was left alone. The empty list of
  // requests does.
  expect(await other.receivedRequests(PAIRING_REQUEST)).toHaveLength(0)
  await other.close()
})

const LIST_PHONES = 'server.listAuthClients'

everywhere(
  'going back while pairing with another computer keeps the current one',
  async ({ phone, desktop }) => {
    const other = await startDemoDesktop({ appOrigins: [desktop.origin] })
    await other.injectFault(PAIRING_REQUEST, { kind: 'late', ms: 60_000 })
    await phone.wasPaired()
    await phone.open('/settings')
    await phone.tap('Change computer')
    await phone.pasteLink(await other.newPairingLink('words'))
    await phone.sees('Connecting…')
    // The delay affects the response and not the pairing itself: the other computer already lists
    // the phone while the phone still shows 'Connecting…'. Going back now is therefore the
    // difficult case.
    await expect.poll(() => other.request(LIST_PHONES)).toHaveLength(1)
    await phone.tap('Back to saved chats')
    await other.clearFaults()
    // When the late response arrives, the phone has to give up the unwanted pairing, so the other
    // computer lists no phones any more.
    await expect.poll(() => other.request(LIST_PHONES)).toEqual([])
    await phone.seesWorkspace()
    await phone.open('/')
    await phone.say('Am I still here?')
    await desktop.untilReceived('Am I still here?')
    await other.close()
  },
)

test('the computer rejects requests from other websites, and keeps running', async ({
  phone,
  page,
  desktop,
}) => {
  const site = 'http://localhost:8099/'
  // The browser gets this page from the test, not from a server. What matters is its address,
  // which gives the requests below a different origin than the computer's.
  await page.route(site, route => route.fulfill({ contentType: 'text/html', body: 'Another site' }))
  await page.goto(site)
  const results = await page.evaluate(async origin => {
    const open = (address: string) =>
      new Promise(resolve => {
        const socket = new WebSocket(origin.replace('http', 'ws') + address)
        socket.onopen = () => resolve('open')
        socket.onerror = () => resolve('refused')
      })
    // fetch also succeeds for error statuses such as 404. It fails if there is no connection or if
    // the browser withholds the response from this origin, which counts as refused here.
    const request = (address: string) =>
      fetch(origin + address).then(
        () => 'answered',
        () => 'refused',
      )
    // The path '//' is a special case, because `new URL('//', base)` throws an error. It is tried
    // both as a socket and as a request.
    return Promise.all([open('//'), open('/ws'), request('//'), request('/ws/negotiate')])
  }, desktop.origin)
  expect(results).toEqual(Array(4).fill('refused'))
  // Pairing afterwards shows that none of the four attempts has stopped the computer.
  await phone.pair()
  await phone.seesWorkspace()
})
