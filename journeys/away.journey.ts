// Without its computer every page of the app says the same, in both languages: whether the computer is cut off, falls
// silent, or is too old for this phone.
import { addresses as all, goTo } from './addresses'
import { patience } from './patience'
import { expect, test } from './phone'

/** Pictures and the live screen fill the window, and "Computer" says it in larger letters. */
const OWN_WORDS = /^\/(gallery|pair|preview|viewer|remote-screen|computer|tarnbot-profile)\b/
const addresses = all.filter(address => !OWN_WORDS.test(address))

const LANGUAGES = [
  {
    locale: 'en-US',
    unreachable: "Can't reach your computer. Showing what's saved.",
    outdated: 'Update Tarn on your computer to use this phone app.',
    reconnect: 'Reconnect now',
  },
  {
    locale: 'zh-CN',
    unreachable: '连不上你的电脑，现在显示的是已保存的内容。',
    outdated: '请更新电脑上的 Tarn，再使用手机应用。',
    reconnect: '立即重新连接',
  },
]

for (const { locale, unreachable, outdated, reconnect } of LANGUAGES) {
  test.describe(locale, () => {
    test.use({ locale })

    test('every page says why the computer is away, and waits for nothing', async ({
      phone,
      page,
      desktop,
    }) => {
      test.setTimeout(300_000 * patience)
      let way: 'open' | 'cut' | 'silent' = 'open'
      await page.route(/\/(api|ws)\//, route =>
        way === 'open' ? route.continue() : way === 'cut' ? route.abort() : undefined,
      )
      await page.routeWebSocket(/\/ws\?/, socket => {
        if (way === 'open') socket.connectToServer()
        else if (way === 'cut') socket.close()
      })
      // Pairing ends with a first look at the workspace, of which the pages then show what they know.
      await phone.pairByLink()
      const everyPageSays = async (words: string) => {
        await expect(page.getByText(words).filter({ visible: true })).toHaveCount(1, {
          timeout: 30_000 * patience,
        })
        for (const address of addresses) {
          await goTo(page, address)
          await expect(page.getByText(words).filter({ visible: true }), address).toHaveCount(1)
          await expect(page.getByRole('progressbar').filter({ visible: true }), address).toHaveCount(0)
          await expect(
            page.getByText(/fetch|network ?error/i).filter({ visible: true }),
            address,
          ).toHaveCount(0)
        }
      }
      way = 'cut'
      await desktop.dropEveryLink()
      await everyPageSays(unreachable)
      way = 'silent'
      await everyPageSays(unreachable)

      way = 'open'
      await desktop.refuse('GET /ws/negotiate', 'Too old.', { status: 426 })
      await page.getByText(reconnect).filter({ visible: true }).click()
      await everyPageSays(outdated)

      await goTo(page, '/tasks')
      await desktop.behave()
      // It tries by itself, too, perhaps before the finger is down.
      await Promise.race([phone.tap(reconnect), phone.seesNoMore(outdated)])
      await expect(page.getByText('Oil the hinges')).toBeVisible()
      await expect(page.getByText(outdated).filter({ visible: true })).toHaveCount(0)
    })
  })
}
