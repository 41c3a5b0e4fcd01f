// Tests that the app uses the phone's language from the first frame on, and switches as soon as the user chooses
// another language.
import { navigateWithoutReload } from './appPaths'
import { expect, test } from './phone'

// Applies to all tests here. The group for the English phone replaces only the locale and keeps
// the gallery.
test.use({ gallery: true, locale: 'zh-TW' })

test('a Chinese phone never shows English text, and another language applies without a reload and is kept after one', async ({
  phone,
  page,
}) => {
  // Runs before the page's own scripts, so even a text that is shown for one moment is recorded.
  // It observes the document, because the body doesn't exist yet.
  await page.addInitScript(() => {
    const shownTexts: string[] = []
    Object.assign(window, { shownTexts })
    new MutationObserver(() => shownTexts.push(document.body?.textContent ?? '')).observe(document, {
      childList: true,
      subtree: true,
      characterData: true,
    })
  })
  await phone.open('/')
  await expect(page.getByText('扫描配对码')).toBeVisible()
  const everShown = await page.evaluate(() =>
    (window as unknown as { shownTexts: string[] }).shownTexts.join('\n'),
  )
  // Proves that the recorder worked. With an empty record, the next check would pass without
  // meaning anything.
  expect(everShown).toContain('扫描配对码')
  expect(everShown).not.toContain('Scan the code')

  await phone.wasPaired()
  await phone.open('/gallery?section=pairing')
  // A mark on `window` is lost in a reload, so finding it later proves that the language changed
  // within the same page.
  await page.evaluate(() => Object.assign(window, { same: 'page' }))
  await page.getByRole('button', { name: 'en', exact: true }).click()
  await expect(page.getByText('Scan the code').first()).toBeVisible()
  await expect(page.getByText('扫描配对码')).toHaveCount(0)
  expect(await page.evaluate(() => (window as unknown as { same?: string }).same)).toBe('page')

  // The phone's locale is still Chinese, so English can appear now only if the choice was stored.
  await page.reload()
  await expect(page.getByText('Scan the code').first()).toBeVisible()
})

test.describe('on an English phone', () => {
  test.use({ locale: 'en-US' })

  test('no text stays in English if the Chinese texts load late', async ({ phone, page }) => {
    const { promise: whenReleased, resolve: releaseTexts } = Promise.withResolvers<void>()
    // Holds back the Chinese texts until `releaseTexts` is called, which makes the slow loading
    // certain.
    await page.route(/\/zh-\w+\.js$/, async route => {
      await whenReleased
      await route.continue()
    })
    await phone.pair()
    await phone.seesWorkspace()
    // A reload isn't wanted here, because the page has to keep the state from pairing.
    await navigateWithoutReload(page, '/gallery?section=usage')
    await expect(page.getByText('Try again later.')).toBeVisible()
    await page.getByRole('button', { name: 'zh', exact: true }).click()
    // Released only after the language was chosen, so the text already on the screen has to be
    // replaced when the file arrives.
    releaseTexts()
    await expect(page.getByText('请稍后再试。')).toBeVisible()
  })
})
