// Tests the controls that all screens share, by touch and with the keyboard.
import type { Page } from '@playwright/test'
import { expect, test } from './phone'
import { timeoutFactor } from './timeoutFactor'

// Applies to every test below, each of which opens a section of /gallery.
test.use({ gallery: true })

/**
 * Presses in the horizontal centre of the element, 40 pixels below its top edge, and moves only
 * vertically: a positive distance goes down, a negative one up. The position is read once, so the
 * element must be at rest. That is why the tests poll for its position before each drag.
 */
async function drag(page: Page, testId: string, distance: number): Promise<void> {
  const box = await page.getByTestId(testId).boundingBox()
  // Playwright returns null instead of a box when the element isn't visible.
  if (!box) throw new Error(`${testId} is not on screen`)
  // For a sheet whose top is at 380, the press lands at y = 420. A distance of -100 then moves the
  // pointer up to 320 in eight steps of 12.5.
  const [x, y] = [box.x + box.width / 2, box.y + 40]
  await page.mouse.move(x, y)
  await page.mouse.down()
  // Move in steps and pause before the release, so that the gesture counts as a drag and not as a fling.
  for (let step = 1; step <= 8; step++) await page.mouse.move(x, y + (distance * step) / 8)
  await page.evaluate(() => new Promise(resolve => setTimeout(resolve, 150)))
  await page.mouse.up()
}

test('dragging expands, collapses and closes a sheet, and a dialog can open above it', async ({
  phone,
  page,
}) => {
  await phone.wasPaired()
  await phone.open('/gallery?section=sheets')
  await page.getByRole('button', { name: 'Two heights' }).click()
  const sheet = page.getByTestId('gallery-sheet')
  // Without a box this gives 0, which equals neither of the expected positions, so polling goes on
  // until the sheet is there.
  const top = async () => Math.round((await sheet.boundingBox())?.y ?? 0)
  await expect.poll(top).toBe(380)
  // The drag alone would bring the top from 380 to 280. Reaching 68 means that the sheet moves on
  // to its larger height by itself after the release.
  await drag(page, 'gallery-sheet', -100)
  await expect.poll(top).toBe(68)
  // From 68, a drag of 60 down is enough to return to the lower height. From there, the drag of
  // 200 closes the sheet.
  await drag(page, 'gallery-sheet', 60)
  await expect.poll(top).toBe(380)
  await drag(page, 'gallery-sheet', 200)
  await expect(sheet).toBeHidden()

  await page.getByRole('button', { name: 'As high as its content' }).click()
  await page.getByRole('button', { name: 'Ask over the sheet' }).click()
  await expect(page.getByTestId('confirm-bottom-sheet')).toBeVisible()
  // One press must close only the dialog on top. The sheet under it has to stay.
  await page.keyboard.press('Escape')
  await expect(page.getByTestId('confirm-bottom-sheet')).toBeHidden()
  await expect(sheet).toBeVisible()
})

test('a sheet that its owner keeps open slides back after a drag', async ({ phone, page }) => {
  await phone.wasPaired()
  await phone.open('/gallery?section=sheets')
  await page.getByRole('button', { name: 'A sheet that stays' }).click()
  const sheet = page.getByTestId('gallery-stubborn')
  // Gives null while the sheet has no box, which never equals 844, so the poll keeps waiting.
  const bottom = async () => {
    const box = await sheet.boundingBox()
    return box && Math.round(box.y + box.height)
  }
  await expect.poll(bottom).toBe(844)
  await drag(page, 'gallery-stubborn', 100)
  // A sheet left 100 pixels lower would give 944 here.
  await expect.poll(bottom).toBe(844)
})

test('in landscape, menus and dialogs show both their text and their buttons', async ({ phone, page }) => {
  await phone.pair()
  await page.setViewportSize({ width: 568, height: 320 })
  await phone.open('/gallery?section=sheets')
  await page.getByRole('button', { name: 'Menu', exact: true }).click()
  for (const text of ['Nobody wrote in it since Monday.', 'Cancel']) {
    // A ratio of 1 requires the whole element to be inside the viewport. A visibility check would
    // also accept text that is scrolled out of view.
    await expect(page.getByText(text)).toBeInViewport({ ratio: 1 })
  }
  await phone.open('/gallery?section=turns')
  await page.getByRole('button', { name: 'Account unavailable. View details' }).click()
  for (const text of ['The account used for this conversation has been removed.', 'Got it']) {
    await expect(page.getByText(text)).toBeInViewport({ ratio: 1 })
  }
})

test('a dialog that a link in a reply opens can be scrolled to its end', async ({ phone, page }) => {
  await phone.wasPaired()
  await phone.open('/gallery?section=markdown')
  await page.getByRole('link', { name: 'rest of the day' }).click()
  // The wheel scrolls what is under the pointer, so the pointer has to be over the dialog first.
  await page.mouse.move(195, 600)
  // Playwright doesn't wait for a wheel scroll to finish. Each attempt therefore scrolls again and
  // gives the text half a second to appear.
  await expect(async () => {
    await page.mouse.wheel(0, 2000)
    await expect(page.getByRole('dialog').getByText('37 of 50')).toBeInViewport({ timeout: 500 })
  }).toPass({ timeout: 10_000 * timeoutFactor })
})

test('in landscape, the button of a text field is reachable while the keyboard is open', async ({
  phone,
  page,
}) => {
  await phone.pair()
  for (const [section, opens, field, button] of [
    ['sheets', 'One line of text', 'Rename chat', 'Rename'],
    ['pairing', 'Paste a link', 'Link from your computer', 'Connect'],
  ] as const) {
    // The previous round left the height at 180, so the full landscape size has to be restored
    // before the next page opens.
    await page.setViewportSize({ width: 568, height: 320 })
    await phone.open(`/gallery?section=${section}`)
    await page.getByRole('button', { name: opens, exact: true }).click()
    // Simulates a keyboard: this is the height that remains above it.
    await page.setViewportSize({ width: 568, height: 180 })
    await expect(page.getByLabel(field, { exact: true }).last()).toBeInViewport()
    // Puts the pointer over the field, so that the wheel scrolls the area that contains it.
    await page.getByLabel(field, { exact: true }).last().hover()
    await page.mouse.wheel(0, 500)
    await expect(page.getByRole('button', { name: button, exact: true })).toBeInViewport({ ratio: 1 })
  }
})

test('moving the mouse off a button before releasing it cancels the click', async ({ phone, page }) => {
  await phone.wasPaired()
  await phone.open('/gallery?section=controls')
  const button = page.getByRole('button', { name: 'Small menu' })
  await button.hover()
  await page.mouse.down()
  // When press and release happen on different elements, the browser doesn't send the click to the
  // button.
  await page.mouse.move(200, 10)
  await page.mouse.up()
  await expect(page.getByRole('dialog')).toHaveCount(0)
  // A complete click on the same button opens the menu, which shows that the button works and that
  // only the early move prevented it.
  await button.click()
  await expect(page.getByRole('dialog', { name: 'Small menu' })).toBeVisible()
})

test('a menu can be used with the keyboard', async ({ phone, page }) => {
  await phone.wasPaired()
  await phone.open('/gallery?section=controls')
  await page.getByRole('button', { name: 'Small menu' }).focus()
  await page.keyboard.press('Enter')
  const menu = page.getByRole('dialog', { name: 'Small menu' })
  // The focus starts on the menu itself and not on an entry, so the first Tab reaches Rename.
  await expect(menu).toBeFocused()
  // Tab goes once through the menu and back to its first entry. It stays in the menu and skips the disabled entry.
  for (const name of ['Rename', 'Pinned', 'Delete', 'Rename']) {
    await page.keyboard.press('Tab')
    await expect(menu.getByRole('button', { name })).toBeFocused()
  }
  // The last Tab returned to Rename, so Enter chooses that entry and the focus moves to the field
  // for the new name.
  await page.keyboard.press('Enter')
  await expect(menu).toBeHidden()
  await expect(page.getByRole('textbox', { name: 'New name' })).toBeFocused()
  await page.keyboard.press('Escape')
  // The focus returns to the button that opened the menu, although the menu itself has been closed
  // since.
  await expect(page.getByRole('button', { name: 'Small menu' })).toBeFocused()
})
