/*
 * Checks that turning or resizing the window keeps what the user was reading or writing, and that
 * controls stay within reach on small screens. Many tests resize the browser page of the `phone`
 * fixture, act, and then compare positions or field values with those from before. Tests that need
 * other dimensions on a hosted phone build their own `HostedPhone`, which shares the fixture's
 * demo desktop and is disposed of at the end. Layout changes finish after the resize call returns,
 * so several tests pause or retry before they measure.
 */
import { createSunsetPng } from '../packages/demo-desktop/src/samples/sunsetPng.ts'
import { onPhones } from './everywhere'
import { HostedPhone } from './hostedPhone'
import { disableScrollAnchoring, expect, type Phone, test } from './phone'

test('rotating the phone keeps the chat and the draft, and shows the drawer next to the chat if there is space', async ({
  phone,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  await phone.write('Half a thought')
  // This button is in the drawer, so its visibility tells whether the drawer is shown: at a width
  // of 844 it is, at 667 and 390 it isn't.
  const newChatButton = page.getByRole('button', { name: 'New chat', exact: true })
  await expect(newChatButton).not.toBeInViewport()

  await page.setViewportSize({ width: 844, height: 390 })
  await expect(newChatButton).toBeInViewport()
  await expect(phone.field).toHaveValue('Half a thought')
  await expect(phone.field).toBeInViewport({ ratio: 1 })

  await page.setViewportSize({ width: 667, height: 375 })
  await expect(newChatButton).not.toBeInViewport()
  await expect(phone.field).toBeInViewport({ ratio: 1 })
  // A slash opens the list of commands, which must fit above the field in a window only 375 pixels
  // high. The draft is then written again, because the slash replaced it.
  await phone.write('/')
  await expect(page.getByText('/compact', { exact: true })).toBeInViewport({ ratio: 1 })
  await phone.write('Half a thought')
  await page.setViewportSize({ width: 390, height: 844 })
  await phone.send()
  await expect(page.getByText('Half a thought', { exact: true })).toBeVisible()
})

for (const browser of ['Chromium', 'Safari'])
  test(`in ${browser}, rotating the phone while writing keeps the scroll position in a long reply`, async ({
    phone,
    desktop,
  }) => {
    const { page } = phone
    // With scroll anchoring disabled, the browser doesn't correct the scroll position when the
    // content changes its height, so the app has to do it.
    if (browser === 'Safari') await disableScrollAnchoring(page)
    await phone.wasPaired()
    const id = await phone.openChat('lamp flicker')
    await phone.say('Tell me a long story')
    await desktop.untilReceived('Tell me a long story')
    // The reply must be complete, because text that still arrives would move the line for reasons
    // other than the rotation.
    await desktop.untilIdle(id)
    const line = page.getByText(/^At the keeper’s kitchen/).last()
    // The wheel acts on what is under the mouse, so the pointer has to be over the transcript
    // first. Scrolling up by 800 pixels leaves the end of the chat, where a position could be kept
    // merely by sticking to the bottom.
    await line.hover()
    await page.mouse.wheel(0, -800)
    await phone.field.focus()
    // Focusing the field may itself scroll, so the position is measured only after that has
    // settled.
    await page.waitForTimeout(1000)
    const before = (await line.boundingBox())!.y
    for (const [width, height] of [
      [844, 390],
      [390, 844],
    ] as const) {
      await page.setViewportSize({ width, height })
      await page.waitForTimeout(1000)
    }
    // Compared after turning there and back, since lines wrap differently in landscape. A line
    // that was at 300 may end at 301.5, but not at 302.
    expect(Math.abs((await line.boundingBox())!.y - before)).toBeLessThan(2)
  })

test('with the drawer next to a form, opening a chat asks before it discards the input', async ({
  phone,
}) => {
  const { page } = phone
  await page.setViewportSize({ width: 844, height: 390 })
  await phone.wasPaired()
  await phone.open('/automations/edit')
  await phone.fill('Name', 'Look after the lamp')
  const chat = page.getByRole('button', { name: /^Why does the lamp flicker/ })
  await chat.click()
  // Tapping "Cancel" also proves that the question was asked, as the tap needs that button. The
  // form must then still hold its text.
  await phone.tap('Cancel')
  const name = page.getByLabel('Name', { exact: true })
  await expect(name).toHaveValue('Look after the lamp')
  // If another page is open above the form, opening a chat keeps the form.
  await phone.tap('Settings')
  await expect(page).toHaveURL(/settings$/)
  await chat.click()
  await expect(page).toHaveURL(/thread-welcome$/)
  await page.setViewportSize({ width: 390, height: 844 })
  await page.getByRole('tab', { name: 'Chat', exact: true }).click()
  // In portrait the same form is still below the chat, so going to the chat tab has to ask as
  // well. Cancelling keeps the history that `goBack` needs to reach the form again.
  await phone.tap('Cancel')
  await page.setViewportSize({ width: 844, height: 390 })
  await page.goBack()
  await expect(name).toHaveValue('Look after the lamp')
  // The form is now the page on top, so this click asks again, and only "Discard" gives up the
  // input.
  await chat.click()
  await phone.tap('Discard')
  await expect(page).toHaveURL(/thread-welcome$/)
})

test('returning to the last chat keeps a form that was open above it', async ({ phone }) => {
  const { page } = phone
  await page.setViewportSize({ width: 1024, height: 768 })
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  await phone.tap('Add photos, files or apps')
  await phone.tap('Connectors')
  await phone.tap('Slack')
  await phone.fill('Client ID', 'harbour')
  await phone.tap('Settings')
  // Returns to the chat from the settings, which were opened above the form. Going back must lead
  // to the form with its text, so the return may not drop it from the history.
  await page.getByRole('button', { name: 'Chat', exact: true }).click()
  await phone.sees('Chat options')
  await page.goBack()
  await expect(page.getByLabel('Client ID', { exact: true })).toHaveValue('harbour')
})

onPhones('opening a chat from a page above a form asks before it discards the input', async ({ phone }) => {
  await phone.wasPaired()
  await phone.open('/automations/edit')
  await phone.fill('Name', 'Look after the lamp')
  // The project page opens above the form, so the form isn't visible when the chat is tapped, yet
  // its input would be lost.
  await phone.open('/projects/project-lighthouse')
  await phone.tap(/^Why does the lamp flicker/)
  await phone.tap('Cancel')
  await phone.sees(/^Why does the lamp flicker/)
  // After "Cancel" the project page is still there, and one step back from it leads to the form.
  await phone.tap('Back')
  await phone.sees('New task')
})

test.describe('an agent at its usage limit', () => {
  // Slows down the agent, so that both messages are sent before it reaches the limit.
  test.use({ speed: 0.2 })
  test('leaves the queued messages accessible in landscape', async ({ phone }) => {
    const { page } = phone
    await phone.wasPaired()
    await phone.openChat('lamp flicker')
    await phone.say('usage limit')
    // The stop button shows that the agent is working. Only then is the second message queued
    // instead of starting a turn of its own.
    await page.getByRole('button', { name: /^Stop/ }).first().waitFor()
    await phone.say('And the second lamp')
    await phone.sees('Usage limit reached')
    await page.setViewportSize({ width: 667, height: 375 })
    // A click requires that the button can be scrolled into view and that nothing covers it, which
    // is what could go wrong at a height of 375.
    await page.getByRole('button', { name: 'Remove: And the second lamp' }).click()
    await phone.seesNoMore('And the second lamp')
    await phone.sees('Switch model')
  })
})

test('in landscape, the greeting is above the composer while an approval request is shown', async ({
  phone,
}) => {
  const { page } = phone
  await page.setViewportSize({ width: 640, height: 320 })
  await phone.pair()
  await phone.sees(/^Awaiting approval/)
  // `boundingBox` returns null for an element that isn't visible, so the greeting must be rendered
  // by now. Waiting for the approval request ensures that the layout already includes it.
  const greeting = await page.getByText('What should we build?').boundingBox()
  const field = await phone.field.boundingBox()
  // The lower edge of the greeting is its top plus its height: at 40 with a height of 30 it ends
  // at 70, and the field has to begin below that.
  expect(greeting!.y + greeting!.height).toBeLessThan(field!.y)
})

test('in portrait and landscape, a tall slide can be read to its end, and a video fits on the screen', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  // Sixty points are taller than either window, so the last one can be reached only by scrolling.
  const points = Array.from({ length: 60 }, (_, index) => `- Step ${index + 1}`).join('\n')
  const content = `# Light the lamp\n\n${points}`
  const slides = { op: 'create', requestId: 'steps', title: 'Steps', kind: 'slides', content }
  const response = (await desktop.request('pages.mutate', slides)) as { page: { id: string } }
  await phone.pair()
  for (const size of [
    { width: 390, height: 844 },
    { width: 667, height: 375 },
  ]) {
    await page.setViewportSize(size)
    await phone.open(`/space/${response.page.id}?kind=slides`)
    // Places the mouse over the slide, so that the wheel scrolls the slide.
    await page.getByText('Step 1', { exact: true }).hover()
    // On a busy machine, the mouse wheel may turn before the slide can be scrolled.
    await expect(async () => {
      await page.mouse.wheel(0, 5000)
      // The short timeout lets `toPass` turn the wheel again soon, instead of spending the usual
      // waiting time on a turn that had no effect.
      await expect(page.getByText('Step 60', { exact: true })).toBeInViewport({ ratio: 1, timeout: 500 })
    }).toPass()
    await phone.open('/images')
    await page.getByRole('button', { name: 'Night falls and the lamp goes on' }).click()
    await expect(page.locator('video')).toBeInViewport({ ratio: 1 })
  }
})

test('rotating the phone, and rotating it back, keeps the current slide', async ({ phone }) => {
  await phone.wasPaired()
  await phone.open('/space/page-festival?kind=slides')
  // Two steps lead from the first slide to the third, which the counter shows as "3 / 4".
  await phone.tap('Next slide')
  await phone.tap('Next slide')
  for (const size of [
    { width: 844, height: 390 },
    { width: 390, height: 844 },
  ]) {
    await phone.page.setViewportSize(size)
    // The drawer next to the page appears or disappears a moment later.
    await phone.page.waitForTimeout(500)
    await phone.sees('Visitors in recent years')
    await phone.sees('3 / 4')
  }
})

test('rotating the phone keeps the columns of a table that was scrolled sideways', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  const columns = Array.from({ length: 14 }, (_, index) => `Day ${index + 1}`)
  // `join()` separates with commas, so this is a table of two lines: "Day 1,Day 2,…" as the header
  // and "lit,lit,…" as the only row.
  const content = `${columns.join()}\n${columns.map(() => 'lit').join()}`
  const sheet = { op: 'create', requestId: 'nights', title: 'Nights', kind: 'sheet', content }
  const response = (await desktop.request('pages.mutate', sheet)) as { page: { id: string } }
  const column = (name: string) => page.getByRole('columnheader', { name, exact: true })
  await phone.wasPaired()
  await phone.open(`/space/${response.page.id}?kind=sheet`)
  // The pointer must be over the table for the wheel to scroll it sideways.
  await column('Day 1').hover()
  // Repeats turns of 300 pixels until "Day 7" is completely visible, because a turn before the
  // table can scroll has no effect.
  await expect(async () => {
    await page.mouse.wheel(300, 0)
    await expect(column('Day 7')).toBeInViewport({ ratio: 1, timeout: 500 })
  }).toPass()
  // Wait until the table has stopped moving. Any further scroll event would show the missing columns again.
  await page.waitForTimeout(500)
  await page.setViewportSize({ width: 844, height: 390 })
  // The settings button belongs to the drawer. Once it is visible, the drawer has taken its share
  // of the width, and the columns are checked in the layout that remains.
  await expect(page.getByRole('button', { name: 'Settings' })).toBeInViewport()
  await expect(column('Day 8')).toBeInViewport({ ratio: 1 })

  // The table isn't rendered while another page covers it, and then starts at its first column.
  await phone.tap('Settings')
  await phone.seesNoMore('Day 8')
  // The table is removed a moment after the page was hidden.
  await page.waitForTimeout(500)
  await page.goBack()
  // The scroll position is back at the start, so the first columns have to be rendered again, not
  // those around "Day 8".
  await expect(column('Day 1')).toBeInViewport({ ratio: 1 })
})

/** Sizes of a zoomed page, a small phone, and a phone in landscape. */
const SMALL_WINDOWS = [
  { width: 195, height: 330 },
  { width: 320, height: 480 },
  { width: 568, height: 320 },
]

/**
 * Expects a chat whose latest entry is a question that waits for an answer. It only scrolls and
 * measures and doesn't answer, so the caller can still use the buttons afterwards.
 */
async function expectReadableInSmallWindows(phone: Phone, question: string, answer: string): Promise<void> {
  const { page } = phone
  for (const size of SMALL_WINDOWS) {
    await page.setViewportSize(size)
    // A reload makes the chat choose its scroll position anew for this size, instead of keeping
    // the one from the previous size.
    await page.reload()
    // The beginning of the question is visible immediately, and scrolling down leads to the answer.
    await expect(page.getByText(question).last()).toBeInViewport({ ratio: 1 })
    // A trial click checks that the button is visible and not covered, but doesn't press it, so
    // the chat stays open.
    await page.getByRole('button', { name: 'Back', exact: true }).click({ trial: true })
    await page.getByRole('button', { name: answer, exact: true }).scrollIntoViewIfNeeded()
    await expect(page.getByRole('button', { name: answer, exact: true })).toBeInViewport({ ratio: 1 })
    // Scrolls up again, because a question that can be seen only before the first scrolling would
    // be of no use.
    await page.getByText(question).last().scrollIntoViewIfNeeded()
    await expect(page.getByText(question).last()).toBeInViewport({ ratio: 1 })
  }
}

test('a question and its answers can be read in a window of any size', async ({ phone, desktop }) => {
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  await phone.say('Please deploy it')
  await phone.sees('Allow once')
  await expectReadableInSmallWindows(phone, 'npm run build', 'Allow once')
  await phone.tap('Deny')
  // The denied turn has to end first, so that the next message starts a new turn and isn't queued.
  await desktop.untilIdle('thread-welcome')
  await phone.say('Several questions')
  await expectReadableInSmallWindows(phone, 'Which colour should the lamp have?', 'Continue')
})

test('a typed answer keeps the focus and its text when the keyboard covers half of a tablet', async ({
  phone,
}) => {
  const { page } = phone
  await page.setViewportSize({ width: 1024, height: 768 })
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  await phone.say('Ask me about the paint')
  await page.getByRole('radio', { name: 'Other' }).click()
  const field = page.getByRole('textbox', { name: 'Type your answer' })
  await field.click()
  // Shrinking the height from 768 to 400 stands for the keyboard that covers the lower half. The
  // layout changes, but the field must stay the same element, or it would lose the focus.
  await page.setViewportSize({ width: 1024, height: 400 })
  await page.waitForTimeout(500)
  await expect(field).toBeFocused()
  // `keyboard.type` writes to whatever has the focus, so the text arrives in the field only if the
  // focus was kept.
  await page.keyboard.type('When the ferry comes')
  await page.setViewportSize({ width: 1024, height: 768 })
  await expect(field).toHaveValue('When the ferry comes')
  await expect(field).toBeFocused()
})

onPhones('in landscape, neither the camera cutout nor a hint covers anything', async ({ phone, desktop }) => {
  // The window is 852 pixels wide with 59 taken from either side, so both buttons must be tappable
  // between 59 and 793.
  const [width, sides] = [852, 59]
  const turned = new HostedPhone(phone.device.platform, desktop, { width, height: 393, sideInset: sides })
  await turned.wasPaired()
  await turned.openChat('lamp flicker')
  const [first] = await turned.app.waitUntilTappable('Back')
  const [last] = await turned.app.waitUntilTappable('Chat options')
  expect(first).toBeGreaterThan(sides)
  expect(last).toBeLessThan(width - sides)

  await turned.open('/remote-screen')
  await turned.tap('Annotate')
  const [, note] = await turned.app.waitUntilTappable('Circle what you want Tarn to notice')
  // The lower edge of the screen picture must be above the point where the hint can be tapped, so
  // the hint hides no part of the picture.
  expect(turned.app.bottomEdgeOf('Computer screen')).toBeLessThan(note)
  turned.dispose()
})

onPhones(
  'on a small phone, the complete screen of the computer can be annotated',
  async ({ phone, desktop }) => {
    // Uses a phone of its own, because the size is given when it is created. It talks to the same
    // desktop as the fixture.
    const small = new HostedPhone(phone.device.platform, desktop, { width: 320, height: 568 })
    await small.wasPaired()
    await small.open('/remote-screen')
    await small.tap('Annotate')
    const [, note] = await small.app.waitUntilTappable('Circle what you want Tarn to notice')
    expect(small.app.bottomEdgeOf('Computer screen')).toBeLessThan(note)
    small.dispose()
  },
)

onPhones('in landscape, a long message with photos can be written and sent', async ({ phone, desktop }) => {
  const turned = new HostedPhone(phone.device.platform, desktop, { width: 640, height: 360 })
  await turned.pair()
  const id = await turned.openChat('lamp flicker')
  const lines = Array.from({ length: 12 }, (_, index) => `Step ${index + 1}`).join('\n')
  await turned.write(lines)
  const [, middle] = await turned.app.waitUntilFieldTappable('composer-input')
  // The upper edge is calculated from the middle and the lower edge: a middle of 150 and a lower
  // edge of 250 give 2 × 150 − 250 = 50. A field that grew past the top of the screen would give a
  // negative number, and its first line would be hidden.
  expect(2 * middle - turned.app.bottomEdgeOf('composer-input'), 'the first line').toBeGreaterThan(0)
  // Has to be set before "Photos" is tapped, as it determines what the simulated picker returns.
  turned.device.filesToPick = [{ name: 'lamp.png', mimeType: 'image/png', bytes: createSunsetPng() }]
  await turned.tap('Add photos, files or apps')
  await turned.tap('Photos')
  await turned.sees('Remove lamp.png')
  await turned.send()
  const readLastUserMessage = async () =>
    (await desktop.thread(id))?.messages.findLast(({ role }) => role === 'user')
  // Polls, because the message reaches the desktop some time after sending. Until then, the last
  // user message is an older one.
  await expect.poll(readLastUserMessage).toMatchObject({ text: lines, attachments: [{ name: 'lamp.png' }] })
  turned.dispose()
})
