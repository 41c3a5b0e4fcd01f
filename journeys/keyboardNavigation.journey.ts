// Tests the app in a browser with the keyboard alone.
import type { Locator } from '@playwright/test'
import { expect, simulateSafariCompositionEnd, test } from './phone'

/** Returns true if another element covers the focused element. */
const isFocusCovered = () => {
  // If nothing has the focus, `activeElement` is the body, which contains what is drawn at its
  // centre, so the body isn't reported as covered.
  const element = document.activeElement!
  const { left, top, width, height } = element.getBoundingClientRect()
  const above = document.elementFromPoint(left + width / 2, top + height / 2)
  // `elementFromPoint` returns null for a point outside the window, so a focused element whose
  // centre is scrolled out of view counts as covered too. The hit may be a label inside a button
  // or a wrapper around the element, hence the check in both directions.
  return !above || !(element.contains(above) || above.contains(element))
}

test('the focused element is never covered, and Back restores the focus', async ({ phone, desktop }) => {
  const { page } = phone
  await phone.pair()
  await desktop.newPairingLink()
  // "/apps" contains a list that scrolls sideways.
  for (const [address, text] of [
    ['/apps', 'Featured'],
    ['/settings', 'Plugins'],
  ] as const) {
    await phone.open(address)
    await phone.sees(text)
    for (let stop = 0; stop < 30; stop++) {
      await page.keyboard.press('Tab')
      // Gives scrolling time to settle, because the check looks at the centre of the element at
      // that very moment.
      await page.waitForTimeout(60)
      expect(await page.evaluate(isFocusCovered), `${address}, stop ${stop}`).toBe(false)
    }
  }
  const row = page.getByRole('button', { name: /^Connections and devices/ }).last()
  await row.focus()
  await page.keyboard.press('Enter')
  await page.waitForURL('**/settings/devices')
  const revoke = page.getByRole('button', { name: /^(Remove|Revoke) / }).first()
  await revoke.focus()
  await page.keyboard.press('Enter')
  await expect(page.getByRole('dialog')).toBeVisible()
  await page.keyboard.press('Escape')
  // Closing the dialog must return the focus to the button that opened it, and leaving the page
  // must return it to the row.
  await expect(revoke).toBeFocused()
  await page.goBack()
  await expect(row).toBeFocused()
})

test("Escape closes a Tarnbot's profile, but first what was opened above it", async ({ phone }) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/tarnbot/tarnbot-ada')
  await phone.tap('Ada')
  await page.waitForURL('**/tarnbot-profile/**')
  await phone.tap(/^Scheduled tasks/)
  await page.waitForURL('**/automations**')
  await page.keyboard.press('Escape')
  // The address is already right before anything happens, so the wait gives an unwanted navigation
  // time to show.
  await page.waitForTimeout(500)
  expect(page.url()).toContain('/automations')
  await page.goBack()
  await page.waitForURL('**/tarnbot-profile/**')

  await phone.tap('Edit')
  await phone.tap(/Opus /)
  await phone.tap(/^Agent/)
  await phone.seesNoMore('Find a model')
  await page.keyboard.press('Escape')
  // Escape has closed only the layer above the model search. The simulated end of a composition
  // must not close the search as well.
  await simulateSafariCompositionEnd(page.getByLabel('Find a model', { exact: true }))
  await page.waitForTimeout(500)
  await phone.sees('Find a model')
  // One press closes one layer. Waiting for the address in between keeps the next press from
  // reaching a page that is still closing.
  for (const below of ['edit', 'tarnbot-ada', 'tarnbot/tarnbot-ada']) {
    await page.keyboard.press('Escape')
    await page.waitForURL(`**/${below}`)
  }
})

test('the user can write to an agent, read its reply and answer its questions with the keyboard alone', async ({
  phone,
}) => {
  const { page } = phone
  // Checks before it presses, so an element that already has the focus costs no key.
  // `closest(':focus')` also accepts a focused ancestor, which lets plain text inside a focusable
  // message be a target. A disabled button would be skipped by Tab, so the target must be enabled
  // first.
  const tabTo = async (to: Locator) => {
    await expect(to).toBeEnabled()
    for (let stop = 0; stop < 40; stop++) {
      if (await to.evaluateAll(all => all.some(each => each.closest(':focus')))) return
      await page.keyboard.press('Tab')
    }
    throw new Error(`No key leads to ${to}`)
  }
  const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  await phone.field.focus()
  await page.keyboard.press('Tab')
  // Wait a moment, because no user presses the keys as quickly as a test.
  await page.waitForTimeout(400)
  await tabTo(button(/^Model: /))
  await page.waitForTimeout(400)
  // Fails if something moves the focus away from the button during the pause.
  await expect(button(/^Model: /)).toBeFocused()

  await phone.write('several questions')
  await tabTo(button('Send'))
  await page.keyboard.press('Enter')
  await expect(
    page.getByRole('alert').filter({ hasText: 'Which colour should the lamp have?' }),
  ).toBeVisible()
  await tabTo(page.getByText('several questions'))
  await expect.poll(() => page.evaluate(isFocusCovered)).toBe(false)
  const red = page.getByRole('radio', { name: 'Red' })
  await tabTo(red)
  await page.keyboard.press('Space')
  await expect(red).toBeChecked()
  await tabTo(button('Continue'))
  await page.keyboard.press('Enter')
  await expect(page.getByText('On which days should it be dimmed?')).toBeVisible()
  // A single Tab must be enough, so the focus has to continue at the new question, not at the top
  // of the page.
  await page.keyboard.press('Tab')
  await expect(page.getByRole('checkbox', { name: 'Friday' })).toBeFocused()
})
