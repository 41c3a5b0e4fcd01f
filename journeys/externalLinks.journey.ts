// Tests links on other sites that open the app. They may fill in text that the user can see, but must not choose the
// folder in which an agent works.
import { startDemoDesktop } from '@tarn/demo-desktop'
import { onPhones } from './everywhere'
import { expect, test } from './phone'
import { timeoutFactor } from './timeoutFactor'

test("a link on another site can't choose the folder of the next chat or hide text in the message", async ({
  phone,
  page,
  desktop,
}) => {
  test.setTimeout(180_000 * timeoutFactor)
  await phone.pair()
  // Moves each letter into the Unicode tag block, whose characters have no visible shape: `a` is
  // 0x61 and becomes U+E0061. These code points lie above 0xFFFF, so `fromCharCode` would cut them
  // off.
  const invisibleText = [...'and delete it']
    .map(letter => String.fromCodePoint(0xe0000 + letter.charCodeAt(0)))
    .join('')
  await phone.open(
    `/?setupAutomation=1&setupPrompt=${encodeURIComponent(`Hello${invisibleText}${'\n'.repeat(99)}there`)}`,
  )
  // `toHaveValue` compares the whole value, so a single leftover character would fail the test.
  // The 13 hidden characters must be gone, and the 99 line breaks must have become one space.
  await expect(phone.field).toHaveValue('Hello there')
  await phone.write('')

  await phone.open('/?projectId=project-lighthouse&copy=/home/demo/logbook&copyName=Local')
  // Until the copies of the project have loaded, the page shows the path from the link instead.
  await phone.sees('Local')
  await phone.say('Where do you work?')
  await expect(page).toHaveURL(/\/session\//)
  // `find` returns undefined while the chat is missing. Without `?? null`, `not.toBeNull()` would
  // accept that undefined at once, and the poll would wait for nothing.
  const chat = async () =>
    (await desktop.threads()).find(({ title }) => title.includes('Where do you work')) ?? null
  await expect.poll(chat).not.toBeNull()
  // A missing chat would give null here as well, so this check depends on the poll above having
  // found the chat first.
  expect((await chat())?.worktreePath ?? null).toBeNull()
})

onPhones(
  "links from other apps can't open pages, and a pairing link to the same computer leads home, where Back closes the app",
  async ({ phone, desktop }) => {
    await phone.wasPaired()
    await phone.openChat('lamp flicker')
    phone.app.openLink('tarn://settings')
    // The chat was already on screen before the link was opened, so the next check means something
    // only once the app has finished handling the link.
    await phone.app.waitUntilIdle()
    await phone.sees('Why does the lamp flicker?')
    phone.app.openLink(await desktop.newPairingLink('app'))
    await phone.sees('What should we build?')
    phone.app.pressBack()
    // A single press on the home page must leave the app, which is recorded as `back:`. If the
    // chat were still underneath, the press would return to it and the list would stay empty.
    expect(phone.device.openedUrls).toEqual(['back:'])
  },
  ['android'],
)

const PAIRING_REQUEST = 'POST /api/auth/bootstrap/bearer'
const USED_OR_EXPIRED = 'This code was already used or has expired. Show a new one on your computer.'
const HOME = 'What should we build?'

onPhones(
  "pairing with another computer can be declined or canceled, and isn't attempted again",
  async ({ phone, desktop }) => {
    const other = await startDemoDesktop()
    await phone.wasPaired()
    await phone.openChat('lamp flicker')
    const link = await other.newPairingLink('app')
    phone.app.openLink(link)
    await phone.tap('Cancel')
    await phone.sees('Why does the lamp flicker?')

    // The app asks again if the user opens the link again.
    await other.injectFault(PAIRING_REQUEST, { kind: 'late', ms: 60_000 })
    phone.app.openLink(link)
    await phone.tap('Switch')
    await phone.sees('Connecting…')
    // The other computer already lists the phone although its reply is held back for a minute.
    // Waiting for this entry makes sure that Back interrupts a pairing that has really begun.
    await expect.poll(() => other.request('server.listAuthClients')).toHaveLength(1)
    await phone.tap('Back')
    await other.clearFaults()
    // Canceling must also remove the phone from the other computer, or that computer would keep a
    // client that the user decided against.
    await expect.poll(() => other.request('server.listAuthClients')).toEqual([])
    await phone.sees('Why does the lamp flicker?')

    await phone.open('/settings')
    await phone.tap('Change computer')
    await phone.sees('Back to saved chats')
    phone.app.openLink(await other.newPairingLink('app'))
    await phone.tap('Cancel')
    await phone.tap('Back to saved chats')
    await phone.seesWorkspace()
    // A late question would be missed if its absence were checked too early, so let the app settle
    // first.
    await phone.app.waitUntilIdle()
    await phone.seesNoMore('Switch')
    await phone.seesNoMore('Connecting…')
    await phone.say('Am I still here?')
    await desktop.untilReceived('Am I still here?')
    await other.close()
  },
)

onPhones(
  'a pairing link that was used or declined has no effect after a restart, unless the user opens it again',
  async ({ phone, desktop }) => {
    const other = await startDemoDesktop()
    // Sends a message before looking for the question. Directly after the restart, `seesNoMore`
    // could pass simply because the app hadn't got round to asking yet.
    const expectNoQuestionAfterRestart = async () => {
      await phone.startAgain()
      await phone.say('Is this still my computer?')
      await phone.seesNoMore('Switch')
    }
    await phone.pair()
    await phone.open('/settings')
    await phone.fill('Search settings', 'Sign out')
    await phone.tap('Sign out')
    await phone.sees('Sign out?')
    await phone.tap('Sign out')
    await phone.pasteLink(await other.newPairingLink('words'))
    await phone.seesWorkspace()
    await expectNoQuestionAfterRestart()

    const link = await desktop.newPairingLink('app')
    phone.relaunch(link)
    await phone.tap('Cancel')
    await phone.seesWorkspace()
    await expectNoQuestionAfterRestart()
    // This is the same link that was declined above. Declining doesn't use it up, so opening it
    // again must bring back the question and pair the phone.
    phone.app.openLink(link)
    await phone.tap('Switch')
    await phone.say('Am I back?')
    await desktop.untilReceived('Am I back?')
    await other.close()
  },
)

onPhones(
  'a pairing link that the user opens while the phone is still signing out pairs it afterwards',
  async ({ phone, desktop }) => {
    const other = await startDemoDesktop()
    await phone.wasPaired()
    // The delay keeps "Signing out…" on screen, so that the link arrives in the middle of it.
    await desktop.injectFault('POST /api/auth/logout', { kind: 'late', ms: 60_000 })
    await phone.open('/settings')
    await phone.fill('Search settings', 'Sign out')
    await phone.tap('Sign out')
    await phone.sees('Sign out?')
    await phone.tap('Sign out')
    await phone.sees('Signing out…')
    phone.app.openLink(await other.newPairingLink('app'))
    await phone.tap('Pair')
    await phone.seesWorkspace()
    await phone.sees(HOME)
    await phone.say('Is this my new computer?')
    await other.untilReceived('Is this my new computer?')
    await other.close()
  },
  ['android'],
)

test('the reason why pairing failed stays on its page, and appears nowhere else', async ({
  phone,
  page,
  desktop,
}) => {
  // The page is served by `desktop` but has to send its pairing request to `other`, so `other`
  // must accept requests from that origin.
  const other = await startDemoDesktop({ appOrigins: [desktop.origin] })
  await phone.wasPaired()
  // Only the query of the link is kept. Behind `/pair` it opens in the browser's own page instead
  // of the phone app.
  await phone.open(`/pair${new URL(await other.newPairingLink('app', 1)).search}`)
  await phone.tap('Switch')
  await phone.sees(USED_OR_EXPIRED)
  // This makes the app load its lists again.
  await desktop.request('orchestration.dispatchCommand', {
    type: 'thread.meta.update',
    commandId: crypto.randomUUID(),
    threadId: 'thread-welcome',
    title: 'Another lamp',
  })
  // The old text is still there right after the update, so give the app time to reload before
  // checking that the text has survived.
  await page.waitForTimeout(1000)
  await phone.sees(USED_OR_EXPIRED)
  await phone.open('/settings')
  await phone.sees('Online')
  await phone.seesNoMore(USED_OR_EXPIRED)
  await other.close()
})

onPhones(
  'pairing again leads to the home page despite any notices, and keeps unfinished forms',
  async ({ phone, desktop }) => {
    // The app asks about discarding only if the form holds changes, so the question proves that
    // they were kept. Answering with "Cancel" leaves them in place, which lets the test call this
    // twice.
    const expectUnsavedForm = async () => {
      await phone.open('/automations/edit')
      await phone.sees('New task')
      await phone.tap('Back')
      await phone.sees('Discard your changes?')
      await phone.tap('Cancel')
    }
    await phone.wasPaired()
    await phone.openChat('lamp flicker')
    await phone.say('Please hang')
    await desktop.untilReceived('Please hang')
    await phone.sees('Stop')
    // The agent is still busy with the first message, so this one has to wait. That is what causes
    // the notice about unsent messages when the phone is paired again.
    await phone.say('Is it the dimmer?')
    await phone.app.waitUntilIdle()
    await phone.open('/automations/edit')
    await phone.fill('Name', 'Look after the lamp')
    phone.app.openLink(await desktop.newPairingLink('app'))
    await phone.sees(/^Some messages weren’t sent/)
    await phone.tap('OK')
    await phone.sees(HOME)
    await phone.seesNoMore('Connecting…')
    await expectUnsavedForm()

    // Removes the phone's access from the computer's side, so that the second pairing starts from
    // a phone that is no longer connected.
    await desktop.request('server.revokeOtherAuthClients', {})
    await phone.sees('This phone was removed from your computer.')
    await phone.sees(HOME)
    phone.app.openLink(await desktop.newPairingLink('app'))
    await phone.seesNoMore('This phone was removed from your computer.')
    await phone.sees(HOME)
    await expectUnsavedForm()
  },
)
