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
    expect((await desktop.received('serverBrowser.reload')).map(({ outcome }) => outcome)).toEqual([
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
    const [, y] = await phone.app.reach('Esc')
    expect(y).toBeLessThan(615)
    await desktop.untilReceived('computer.typeText')
    expect((await desktop.received('computer.typeText')).map(({ payload }) => payload.text)).toEqual(['ahoy'])
  },
)

onPhones('two fingers that rest on the computer’s screen press nothing there', async ({ phone, desktop }) => {
  await phone.wasPaired()
  await phone.open('/remote-screen')
  await phone.tap('Take over')
  await phone.sees('Hand back')
  // A quick tap after the fingers isn't meant for a picture that comes between them.
  await phone.sees('Computer screen')
  await phone.app.rest()
  const [lamp, log] = [
    [160, 450],
    [230, 450],
  ] as const
  phone.app.addFinger(lamp)
  phone.app.addFinger(log)
  await phone.lift()
  await phone.app.tapAt(log)
  await desktop.untilReceived('computer.input.click')
  expect(await desktop.received('computer.input.click')).toHaveLength(1)
})

onPhones(
  'on a turned phone, a page is answered and the computer written to above the keyboard, beside the camera',
  async ({ phone, desktop }) => {
    const [width, sides] = [852, 59]
    const turned = new HostedPhone(phone.device.platform, desktop, { width, height: 393, sides })
    await turned.wasPaired()
    const id = await turned.openChat('lamp flicker')
    await turned.say('Are there any ferries?')
    await turned.open(`/remote-screen?mode=browser&threadId=${id}`)
    await turned.tap('Take over')
    await turned.tap('Keyboard')
    // The bar rises with the phone's keyboard, which is there once it writes.
    await turned.fill('Type text to send to your computer…', 'F')
    await turned.app.rest()
    const [done] = await turned.app.reach('Done')
    expect(done).toBeLessThan(width - sides)
    await turned.tap('Done')
    await turned.tap('More')
    await turned.fill('Open URL…', 'harbour.example/ferries')
    turned.app.pressReturn('Open URL…')
    await turned.seesNoMore('Open URL…')
    await expect(async () => {
      const bookFirst = [517, 120] as const
      await turned.app.tapAt(bookFirst)
      await turned.app.see('Page dialog', 2000)
    }).toPass()
    await turned.fill('Type response…', 'Ada')
    // To look something up in another app.
    turned.app.show('background')
    await turned.sees('Take over')
    turned.app.show('active')
    await turned.tap('Take over')
    await turned.sees('Hand back')
    await turned.tap('Confirm')
    await turned.sees('Booked')
    await desktop.untilReceived('serverBrowser.dialogAnswer')
    const [answer] = await desktop.received('serverBrowser.dialogAnswer')
    expect(answer?.payload).toMatchObject({ promptText: 'Ada' })
    turned.throwAway()
  },
)
