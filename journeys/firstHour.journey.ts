// Tests what everyone does in their first hour with the app, in the browser and in both phone apps.
import { everywhere, expect, onPhones } from './everywhere'

const CHAT = 'Why does the lamp flicker?'

everywhere(
  'the user can pair with a pasted link, open a chat and get a reply',
  async ({ phone, desktop }) => {
    await phone.start()
    await phone.pasteLink(await desktop.newPairingLink('words'))
    await phone.sees('What should we build?')
    // Swipes to the right, 270 across and only 30 down, to reach the list with the chat. The
    // slight slope is closer to a real finger than a straight line.
    await phone.swipe([60, 400], [330, 430])
    await phone.tap(CHAT)
    await phone.sees(/^The lamp flickers after sunset/)
    await phone.say('Good morning')
    await phone.sees(/^You said: “Good morning”/)
    // A reply on screen doesn't rule out that the message was sent twice, so count what the
    // computer has received.
    expect(await desktop.countMessages('Good morning')).toBe(1)
  },
)

everywhere('dragging a sheet closed keeps the entered text', async ({ phone, desktop }) => {
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  await phone.write('Half a thought')
  await phone.tap(/^Model: /)
  // Pulls the sheet straight down by its title, without choosing a model.
  await phone.pull('Choose model', 0, 400)
  await phone.seesNoMore('Choose model')
  await phone.send()
  await phone.sees(/^You said: “Half a thought”/)
  expect(await desktop.countMessages('Half a thought')).toBe(1)
})

everywhere(
  'after a restart, the app shows its saved chats and the latest messages',
  async ({ phone, desktop }) => {
    await phone.wasPaired()
    await phone.openChat('lamp flicker')
    await phone.say('Remember this')
    await phone.sees(/^You said: “Remember this”/)
    await phone.startAgain()
    await phone.openChat('lamp flicker')
    await phone.sees(/^You said: “Remember this”/)
    // The restart must not send the message again.
    expect(await desktop.countMessages('Remember this')).toBe(1)
  },
)

everywhere('the app reconnects without a restart when the computer is back', async ({ phone, desktop }) => {
  await phone.pair()
  await phone.seesWorkspace()
  await desktop.goOffline()
  await phone.openDrawer()
  await phone.sees(/Offline$/)
  await desktop.goOnline()
  await phone.sees(/Online$/)
})

onPhones(
  'the back button leaves a chat, then the app',
  async ({ phone }) => {
    await phone.wasPaired()
    await phone.openChat('lamp flicker')
    await phone.sees(/^The lamp flickers after sunset/)
    phone.app.pressBack()
    await phone.sees('What should we build?')
    // Nothing is recorded as long as Back stays within the app. Only the second press, on the home
    // page, adds `back:`.
    expect(phone.device.openedUrls).toEqual([])
    phone.app.pressBack()
    expect(phone.device.openedUrls).toEqual(['back:'])
  },
  ['android'],
)

onPhones(
  'the entered text stays above the keyboard, and a tap on a message closes the keyboard',
  async ({ phone }) => {
    await phone.wasPaired()
    await phone.openChat('lamp flicker')
    const [, restingY] = await phone.app.waitUntilTappable('composer-input')
    // Without the keyboard the field rests near the bottom of the screen. This shows that the
    // limit of 615 below is reached only because the keyboard pushes the field up.
    expect(restingY).toBeGreaterThan(700)
    // Each round writes again, which brings the keyboard back after the previous tap has closed
    // it.
    for (const message of [/^The dimmer read the clock/, /^The lamp flickers/]) {
      await phone.write('Above it')
      const [, y] = await phone.app.waitUntilTappable('Send')
      expect(y).toBeLessThan(615)
      await phone.tap(message)
      // The tab bar is at the bottom, so it is visible only without the keyboard.
      await phone.sees('Computer')
    }
  },
)
