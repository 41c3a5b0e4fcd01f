// Tests the chat of a hub, a project whose coordinator delegates work to agents in other projects. The user can follow
// their work from this chat.
import { randomUUID } from 'node:crypto'
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { startDemoDesktop } from '@tarn/demo-desktop'
import { longPress } from './chatOptions'
import { everywhere } from './everywhere'
import { expect, Phone, test, webBuild } from './phone'
import { timeoutFactor } from './timeoutFactor'

const REPOSITORIES = ['project-lighthouse', 'project-logbook']

test.describe('with workers at normal speed', () => {
  test.use({ speed: 1 })

  test("a hub delegates work to two repositories, and the user can approve a worker's command from its link in the chat", async ({
    phone,
    desktop,
  }) => {
    // Three agents work in this test.
    test.slow()
    const { page } = phone
    const workerLink = (title: string) => page.getByRole('link', { name: title, exact: true }).last()
    await phone.wasPaired()
    await phone.open('/hub-chat/hub-season')
    await phone.say('Please delegate what is left')
    await page.getByRole('button', { name: '2 threads' }).click()
    await expect(workerLink('Check the fog horn')).toContainText('In progress')
    await expect(workerLink('Tidy the wiring notes')).toContainText('Waiting on you')
    const startedThreads = (await desktop.threads()).filter(({ title }) =>
      /^(Check the fog|Tidy the wiring)/.test(title),
    )
    expect(startedThreads.map(({ projectId }) => projectId).sort()).toEqual(REPOSITORIES)

    await workerLink('Tidy the wiring notes').click()
    await expect(page).toHaveURL(/threadId=/)
    await page.getByRole('button', { name: 'Allow once' }).click()
    await phone.sees(/waits until the light has settled/)
    await phone.open('/hub-chat/hub-season')
    await page.getByRole('button', { name: '2 threads' }).click()
    await expect(workerLink('Tidy the wiring notes')).toContainText('Completed')
    await expect(workerLink('Check the fog horn')).toContainText('Completed', {
      timeout: 20_000 * timeoutFactor,
    })
  })
})

everywhere(
  'a hub opens from the list, starts with a suggested message, and shows its workers',
  async ({ phone }) => {
    await phone.wasPaired()
    await phone.open('/hubs')
    await phone.tap('Open to visitors')
    await phone.tap('Make a plan')
    await phone.sees(/^Based on the project goal/)
    await phone.sees(/This is a demo/)
    await phone.say('delegate')
    await phone.tap('2 threads')
    await phone.sees('Waiting on you')
    await phone.tap('Overview')
    await phone.sees('Search threads')
  },
)

test('the chat of a hub offers no other project and no other account', async ({ phone }) => {
  await phone.wasPaired()
  await phone.open('/hub-chat/hub-season')
  await phone.tap('Add photos, files or apps')
  await phone.sees(/^Permissions: /)
  await phone.seesNoMore(/^Project: /)
  await phone.tap('Close')
  await phone.write('Which one pays?')
  await phone.tap(/^Model: /)
  await phone.sees(/^Permissions: /)
  await phone.seesNoMore(/^Account: /)
})

test('a suggested first message that is tapped twice is sent once', async ({ phone, desktop }) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/hub-chat/hub-visitors')
  await page.getByRole('button', { name: 'Make a plan' }).evaluate((pill: HTMLElement) => {
    pill.click()
    pill.click()
  })
  await phone.sees(/^Based on the project goal/)
  await phone.seesNoMore('Use my tools')
  const countUserMessages = async () => {
    const { messages = [] } = (await desktop.thread('thread-hub-visitors')) ?? {}
    return messages.filter(({ role }) => role === 'user').length
  }
  await expect.poll(countUserMessages).toBe(1)
  await desktop.untilIdle('thread-hub-visitors')
  expect(await countUserMessages()).toBe(1)
})

test("a hub's chat shows why it can't be loaded, and follows changes that are made at the computer", async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await desktop.refuse('projectAgent.listSummaries', 'The disk is full.')
  await phone.open('/hub-chat/hub-season')
  await expect(page.getByText('Couldn’t open this project')).toBeVisible()
  await desktop.clearFaults()
  // The app also retries automatically, possibly before the tap.
  await Promise.race([phone.tap('Try again'), phone.sees('Ready for the season')])
  await expect(page.getByRole('button', { name: 'Ready for the season', exact: true })).toBeVisible()

  const projectId = 'hub-season'
  await desktop.request('orchestration.dispatchCommand', {
    type: 'project.meta.update',
    commandId: randomUUID(),
    projectId,
    title: 'Before the ferry',
  })
  await expect(page.getByRole('button', { name: 'Before the ferry', exact: true })).toBeVisible()
  await desktop.request('projectAgent.delete', {
    requestId: randomUUID(),
    projectId,
    confirmName: 'Before the ferry',
  })
  await expect(page.getByText('This project is no longer on your computer.')).toBeVisible()
  await page.getByRole('button', { name: 'Projects', exact: true }).click()
  await expect(page).toHaveURL(/\/hubs$/)
})

test('the first message to a hub can be written while the computer is offline', async ({
  phone,
  desktop,
}) => {
  await phone.wasPaired()
  await phone.open('/hubs')
  await phone.sees('Open to visitors')
  await desktop.goOffline()
  await phone.tap('Open to visitors')
  await phone.say('Begin with the flags')
  await phone.sees('Begin with the flags')
  await desktop.goOnline()
  await desktop.untilReceived('Begin with the flags')
  await phone.sees(/This is a demo/)
})

test("a link in an archived worker's chat opens the file in the worker's own project", async ({ page }) => {
  const folder = mkdtempSync(path.join(tmpdir(), 'tarn-hub-'))
  const desktop = await startDemoDesktop({ web: webBuild, folder, speed: 5 })
  mkdirSync(path.join(folder, 'home/tarn/groups/season/docs'), { recursive: true })
  writeFileSync(path.join(folder, 'home/tarn/groups/season/docs/wiring.md'), 'What the coordinator noted')
  const phone = new Phone(page, desktop)
  await phone.wasPaired()
  await phone.open('/hub-chat/hub-season?threadId=thread-tests')
  await phone.say('See [the wiring](docs/wiring.md)')
  await expect(page.getByRole('link', { name: 'the wiring' })).toBeVisible()
  await desktop.untilIdle('thread-tests')
  const archive = { type: 'thread.archive', commandId: randomUUID(), threadId: 'thread-tests' }
  await desktop.request('orchestration.dispatchCommand', archive)
  await page.reload()
  await page.getByRole('link', { name: 'the wiring' }).click()
  await phone.sees(/^The sensor faces north/)
  await desktop.close()
  rmSync(folder, { recursive: true })
})

test("the chat of a hub can't be renamed, archived or deleted", async ({ phone }) => {
  const { page } = phone
  const menuEntry = (name: string) => page.getByRole('dialog').getByRole('button', { name, exact: true })
  await phone.wasPaired()
  await phone.open('/hub-chat/hub-season')
  await phone.tap('Chat options')
  await expect(menuEntry('Recap')).toBeEnabled()
  for (const name of ['Rename', 'Archive', 'Delete']) await expect(menuEntry(name)).toBeDisabled()
})

test("an agent's link to the chat of a Tarnbot opens the Tarnbot", async ({ phone }) => {
  await phone.wasPaired()
  await phone.open('/hub-chat/hub-visitors')
  await phone.say('Ask [the keeper](thread:thread-tarnbot-ada)')
  await phone.page.getByRole('link', { name: 'the keeper' }).click()
  await phone.sees('Message Ada…')
})

everywhere(
  "a fork of a hub's chat opens within the hub, and the chat of a Tarnbot can't be forked",
  async ({ phone, desktop }) => {
    await phone.wasPaired()
    await phone.open('/hub-chat/hub-visitors')
    await phone.say('Begin with the flags')
    await phone.sees(/This is a demo/)
    const known = new Set((await desktop.threads()).map(({ id }) => id))
    await longPress(phone, 'Begin with the flags')
    await phone.tap('Fork chat from here')
    const findForkId = async () => (await desktop.threads()).find(({ id }) => !known.has(id))?.id ?? ''
    await expect.poll(findForkId).not.toBe('')
    // The fork ends before the reply.
    await phone.seesNoMore(/This is a demo/)
    await phone.sees('Overview')
    await phone.say('Only here')
    const readForkedMessages = async () =>
      (await desktop.thread(await findForkId()))?.messages?.map(({ text }) => text)
    await expect.poll(readForkedMessages).toContain('Only here')
    await phone.open('/tarnbot/tarnbot-ada')
    await longPress(phone, 'Which errands are open this week?')
    await phone.sees('Hide on this phone')
    await phone.seesNoMore('Fork chat from here')
  },
)
