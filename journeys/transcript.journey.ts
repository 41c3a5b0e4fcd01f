// Reading a long chat: the visible text doesn't move when something changes above or below it, and the chat opens again
// at the same position.
import type { Locator, Page } from '@playwright/test'
import { disableScrollAnchoring, expect, test } from './phone'

/** At normal speed, a reply is still being written while the test reads further up. */
test.use({ speed: 1 })

/**
 * The turns of this chat are numbered, so a text such as "Night 135." identifies one of them. The
 * newest is "Night 200."
 */
const LONG_CHAT_TITLE = 'Two hundred nights'

/**
 * Vertical position of the element as painted. Between two frames, the layout may have other positions, which the user
 * never sees.
 */
const paintedTop = async (line: Locator): Promise<number> => {
  const painted = await line.evaluate(
    element =>
      new Promise<number | null>(resolve => {
        // A new observer reports once even if the element is outside the visible area, so this
        // also resolves for lines that are scrolled away. Their position is then negative or
        // beyond the lower edge.
        new IntersectionObserver(([entry], observer) => {
          observer.disconnect()
          // An element that has left the document would be reported with a position of 0, which
          // looks like a real one. Null marks this case, and the caller then looks for the line
          // again.
          resolve(element.isConnected ? (entry?.boundingClientRect.top ?? null) : null)
        }).observe(element)
      }),
  )
  // The element was replaced in the meantime. This happens to a message when the computer has received it.
  return painted ?? paintedTop(line)
}

/**
 * Scrolls up until this text is 150 pixels below the top of the transcript. It always has to be the same position: from
 * some others, rotating the phone there and back moves the text by a line or two, because lines wrap differently.
 */
async function scrollUpTo(page: Page, text: string): Promise<Locator> {
  const transcript = page.getByTestId('transcript')
  const list = (await transcript.boundingBox())!
  // The wheel scrolls what is under the mouse. In a window 390 pixels wide, 195 is the middle, and
  // a third of the list's height is well inside the transcript.
  await page.mouse.move(195, list.y + list.height / 3)
  const line = page.getByText(text)
  // How far the wheel still has to turn. With the line at 300 and the transcript at 100, it is 300
  // - 100 - 150 = 50, so scrolling down by 50 is right. A negative result means that the line is
  // too high.
  const remainingDistance = async () => (await paintedTop(line)) - (await paintedTop(transcript)) - 150
  for (let attempt = 0; attempt < 300; attempt++) {
    // Older turns may not be rendered yet, so the count is checked first: measuring a missing line
    // would wait for it. The loop ends once the line is at most 50 pixels too high. At -300, one
    // more step of 400 leads to about 100, which is enough for the exact part below.
    if ((await line.count()) > 0 && (await remainingDistance()) > -50) break
    await page.mouse.wheel(0, -400)
    // Gives the app time to load and render older turns between two steps.
    await page.waitForTimeout(30)
  }
  // Repeat this until the scrolling has ended and the rows above are rendered.
  await expect
    .poll(async () => {
      // Corrects by the whole measured distance. If this was 100 and rows rendered above then move
      // the line by 30, the next round corrects those 30, until less than one pixel is left.
      await page.mouse.wheel(0, await remainingDistance())
      await page.waitForTimeout(1000)
      return Math.abs(await remainingDistance())
    })
    .toBeLessThan(1)
  // A locator searches for the text again at each use, so callers can still use it after the chat
  // was closed and opened again.
  return line
}

test('a long chat opens at its end, loads older turns, and opens again at the line where the user has left it', async ({
  phone,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.openChat(LONG_CHAT_TITLE)
  await expect(page.getByText('Night 200.')).toBeInViewport()
  const line = await scrollUpTo(page, 'Night 135.')
  const before = await paintedTop(line)

  await page.getByRole('button', { name: 'Back', exact: true }).click()
  await phone.openDrawer()
  // Another chat is opened in between, so that the long one really has to restore its position.
  await page.getByRole('button', { name: 'Why does the lamp flicker?' }).first().click()
  await expect(page.getByText('The lamp flickers after sunset')).toBeVisible()
  await page.getByRole('button', { name: 'Back', exact: true }).click()
  await phone.openDrawer()
  await page.getByRole('button', { name: LONG_CHAT_TITLE }).first().click()
  await expect(line).toBeInViewport()
  // Rows that are rendered late could still move the line, so the position is compared only after
  // a second.
  await page.waitForTimeout(1000)
  expect(Math.abs((await paintedTop(line)) - before)).toBeLessThan(2)
})

test('writing and rotating the phone keep the scroll position', async ({ phone, page }) => {
  await phone.wasPaired()
  await phone.openChat(LONG_CHAT_TITLE)
  await expect(page.getByText('Night 200.')).toBeInViewport()
  const line = await scrollUpTo(page, 'Night 188.')
  const before = await paintedTop(line)
  const lines = 'one\ntwo\nthree\nfour\nfive\nsix'
  // The first round empties the field again, the second leaves six lines in it, so the phone is
  // rotated with a low and with a high field. Both rounds are compared with the position from
  // before any writing, so shifts can't add up unnoticed.
  for (const draft of ['', lines]) {
    await phone.write(lines)
    await page.waitForTimeout(1000)
    await phone.write(draft)
    await page.waitForTimeout(1000)
    // Landscape comes first and portrait last. The position is comparable only at the original
    // size, because lines wrap differently at another width.
    for (const [width, height] of [
      [844, 390],
      [390, 844],
    ] as const) {
      await page.setViewportSize({ width, height })
      await page.waitForTimeout(1000)
    }
    expect(Math.abs((await paintedTop(line)) - before)).toBeLessThan(2)
  }
})

test('rotating the phone during an approval request keeps the scroll position, also in browsers without scroll anchoring', async ({
  phone,
  page,
}) => {
  // Without the browser's help, the app itself has to correct the scroll position when rows above
  // the visible text change their height.
  await disableScrollAnchoring(page)
  await phone.wasPaired()
  await phone.openChat(LONG_CHAT_TITLE)
  await expect(page.getByText('Night 200.')).toBeInViewport()
  await phone.say('Please deploy it')
  const line = await scrollUpTo(page, 'Night 197.')
  // The request has to be there before the position is measured, so that the comparison covers
  // only the rotation.
  await phone.sees('Allow once')
  const before = await paintedTop(line)
  await page.setViewportSize({ width: 844, height: 390 })
  await page.waitForTimeout(1000)
  await page.setViewportSize({ width: 390, height: 844 })
  await page.waitForTimeout(1000)
  expect(Math.abs((await paintedTop(line)) - before)).toBeLessThan(2)
})

test('older turns can be loaded while the search bar is open', async ({ phone, page }) => {
  await phone.wasPaired()
  await phone.openChat(LONG_CHAT_TITLE)
  await expect(page.getByText('Night 200.')).toBeInViewport()
  await page.getByRole('button', { name: 'Chat options' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Search in chat' }).click()
  await expect(page.getByRole('textbox', { name: 'Search in chat' })).toBeVisible()
  // `scrollUpTo` measures the box of the transcript only once, so the search bar has to be in
  // place before.
  await page.waitForTimeout(1000)
  await scrollUpTo(page, 'Night 160.')
  await expect(page.getByRole('button', { name: /^Jump to latest/ })).toBeVisible()
})

test('closing the search keeps the newest message completely visible if the user had scrolled to it', async ({
  phone,
  page,
}) => {
  await phone.wasPaired()
  await phone.openChat(LONG_CHAT_TITLE)
  const last = page.getByText(/^Night 200 brought/)
  await expect(last).toBeInViewport()
  await page.mouse.move(195, 400)
  // 100 pixels up and 200 down: the second movement is longer than needed and stops at the end of
  // the chat. The user has then scrolled there, instead of having been there since the chat was
  // opened.
  for (const deltaY of [-100, 200]) {
    await page.mouse.wheel(0, deltaY)
    await page.waitForTimeout(500)
  }
  const before = await paintedTop(last)
  await page.getByRole('button', { name: 'Chat options' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Search in chat' }).click()
  await page.waitForTimeout(500)
  await page.getByTestId('in-chat-search-close').click()
  await page.waitForTimeout(1000)
  expect(Math.abs((await paintedTop(last)) - before)).toBeLessThan(2)
})

test('closing the image viewer keeps the scroll position', async ({ phone, desktop }) => {
  const { page } = phone
  await phone.wasPaired()
  const id = await phone.openChat(LONG_CHAT_TITLE)
  await phone.say('Draw a picture')
  // Without this, the chat could still be idle from before the message, and the next line would
  // return too early.
  await desktop.untilReceived('Draw a picture')
  await desktop.untilIdle(id)
  const image = page.getByRole('button', { name: /sunset-\w+\.png/ })
  // Brings the image into view and puts the mouse above the transcript, where the wheel is used
  // next.
  await image.hover()
  await page.waitForTimeout(2000)
  // Leaves the end of the chat, so that simply jumping to the end would not pass as keeping the
  // position.
  await page.mouse.wheel(0, -100)
  await page.waitForTimeout(500)
  const before = await paintedTop(image)
  await image.click()
  await page.getByRole('button', { name: 'Close' }).click()
  await page.waitForTimeout(1000)
  expect(Math.abs((await paintedTop(image)) - before)).toBeLessThan(2)
})

test("older turns don't move while the agent writes, and a button leads to the newest message", async ({
  phone,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.openChat(LONG_CHAT_TITLE)
  await expect(page.getByText('Night 200.')).toBeInViewport()
  await phone.say('Tell me slowly')
  // Must be exact, because "Night 1" is also the beginning of "Night 196."
  const story = page.getByText('Night 1', { exact: true })
  await expect(story).toBeVisible()
  const line = await scrollUpTo(page, 'Night 196.')
  const before = await paintedTop(line)
  // Eight checks in about two seconds, while the reply grows. All are compared with the first
  // position, so a slow drift is noticed too: 0.3 pixels per check would fail at the fourth, with
  // 1.2.
  for (let check = 0; check < 8; check++) {
    await page.waitForTimeout(250)
    expect(Math.abs((await paintedTop(line)) - before)).toBeLessThan(1)
  }
  await page.getByRole('button', { name: 'Jump to latest, new replies' }).click()
  await expect(story).toBeInViewport()
  // The name also matches as a part of a longer one, so the variant with "new replies" has to be
  // hidden as well.
  await expect(page.getByRole('button', { name: 'Jump to latest' })).toBeHidden()
})

test('a sent message moves to the top of the chat, and stays there when the computer has received it', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.openChat(LONG_CHAT_TITLE)
  await expect(page.getByText('Night 200.')).toBeInViewport()
  await phone.say('Hello there')
  const message = page.getByText('Hello there', { exact: true })
  // Waits until the message has moved up. The pause after it lets the movement end before the
  // position is taken as the reference.
  await expect.poll(() => paintedTop(message)).toBeLessThan(180)
  await page.waitForTimeout(500)
  const before = await paintedTop(message)
  // One message on the computer means that it has arrived, and was not sent twice.
  await expect.poll(() => desktop.countMessages('Hello there')).toBe(1)
  await expect(page.getByRole('button', { name: 'Copy response' })).toBeVisible()
  expect(Math.abs((await paintedTop(message)) - before)).toBeLessThan(2)
})

test.describe('a reply that takes a few seconds', () => {
  // Replaces the speed that is set for the rest of the file.
  test.use({ speed: 5 })

  test("doesn't move when it ends", async ({ phone }) => {
    const { page } = phone
    await phone.wasPaired()
    await phone.openChat(LONG_CHAT_TITLE)
    await phone.say('Tell me slowly')
    const story = page.getByText('Night 1', { exact: true })
    await expect.poll(() => paintedTop(story)).toBeLessThan(300)
    await page.waitForTimeout(500)
    const before = await paintedTop(story)
    // This element has to be seen while the reply is being written, and is gone after the end. Its
    // removal is one of the changes that must not move the text.
    await expect(page.getByTestId('fold-line')).toBeVisible()
    await expect(page.getByRole('button', { name: 'Copy response' })).toBeVisible()
    await expect(page.getByTestId('fold-line')).toBeHidden()
    expect(Math.abs((await paintedTop(story)) - before)).toBeLessThan(2)
  })
})

test('in a turn with a thousand replies, only those near the visible ones are rendered, and the search finds all of them', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await desktop.addLongChat(1000, { askedOnce: true })
  await phone.wasPaired()
  await phone.openChat('1000 nights')
  await expect(page.getByText(/^Night 1000 brought/)).toBeInViewport()
  const line = await scrollUpTo(page, 'Night 960 brought')
  const before = await paintedTop(line)
  // Counts all elements inside the transcript. With a thousand replies rendered, fewer than six
  // elements for each would be allowed.
  expect(await page.getByTestId('transcript').locator('*').count()).toBeLessThan(6000)

  await page.getByRole('button', { name: 'Back', exact: true }).click()
  await phone.openDrawer()
  await page.getByRole('button', { name: '1000 nights' }).first().click()
  await expect(line).toBeInViewport()
  await page.waitForTimeout(1000)
  expect(Math.abs((await paintedTop(line)) - before)).toBeLessThan(2)

  await page.getByRole('button', { name: 'Chat options' }).click()
  await page.getByRole('dialog').getByRole('button', { name: 'Search in chat' }).click()
  // Matches one reply only: in "Night 200 brought" and "Night 120 brought", the number differs.
  // Night 20 is far from the visible nights around 960, so the search can't depend on what is
  // rendered.
  await page.getByRole('textbox', { name: 'Search in chat' }).fill('night 20 brought')
  await expect(page.getByTestId('in-chat-search-count')).toHaveText('1 / 1')
  await expect(page.getByTestId('in-chat-match-active')).toBeInViewport()
})

test("sending a message that was written offline doesn't scroll a user who is reading further up", async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  const id = await desktop.addLongChat(20)
  await phone.wasPaired()
  await phone.openChat('20 nights')
  await expect(page.getByText('Night 20.')).toBeInViewport()
  // The message is written while the computer can't be reached, so it is sent only after the user
  // has scrolled up.
  await desktop.goOffline()
  await phone.say('Is it late?')
  const line = await scrollUpTo(page, 'Night 10.')
  // For 5 seconds after a message was written, the app still scrolls to it when it is sent.
  await page.waitForTimeout(5000)
  const before = await paintedTop(line)
  await desktop.goOnline()
  await desktop.untilReceived('Is it late?')
  // The reply has to be complete, so that everything it adds below the visible text is covered by
  // the comparison.
  await desktop.untilIdle(id)
  await expect(page.getByRole('button', { name: /^Stop/ })).toHaveCount(0)
  expect(Math.abs((await paintedTop(line)) - before)).toBeLessThan(2)
})

test.describe('in a chat with two thousand turns', () => {
  test.use({ gallery: true, viewport: { width: 390, height: 1300 } })

  test('the last position is restored without rendering all turns in between', async ({ phone }) => {
    const { page } = phone
    await phone.wasPaired()
    await phone.open('/gallery?section=transcript')
    const rows = page.getByTestId('transcript-turn')
    await expect(page.getByText('Night 2000.')).toBeInViewport()
    const line = await scrollUpTo(page, 'Night 1950.')
    const before = await paintedTop(line)
    await page.getByRole('button', { name: 'Leave' }).click()
    // No old rows are left, so the count below starts at zero and includes only what is rendered
    // on the way back.
    await expect(rows).toHaveCount(0)
    // Deliberately not awaited here: the page counts for two seconds while the test taps the
    // button. The result is awaited further down.
    const maxTurnCount = page.evaluate(async () => {
      let max = 0
      for (const start = performance.now(); performance.now() - start < 2000; ) {
        await new Promise(requestAnimationFrame)
        // Checked in each frame, because a moment with too many turns counts even if they are
        // removed right away. If 80 turns exist in one frame and 12 afterwards, the result is 80,
        // and the test fails.
        max = Math.max(max, document.querySelectorAll('[data-testid=transcript-turn]').length)
      }
      return max
    })
    await page.getByRole('button', { name: 'Come back' }).click()
    await expect(line).toBeInViewport()
    expect(await maxTurnCount).toBeLessThan(50)
    expect(Math.abs((await paintedTop(line)) - before)).toBeLessThan(2)
  })
})
