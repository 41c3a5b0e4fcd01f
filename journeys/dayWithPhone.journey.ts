// Goes through a day with the phone, from pairing to the evening. A screenshot of each step is added to the test
// results.
import path from 'node:path'
import { createSunsetPng } from '@tarn/demo-desktop'
import { expect, type Phone, test } from './phone'
import { timeoutFactor } from './timeoutFactor'

/** At normal speed instead of the faster default, the test can stop the agent in the middle of a story. */
test.use({ speed: 1 })

const photo = { name: 'harbour.png', mimeType: 'image/png', buffer: createSunsetPng() }

async function attachPhoto({ page }: Phone): Promise<void> {
  await page.getByRole('button', { name: 'Add photos, files or apps' }).click()
  const fileChooser = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: 'Photos', exact: true }).click()
  await (await fileChooser).setFiles(photo)
}

/** Long-presses a message until its menu opens. A press doesn't count while the list is still moving. */
async function longPress({ page }: Phone, message: string): Promise<void> {
  await expect(async () => {
    await page.getByText(message, { exact: true }).last().click({ delay: 700 })
    await expect(page.getByText('Your message', { exact: true })).toBeVisible({ timeout: 2000 })
  }).toPass()
}

test('a day with the phone', async ({ phone, desktop }, info) => {
  test.setTimeout(180_000 * timeoutFactor)
  const { page } = phone
  let screenshotCount = 0
  const saveScreenshot = async (name: string) => {
    screenshotCount += 1
    const file = `${String(screenshotCount).padStart(2, '0')} ${name}.png`
    await page.screenshot({ path: path.join(info.outputDir, file), animations: 'disabled' })
  }
  const sees = (text: string | RegExp) =>
    expect(page.getByText(text).first()).toBeVisible({ timeout: 20_000 * timeoutFactor })
  const press = (name: string | RegExp) => page.getByRole('button', { name }).first().click()

  await phone.pair()
  await sees('What should we build?')
  await saveScreenshot('paired')

  await phone.openDrawer()
  await saveScreenshot('chats')
  await press(/^Tests for the tide table/)
  await sees('Please cover the tide table with tests.')
  await saveScreenshot('read')

  await attachPhoto(phone)
  await phone.write('The tide was late today. Please run the tests.')
  await saveScreenshot('written')
  await phone.send()
  await sees('The tide was late today. Please run the tests.')
  await saveScreenshot('working')
  await expect(page.getByRole('button', { name: 'Stop', exact: true })).toHaveCount(0, {
    timeout: 40_000 * timeoutFactor,
  })
  await saveScreenshot('worked')

  await phone.say('Now deploy it')
  await press(/^Show details/)
  await sees('sudo systemctl restart lamp')
  await saveScreenshot('what is approved')
  await page.getByTestId('approval-details').getByRole('button', { name: 'Close' }).click()
  await press('Allow once')
  await sees('Deployed. The lamp restarted and is responding.')

  await phone.say('Ask me about the paint')
  await expect(page.getByRole('radio').first()).toBeVisible({ timeout: 20_000 * timeoutFactor })
  await saveScreenshot('asked')
  await page.getByRole('radio', { name: /^At sunset/ }).click()
  await press('Send')
  await sees("I'll set the lamp to that.")

  await phone.say('Tell me a long story')
  await sees('Night 1')
  await press('Stop')
  await expect(page.getByRole('button', { name: 'Stop', exact: true })).toHaveCount(0)
  // A plain desktop doesn't report who stopped the agent.
  await sees(process.env.DESKTOP === 'plain' ? /^Interrupted/ : /^You stopped/)
  await saveScreenshot('stopped')

  await longPress(phone, 'Tell me a long story')
  await press('Edit and resend')
  await page.getByRole('textbox', { name: 'Edit and resend' }).fill('How long did it take?')
  await saveScreenshot('edited')
  await page.getByRole('dialog').getByRole('button', { name: 'Send', exact: true }).click()
  await sees('How long did it take?')
  await expect(page.getByText('Tell me a long story')).toHaveCount(0)
  await expect(page.getByRole('button', { name: 'Stop', exact: true })).toHaveCount(0, {
    timeout: 20_000 * timeoutFactor,
  })

  await press('Chat options')
  await page.getByRole('dialog').getByRole('button', { name: 'Search in chat' }).click()
  await page.getByRole('textbox', { name: 'Search in chat' }).fill('clocks change')
  await expect(page.getByTestId('in-chat-search-count')).toHaveText(/^1 \/ \d$/)
  await sees('Done: 14 cases, two of them for the days when the')
  await saveScreenshot('found')
  await page.getByRole('button', { name: 'Close', exact: true }).click()

  await longPress(phone, 'How long did it take?')
  await press('Fork chat from here')
  await expect(page).not.toHaveURL(/thread-tests/)
  await sees('How long did it take?')
  await saveScreenshot('forked')

  // Stop the computer as well. An offline browser may not report that its connection was closed, and the app would need
  // half a minute to notice.
  await desktop.goOffline()
  await page.context().setOffline(true)
  await phone.say('And tomorrow?')
  await sees('And tomorrow?')
  await sees(/^Reconnecting|^Can't reach/)
  await saveScreenshot('in a tunnel')

  // Close the app before it can send the message, and open it again with a connection.
  const context = page.context()
  const address = page.url()
  await page.close()
  await context.setOffline(false)
  await desktop.goOnline()
  const reopenedPage = await context.newPage()
  await reopenedPage.goto(address)
  await expect(reopenedPage.getByText('And tomorrow?', { exact: true })).toHaveCount(1)
  await expect.poll(() => desktop.countMessages('And tomorrow?')).toBe(1)
  await expect(reopenedPage.getByRole('button', { name: 'Stop', exact: true })).toHaveCount(0, {
    timeout: 20_000 * timeoutFactor,
  })
  await reopenedPage.screenshot({ path: path.join(info.outputDir, '99 home again.png') })
})
