// An update of the phone app, from the release feed to the download page. The test simulates the feed.
import type { PhonePlatform } from '@tarn/phone-host'
import { createTestManifest, signManifest } from '../scripts/testUpdateManifest'
import { onPhones } from './everywhere'
import { expect, test } from './phone'

const originalFetch = globalThis.fetch

/** The simulated phone sends its requests with the `fetch` of this process. */
function publishRelease(platform: PhonePlatform, manifest: string, signedManifest = manifest): void {
  const feedFile = `${platform}-latest.json`
  globalThis.fetch = async (input, init) => {
    const url = String(input)
    if (!url.includes(`/mobile/${feedFile}`)) return originalFetch(input, init)
    return new Response(url.includes('.sig') ? signManifest(feedFile, signedManifest) : manifest)
  }
}

test.afterEach(() => {
  globalThis.fetch = originalFetch
})

onPhones('a new version is announced with its release notes, and can be postponed', async ({ phone }) => {
  const { platform } = phone.device
  // Only Android apps can install an update themselves.
  const isAndroid = platform === 'android'
  publishRelease(platform, createTestManifest({ platform }))
  await phone.wasPaired()
  await phone.open('/settings')
  await phone.tap('Tarn v1.1.0 is available')
  await phone.sees('The lamp turns smoothly.')
  await phone.sees(`Current version v1.0.17${isAndroid ? ' · 42.0 MB' : ''}`)
  await phone.sees(isAndroid ? 'Download and install' : 'Download page')
  await phone.tap('Remind me later')
  await phone.seesNoMore('Tarn v1.1.0 is available')
  await phone.startAgain()
  await phone.open('/settings')
  await phone.sees('v1.1.0')
  await phone.seesNoMore('Tarn v1.1.0 is available')
})

onPhones(
  'a release that was tampered with is rejected, and a valid one is still accepted later',
  async ({ phone }) => {
    const manifest = createTestManifest()
    publishRelease('android', manifest.replace('1.1.0', '9.1.0'), manifest)
    await phone.wasPaired()
    await phone.open('/settings')
    await phone.fill('Search settings', 'updates')
    await phone.tap('Check for updates')
    await phone.sees(/^Signature verification failed on/)
    publishRelease('android', createTestManifest({ version: '1.0.17', buildNumber: 10017 }))
    await phone.tap('Retry check')
    await phone.sees('You are already on the latest version.')
  },
  ['android'],
)

test('browsers are not offered updates of the phone app', async ({ phone, page }) => {
  const feedRequests: string[] = []
  page.on('request', request => request.url().includes('/mobile/') && feedRequests.push(request.url()))
  await phone.wasPaired()
  await phone.open('/settings')
  await expect(page.getByRole('button', { name: 'Advanced', exact: true })).toBeVisible()
  await expect(page.getByRole('button', { name: 'Check for updates' })).toHaveCount(0)
  // The phone app checks for updates 2 seconds after its start.
  await page.waitForTimeout(3000)
  expect(feedRequests).toEqual([])
})
