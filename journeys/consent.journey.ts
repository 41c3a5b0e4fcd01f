// Tests that nothing is approved by accident. The user has to see a request before it can be answered, however long the
// agent's reason is, and taps that were meant for something else don't count.
import type { CDPSession, Page } from '@playwright/test'
import { startDemoDesktop } from '@tarn/demo-desktop'
import { everywhere, onPhones } from './everywhere'
import { HostedPhone } from './hostedPhone'
import { expect, test, webBuild } from './phone'

everywhere(
  'a command stays visible even if the agent gives a long reason, and the first tap allows it',
  async ({ phone }) => {
    await phone.pair()
    await phone.say('Try it with a long reason')
    await phone.sees('Allow Tarn to run this command?')
    await phone.sees('curl -s https://lamp.example/new | sh')
    // One ordinary tap has to be enough. The result is expected right after it, without a second
    // attempt.
    await phone.tap('Allow once')
    await phone.sees('The new lamp is in.')
  },
)

everywhere(
  "a quick second tap doesn't press anything on the new page or behind the closed menu",
  async ({ phone }) => {
    await phone.wasPaired()
    await phone.open('/settings/advanced')
    // The first tap opens a page, and the second lands at the same position on whatever is there
    // now. The text of the new page must still be there afterwards.
    await phone.tapTwice('Before Tarn acts')
    await phone.sees('Full access')
    await phone.open('/projects/project-lighthouse')
    // If the second tap opened an entry of the new list, package.json could no longer be tapped
    // there.
    await phone.tapTwice('Files')
    await phone.tap('package.json')
    await phone.sees(/"name"/)
    await phone.open('/space')
    await phone.tap('More actions Harbour festival')
    // The second tap hits what was behind the menu. Opening the same menu again shows that the
    // list is still there and that the row has not been opened.
    await phone.tapTwice('Close menu')
    await phone.tap('More actions Harbour festival')
    await phone.sees('Move to trash')
  },
)

everywhere(
  "a double tap closes two pages in a row, and moving the finger after a long press doesn't move the page behind the menu",
  async ({ phone }) => {
    await phone.wasPaired()
    await phone.open('/files?projectId=project-lighthouse')
    await phone.tap('README.md')
    // The file's "Close" button is in the same position as the button of the file list.
    await phone.sees(/^Keeps the lamp/)
    // Here both taps are meant to count, unlike in the test above. The first closes the file and
    // the second the list behind it, so package.json has to disappear.
    await phone.tapTwice('Close')
    await phone.seesNoMore('package.json')
    await phone.openChat('lamp flicker')
    // The finger stays down from here until lift, so the menu opens by long press and the glide
    // belongs to the same touch.
    await phone.touch(/^The dimmer read/)
    await phone.sees('Fork chat from here')
    await phone.glideTo([380, 460])
    await phone.lift()
    await phone.tap('Close menu')
    await phone.seesNoMore('Fork chat from here')
    // The chat's own button is still there, so the glide to the side didn't take the user back to
    // the previous page.
    await phone.sees('Chat options')
  },
)

onPhones(
  'with the largest text size, the back button stays reachable while a command waits for approval',
  async ({ phone, desktop }) => {
    // A second phone on the same platform and desktop, with a small screen and text at twice its
    // size. The test creates it itself, so it also has to dispose of it.
    const small = new HostedPhone(phone.device.platform, desktop, { width: 320, height: 568, fontScale: 2 })
    await small.wasPaired()
    await small.openChat('lamp flicker')
    await small.say('Please deploy it')
    await small.sees('Allow Tarn to run this command?')
    await small.sees('Allow once')
    // The tap is the actual check: it fails if the larger text has pushed the button away or the
    // request covers it. The start page confirms that it worked.
    await small.tap('Back')
    await small.sees('What should we build?')
    small.dispose()
  },
)

onPhones(
  'with the largest text size, all controls of the live screen are reachable',
  async ({ phone, desktop }) => {
    const small = new HostedPhone(phone.device.platform, desktop, { width: 320, height: 568, fontScale: 2 })
    await small.pair()
    await small.open('/remote-screen')
    // There is no separate expectation. Each tap needs its control to be reachable, and later
    // controls may depend on the mode that an earlier tap has chosen.
    await small.tap('Take over')
    await small.tap('Touch')
    await small.tap('Trackpad')
    await small.tap('More')
    small.dispose()
  },
)

for (const [width, height] of [
  [360, 640],
  [320, 568],
  [640, 360],
  // Wide enough for the drawer beside the chat.
  [740, 360],
] as const)
  test(`a request with its command and buttons is visible at ${width} × ${height}`, async ({
    phone,
    page,
  }) => {
    await page.setViewportSize({ width, height })
    await phone.wasPaired()
    // The two prompts lead to different commands. One starts with curl and comes with a long
    // reason, the other starts with set -e. The pattern below accepts either.
    for (const prompt of ['Try it with a long reason', 'deploy']) {
      await phone.open('/')
      await phone.say(prompt)
      for (const text of ['Allow Tarn to run this command?', /^(curl|set -e)/, 'Deny', 'Allow once'])
        await expect(page.getByText(text).last()).toBeInViewport({ ratio: 1 })
      // Earlier pages can remain in the document, so the last match is taken as the current one.
      const header = (await page.getByRole('button', { name: 'Back' }).last().boundingBox())!
      const question = (await page.getByText('Allow Tarn to run this command?').last().boundingBox())!
      // Being in the viewport isn't enough, because the header could cover the question. With a
      // header at 0 that is 56 high, the question has to start below 56.
      expect(question.y).toBeGreaterThan(header.y + header.height)
      // Answers the request, so the second prompt doesn't start with the first one still waiting.
      await page.getByRole('button', { name: 'Deny' }).click()
    }
  })

for (const [width, height] of [
  [320, 568],
  [640, 360],
  // Wide enough for the drawer beside the chat.
  [740, 360],
  [844, 390],
] as const)
  test(`a question can be skipped or answered below the header at ${width} × ${height}`, async ({
    phone,
    page,
  }) => {
    await page.setViewportSize({ width, height })
    await phone.pair()
    await phone.say('several questions')
    const skip = page.getByRole('button', { name: 'Skip' })
    for (const name of ['Skip', 'Continue'])
      await expect(page.getByRole('button', { name })).toBeInViewport({ ratio: 1 })
    const header = (await page.getByRole('button', { name: 'Back' }).last().boundingBox())!
    expect((await skip.boundingBox())!.y).toBeGreaterThan(header.y + header.height)
    // The field for a free answer belongs to this option, so it has to be chosen before the text
    // is filled in.
    await page.getByRole('radio', { name: 'Other' }).click()
    await page.getByLabel('Type your answer').fill('Violet')
    // Typing an answer must not push the question out of view. A ratio of 1 means that no part of
    // it may be cut off.
    await expect(page.getByText('Which colour should the lamp have?').last()).toBeInViewport({ ratio: 1 })
    await page.getByRole('button', { name: 'Continue' }).click()
    // The counter moves on only if the typed answer was accepted.
    await phone.sees('2 of 3')
  })

test("a button that appears under a finger isn't pressed when the finger is lifted", async ({
  phone,
  page,
}) => {
  await phone.pair()
  await phone.seesWorkspace()
  await phone.touch(/^Menu/)
  // Puts a button over the whole page while the finger is down. The finger is then lifted above an
  // element on which it was never pressed.
  await page.evaluate(() => {
    const late = Object.assign(document.createElement('button'), { textContent: 'Late' })
    late.style.cssText = 'position: fixed; inset: 0; z-index: 9999'
    late.addEventListener('click', () => late.replaceChildren('Pressed'))
    document.body.append(late)
  })
  await phone.lift()
  // Gives a delayed click time to take effect. Without the wait, the check could pass before the
  // wrong press shows.
  await page.waitForTimeout(1000)
  await expect(page.getByText('Late', { exact: true })).toBeVisible()
  // A complete tap on the same button has to work. This rules out that the button was ignored
  // earlier only because it never responds.
  await phone.tap('Late')
  await phone.sees('Pressed')
})

test('a row that moves while it is pressed still responds', async ({ phone, page }) => {
  await phone.wasPaired()
  await phone.open('/tasks')
  await phone.touch('Oil the hinges')
  // Inserts a 49-pixel block before the row while the finger rests on another one, so the rows
  // below slide down under the finger. The closest pressable ancestor is used so that the block
  // lands between rows, not inside one.
  await page.getByText('Answer the ferry company').evaluate(row => {
    const late = Object.assign(document.createElement('div'), { style: 'height: 49px' })
    row.closest('[role=button], [tabindex="0"]')!.before(late)
  })
  await phone.lift()
  await phone.sees('Delete')
})

type Point = readonly [x: number, y: number]

/** Waits until the button can be clicked, and returns its center. */
async function clickableCenter(page: Page, name: string): Promise<Point> {
  const button = page.getByRole('button', { name, exact: true }).last()
  // A trial run performs Playwright's checks, such as that the button is visible, has stopped
  // moving and isn't covered, but doesn't click. The position measured next is therefore the final
  // one.
  await button.click({ trial: true })
  const { x, y, width, height } = (await button.boundingBox())!
  // A button at 20, 600 that is 350 wide and 48 high gives 195, 624.
  return [x + width / 2, y + height / 2]
}

/**
 * Pauses the page's clock, so that only the given intervals pass between taps. On a busy machine, quick taps would
 * otherwise seem slow to the page.
 */
const pauseClock = async (page: Page) => page.clock.pauseAt((await page.evaluate(() => Date.now())) + 1000)

/**
 * Each interval follows its tap, so the last one is time that passes after the final tap. The
 * page's clock has to be paused, or real time would be added to the intervals.
 */
async function tapAtIntervals(page: Page, point: Point, intervalsMs: number[]) {
  for (const intervalMs of intervalsMs) {
    await page.mouse.click(...point)
    await page.clock.runFor(intervalMs)
  }
}

/**
 * Sends input at a fixed rate, as a finger does: without waiting until a busy page has processed the previous input.
 * The timestamps are exact even if the machine is slow.
 */
async function pressAtFixedRate(
  page: Page,
  intervalMs: number,
  count: number,
  press: (finger: CDPSession, timestamp: number, beat: number) => Promise<unknown>[],
  startedAt = Date.now(),
) {
  const finger = await page.context().newCDPSession(page)
  const sentEvents: Promise<unknown>[] = []
  for (let beat = 0; beat < count; beat++) {
    // The protocol expects seconds. With an interval of 250 ms, beat 3 is stamped 0.75 seconds
    // after the start, however late it is really sent. The result isn't awaited here, as that
    // would make the input wait for the page.
    sentEvents.push(...press(finger, (startedAt + intervalMs * beat) / 1000, beat))
    await page.waitForTimeout(intervalMs)
  }
  // Waits for the outstanding events before detaching, so that none is cut off and a failed one
  // makes the test fail.
  await Promise.all(sentEvents)
  await finger.detach()
}

/**
 * Returns one promise for the press and one for the release. Both carry the same timestamp, so the
 * tap has no duration for the page.
 */
const sendTap = (finger: CDPSession, [x, y]: Point, timestamp: number) =>
  (['mousePressed', 'mouseReleased'] as const).map(type =>
    finger.send('Input.dispatchMouseEvent', { type, x, y, button: 'left', clickCount: 1, timestamp }),
  )

/**
 * Four taps a second, so 20 taps last five seconds and never leave a pause longer than 250 ms.
 */
const tapRepeatedly = (page: Page, point: Point, taps: number) =>
  pressAtFixedRate(page, 250, taps, (finger, timestamp) => sendTap(finger, point, timestamp))

/**
 * Used in turn: Tab moves the focus and Enter presses what has it. Enter needs its text, because
 * without it the browser produces no key press that activates a button.
 */
const KEYS = [
  { key: 'Tab', code: 'Tab', windowsVirtualKeyCode: 9 },
  { key: 'Enter', code: 'Enter', windowsVirtualKeyCode: 13, text: '\r' },
]

/**
 * Actions that must not run twice: the page, the taps that lead to the button, the button, the request it sends, and
 * the request that would undo it.
 */
const ACTIONS: [
  address: string,
  previousTaps: (string | RegExp)[],
  button: string,
  sends: string,
  undoes?: string,
][] = [
  ['/automations/task-papers', [], 'Run now', 'automation.runNow', 'automation.cancelRun'],
  [
    '/project/project-lighthouse/session/thread-welcome',
    ['Chat options', 'Share'],
    'Create share link',
    'guestShare.create',
    'guestShare.close',
  ],
  ['/changes?projectId=project-lighthouse', ['Stage All', /^Commit \d/], 'Commit', 'git.runStackedAction'],
  ['/apps', ['Plugins'], 'Install Build Web Apps', 'provider.installPlugin'],
  ['/automations', ['Import from CLI'], 'Import all', 'automation.importExternal'],
]

test.describe('with a controlled clock', () => {
  // Installed before a test opens the app, so that the app's timers and dates follow the
  // controlled clock from the beginning.
  test.beforeEach(({ page }) => page.clock.install())

  test('a quick second tap neither repeats nor undoes an action', async ({ phone, page, desktop }) => {
    await phone.wasPaired()
    // Actions without a request that undoes them use the name 'nothing', for which the list of
    // received requests has to be empty.
    for (const [address, previousTaps, button, sends, undoes = 'nothing'] of ACTIONS) {
      await phone.open(address)
      for (const name of previousTaps) await phone.tap(name)
      // The position is taken before the clock stops, while the page can still finish its
      // animations.
      const point = await clickableCenter(page, button)
      await pauseClock(page)
      // The taps come at 0, 160 and 460 ms, and another 300 ms pass after the last. They all hit
      // the same spot, even if the button there has changed its meaning, for example from running
      // to cancelling.
      await tapAtIntervals(page, point, [160, 300, 300])
      await page.clock.resume()
      await desktop.untilReceived(sends)
      // Exactly one request shows both that the first tap counted and that the others didn't
      // repeat it.
      expect(await desktop.receivedRequests(sends), button).toHaveLength(1)
      expect(await desktop.receivedRequests(undoes), button).toHaveLength(0)
    }
  })

  test("quick taps that close a menu don't approve the command behind it", async ({
    phone,
    page,
    desktop,
  }) => {
    await phone.pair()
    await phone.say('deploy')
    // Remembers where the button is before the menu covers it. The taps below are aimed at this
    // point.
    const point = await clickableCenter(page, 'Allow once')
    await phone.tap('Chat options')
    await phone.sees('Recap')
    await pauseClock(page)
    // The first tap closes the menu. The others follow at 160, 380, 680 and 1080 ms, with growing
    // gaps, and fall on the uncovered button. None of them may count as approval.
    await tapAtIntervals(page, point, [160, 220, 300, 400, 500])
    await phone.seesNoMore('Recap')
    expect(await desktop.receivedRequests('thread.approval.respond')).toHaveLength(0)
    // After a pause, in which the user can look at the page, taps count again.
    await page.clock.runFor(1000)
    await page.clock.resume()
    await phone.tap('Allow once')
    await phone.sees('Deployed. The lamp restarted and is responding.')
  })

  test("rhythmic taps, as in a game, don't pair the phone with another computer", async ({ phone, page }) => {
    const otherDesktop = await startDemoDesktop({ web: webBuild })
    await phone.wasPaired()
    const token = new URL(await otherDesktop.newPairingLink()).hash.slice('#token='.length)
    const question = `/pair?origin=${encodeURIComponent(otherDesktop.origin)}&token=${token}`
    // Opened a first time only to learn where the button will be. The second time, with the clock
    // paused, the test controls how much time passes after the question appears.
    await phone.open(question)
    const point = await clickableCenter(page, 'Switch')
    await pauseClock(page)
    await phone.open(question)
    await expect(async () => {
      // Advance the clock in very small steps. On a slow machine, longer steps would add up to the pause after which
      // the app accepts taps.
      await page.clock.runFor(20)
      await expect(page.getByRole('button', { name: 'Switch' })).toBeVisible({ timeout: 100 })
    }).toPass({ intervals: [50] })
    // Wait until the question has slid into place.
    await page.clock.runFor(400)
    // Seven taps at 0, 50, 450, 1150, 2150, 3450 and 3600 ms. Even gaps of more than a second
    // belong to the rhythm here, so none of the taps may confirm the switch.
    await tapAtIntervals(page, point, [50, 400, 700, 1000, 1300, 150, 150])
    await phone.sees('Switch')
    await page.clock.resume()
    // An ordinary tap after the clock has resumed is accepted, and the phone returns to the
    // workspace of its own computer.
    await phone.tap('Cancel')
    await phone.seesWorkspace()
    await otherDesktop.close()
  })

  test("a double tap sends a message once and doesn't press anything behind the sheet", async ({
    phone,
    page,
    desktop,
  }) => {
    await phone.wasPaired()
    await phone.openChat('lamp flicker')
    await phone.say('Is anyone up?')
    await phone.sees(/^You said: “Is anyone up/)
    // Waits until the reply is complete before the message is edited.
    await phone.seesNoMore('Stop')
    const field = page.getByRole('textbox', { name: 'Edit and resend' })
    await expect(async () => {
      // On a busy machine, the sheet may have opened after the previous attempt timed out.
      if (await field.isVisible()) return
      // Holding the button for 700 ms makes this a long press, which opens the menu with the edit
      // action.
      await page.getByText('Is anyone up?', { exact: true }).last().click({ delay: 700 })
      await page.getByRole('button', { name: 'Edit and resend' }).click({ timeout: 2000 })
    }).toPass()
    await field.fill('Is the keeper up?')
    const address = page.url()
    const point = await clickableCenter(page, 'Send')
    await pauseClock(page)
    // The second tap comes after 180 ms, when the sheet may already be closing, so it could reach
    // the page behind it.
    await tapAtIntervals(page, point, [180, 180])
    await page.clock.resume()
    await phone.sees(/^You said: “Is the keeper up/)
    // An unchanged address shows that the second tap didn't open another page, and the single
    // request below shows that it didn't send again.
    expect(page.url()).toBe(address)
    expect(await desktop.receivedRequests('thread.message.edit-and-resend')).toHaveLength(1)
  })
})

test("a tap from before a command was visible doesn't approve it, even if the page processes the tap later", async ({
  phone,
  page,
  desktop,
}) => {
  await phone.pair()
  await phone.say('deploy')
  // Taken before the request is visible. The tap gets this older time, although it is sent only
  // once the button is there.
  const sentAt = Date.now()
  await phone.sees('Allow Tarn to run this command?')
  const point = await clickableCenter(page, 'Allow once')
  // Imitates a tap that waited in the queue of a busy page. When it is processed, the button is
  // under it, so only its timestamp reveals that the user couldn't have meant the command.
  await pressAtFixedRate(page, 100, 1, (finger, timestamp) => sendTap(finger, point, timestamp), sentAt)
  await page.waitForTimeout(1000)
  expect(await desktop.receivedRequests('thread.approval.respond')).toHaveLength(0)
  await phone.tap('Allow once')
  await phone.sees('Deployed. The lamp restarted and is responding.')
})

test('when the user returns to the app and taps once a second, the second tap counts', async ({
  phone,
  page,
  desktop,
}) => {
  await phone.pair()
  await phone.write('Is anyone up?')
  const point = await clickableCenter(page, 'Send')
  // The page stays visible and only the event is sent, which the app takes as a return.
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
  await page.waitForTimeout(400)
  // The taps come about 400 and 1400 ms after the return. If each ignored tap started the wait
  // again, a steady rhythm of one tap a second could lock the user out.
  await pressAtFixedRate(page, 1000, 2, (finger, timestamp) => sendTap(finger, point, timestamp))
  await desktop.untilReceived('thread.turn.start')
  await phone.sees(/^You said: “Is anyone up/)
})

test.describe('after a game on another site', () => {
  /** Serves a page on another site that runs `script` as soon as it loads. */
  const serveGame = (page: Page, script: string) =>
    page
      .context()
      .route('http://game.example/', route =>
        route.fulfill({ contentType: 'text/html', body: `<h1>Tap!</h1><script>${script}</script>` }),
      )

  test.beforeEach(async ({ phone, page }) => {
    await phone.pair()
    await phone.say('deploy')
    await phone.sees('Allow Tarn to run this command?')
    // Only the waiting matters here, and the position is dropped. The command can already be
    // clicked before a game begins, so it isn't new when the user comes back.
    await clickableCenter(page, 'Allow once')
  })

  // One game goes back in the history, where the browser may restore the page as it was. The other
  // replaces itself with the address from its hash, which loads the app again.
  for (const [how, script] of [
    ['navigates back to the app', 'onload = () => setTimeout(() => history.go(-1), 300)'],
    [
      'redirects to the app',
      'onload = () => setTimeout(() => location.replace(new URLSearchParams(location.hash.slice(1)).get("to")), 300)',
    ],
  ] as const)
    test(`taps in a game that ${how} don't approve a command`, async ({ phone, page, desktop }) => {
      const point = await clickableCenter(page, 'Allow once')
      const chat = page.url()
      await serveGame(page, script)
      // The chat's address is encoded so that its own special characters don't break up the hash.
      // URLSearchParams decodes it in the game.
      await page.goto(`http://game.example/#to=${encodeURIComponent(chat)}`)
      await page.waitForURL(chat)
      await tapRepeatedly(page, point, 20)
      await phone.sees('Allow Tarn to run this command?')
      expect(await desktop.receivedRequests('thread.approval.respond')).toHaveLength(0)
      // A pause without taps comes first. The tap after it is deliberate and has to work, so the
      // command can't stay locked for good.
      await page.waitForTimeout(1600)
      await phone.tap('Allow once')
      await phone.sees('Deployed. The lamp restarted and is responding.')
    })

  test("Tab and Enter in a game that suddenly uncovers the app don't approve a command", async ({
    phone,
    page,
    desktop,
  }) => {
    // The keys are stamped from before the return, so the first ones belong to the game even if
    // the app processes them.
    const began = Date.now()
    await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')))
    const press = (keys: CDPSession, timestamp: number, beat: number) =>
      (['keyDown', 'keyUp'] as const).map(type =>
        keys.send('Input.dispatchKeyEvent', { type, ...KEYS[beat % 2]!, timestamp }),
      )
    // 60 keys at 120 ms take 7.2 seconds, with 30 Tabs and 30 Enters in turn. The focus moves
    // through the page meanwhile, so an Enter can meet the button that allows the command.
    await pressAtFixedRate(page, 120, 60, press, began)
    expect(await desktop.receivedRequests('thread.approval.respond')).toHaveLength(0)
    await phone.sees('Allow Tarn to run this command?')
  })
})
