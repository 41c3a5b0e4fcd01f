// Tests apps, connectors, plugins and skills, from the list to the chat that uses them.
import { appendFileSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { Page } from '@playwright/test'
import { startDemoDesktop } from '@tarn/demo-desktop'
import jsQR from 'jsqr'
import { everywhere } from './everywhere'
import { expect, Phone, test, webBuild } from './phone'

/** Calls `openSignInPage`, which opens a sign-in page in a new tab. Signs in there and closes the tab. */
async function approveSignIn(page: Page, openSignInPage: () => Promise<void>): Promise<void> {
  // Starts waiting before the tap. Were it the other way round, the tab could open before anyone
  // listens and the wait would run out.
  const [signInPage] = await Promise.all([page.context().waitForEvent('page'), openSignInPage()])
  await signInPage.getByRole('button', { name: 'Allow' }).click()
  await expect(signInPage.getByText('You can close this page')).toBeVisible()
  await signInPage.close()
}

test('an app is shown as connected when the user returns from its sign-in page', async ({ phone }) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/apps')
  await approveSignIn(page, () => page.getByRole('button', { name: 'Connect Gmail' }).click())
  await expect(page.getByRole('button', { name: 'Connected Gmail' })).toBeVisible()
})

test('a sign-in page that the browser blocked can be opened again', async ({ phone }) => {
  const { page } = phone
  await phone.pair()
  // Playwright runs this in documents loaded from now on, before their own scripts, so the app
  // finds the replaced `window.open`.
  await page.addInitScript(() => {
    const open = window.open
    // Blocks the first call without an error. Browsers do this if a page opens a window too long after the tap.
    window.open = () => {
      // Restores the real function first, so the second attempt opens a tab. `null` is what a
      // blocked call returns.
      window.open = open
      return null
    }
  })
  await phone.open('/apps/item?id=connector:notion')
  await phone.tap('Connect')
  await phone.sees('Finish signing in in your browser. This page updates when it is done.')
  await approveSignIn(page, () => phone.tap('Open the sign-in page again'))
  await phone.sees('Connected')
  await phone.sees('Tools')
})

everywhere('a server with an API key can be added and removed', async ({ phone, desktop }) => {
  await phone.wasPaired()
  await phone.open('/apps/add')
  await phone.fill('Server URL', 'https://key.example.com/mcp')
  // Without a key the form stays open and keeps the URL, so the next attempt only adds the key.
  await phone.tap('Connect')
  await phone.sees('Enter the API key first.')
  await phone.fill('API key or token', 'lamp-key-1')
  await phone.tap('Connect')
  await phone.sees('Custom connector')
  // Searches the complete answer as text, so the key is found in whichever field it might appear.
  // The shortened form also catches a key that is cut off behind `lamp-key`.
  expect(JSON.stringify(await desktop.request('server.listMcpConnectors'))).not.toContain('lamp-key')
  await phone.tap('Remove connector')
  await phone.sees('Agents on your computer will stop using it.')
  // The button in the confirmation has the same label as the one that opened it.
  await phone.tap('Remove connector')
  await phone.seesNoMore('Custom connector')
})

test('a marketplace can be added, upgraded and removed', async ({ phone }) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/apps')
  await page.getByRole('button', { name: /^Manage/ }).click()
  await page.getByTestId('apps-manage-sheet').getByRole('button', { name: '+ Add marketplace' }).click()
  await phone.fill('Marketplace source', 'harbour/plugins')
  await phone.tap('Add marketplace')
  await page.getByPlaceholder('Search apps and skills').fill('ship spotter')
  await expect(page.getByRole('button', { name: 'Install Ship Spotter' })).toBeVisible()
  await page.getByRole('button', { name: /^Manage/ }).click()
  await page.getByRole('button', { name: 'Upgrade Harbour plugins' }).click()
  await page.getByRole('button', { name: 'Remove Harbour plugins' }).click()
  // Limited to the confirmation, because a name matches as a substring and "Remove Harbour
  // plugins" contains "Remove" as well.
  await page.getByTestId('confirm-bottom-sheet').getByRole('button', { name: 'Remove' }).click()
  await expect(page.getByText('Harbour plugins')).toHaveCount(0)
  await page.getByTestId('apps-manage-sheet').getByRole('button', { name: 'Close' }).click()
  // The search for the ship spotter is still in the field. No match means that the plugin went
  // away with its marketplace.
  await phone.sees('No matches')
})

test('a plugin is connected by scanning its QR code', async ({ phone }) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/apps')
  await page.getByPlaceholder('Search apps and skills').fill('douyin')
  await page.getByRole('button', { name: 'Install 抖音' }).click()
  await phone.tap('Scan QR code to connect')
  const code = page.getByRole('img', { name: '抖音 QR sign-in code' })
  await expect(code).toBeVisible()
  // `jsQR` needs raw pixels, so the image is drawn at its natural size on a canvas and read back
  // as RGBA. `decode` makes sure that there is something to draw.
  const { data, width, height } = await code.evaluate(async (image: HTMLImageElement) => {
    await image.decode()
    const canvas = document.createElement('canvas')
    canvas.width = image.naturalWidth
    canvas.height = image.naturalHeight
    const context = canvas.getContext('2d')!
    context.drawImage(image, 0, 0)
    const pixels = context.getImageData(0, 0, canvas.width, canvas.height)
    return { data: [...pixels.data], width: canvas.width, height: canvas.height }
  })
  // Requests the address in the code, as a phone that scans it would. An unreadable code gives
  // null and fails the test here.
  await fetch(jsQR(Uint8ClampedArray.from(data), width, height)!.data)
  await expect(page.getByRole('button', { name: 'Installed 抖音' })).toBeVisible()
})

test('a description that is cut off ends with a complete ellipsis', async ({ phone, page }) => {
  await phone.wasPaired()
  await phone.open('/apps/item?id=plugin%3Atarn%3Atarn-guide%40tarn-official')
  const about = page.getByText(/^A non-intrusive, /)
  // `scrollWidth` includes the ellipsis, which sticks out of the centered line. It is visible if it fits into the
  // padding.
  const [overflow, padding, extraWidth] = await about.evaluate(text => [
    text.scrollWidth - text.clientWidth,
    Number.parseFloat(getComputedStyle(text).paddingRight),
    text.clientWidth - text.parentElement!.clientWidth,
  ])
  // With a padding of 8 pixels, a line that overflows by 6 still shows its whole ellipsis, and one
  // that overflows by 10 does not.
  expect(overflow).toBeLessThanOrEqual(padding!)
  // The element has to be wider than its parent by both paddings, so the text keeps the parent's
  // full width: 316 pixels in a parent of 300 with a padding of 8.
  expect(extraWidth).toBeGreaterThanOrEqual(2 * padding!)
})

everywhere('the user can read the instructions that a skill gives to agents', async ({ phone }) => {
  await phone.wasPaired()
  await phone.open('/apps/item?id=skill%3A%2Fhome%2Fdemo%2F.claude%2Fskills%2Fnight-log%2FSKILL.md')
  await phone.tap('What agents read')
  await phone.sees('Never guess a time that is not in the records.')
})

test('an image in the instructions of a skill opens in the image viewer', async ({ page }) => {
  const folder = mkdtempSync(path.join(tmpdir(), 'tarn-skill-'))
  // This test changes a file of the demo, so it starts a desktop of its own. The start has to come
  // before the append, because it fills the empty folder.
  const desktop = await startDemoDesktop({ web: webBuild, folder })
  appendFileSync(
    path.join(folder, 'home/.claude/skills/night-log/SKILL.md'),
    '\nAs in ![the log of 1911](https://example.com/1911.png).\n',
  )
  const phone = new Phone(page, desktop)
  await phone.wasPaired()
  await phone.open('/apps/item?id=skill%3A%2Fhome%2Fdemo%2F.claude%2Fskills%2Fnight-log%2FSKILL.md')
  await phone.tap('What agents read')
  await page.getByText(/^the log of 1911/).click()
  await expect(page).toHaveURL(/viewer$/)
  await phone.seesNoMore('What agents read')
  await phone.tap('Close')
  // The instructions are closed again after the viewer, so they are opened once more.
  await phone.tap('What agents read')
  await phone.sees(/^the log of 1911/)
  await desktop.close()
  rmSync(folder, { recursive: true })
})

test('a connector is added to the chat that the user came from, and the agent can use it', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  const id = await phone.openChat('lamp')
  await page.getByRole('button', { name: 'Add photos, files or apps' }).click()
  await phone.tap('Connectors')
  await page.getByRole('button', { name: 'GitHub', exact: true }).click()
  await phone.tap('Add to this conversation')
  // The space after the mention separates it from what is typed next. Focus matters because
  // `page.keyboard` types into whichever element has it.
  await expect(phone.field).toHaveValue(/^@GitHub /)
  await expect(phone.field).toBeFocused()
  await page.keyboard.press('End')
  await page.keyboard.type('what is open?')
  await phone.send()
  await phone.sees(/I searched/)
  const thread = await desktop.thread(id)
  // The mention is stored twice: as text and as a structured entry with the connector's path.
  expect(thread?.messages.findLast(({ role }) => role === 'user')).toMatchObject({
    text: '@GitHub what is open?',
    mentions: [{ name: 'github', path: 'connector://tarn_apps' }],
  })
})

everywhere(
  'a connector is added to the new chat or hub chat in which the user opened the list of connectors',
  async ({ phone, desktop }) => {
    await phone.wasPaired()
    for (const [address, expectedText] of [
      ['/?projectId=project-logbook&copy=new', 'New copy'],
      ['/hub-chat/hub-season?threadId=thread-tests', 'Overview'],
    ] as const) {
      await phone.open(address)
      await phone.tap('Add photos, files or apps')
      await phone.tap('Connectors')
      await phone.tap('GitHub')
      await phone.tap('Add to this conversation')
      await phone.sees(expectedText)
      await phone.send()
      // Waiting for the reply ensures that the first message has arrived before the next address
      // is opened. The check at the end relies on this order.
      await phone.sees(/^I searched/)
    }
    const receivedMessages = (await desktop.receivedRequests('@GitHub')).map(
      ({ payload }) => payload as { threadId: string },
    )
    // The arrays must agree in length and order. A string in `worktreePath` shows that the first
    // message started in a separate copy, while the second went to the existing hub thread.
    expect(await Promise.all(receivedMessages.map(({ threadId }) => desktop.thread(threadId)))).toMatchObject(
      [{ projectId: 'project-logbook', worktreePath: expect.any(String) }, { id: 'thread-tests' }],
    )
  },
)

test.describe('in Chinese', () => {
  test.use({ locale: 'zh-CN' })
  test('the search also finds apps by their descriptions', async ({ phone }) => {
    const { page } = phone
    await phone.wasPaired()
    await phone.open('/apps')
    const field = page.getByPlaceholder('搜索应用和技能')
    await field.fill('无服务器')
    await expect(page.getByRole('button', { name: '连接 Neon' })).toBeVisible()
    // Neither search word is part of the app's name, so the match has to come from the
    // description.
    await field.fill('postgres')
    await expect(page.getByRole('button', { name: '连接 Supabase' })).toBeVisible()
  })
})
