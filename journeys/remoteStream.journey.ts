// The pictures of an agent's browser reach phones as bytes over a socket of their own, unlike anything else.
import { expect, onPhones } from './everywhere'
import { HostedPhone } from './hostedPhone'

onPhones(
  'an agent’s browser is watched, taken over, led elsewhere and handed back',
  async ({ phone, desktop }) => {
    await phone.wasPaired()
    const id = await phone.openChat('lamp flicker')
    await phone.say('Are there any ferries?')
    await phone.sees(/I’m looking for boats to North Isle/)
    await phone.open(`/remote-screen?mode=browser&threadId=${id}`)
    // The name of its page comes over the stream that can be taken over.
    await phone.sees(/^Ferries t/)
    await phone.tap('Take over')
    await desktop.untilReceived('serverBrowser.takeControl')
    await phone.tap('More')
    await phone.tap('Reload')
    await desktop.untilReceived('serverBrowser.reload')
    await phone.tap('Hand back to Tarn')
    await desktop.untilReceived('serverBrowser.releaseControl')
    expect((await desktop.receivedRequests('serverBrowser.reload')).map(({ outcome }) => outcome)).toEqual([
      'answered',
    ])
  },
)

onPhones(
  'what is typed for the computer stands above the keyboard that rises with it',
  async ({ phone, desktop }) => {
    await phone.wasPaired()
    await phone.open('/remote-screen')
    await phone.sees('Computer screen')
    await phone.tap('Take over')
    await phone.tap('Keyboard')
    await phone.fill('Type text to send to your computer…', 'ahoy')
    const [, y] = await phone.app.waitUntilTappable('Esc')
    expect(y).toBeLessThan(615)
    await desktop.untilReceived('computer.typeText')
    expect((await desktop.receivedRequests('computer.typeText')).map(({ payload }) => payload.text)).toEqual([
      'ahoy',
    ])
  },
)

onPhones('two fingers that rest on the computer’s screen press nothing there', async ({ phone, desktop }) => {
  await phone.wasPaired()
  await phone.open('/remote-screen')
  await phone.tap('Take over')
  await phone.sees('Hand back')
  // A quick tap after the fingers isn't meant for a picture that comes between them.
  await phone.sees('Computer screen')
  await phone.app.waitUntilIdle()
  const [lamp, log] = [
    [160, 450],
    [230, 450],
  ] as const
  phone.app.addFinger(lamp)
  phone.app.addFinger(log)
  await phone.lift()
  await phone.app.tapAt(log)
  await desktop.untilReceived('computer.input.click')
  expect(await desktop.receivedRequests('computer.input.click')).toHaveLength(1)
})

onPhones(
  'on a turned phone, a page is answered and the computer written to above the keyboard, beside the camera',
  async ({ phone, desktop }) => {
    const [width, sides] = [852, 59]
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
    // The bar rises with the phone's keyboard, which is there once it writes.
    await landscapePhone.fill('Type text to send to your computer…', 'F')
    await landscapePhone.app.waitUntilIdle()
    const [done] = await landscapePhone.app.waitUntilTappable('Done')
    expect(done).toBeLessThan(width - sides)
    await landscapePhone.tap('Done')
    await landscapePhone.tap('More')
    await landscapePhone.fill('Open URL…', 'harbour.example/ferries')
    landscapePhone.app.pressReturn('Open URL…')
    await landscapePhone.seesNoMore('Open URL…')
    await expect(async () => {
      const bookFirst = [517, 120] as const
      await landscapePhone.app.tapAt(bookFirst)
      await landscapePhone.app.waitUntilVisible('Page dialog', 2000)
    }).toPass()
    await landscapePhone.fill('Type response…', 'Ada')
    // To look something up in another app.
    landscapePhone.app.setAppState('background')
    await landscapePhone.sees('Take over')
    landscapePhone.app.setAppState('active')
    await landscapePhone.tap('Take over')
    await landscapePhone.sees('Hand back')
    await landscapePhone.tap('Confirm')
    await landscapePhone.sees('Booked')
    await desktop.untilReceived('serverBrowser.dialogAnswer')
    const [answer] = await desktop.receivedRequests('serverBrowser.dialogAnswer')
    expect(answer?.payload).toMatchObject({ promptText: 'Ada' })
    landscapePhone.dispose()
  },
)
