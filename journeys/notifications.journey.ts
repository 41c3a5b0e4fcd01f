/*
 * These tests follow a request for the user's attention from the computer to the chat that it
 * belongs to. The first one finds a waiting question through the list on the home page. The others
 * put the app in the background, let the computer cause a notification, and tap it while something
 * else is open, such as a form, a dialog, a drawer or a sheet. They share a helper that starts a
 * turn in 'thread-welcome', so 'Allow once' on the screen means that this chat is open.
 */
import { randomUUID } from 'node:crypto'
import type { DemoDesktop } from '@tarn/demo-desktop'
import { type AnyPhone, everywhere, expect, onPhones } from './everywhere'
import type { HostedPhone } from './hostedPhone'

const testTitle = 'a question from a room can be opened from the home page'

async function openQuestionFromHome({ phone }: { phone: AnyPhone }): Promise<void> {
  await phone.wasPaired()
  await phone.open('/tarnbot-room/room-watch')
  await phone.sees('2 Tarnbots')
  await phone.say('@Moth several questions')
  await phone.sees('Which colour should the lamp have?')
  await phone.open('/tarnbots')
  // The room must be marked as waiting before the test goes to the home page, where the same label
  // is used to find it.
  await phone.sees('The night watch, Needs you')
  await phone.tap('Chat')
  // The list on the home page is shortened, and the room is reached after expanding it. The
  // pattern accepts any number, so additional chats don't break the test.
  await phone.tap(/^Show \d+ more$/)
  await phone.tap('The night watch, Needs you')
  await phone.sees('Which colour should the lamp have?')
}

everywhere(testTitle, openQuestionFromHome)

/**
 * Moves the app to the background, and starts a turn at the computer that needs approval. Then opens the notification
 * about it.
 */
async function openApprovalNotification(phone: HostedPhone, desktop: DemoDesktop): Promise<void> {
  // The app must be in the background before the turn starts, so that the request for approval
  // arrives while the user is elsewhere.
  phone.app.setAppState('background')
  await desktop.request('orchestration.dispatchCommand', {
    type: 'thread.turn.start',
    commandId: randomUUID(),
    threadId: 'thread-welcome',
    message: { messageId: randomUUID(), role: 'user', text: 'Please deploy it', attachments: [] },
  })
  // The array has one entry, so this also fails if there is a second notification. The helper
  // therefore expects a phone that has no notifications yet.
  await expect.poll(() => phone.device.notifications).toMatchObject([{ body: 'Needs your approval' }])
  phone.app.tapNewestNotification()
}

onPhones(
  'opening a notification asks before it discards a form, and closes a dialog or page that would cover the chat',
  async ({ phone, desktop }) => {
    await phone.wasPaired()
    await phone.openChat('lamp flicker')
    // Nothing is typed into the rename dialog, so it closes without a question. The two forms
    // below contain text, so they ask first.
    await phone.tap('Chat options')
    await phone.tap('Rename')
    await phone.sees('Rename chat')
    await openApprovalNotification(phone, desktop)
    await phone.sees('Allow once')
    await phone.seesNoMore('Rename chat')

    await phone.open('/automations/edit')
    await phone.fill('Name', 'Look after the lamp')
    // The same notification is tapped again for each page, so no further turn is needed. 'Cancel'
    // must keep the form, and the next tap must ask again.
    phone.app.tapNewestNotification()
    await phone.tap('Cancel')
    await phone.sees('New task')
    phone.app.tapNewestNotification()
    await phone.tap('Discard')
    await phone.sees('Allow once')

    await phone.open('/settings')
    await phone.tap('Report a problem')
    await phone.fill('Describe the problem', 'The lamp is out')
    phone.app.tapNewestNotification()
    await phone.tap('Discard')
    await phone.sees('Allow once')

    await phone.open('/settings')
    // The pairing page holds no input from the user, so it gives way to the chat without asking.
    await phone.tap('Change computer')
    await phone.sees('Scan the code')
    phone.app.tapNewestNotification()
    await phone.sees('Allow once')
  },
)

onPhones(
  'a notification opens its chat, even while the app asks whether to open a link',
  async ({ phone, desktop }) => {
    await phone.pair()
    await phone.openDrawer()
    // Wait until the lists have loaded. An approval request that already exists at that time causes no notification.
    await phone.tap('Why does the lamp flicker?')
    // The link comes first, so its question is already on the screen when the notification is
    // tapped.
    phone.app.openLink('tarn://pair?origin=http://127.0.0.1:9&token=code')
    await phone.sees('Switch')
    await openApprovalNotification(phone, desktop)
    await phone.sees('Allow once')
    // The chat could appear briefly and then be covered again. Checking once more when the app is
    // idle shows that it stays.
    await phone.app.waitUntilIdle()
    await phone.sees('Allow once')
    await phone.seesNoMore('Switch')

    await phone.open('/preview?url=http://localhost:4321')
    await phone.sees('Open this page using your computer?')
    phone.app.tapNewestNotification()
    await phone.app.waitUntilIdle()
    await phone.sees('Allow once')
  },
)

onPhones(
  'a notification opens its chat, even while the drawer and the menu of another chat are open',
  async ({ phone, desktop }) => {
    await phone.pair()
    await phone.openDrawer()
    await phone.sees('Why does the lamp flicker?')
    await phone.app.longPress('Paint the tower')
    await phone.sees('Archive')
    await openApprovalNotification(phone, desktop)
    // The tap approves the waiting turn, which lets it finish. The test then waits for the
    // computer to be idle before it looks for the reply.
    await phone.tap('Allow once')
    await desktop.untilIdle('thread-welcome')
    await phone.sees(/^Deployed/)
  },
)

onPhones(
  "Back from a chat that a notification has opened doesn't reopen a sheet on the home page",
  async ({ phone, desktop }) => {
    await phone.pair()
    await phone.write('Hello')
    await phone.tap(/^Model: /)
    await phone.sees('How hard to think')
    await openApprovalNotification(phone, desktop)
    await phone.sees('Allow once')
    // This is the system's Back button, so the test is limited to Android by the list at the end.
    phone.app.pressBack()
    await phone.seesNoMore('Allow once')
    await phone.seesNoMore('How hard to think')
  },
  ['android'],
)

onPhones(
  'a question in a group chat causes a notification, which opens the chat',
  async ({ phone, desktop }) => {
    await phone.wasPaired()
    await phone.open('/tarnbots')
    await phone.sees('The night watch')
    // The app watches for notifications only after its first frame, when it also starts to prefetch data.
    await desktop.untilReceived('server.tarnCloudAccount.state')
    phone.app.setAppState('background')
    await desktop.request('tarnbotRoom.send', {
      requestId: randomUUID(),
      roomId: 'room-watch',
      text: '@Moth several questions',
      picked: [],
    })
    // Other notifications may exist here, so the test looks for one with this title and text, and
    // ignores its other fields.
    await expect
      .poll(() => phone.device.notifications)
      .toContainEqual(expect.objectContaining({ title: 'The night watch', body: 'Needs you' }))
    phone.app.tapNewestNotification()
    await phone.sees('Which colour should the lamp have?')
  },
)
