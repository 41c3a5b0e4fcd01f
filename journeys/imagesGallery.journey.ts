// Tests the gallery of generated images and videos: browsing, playing, saving and sharing.
import { existsSync, mkdirSync, utimesSync } from 'node:fs'
import path from 'node:path'
import { fileURLToPath } from 'node:url'
import { everywhere, onPhones } from './everywhere'
import { expect, test } from './phone'
import { timeoutFactor } from './timeoutFactor'

/**
 * Shared by the test that counts these requests and the one that refuses them, so both mean the
 * same call.
 */
const HISTORY_REQUEST = 'GET /api/tarn/media/history'

// The steps run in one page and build on each other: the video has to be closed before the image
// is opened, because the tabs of the list are needed in between.
test('videos can be filtered and played, and an image can be viewed with its versions, saved and shared', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/images')
  // The number belongs to the versions of this image, which the viewer later counts as "2 / 3" for
  // another prompt.
  await expect(page.getByRole('button', { name: 'The lighthouse at dusk' })).toContainText('3')
  await page.getByRole('tab', { name: 'Videos' }).click()
  // Waits until the filter has taken effect. Without it, the next click could land in the
  // unfiltered list and prove nothing about the tab.
  await expect(page.getByRole('button', { name: 'The lighthouse at dusk' })).toHaveCount(0)
  await page.getByRole('button', { name: 'Night falls and the lamp goes on' }).click()
  const video = page.locator('video')
  // The duration is NaN until the metadata has loaded, hence the poll. With 0 digits, toBeCloseTo
  // accepts a difference below 0.5, so 5.8 passes and 6.5 doesn't.
  await expect.poll(() => video.evaluate((film: HTMLVideoElement) => film.duration)).toBeCloseTo(6, 0)
  await video.evaluate((film: HTMLVideoElement) => film.play())
  // A time beyond 0.3 seconds shows that the film really advances, not only that play() was
  // accepted.
  await expect.poll(() => video.evaluate((film: HTMLVideoElement) => film.currentTime)).toBeGreaterThan(0.3)
  // The wait starts before the click and is awaited after it, because a download that begins at
  // once would otherwise be missed.
  const sharing = page.waitForEvent('download')
  await page.getByRole('button', { name: 'Open in…' }).click()
  expect((await sharing).suggestedFilename()).toBe('Night falls and the lamp goes on.mp4')
  await page.keyboard.press('Escape')
  await expect(video).toHaveCount(0)

  // Names match by substring unless `exact` is set, so a longer name containing "Images" would
  // match too.
  await page.getByRole('tab', { name: 'Images', exact: true }).click()
  await page.getByRole('button', { name: 'Paint the tower blue' }).click()
  await expect(page.getByText('2 / 3')).toBeVisible()
  // In the browser both buttons end in a download with the same name, made of the prompt and the
  // file type.
  for (const action of ['Save', 'Share']) {
    const saving = page.waitForEvent('download')
    await page.getByRole('button', { name: action, exact: true }).click()
    expect((await saving).suggestedFilename()).toBe('Paint the tower blue.png')
  }
  // A lower bound: additional requests don't fail the test, but fewer than three do.
  expect((await desktop.receivedRequests(HISTORY_REQUEST)).length).toBeGreaterThanOrEqual(3)
})

test('the last image stays open when the phone is rotated', async ({ phone, page }) => {
  await phone.wasPaired()
  await phone.open('/images')
  await page.getByRole('button', { name: 'Now with snow on the rock' }).click()
  await expect(page.getByText('3 / 3')).toBeVisible()
  // Landscape first, then back to portrait, so a page lost in either direction is noticed.
  for (const [width, height] of [
    [844, 390],
    [390, 844],
  ] as const) {
    await page.setViewportSize({ width, height })
    // The wrong page would appear only after the list has scrolled.
    await page.waitForTimeout(500)
    // This expectation passes at the first moment it holds, so it is only meaningful after the
    // pause.
    await expect(page.getByText('3 / 3')).toBeVisible()
  }
})

test('the gallery shows the same images after the phone was rotated', async ({ phone, page }) => {
  await phone.wasPaired()
  await phone.open('/images')
  // The wheel scrolls whatever lies under the pointer, so the pointer has to be over the list
  // first.
  await page.getByRole('button', { name: 'The lighthouse at dusk' }).hover()
  await page.mouse.wheel(0, 1500)
  // Anchored at the start only, because the button's name may go on after these words.
  const image = page.getByRole('button', { name: /^Purple mountains/ })
  // The wheel call returns without waiting for the scrolling to end. This waits for it, and fixes
  // the position that has to survive the rotation.
  await expect(image).toBeInViewport()
  for (const [width, height] of [
    [844, 390],
    [390, 844],
  ] as const) {
    await page.setViewportSize({ width, height })
    // The list would jump to its top only after it has been rendered again.
    await page.waitForTimeout(500)
    await expect(image).toBeInViewport()
  }
})

test('a video that failed to load can be loaded again', async ({ phone, page }) => {
  await phone.wasPaired()
  await phone.open('/images')
  // While the phone is still connecting, it loads a failed video again by itself.
  await phone.sees('Needs you')
  // Kept in a variable so that the same pattern is blocked and later released.
  const videoRequests = /media.*assets/
  await page.route(videoRequests, route => route.abort())
  await page.getByRole('tab', { name: 'Videos' }).click()
  await page.getByRole('button', { name: 'Night falls and the lamp goes on' }).click()
  await phone.sees("Couldn't play this media.")
  // The block has to go before "Try again" is clicked, or the second attempt would be aborted like
  // the first.
  await page.unroute(videoRequests)
  await page.getByRole('button', { name: 'Try again' }).click()
  await expect(page.locator('video')).toBeVisible()
})

// Uses only the phone's own methods and no browser page, unlike the tests above.
everywhere('an image can be found with the filters and opened with its versions', async ({ phone }) => {
  await phone.wasPaired()
  await phone.open('/images')
  await phone.tap('Videos')
  await phone.sees('Morning comes over the ridge')
  await phone.seesNoMore('Paint the tower blue')
  // The image isn't listed under "Videos", so the filter has to be reset before it can be tapped.
  await phone.tap('All')
  await phone.tap('Paint the tower blue')
  await phone.sees('2 / 3')
  await phone.tap('Close')
  await phone.sees('Poster for the night tour')
})

onPhones('"Save" opens the share sheet, and doesn\'t claim that the image was saved', async ({ phone }) => {
  await phone.wasPaired()
  await phone.open('/images')
  await phone.tap('Paint the tower blue')
  await phone.tap('Save')
  await expect.poll(() => phone.device.sharedContent).toHaveLength(1)
  // Here the failure of the wait is the success of the test: "Saved" must not turn up during the
  // time given.
  await expect(phone.app.waitUntilVisible('Saved', 1000)).rejects.toThrow()
})

onPhones('sharing a file deletes only the oldest of 12 shared files', async ({ phone }) => {
  await phone.wasPaired()
  // The device gives its cache folder as a file URL, while path.join needs a plain path.
  const folder = path.join(fileURLToPath(phone.device.folderUrl('cache')), 'share-tmp')
  const names = Array.from({ length: 12 }, (_, index) => `shared-${index}`)
  // The ages deliberately don't follow the order of the names: shared-6 gets 1e9 seconds, shared-5
  // and shared-7 one second more, shared-0 six more. Deleting the first or last name would
  // therefore be noticed.
  for (const [index, name] of names.entries()) {
    mkdirSync(path.join(folder, name), { recursive: true })
    // The file in the middle of the list is the oldest.
    utimesSync(path.join(folder, name), 1e9, 1e9 + Math.abs(index - 6))
  }
  await phone.open('/images')
  await phone.tap('Paint the tower blue')
  await phone.tap('Save')
  await expect.poll(() => phone.device.sharedContent).toHaveLength(1)
  // Compares the complete list of missing folders, so deleting a second one fails the test just as
  // deleting the wrong one does.
  expect(names.filter(name => !existsSync(path.join(folder, name)))).toEqual(['shared-6'])
})

test('the gallery shows why it is empty, and loads by itself when the computer is back', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  // Refused before the page opens, so that the very first load fails.
  await desktop.refuse(HISTORY_REQUEST)
  await phone.open('/images')
  await phone.sees("Couldn't load media history.")
  await desktop.clearFaults()
  await page.getByRole('button', { name: 'Retry' }).click()
  const newest = page.getByRole('button', { name: 'Poster for the night tour' })
  // The list has to be loaded before the computer goes offline, or the failure below could still
  // stem from the refusal.
  await expect(newest).toBeVisible()
  await desktop.goOffline()
  await page.getByRole('tab', { name: 'Videos' }).click()
  await expect(page.getByText(/^This isn’t available offline yet/)).toBeVisible({
    timeout: 20_000 * timeoutFactor,
  })
  // Nothing is clicked from here to the next expectation, so the videos can only appear if the
  // gallery loads by itself.
  await desktop.goOnline()
  await expect(page.getByRole('button', { name: 'Morning comes over the ridge' })).toBeVisible()

  // The same request now fails with status 401, which has to lead to a different message than the
  // refusal above.
  await desktop.refuse(HISTORY_REQUEST, 'Signed out.', { status: 401 })
  await phone.open('/images')
  await phone.sees('Sign in required')
})

test('signing out removes the images from the phone', async ({ phone }) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.open('/images')
  const address = await page.locator('img[src^="blob:"]').first().getAttribute('src')
  // Runs inside the page, so the address is passed as an argument. A response becomes true and a
  // failed fetch becomes false, which keeps a revoked address from throwing.
  const canLoadImage = () => page.evaluate(url => fetch(url!).then(Boolean, () => false), address)
  // Proves that the address works at first; otherwise the false at the end would say nothing about
  // signing out.
  expect(await canLoadImage()).toBe(true)
  // Gets to the settings by clicks, because reloading the page would end its blob addresses as
  // well.
  await page.getByRole('tab', { name: 'Chat' }).click()
  await phone.openDrawer()
  await page.getByRole('button', { name: 'Settings' }).click()
  await page.getByRole('button', { name: 'Sign out' }).click()
  // The first "Sign out" only asks for confirmation, so the images must still be there.
  expect(await canLoadImage()).toBe(true)
  await page.getByTestId('confirm-bottom-sheet').getByRole('button', { name: 'Sign out' }).click()
  await expect(page.getByRole('button', { name: 'Paste a link instead' })).toBeVisible()
  // Polled, because the images may be released a little after the start page appears.
  await expect.poll(canLoadImage).toBe(false)
})
