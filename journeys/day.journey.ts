// One day with the phone, from pairing to the evening, with a picture of each step in the test's results.
import path from 'node:path'
import { sunsetPicture } from '@tarn/demo-desktop'
import { patience } from './patience'
import { expect, type Phone, test } from './phone'

/** A story is stopped half way. */
test.use({ speed: 1 })

/**
 * Playwright accepts a file as a name, a type and a buffer, so no file is needed on disk.
 */
const photo = { name: 'harbour.png', mimeType: 'image/png', buffer: sunsetPicture() }

async function attachPhoto({ page }: Phone): Promise<void> {
  await page.getByRole('button', { name: 'Add photos, files or apps' }).click()
  // Starts to listen before the click that opens the file chooser, because the event could
  // otherwise pass unnoticed. The promise is awaited only after that click.
  const choosing = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: 'Photos', exact: true }).click()
  await (await choosing).setFiles(photo)
}

/** A press is none while the list still moves under it. */
async function hold({ page }: Phone, message: string): Promise<void> {
  // Each attempt keeps the mouse button down for 700 ms and then gives the menu two seconds to
  // appear. The short limit leaves time for another attempt.
  await expect(async () => {
    await page.getByText(message, { exact: true }).last().click({ delay: 700 })
    await expect(page.getByText('Your message', { exact: true })).toBeVisible({ timeout: 2000 })
  }).toPass()
}

test('a day with the phone', async ({ phone, desktop }, info) => {
  test.setTimeout(180_000 * patience)
  const { page } = phone
  let pictures = 0
  // Numbers the files in the order of the day, so that they sort that way: the first is "01
  // paired.png", the third "03 read.png".
  const picture = async (name: string) => {
    pictures += 1
    const file = `${String(pictures).padStart(2, '0')} ${name}.png`
    await page.screenshot({ path: path.join(info.outputDir, file), animations: 'disabled' })
  }
  // Takes the first match, because Playwright rejects a visibility check on a locator that matches
  // several elements.
  const sees = (text: string | RegExp) =>
    expect(page.getByText(text).first()).toBeVisible({ timeout: 20_000 * patience })
  const press = (name: string | RegExp) => page.getByRole('button', { name }).first().click()

  await phone.pair()
  await sees('What should we build?')
  await picture('paired')

  await phone.openDrawer()
  await picture('chats')
  await press(/^Tests for the tide table/)
  await sees('Please cover the tide table with tests.')
  await picture('read')

  await attachPhoto(phone)
  await phone.write('The tide was late today. Please run the tests.')
  await picture('written')
  await phone.send()
  await sees('The tide was late today. Please run the tests.')
  await picture('working')
  // The end of the agent's turn is recognised by the Stop button being gone.
  await expect(page.getByRole('button', { name: 'Stop', exact: true })).toHaveCount(0, {
    timeout: 40_000 * patience,
  })
  await picture('worked')

  await phone.say('Now deploy it')
  await press(/^Show details/)
  await sees('sudo systemctl restart lamp')
  await picture('what is approved')
  // The details have to be closed before the answer is given in the chat. The test ID picks their
  // own Close button.
  await page.getByTestId('approval-details').getByRole('button', { name: 'Close' }).click()
  await press('Allow once')
  await sees('Deployed. The lamp restarted and is responding.')

  await phone.say('Ask me about the paint')
  await expect(page.getByRole('radio').first()).toBeVisible({ timeout: 20_000 * patience })
  await picture('asked')
  await page.getByRole('radio', { name: /^At sunset/ }).click()
  await press('Send')
  await sees("I'll set the lamp to that.")

  await phone.say('Tell me a long story')
  // Waits until the story has begun, so that there is a running answer to stop.
  await sees('Night 1')
  await press('Stop')
  await expect(page.getByRole('button', { name: 'Stop', exact: true })).toHaveCount(0)
  await sees(/^You stopped/)
  await picture('stopped')

  await hold(phone, 'Tell me a long story')
  await press('Edit and resend')
  await page.getByRole('textbox', { name: 'Edit and resend' }).fill('How long did it take?')
  await picture('edited')
  await page.getByRole('dialog').getByRole('button', { name: 'Send', exact: true }).click()
  await sees('How long did it take?')
  // The edited message replaces the old one, so the old text must not remain anywhere on the page.
  await expect(page.getByText('Tell me a long story')).toHaveCount(0)
  await expect(page.getByRole('button', { name: 'Stop', exact: true })).toHaveCount(0, {
    timeout: 20_000 * patience,
  })

  await press('Chat options')
  await page.getByRole('dialog').getByRole('button', { name: 'Search in chat' }).click()
  await page.getByRole('textbox', { name: 'Search in chat' }).fill('clocks change')
  // The counter must stand on the first match, with a total of one digit, as in "1 / 3".
  await expect(page.getByTestId('in-chat-search-count')).toHaveText(/^1 \/ \d$/)
  await sees('Done: 14 cases, two of them for the days when the')
  await picture('found')
  await page.getByRole('button', { name: 'Close', exact: true }).click()

  await hold(phone, 'How long did it take?')
  await press('Fork chat from here')
  // The message alone wouldn't prove a fork, since the original chat shows it too. The changed
  // address does.
  await expect(page).not.toHaveURL(/thread-tests/)
  await sees('How long did it take?')
  await picture('forked')

  // A browser that is offline may not hear that a link was cut, and takes half a minute to miss it.
  await desktop.goAway()
  await page.context().setOffline(true)
  await phone.say('And tomorrow?')
  // The message has to appear in the chat although it can't be sent yet.
  await sees('And tomorrow?')
  await sees(/^Reconnecting|^Can't reach/)
  await picture('in a tunnel')

  // The app is closed before the message could leave, and opened again at home.
  const context = page.context()
  // The address has to be read before the page closes, because the new page opens the same chat
  // with it.
  const address = page.url()
  // Closes only the page. The browser context stays and keeps its storage, where the unsent
  // message can outlast the page.
  await page.close()
  // Goes online only after the old page is closed, so that the message can be sent only by the
  // reopened app.
  await context.setOffline(false)
  await desktop.comeBack()
  const again = await context.newPage()
  await again.goto(address)
  await expect(again.getByText('And tomorrow?', { exact: true })).toHaveCount(1)
  // The page could show the message without having delivered it, so the computer is asked too. One
  // copy means that it was neither lost nor sent twice.
  await expect.poll(() => desktop.countMessages('And tomorrow?')).toBe(1)
  await expect(again.getByRole('button', { name: 'Stop', exact: true })).toHaveCount(0, {
    timeout: 20_000 * patience,
  })
  // The helper for pictures is tied to the closed page, so this one is taken directly. The number
  // 99 sorts it last.
  await again.screenshot({ path: path.join(info.outputDir, '99 home again.png') })
})
