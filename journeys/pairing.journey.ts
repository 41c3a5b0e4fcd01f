// The ways from a phone that knows no computer to one that is paired, and what is said when a code is no good.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { chromium } from '@playwright/test'
import { startDemoDesktop } from '@tarn/demo-desktop'
import { filmCode } from './codeVideo'
import { expect, Phone, test, web } from './phone'

test('the printed address opens the app paired, and it stays so', async ({ phone, page }) => {
  await phone.pair()
  await phone.seesWorkspace()
  await page.reload()
  await phone.seesWorkspace()
})

test('a pasted link pairs; one that is too old, or no link at all, says so', async ({
  phone,
  page,
  desktop,
}) => {
  await phone.open('/')
  await phone.pasteLink(await desktop.newPairingLink('words', 1))
  await expect(
    page.getByText('This code was already used or has expired. Show a new one on your computer.'),
  ).toBeVisible()
  await phone.pasteLink('what is this?')
  await expect(page.getByText("That is not Tarn's sign-in code.")).toBeVisible()
  await phone.pasteLink(await desktop.newPairingLink('words'))
  await phone.seesWorkspace()
})

test('a code held before the camera pairs', async () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'tarn-film-'))
  const film = path.join(folder, 'code.y4m')
  const desktop = await startDemoDesktop({ web })
  filmCode(await desktop.newPairingLink(), film)
  const browser = await chromium.launch({
    executablePath: process.env.TARN_BROWSER,
    args: [
      '--use-fake-device-for-media-stream',
      '--use-fake-ui-for-media-stream',
      `--use-file-for-fake-video-capture=${film}`,
    ],
  })
  const phone = new Phone(await browser.newPage({ viewport: { width: 390, height: 844 } }), desktop)
  await phone.open('/')
  await phone.page.getByRole('button', { name: 'Scan the code' }).click()
  await phone.seesWorkspace()
  await browser.close()
  await desktop.close()
  rmSync(folder, { recursive: true })
})

test('a link from outside asks before it moves the phone to another computer', async ({ phone, page }) => {
  await phone.pair()
  await phone.seesWorkspace()
  const other = await startDemoDesktop({ web, appOrigins: [new URL(page.url()).origin] })
  const { search } = new URL(await other.newPairingLink('app'))
  await phone.open(`/pair${search}`)
  await expect(page.getByTestId('confirm-bottom-sheet')).toContainText(`127.0.0.1:${other.port}`)
  await page.getByRole('button', { name: 'Cancel' }).click()
  await phone.seesWorkspace()
  expect(await other.received('POST /api/auth/bootstrap/bearer')).toHaveLength(0)
  await other.close()
})

test('the computer goes away and comes back without a reload', async ({ phone, desktop, page }) => {
  await phone.pair()
  await phone.seesWorkspace()
  await desktop.goAway()
  await phone.openDrawer()
  await expect(page.getByText('Offline')).toBeVisible()
  await desktop.comeBack()
  await expect(page.getByText('Online')).toBeVisible()
})
