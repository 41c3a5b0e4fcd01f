// Tests pages that the user opens by URL or with the browser's Back and Forward buttons.
import { expect, type Phone, test } from './phone'

test('an unknown URL shows a message and a link to the home page', async ({ phone }) => {
  await phone.wasPaired()
  await phone.open('/no/such/place')
  await expect(phone.page.getByText('Page not found')).toBeVisible()
  await phone.page.getByText('Home').click()
  await expect(phone.page).toHaveURL(/\/$/)
})

test('a URL without a valid project leads to the home page', async ({ phone }) => {
  await phone.wasPaired()
  // The first two addresses name no project, the other two name one that doesn't exist.
  for (const address of ['/models', '/changes', '/files?projectId=gone', '/project/gone/session/gone']) {
    await phone.open(address)
    // None of the addresses ends in a slash, so this passes only after the app has left the
    // address for the home page.
    await expect(phone.page).toHaveURL(/\/$/)
    await expect(phone.page.getByText('What should we build?')).toBeInViewport()
  }
})

test("the browser's Back and Forward buttons lead through ten pages that were opened by taps and URLs", async ({
  phone,
}) => {
  const { page } = phone
  // Several buttons in the document can match a name, so the last one is tapped. `expectPage`
  // picks texts in the same way.
  const tap = (name: string | RegExp) => page.getByRole('button', { name }).last().click()
  const visitedPages: [address: string, words: string][] = []
  // A page is recorded only after it was seen, so `visitedPages` is the browser history that the
  // loops below expect, in the same order.
  const expectAndRecord = async (address: string, text: string) => {
    await expectPage(phone, address, text)
    visitedPages.push([address, text])
  }
  await phone.pair()
  await expectAndRecord('/', 'What should we build?')
  await phone.openDrawer()
  await tap(/^Why does the lamp flicker/)
  await expectAndRecord('/project/project-lighthouse/session/thread-welcome', 'Why does the lamp flicker?')
  await phone.open('/settings')
  await expectAndRecord('/settings', 'Change computer')
  await tap('Advanced')
  await expectAndRecord('/settings/advanced', 'New chats start with')
  await tap('Model')
  await expectAndRecord('/settings/providers', 'Claude')
  await tap('Claude')
  await expectAndRecord('/settings/models', 'Claude Sonnet 5.5')
  await phone.open('/projects')
  await expectAndRecord('/projects', 'Logbook')
  await phone.open('/settings/connection')
  await expectAndRecord('/settings/connection', 'Operating system')
  await phone.open('/settings')
  await expectAndRecord('/settings', 'Change computer')
  await tap('Appearance')
  await expectAndRecord('/settings/appearance', 'Accent color')

  // The browser stands on the tenth page, so that one is left out. The first step back from
  // `/settings/appearance` must show `/settings`, and the ninth must show `/`.
  for (const [address, text] of visitedPages.slice(0, -1).reverse()) {
    await page.goBack()
    await expectPage(phone, address, text)
  }
  // Now the browser stands on `/`, the first entry, so the first step forward must show the second
  // one, the chat about the lamp.
  for (const [address, text] of visitedPages.slice(1)) {
    await page.goForward()
    await expectPage(phone, address, text)
  }
})

/**
 * The whole path is compared, so `/settings/advanced` doesn't pass for `/settings`, but a query is
 * ignored. The text must be within the viewport, as an element elsewhere in the document proves
 * nothing about the page the user sees.
 */
async function expectPage({ page }: Phone, address: string, text: string): Promise<void> {
  await expect(page).toHaveURL(url => url.pathname === address)
  await expect(page.getByText(text, { exact: true }).last()).toBeInViewport()
}
