// Phones receive the frames of an agent's browser as binary data over a separate socket. No other feature does this.
import { expect, onPhones } from './everywhere'
import { HostedPhone } from './hostedPhone'

onPhones(
  "the user can watch an agent's browser, take control, reload the page, and give control back",
  async ({ phone, desktop }) => {
    await phone.wasPaired()
    const id = await phone.openChat('lamp flicker')
    await phone.say('Are there any ferries?')
    await phone.sees(/I’m looking for boats to North Isle/)
    await phone.open(`/remote-screen?mode=browser&threadId=${id}`)
    // The page title arrives over the stream. Once it's visible, the user can take control.
    await phone.sees(/^Ferries t/)
    await phone.tap('Take over')
    // Every step waits until the computer has received the request, so the next tap can't overtake
    // it.
    await desktop.untilReceived('serverBrowser.takeControl')
    await phone.tap('More')
    await phone.tap('Reload')
    await desktop.untilReceived('serverBrowser.reload')
    await phone.tap('Hand back to Tarn')
    await desktop.untilReceived('serverBrowser.releaseControl')
    // Comparing the whole list also checks the number: a second reload, or one with another
    // outcome, would fail.
    expect((await desktop.receivedRequests('serverBrowser.reload')).map(({ outcome }) => outcome)).toEqual([
      'answered',
    ])
  },
)

onPhones("the bar for typing on the computer is above the phone's keyboard", async ({ phone, desktop }) => {
  await phone.wasPaired()
  await phone.open('/remote-screen')
  await phone.sees('Computer screen')
  await phone.tap('Take over')
  await phone.tap('Keyboard')
  await phone.fill('Type text to send to your computer…', 'ahoy')
  // The second value is the vertical position, counted from the top, so a smaller number means
  // higher up.
  const [, y] = await phone.app.waitUntilTappable('Esc')
  expect(y).toBeLessThan(615)
  await desktop.untilReceived('computer.typeText')
  // The list must hold this one text, so sending it twice or in pieces would fail.
  expect((await desktop.receivedRequests('computer.typeText')).map(({ payload }) => payload.text)).toEqual([
    'ahoy',
  ])
})

onPhones("resting two fingers on the computer's screen doesn't click there", async ({ phone, desktop }) => {
  await phone.wasPaired()
  await phone.open('/remote-screen')
  await phone.tap('Take over')
  await phone.sees('Hand back')
  // Wait for the image. If it appeared only after the two fingers had touched the screen, the app would ignore the
  // quick tap that follows.
  await phone.sees('Computer screen')
  await phone.app.waitUntilIdle()
  // Both points are at the same height, 70 apart, and the later tap uses the second one again.
  const [lamp, log] = [
    [160, 450],
    [230, 450],
  ] as const
  phone.app.touchDown(lamp)
  phone.app.touchDown(log)
  await phone.lift()
  // This tap is the only one that may click. It also gives the test something to wait for: a click
  // caused by the two resting fingers would have been sent earlier, and the count would be 2.
  await phone.app.tapAt(log)
  await desktop.untilReceived('computer.input.click')
  expect(await desktop.receivedRequests('computer.input.click')).toHaveLength(1)
})

onPhones(
  "in landscape, the user can type on the computer and answer a page's dialog, and neither the keyboard nor the camera cutout covers anything",
  async ({ phone, desktop }) => {
    const [width, sides] = [852, 59]
    // The phone from the fixture lends only its platform. This one has its own size and insets, is
    // paired separately, and has to be disposed of at the end.
    const landscapePhone = new HostedPhone(phone.device.platform, desktop, {
      width,
      height: 393,
      sideInset: sides,
    })
    await landscapePhone.wasPaired()
    const id = await landscapePhone.openChat('lamp flicker')
    await landscapePhone.say('Are there any ferries?')
    await landscapePhone.open(`/remote-screen?mode=browser&threadId=${id}`)
    await landscapePhone.tap('Take over')
    await landscapePhone.tap('Keyboard')
    // Typing opens the phone's keyboard, and the bar moves up with it.
    await landscapePhone.fill('Type text to send to your computer…', 'F')
    await landscapePhone.app.waitUntilIdle()
    const [done] = await landscapePhone.app.waitUntilTappable('Done')
    // The cutout's inset takes 59 of the 852 on the right, so "Done" has to be left of 793.
    expect(done).toBeLessThan(width - sides)
    await landscapePhone.tap('Done')
    await landscapePhone.tap('More')
    await landscapePhone.fill('Open URL…', 'harbour.example/ferries')
    landscapePhone.app.pressReturn('Open URL…')
    await landscapePhone.seesNoMore('Open URL…')
    // The page may still be loading when the first tap lands, so the tap is repeated until the
    // dialog appears.
    await expect(async () => {
      const bookFirst = [517, 120] as const
      await landscapePhone.app.tapAt(bookFirst)
      await landscapePhone.app.waitUntilVisible('Page dialog', 2000)
    }).toPass()
    // Entered before the app goes to the background. The answer at the end must still contain it.
    await landscapePhone.fill('Type response…', 'Ada')
    // The user switches to another app, for example to look something up.
    landscapePhone.app.setAppState('background')
    // Leaving the app gives up control, so the user has to take over again before the dialog can
    // be confirmed.
    await landscapePhone.sees('Take over')
    landscapePhone.app.setAppState('active')
    await landscapePhone.tap('Take over')
    await landscapePhone.sees('Hand back')
    await landscapePhone.tap('Confirm')
    await landscapePhone.sees('Booked')
    await desktop.untilReceived('serverBrowser.dialogAnswer')
    const [answer] = await desktop.receivedRequests('serverBrowser.dialogAnswer')
    // Other fields of the payload are ignored. Only the text has to match.
    expect(answer?.payload).toMatchObject({ promptText: 'Ada' })
    landscapePhone.dispose()
  },
)
