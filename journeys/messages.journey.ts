// A message that was sent arrives once, whatever happens to the phone, its network or the computer meanwhile; one
// that is refused comes back.
import type { Route } from '@playwright/test'
import { chooseOption, cutConnection, permissionsOption, sentLabel } from './chatOptions'
import { everywhere } from './everywhere'
import { expect, Phone, test } from './phone'
import { timeoutFactor } from './timeoutFactor'

const logFile = {
  name: 'fog log.txt',
  mimeType: 'text/plain',
  buffer: Buffer.from('Fog until noon. '.repeat(20_000)),
}

async function attachLog({ page }: Phone): Promise<void> {
  await page.getByRole('button', { name: 'Add photos, files or apps' }).click()
  const choosing = page.waitForEvent('filechooser')
  await page.getByText('Files', { exact: true }).click()
  await (await choosing).setFiles(logFile)
  await expect(page.getByText(logFile.name)).toBeVisible()
}

test('a message written in a tunnel goes when the phone is out of it, with its file', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  const chat = await phone.openChat('lamp flicker')
  await expect(phone.field).toBeVisible()
  await desktop.goOffline()
  await attachLog(phone)
  await phone.say('Read this when you can')
  await expect(phone.field).toHaveValue('')
  await expect(page.getByText('Read this when you can', { exact: true })).toBeVisible()
  expect(await desktop.countMessages('Read this when you can')).toBe(0)

  await desktop.goOnline()
  await expect.poll(() => desktop.countMessages('Read this when you can')).toBe(1)
  const sent = (await desktop.thread(chat))?.messages.find(({ text }) => text === 'Read this when you can')
  expect(sent?.attachments).toMatchObject([{ name: logFile.name, sizeBytes: logFile.buffer.length }])
  await expect(page.getByText('Read this when you can', { exact: true })).toHaveCount(1)
})

test('a message whose file was on its way when the tunnel came goes after it, both once', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  const chat = await phone.openChat('lamp flicker')
  const upload = new Promise<Route>(resolve => {
    page.route('**/api/attachments/upload?*', resolve, { times: 1 })
  })
  await attachLog(phone)
  await phone.say('Read this')
  // The field is free for the next one.
  await expect(phone.field).toHaveValue('')
  await phone.write('And')
  await desktop.goOffline()
  await (await upload).abort()
  await expect(phone.field).toHaveValue('And')
  await expect(page.getByText('Read this', { exact: true })).toBeVisible()
  await desktop.goOnline()
  await expect.poll(() => desktop.countMessages('Read this')).toBe(1)
  const sent = (await desktop.thread(chat))?.messages.find(({ text }) => text === 'Read this')
  expect(sent?.attachments).toMatchObject([{ name: logFile.name, sizeBytes: logFile.buffer.length }])
})

test('a finger that sends presses nothing that comes in its place', async ({ phone, desktop }) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  await phone.write('Is anyone up?')
  await page.getByRole('button', { name: 'Send', exact: true }).tap()
  await expect(page.getByText('You said: “Is anyone up?”')).toBeVisible()
  await expect(page.getByRole('dialog')).toHaveCount(0)
  await expect(page.getByText(/^You stopped/)).toHaveCount(0)
  expect(await desktop.countMessages('Is anyone up?')).toBe(1)
})

test('a phone that dies while it sends has sent once', async ({ phone, desktop }) => {
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  await expect(phone.field).toBeVisible()
  await desktop.stall()
  await phone.say('Is the lamp lit?')
  await expect(phone.field).toHaveValue('')
  const context = phone.page.context()
  await phone.page.close()
  await desktop.resume()

  const reopened = new Phone(await context.newPage(), desktop)
  await reopened.openChat('lamp flicker')
  await expect(reopened.page.getByText('Is the lamp lit?', { exact: true })).toHaveCount(1)
  await expect.poll(() => desktop.countMessages('Is the lamp lit?')).toBe(1)
})

test('a refused message is back in its field, before what was written since', async ({ phone, desktop }) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  await attachLog(phone)
  await desktop.refuse('orchestration.dispatchCommand', 'The keeper sleeps.')
  await expect(page.getByRole('progressbar')).toHaveCount(0)
  await desktop.stall()
  await phone.say('Wake up')
  await phone.write('And light the lamp')
  await desktop.resume()
  await expect(page.getByText('Message not sent')).toBeVisible()
  await page.getByRole('button', { name: 'OK' }).click()
  await expect(phone.field).toHaveValue('Wake up\n\nAnd light the lamp')
  // Once: the message that was refused leaves the chat, and its file stands above the field.
  await expect(page.getByText(logFile.name)).toHaveCount(1)
  await desktop.clearFaults()
  await phone.send()
  await expect.poll(() => desktop.countMessages('Wake up\n\nAnd light the lamp')).toBe(1)
  expect(await desktop.countMessages('Wake up')).toBe(0)
})

test('a draft keeps its text and its file when the phone is closed', async ({ phone, desktop }) => {
  await phone.wasPaired()
  const chat = await phone.openChat('lamp flicker')
  await attachLog(phone)
  await phone.write('What does it say?')
  await phone.page.waitForTimeout(500)
  await phone.page.reload()
  await expect(phone.field).toHaveValue('What does it say?')
  await expect(phone.page.getByText(logFile.name)).toBeVisible()
  await phone.send()
  await expect.poll(() => desktop.countMessages('What does it say?')).toBe(1)
  const sent = (await desktop.thread(chat))?.messages.find(({ text }) => text === 'What does it say?')
  expect(sent?.attachments).toMatchObject([{ name: logFile.name, sizeBytes: logFile.buffer.length }])
})

test('a request for a picture that was refused goes out as it was typed, once the computer takes it', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  await page.getByRole('button', { name: 'Add photos, files or apps' }).click()
  await page.getByRole('switch', { name: 'Create image' }).click()
  await desktop.refuse('orchestration.dispatchCommand', 'The keeper sleeps.')
  await phone.say('A red lamp')
  await expect(page.getByText('Message not sent')).toBeVisible()
  await page.getByRole('button', { name: 'OK' }).click()
  await expect(phone.field).toHaveValue('A red lamp')
  await desktop.clearFaults()
  await phone.send()
  await expect.poll(() => desktop.countMessages('Create an image: A red lamp')).toBe(1)
})

test.describe('behind an agent that takes its time', () => {
  test.use({ speed: 1 })

  test('what waits behind a running turn still waits after the app was opened anew', async ({
    phone,
    desktop,
  }) => {
    const { page } = phone
    await phone.wasPaired()
    await phone.openChat('lamp flicker')
    await phone.say('Tell it slowly')
    await expect(page.getByRole('button', { name: 'Stop', exact: true })).toBeVisible()
    await phone.say('And then?')
    const steer = page.getByRole('button', { name: 'Send now: And then?' })
    await expect(steer).toBeVisible()
    await page.reload()
    await expect(page.getByRole('button', { name: 'Stop', exact: true })).toBeVisible()
    await expect(steer).toBeEnabled()
    expect(await desktop.countMessages('And then?')).toBe(0)
    await page.getByRole('button', { name: 'Stop', exact: true }).click()
    await expect.poll(() => desktop.countMessages('And then?')).toBe(1)
  })
})

test('what is written while an agent waits for an answer reaches it at once', async ({ phone, desktop }) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  await phone.say('Ask me about the paint')
  await page.getByRole('button', { name: 'Reply in chat' }).click()
  await phone.write('Blue, please')
  // The question has one of its own, which wants a choice.
  await page.getByRole('button', { name: 'Send', exact: true, disabled: false }).click()
  await expect.poll(() => desktop.countMessages('Blue, please')).toBe(1)
  await expect(page.getByRole('radio')).toHaveCount(0)
})

test('a message that is sent while an agent waits for consent leaves the decision to the user', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.openChat('Deploy the new lamp')
  await expect(page.getByRole('button', { name: 'Allow once' })).toBeVisible()
  await attachLog(phone)
  await phone.send()
  const steer = page.getByRole('button', { name: 'Send now: 1 attachment' })
  await expect(steer).toBeDisabled()
  await expect(page.getByRole('button', { name: 'Allow once' })).toBeVisible()
  expect(await desktop.receivedRequests('thread.turn.start')).toEqual([])
})

test('an answer that is written in a tunnel reaches the agent that waits for it', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  await phone.say('Ask me about the paint')
  await page.getByRole('button', { name: 'Reply in chat' }).click()
  await phone.write('Blue, please')
  await desktop.goOffline()
  await expect(page.getByText('Reconnecting', { exact: false }).first()).toBeVisible()
  await page.getByRole('button', { name: 'Send', exact: true, disabled: false }).click()
  await expect(phone.field).toHaveValue('')
  await desktop.goOnline()
  await expect.poll(() => desktop.countMessages('Blue, please')).toBe(1)
  await expect(page.getByRole('radio')).toHaveCount(0)
})

test('a message that waits for its file goes where it was written, whatever is shown meanwhile', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  const chat = await phone.openChat('lamp flicker')
  const another = page.getByRole('button', { name: /Deploy the new lamp/ })
  await expect(another).toBeVisible()
  await desktop.untilReceived('orchestration.subscribeThread')
  await desktop.stall()
  await attachLog(phone)
  await phone.say('Read this')
  await expect(phone.field).toHaveValue('')
  await another.click()
  await expect(page.getByRole('heading', { name: 'Deploy the new lamp' })).toBeVisible()
  await desktop.resume()
  await expect.poll(() => desktop.countMessages('Read this')).toBe(1)
  expect((await desktop.thread(chat))?.messages.map(({ text }) => text)).toContain('Read this')
})

test('while a new chat starts, the user can begin another one and go elsewhere', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  await page.getByRole('button', { name: 'Back', exact: true }).click()
  await desktop.stall()
  await phone.say('Count the gulls')
  await expect(page.getByRole('heading', { name: 'Count the gulls' })).toBeVisible()
  await page.getByRole('button', { name: 'Back', exact: true }).click()
  await phone.say('Count the ships')
  await page.getByRole('button', { name: 'Back', exact: true }).click()
  await phone.openDrawer()
  await page.getByRole('button', { name: /Why does the lamp flicker/ }).click()
  await expect(page).toHaveURL(/\/session\//)
  const elsewhere = page.url()
  await desktop.resume()
  await expect.poll(() => desktop.countMessages('Count the gulls')).toBe(1)
  await expect.poll(() => desktop.countMessages('Count the ships')).toBe(1)
  await expect(page.getByRole('heading', { name: 'Why does the lamp flicker?' })).toBeVisible()
  expect(page.url()).toBe(elsewhere)
})

test('a sheet that was opened while writing gives the field back', async ({ phone }) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  await phone.field.click()
  await page.getByRole('button', { name: /^Model: / }).click()
  await page.getByTestId('model-sheet').getByRole('radio', { name: 'Claude Haiku 5' }).click()
  await expect(phone.field).toBeFocused()
  await expect(page.getByRole('button', { name: /^Model: Claude Haiku 5/ })).toBeVisible()
  await page.getByRole('button', { name: 'Add photos, files or apps' }).click()
  await page.getByTestId('plus-session-sheet').getByRole('button', { name: 'Close' }).click()
  await expect(phone.field).toBeFocused()
})

test('a new chat that the computer refuses gives back everything that was written in it', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  // The code of all pages comes with that of pairing; a computer that stalls gives no more.
  await phone.pairByLink()
  await expect(phone.field).toBeVisible()
  await desktop.refuse('orchestration.dispatchCommand', 'The keeper sleeps.')
  await desktop.stall()
  await phone.say('Count the gulls')
  await expect(page.getByRole('heading', { name: 'Count the gulls' })).toBeVisible()
  await phone.say('And the ships')
  await phone.write('And the clouds')
  await desktop.resume()
  await expect(page.getByText('Message not sent')).toBeVisible()
  await page.getByRole('button', { name: 'OK' }).click()
  await expect(page.getByRole('heading', { name: 'What should we build?' })).toBeVisible()
  await expect(phone.field).toHaveValue('Count the gulls\n\nAnd the ships\n\nAnd the clouds')
})

everywhere(
  'a first message that is refused or taken back leads back to its words',
  async ({ phone, desktop }) => {
    const expectNewChatPage = () => phone.sees(/^What should we build/)
    await phone.pair()
    await expectNewChatPage()
    await desktop.refuse('thread.turn.start', 'The keeper sleeps.', undefined, 1)
    await phone.say('Count the gulls')
    await phone.tap('OK')
    await expectNewChatPage()
    await desktop.injectFault('thread.turn.start', { kind: 'unanswered' })
    await desktop.injectFault('GET /ws/negotiate', { kind: 'unheard' }, 10_000)
    await phone.send()
    await phone.sees(/^Checking whether/)
    await phone.tap('Cancel')
    await expectNewChatPage()
    await phone.sees('Send')
    await desktop.clearFaults()
    await phone.sees('“Count the gulls”: Already sent')
    await phone.tap('OK')
    await phone.seesNoMore('Send')
    expect(await desktop.countMessages('Count the gulls')).toBe(1)
  },
)

everywhere(
  'words for one project come back there, wherever the next chat was to begin',
  async ({ phone, desktop }) => {
    await phone.wasPaired()
    await phone.open('/?projectId=project-lighthouse')
    await phone.sees('Needs your approval')
    await cutConnection(phone, desktop)
    await phone.say('Light it')
    await phone.sees('Cancel this message')
    await phone.tap('Back')
    for (const name of ['Add photos, files or apps', 'Project: Lighthouse', 'Logbook']) await phone.tap(name)
    await phone.sees('What should we build in Logbook?')
    await phone.openDrawer()
    for (const name of ['Light it', 'Cancel this message']) await phone.tap(name)
    await phone.sees('What should we build in Lighthouse?')
    await desktop.clearFaults()
    await phone.send()
    await desktop.untilReceived('thread.create')
    const [begun] = await desktop.receivedRequests('thread.create')
    expect(begun?.payload).toMatchObject({ projectId: 'project-lighthouse' })
  },
)

everywhere(
  'words that were written under “Ask for approval” go on asking when those of a waiting chat come back to them',
  async ({ phone, desktop }) => {
    await phone.wasPaired()
    await phone.open('/')
    await phone.sees('Needs your approval')
    await cutConnection(phone, desktop)
    await phone.say('Light it')
    await phone.sees('Cancel this message')
    await phone.tap('Back')
    for (const word of ['Approve for me', 'Ask for approval'])
      await chooseOption(phone, permissionsOption, word)
    await phone.write('Put it out')
    await phone.openDrawer()
    await phone.tap('Light it')
    await chooseOption(phone, permissionsOption, 'Full access')
    await phone.tap('Cancel this message')
    await phone.sees('Choose project')
    await desktop.clearFaults()
    await phone.send()
    expect(await sentLabel(desktop, permissionsOption, 'Light it\n\nPut it out')).toBe('Ask for approval')
  },
)

test('a message that is edited takes nothing away that was said meanwhile', async ({
  phone,
  desktop,
  browser,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  await phone.say('Is anyone up?')
  await expect(page.getByText('You said: “Is anyone up?”')).toBeVisible()
  await expect(page.getByRole('button', { name: 'Stop', exact: true })).toHaveCount(0, {
    timeout: 20_000 * timeoutFactor,
  })
  await expect(async () => {
    await page.getByText('Is anyone up?', { exact: true }).last().click({ delay: 700 })
    await page.getByRole('button', { name: 'Edit and resend' }).click({ timeout: 2000 })
  }).toPass()
  await page.getByRole('textbox', { name: 'Edit and resend' }).fill('Is the keeper up?')

  const other = new Phone(await browser.newPage(), desktop)
  await other.wasPaired()
  await other.openChat('lamp flicker')
  await other.say('The fog is here')
  await expect(page.getByText('The fog is here', { exact: true })).toBeAttached()
  await page.getByRole('dialog').getByRole('button', { name: 'Send', exact: true }).click()
  await expect(page.getByText('This chat has new messages', { exact: false })).toBeVisible()
  await page.getByRole('button', { name: 'OK' }).click()
  await expect(phone.field).toHaveValue('Is the keeper up?')
  expect(await desktop.countMessages('The fog is here')).toBe(1)
  await other.page.close()
})
