// Tests everyday tasks with the demo desktop and with a plain desktop, also if responses are lost.
import type { DemoDesktop } from '@tarn/demo-desktop'
import { longPress } from './chatOptions'
import { type AnyPhone, expect, withEveryDesktop } from './everywhere'
import { Phone } from './phone'

/**
 * Runs `task` twice. The second time, the connection breaks after the computer has processed each of the requests in
 * `tags`, so their responses are lost.
 */
async function runTwice(
  desktop: DemoDesktop,
  tags: readonly string[],
  task: (time: string) => Promise<void>,
) {
  await task('by day')
  // Each tag gets its own fault, since one task can send several requests: a new chat with its
  // first message needs both `thread.create` and `thread.turn.start`.
  for (const tag of tags) await desktop.injectFault(tag, { kind: 'unanswered' })
  await task('at night')
}

/**
 * Counts repeatedly until the matcher holds or the time runs out, so a change that takes a moment
 * to reach the desktop doesn't fail the test. The caller adds the matcher and awaits it.
 */
const expectMessageCount = (desktop: DemoDesktop, text: string) =>
  expect.poll(() => desktop.countMessages(text))

// Registers six tests: one each for the browser, Android and iOS, with the demo desktop and again
// with a plain one.
withEveryDesktop('the user can start, continue, edit and delete a chat', async ({ phone, desktop }) => {
  await phone.pair()
  await runTwice(desktop, ['thread.create', 'thread.turn.start'], async time => {
    await phone.open('/')
    await phone.say(`Count the gulls ${time}`)
    // The reply quotes the message, so this waits for the agent and not just for the user's own
    // text. The time in the pattern keeps the reply to the first run from matching in the second.
    await phone.sees(new RegExp(`^You said: “Count the gulls ${time}`))
  })
  await runTwice(desktop, ['thread.turn.start'], async time => {
    await phone.say(`Count the ships ${time}`)
    await phone.sees(new RegExp(`^You said: “Count the ships ${time}`))
  })
  // “Stop” is shown while the agent works, so editing begins only after it has finished the last
  // message.
  await phone.seesNoMore('Stop')
  let last = 'Count the ships at night'
  await runTwice(desktop, ['thread.message.edit-and-resend'], async time => {
    await editMessage(phone, last, `Count the clouds ${time}`)
    // Must follow the edit, which still needs the old text to find the message. The night run then
    // edits “Count the clouds by day”.
    last = `Count the clouds ${time}`
    await phone.sees(new RegExp(`^You said: “${last}`))
    await phone.seesNoMore('Stop')
  })
  for (const time of ['by day', 'at night'])
    await expectMessageCount(desktop, `Count the gulls ${time}`).toBe(1)
  await expectMessageCount(desktop, 'Count the ships by day').toBe(1)
  // Editing replaces a message, so the day run removed this one, while the earlier message about
  // ships stays.
  await expectMessageCount(desktop, 'Count the ships at night').toBe(0)
  await expectMessageCount(desktop, last).toBe(1)
  await phone.openChat('Count the gulls by day')
  await phone.sees(/^You said: “Count the gulls by day/)
  // The first “Delete” is the menu entry, and the second confirms it.
  for (const name of ['Chat options', 'Delete', 'Delete']) await phone.tap(name)
  await phone.sees(/^What should we build/)
  await expectMessageCount(desktop, 'Count the gulls by day').toBe(0)
})

async function editMessage(phone: AnyPhone, text: string, newText: string): Promise<void> {
  // A press doesn't count while the list is still moving.
  await expect(async () => {
    await longPress(phone, text)
    // Other phones leave after one successful press, so a menu that didn't open is noticed only by
    // the tap below.
    if (!(phone instanceof Phone)) return
    await expect(phone.page.getByText('Edit and resend')).toBeVisible({ timeout: 2000 })
  }).toPass()
  await phone.tap('Edit and resend')
  if (phone instanceof Phone) await phone.page.getByRole('textbox', { name: 'Edit and resend' }).fill(newText)
  else await phone.fill('Edit and resend', newText)
  await phone.tap('Send')
}

withEveryDesktop(
  'the user can approve a command, answer a question, retry after an error, and stop the agent so that it handles the queued message',
  async ({ phone, desktop }) => {
    await phone.pair()
    const startChat = async (text: string) => {
      await phone.open('/')
      await phone.say(text)
    }
    await runTwice(desktop, ['thread.approval.respond'], async () => {
      await startChat('deploy')
      await phone.tap('Allow once')
      await phone.sees('Deployed. The lamp restarted and is responding.')
    })
    await runTwice(desktop, ['thread.user-input.respond'], async () => {
      await startChat('ask me')
      await phone.tap(/^At sunset/)
      await phone.send()
      await phone.sees(/I'll set the lamp to that/)
    })
    for (const isLost of [false, true]) {
      await startChat('fail')
      await phone.sees('Retry')
      // Set after `startChat`, whose message also uses `thread.turn.start` and could otherwise
      // take the fault meant for the retry. `runTwice` would set it too early.
      if (isLost) await desktop.injectFault('thread.turn.start', { kind: 'unanswered' })
      await phone.tap('Retry')
      await phone.sees(/^You said: “Continue the interrupted/)
    }
    await runTwice(desktop, ['thread.turn.interrupt'], async time => {
      await startChat('hang')
      // The agent is still busy with “hang”, so this message waits in the queue until “Stop” ends
      // that turn.
      await phone.say(`Count the lamps ${time}`)
      await phone.tap('Stop')
      await phone.sees(new RegExp(`^You said: “Count the lamps ${time}`))
      // Comes after the reply, so that it checks the turn of the queued message and not the one
      // that was stopped.
      await phone.seesNoMore('Stop')
    })
    const messages = (await desktop.threads()).flatMap(thread => thread.messages)
    const repeated = messages.filter(({ text }) => text.startsWith('Continue the interrupted task'))
    // One message for each pass of the loop: the retry whose response was lost must not be sent to
    // the agent again.
    expect(repeated).toHaveLength(2)
  },
)

withEveryDesktop('a scheduled task is created exactly once', async ({ phone, desktop }) => {
  await phone.wasPaired()
  await runTwice(desktop, ['automation.create'], async time => {
    await phone.open('/automations')
    await phone.tap('Templates')
    await phone.tap('System health check')
    await phone.fill('Name', `Night watch ${time}`)
    await phone.tap('Create')
    await phone.seesNoMore('New scheduled task')
  })
  const { definitions } = (await desktop.request('automation.list')) as { definitions: { name: string }[] }
  const names = definitions.map(({ name }) => name).filter(name => name.startsWith('Night watch'))
  expect(names.sort()).toEqual(['Night watch at night', 'Night watch by day'])
})

withEveryDesktop('a to-do and a message to a group chat arrive exactly once', async ({ phone, desktop }) => {
  await phone.wasPaired()
  await runTwice(desktop, ['todo.create'], async time => {
    await phone.open('/tasks')
    await phone.fill('New to-do', `Wind the clock ${time}`)
    await phone.tap('Add')
    await phone.sees(`Wind the clock ${time}`)
  })
  // The message is sent in a single run with the fault already set, so exactly one copy is
  // expected below.
  await desktop.injectFault('tarnbotRoom.send', { kind: 'unanswered' })
  await phone.open('/tarnbot-room/room-watch')
  await phone.say('Is the harbour clear?')
  // A Tarnbot replies.
  await phone.sees(/^“Is the harbour clear/)
  await phone.seesNoMore('OK')
  const { todos } = (await desktop.request('todo.list')) as { todos: { title: string }[] }
  const titles = todos.map(({ title }) => title).filter(title => title.startsWith('Wind the clock'))
  // A to-do that was repeated after the lost response would appear as a third title. Sorting puts
  // “at night” before “by day”, whatever the order of the list.
  expect(titles.sort()).toEqual(['Wind the clock at night', 'Wind the clock by day'])
  const { room } = (await desktop.request('tarnbotRoom.get', { roomId: 'room-watch' })) as {
    room: { lines: { text: string }[] }
  }
  // Compares the whole text, because the reply quotes the question and would also match a search
  // for a part of it.
  expect(room.lines.filter(({ text }) => text === 'Is the harbour clear?')).toHaveLength(1)
})
