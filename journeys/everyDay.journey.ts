// What people do every day, with any desktop: each thing once as it should go, and once with an answer that is lost.
import type { DemoDesktop } from '@tarn/demo-desktop'
import { type AnyPhone, expect, withEveryDesktop } from './everywhere'
import { Phone } from './phone'
import { hold } from './rights'

/** The first time all goes well. Later, the link breaks once the computer has done each of these. */
async function twice(desktop: DemoDesktop, tags: readonly string[], act: (time: string) => Promise<void>) {
  await act('by day')
  // The faults are set between the two runs, so the first run isn't disturbed and the second can
  // meet one fault for each tag.
  for (const tag of tags) await desktop.misbehave(tag, { kind: 'unanswered' })
  await act('at night')
}

/**
 * Returns a poll without a matcher, so the caller must add one and await it, as in `await
 * said(desktop, last).toBe(1)`.
 */
const said = (desktop: DemoDesktop, text: string) => expect.poll(() => desktop.countMessages(text))

withEveryDesktop('a chat is begun, gone on with, and changed', async ({ phone, desktop }) => {
  await phone.pair()
  await twice(desktop, ['thread.create', 'thread.turn.start'], async time => {
    await phone.open('/')
    await phone.say(`Count the gulls ${time}`)
    await phone.sees(new RegExp(`^You said: “Count the gulls ${time}`))
  })
  // No page is opened here, so both messages continue the chat that was begun at night.
  await twice(desktop, ['thread.turn.start'], async time => {
    await phone.say(`Count the ships ${time}`)
    await phone.sees(new RegExp(`^You said: “Count the ships ${time}`))
  })
  await phone.seesNoMore('Stop')
  // The text of the message to edit next. It goes from “ships at night” to “clouds by day” and
  // then to “clouds at night”, because each run edits the result of the previous one.
  let last = 'Count the ships at night'
  await twice(desktop, ['thread.message.edit-and-resend'], async time => {
    await edit(phone, last, `Count the clouds ${time}`)
    last = `Count the clouds ${time}`
    await phone.sees(new RegExp(`^You said: “${last}`))
    await phone.seesNoMore('Stop')
  })
  // A count of 1 for the night shows that the message wasn't stored a second time after its answer
  // was lost.
  for (const time of ['by day', 'at night']) await said(desktop, `Count the gulls ${time}`).toBe(1)
  await said(desktop, 'Count the ships by day').toBe(1)
  await said(desktop, 'Count the ships at night').toBe(0)
  await said(desktop, last).toBe(1)
})

async function edit(phone: AnyPhone, text: string, better: string): Promise<void> {
  // A press is none while the list still moves under it.
  await expect(async () => {
    await hold(phone, text)
    // Without a `Phone`, nothing checks that the menu opened, so the press is repeated only if it
    // throws.
    if (!(phone instanceof Phone)) return
    // The short timeout leaves `toPass` time to press again if the list swallowed the first press.
    await expect(phone.page.getByText('Edit and resend')).toBeVisible({ timeout: 2000 })
  }).toPass()
  await phone.tap('Edit and resend')
  if (phone instanceof Phone) await phone.page.getByRole('textbox', { name: 'Edit and resend' }).fill(better)
  else await phone.fill('Edit and resend', better)
  await phone.tap('Send')
}

withEveryDesktop('an agent is allowed, answered, tried again and stopped', async ({ phone, desktop }) => {
  await phone.pair()
  const ask = async (words: string) => {
    await phone.open('/')
    await phone.say(words)
  }
  await twice(desktop, ['thread.approval.respond'], async () => {
    await ask('deploy')
    await phone.tap('Allow once')
    await phone.sees('Deployed. The lamp restarted and is responding.')
  })
  await twice(desktop, ['thread.user-input.respond'], async () => {
    await ask('ask me')
    await phone.tap(/^At sunset/)
    await phone.send()
    await phone.sees(/I'll set the lamp to that/)
  })
  // `twice` doesn't fit here: `ask` also starts a turn, so a fault set before it could hit the
  // first message instead of the retry.
  for (const isLost of [false, true]) {
    await ask('fail')
    await phone.sees('Retry')
    if (isLost) await desktop.misbehave('thread.turn.start', { kind: 'unanswered' })
    await phone.tap('Retry')
    await phone.sees(/^You said: “Continue the interrupted/)
  }
  await twice(desktop, ['thread.turn.interrupt'], async () => {
    await ask('hang')
    await phone.tap('Stop')
    await phone.seesNoMore('Stop')
  })
  const messages = (await desktop.threads()).flatMap(thread => thread.messages)
  // Each retry sends such a message in a chat of its own, so the messages of all chats are
  // searched. The two passes of the loop give 2, and a third message would mean that a retry was
  // carried out twice.
  const repeated = messages.filter(({ text }) => text.startsWith('Continue the interrupted task'))
  expect(repeated).toHaveLength(2)
})

withEveryDesktop('a task is made', async ({ phone, desktop }) => {
  await phone.wasPaired()
  await twice(desktop, ['automation.create'], async time => {
    await phone.open('/automations')
    await phone.tap('Templates')
    await phone.tap('System health check')
    await phone.fill('Name', `Night watch ${time}`)
    await phone.tap('Create')
    await phone.seesNoMore('New scheduled task')
  })
  const { definitions } = (await desktop.ask('automation.list')) as { definitions: { name: string }[] }
  const names = definitions.map(({ name }) => name).filter(name => name.startsWith('Night watch'))
  // Sorting makes the order of the desktop's list irrelevant. A task that was created twice would
  // add a third name.
  expect(names.sort()).toEqual(['Night watch at night', 'Night watch by day'])
})
