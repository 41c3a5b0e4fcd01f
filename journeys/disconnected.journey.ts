// Tests that every page shows the same notice without a connection, in both languages. The reason can be a closed
// connection, a computer that doesn't respond, or a version of Tarn on the computer that is too old.
import { appPaths, navigateWithoutReload } from './appPaths'
import { expect, test } from './phone'
import { timeoutFactor } from './timeoutFactor'

/**
 * Pages without the notice. Images and the live screen fill the window, and "Computer" shows the reason in larger text.
 */
const PATHS_WITHOUT_NOTICE = /^\/(gallery|pair|preview|viewer|remote-screen|computer|tarnbot-profile)\b/
const paths = appPaths.filter(address => !PATHS_WITHOUT_NOTICE.test(address))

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

    test('every page shows why the computer is unreachable, and no loading indicator', async ({
      phone,
      page,
      desktop,
    }) => {
      test.setTimeout(300_000 * timeoutFactor)
      let network: 'open' | 'cut' | 'silent' = 'open'
      await page.route(/\/(api|ws)\//, route =>
        network === 'open' ? route.continue() : network === 'cut' ? route.abort() : undefined,
      )
      await page.routeWebSocket(/\/ws\?/, socket => {
        if (network === 'open') socket.connectToServer()
        else if (network === 'cut') socket.close()
      })
      // Use the real pairing, because it also loads the lists of projects and chats. The pages show these when the
      // connection is lost.
      await phone.pairByLink()
      const expectNoticeOnEveryPage = async (notice: string) => {
        await expect(page.getByText(notice).filter({ visible: true })).toHaveCount(1, {
          timeout: 30_000 * timeoutFactor,
        })
        for (const address of paths) {
          await navigateWithoutReload(page, address)
          await expect(page.getByText(notice).filter({ visible: true }), address).toHaveCount(1)
          await expect(page.getByRole('progressbar').filter({ visible: true }), address).toHaveCount(0)
          await expect(
            page.getByText(/fetch|network ?error/i).filter({ visible: true }),
            address,
          ).toHaveCount(0)
        }
      }
      network = 'cut'
      await desktop.dropConnections()
      await expectNoticeOnEveryPage(unreachable)
      network = 'silent'
      await expectNoticeOnEveryPage(unreachable)

      network = 'open'
      await desktop.refuse('GET /ws/negotiate', 'Too old.', { status: 426 })
      await page.getByText(reconnect).filter({ visible: true }).click()
      await expectNoticeOnEveryPage(outdated)

      await navigateWithoutReload(page, '/tasks')
      await desktop.clearFaults()
      // The app also reconnects automatically, possibly before the tap.
      await Promise.race([phone.tap(reconnect), phone.seesNoMore(outdated)])
      await expect(page.getByText('Oil the hinges')).toBeVisible()
      await expect(page.getByText(outdated).filter({ visible: true })).toHaveCount(0)
    })
  })
}
