// An update of the app, from the release feed to the download page. The test simulates the feed.
import type { Page } from '@playwright/test'
import { createTestManifest, signManifest } from '../scripts/testUpdateManifest'
import { expect, test } from './phone'

// Only this build accepts the signatures of the test.
test.use({ gallery: true })

const FEED_FILE = 'android-latest.json'

/**
 * Without a third argument the signature is made from `manifest`, so the pair is valid. A test
 * that wants a mismatch passes the signature of another text. Calling it again in the same test
 * replaces the release.
 */
async function publishRelease(
  page: Page,
  manifest: string,
  signature = signManifest(FEED_FILE, manifest),
): Promise<void> {
  await page.unroute(/\/mobile\/android-latest/)
  // One pattern catches both the manifest and its signature, and `.sig` in the URL decides which
  // of the two is returned. The header lets the page read the answer if the feed has another
  // origin.
  await page.route(/\/mobile\/android-latest/, route =>
    route.fulfill({
      headers: { 'access-control-allow-origin': '*' },
      body: route.request().url().includes('.sig') ? signature : manifest,
    }),
  )
}

test('a new version is announced with its release notes, and can be postponed', async ({ phone, page }) => {
  await publishRelease(page, createTestManifest())
  await phone.wasPaired()
  await phone.open('/settings')
  const banner = page.getByTestId('app-update-banner')
  await expect(banner).toContainText('Tarn v1.1.0 is available')
  await banner.getByRole('button', { name: /is available/ }).click()
  const sheet = page.getByTestId('app-update-sheet')
  await expect(sheet).toContainText('The lamp turns smoothly.')
  await expect(sheet).toContainText('Current version v1.0.17 · 42.0 MB')
  await expect(sheet.getByRole('button', { name: 'Download page' })).toBeVisible()
  await sheet.getByRole('button', { name: 'Remind me later' }).click()
  await expect(banner).toHaveCount(0)
  await phone.open('/settings')
  // Postponing hides only the banner. The settings still name the new version, and `exact` keeps
  // this line from matching the banner's longer sentence.
  await expect(page.getByText('v1.1.0', { exact: true })).toBeVisible()
  await expect(banner).toHaveCount(0)
})

test('a release that was tampered with is rejected, and a valid one is still accepted later', async ({
  phone,
  page,
}) => {
  const manifest = createTestManifest()
  // The signature belongs to the untouched text, while the published one claims 9.1.0, so the two
  // don't fit together.
  await publishRelease(page, manifest.replace('1.1.0', '9.1.0'), signManifest(FEED_FILE, manifest))
  await phone.wasPaired()
  await phone.open('/settings')
  await page.getByRole('button', { name: 'Check for updates' }).click()
  const sheet = page.getByTestId('app-update-sheet')
  await expect(sheet).toContainText('Signature verification failed on')
  // This release is signed correctly but has the version that is already installed, so passing the
  // check ends in "already on the latest version".
  await publishRelease(page, createTestManifest({ version: '1.0.17', buildNumber: 10017 }))
  await sheet.getByRole('button', { name: 'Retry check' }).click()
  await expect(sheet).toContainText('You are already on the latest version.')
})
