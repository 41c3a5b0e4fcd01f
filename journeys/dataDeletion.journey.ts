// Tests that no window shows, stores or can access anything from the computer after the user has signed out or the
// device was removed.
import { randomUUID } from 'node:crypto'
import { existsSync, mkdirSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { fileURLToPath } from 'node:url'
import type { Page } from '@playwright/test'
import { onPhones } from './everywhere'
import { expect, Phone, test } from './phone'
import { timeoutFactor } from './timeoutFactor'

/** Returns everything that this site has stored in the browser. */
const readBrowserStorage = (page: Page) =>
  page.evaluate(async () => {
    // This function runs inside the page, so it can use only browser objects and has to return
    // plain data. Local storage is added with its keys and values.
    const texts = [JSON.stringify({ ...localStorage })]
    // Asks the browser which databases exist instead of naming them, so a database that the app
    // adds later is searched too.
    for (const { name = '' } of await indexedDB.databases()) {
      const database = await new Promise<IDBDatabase>(resolve => {
        const opening = indexedDB.open(name)
        opening.onsuccess = () => resolve(opening.result)
      })
      for (const storeName of database.objectStoreNames) {
        // The request has a result only after its success event. The handler is set in the same
        // task as the request, so the event can't be missed.
        const all = database.transaction(storeName).objectStore(storeName).getAll()
        await new Promise(resolve => {
          all.onsuccess = resolve
        })
        texts.push(JSON.stringify(all.result))
      }
      // An open connection would block the app from deleting this database, and the test for
      // signing out reads the storage before it signs out.
      database.close()
    }
    return texts.join('\n')
  })

/**
 * Used for stored text as well as for pages. Tests first expect a match and later none, so that
 * the later check can't pass merely because there was never any content. The notice "This phone
 * was removed from your computer." doesn't match, because "a phone" counts only at the start of a
 * text.
 */
const COMPUTER_CONTENT = /lamp|lighthouse|harbour|dimmer|season|github|^a phone|demo computer/i

test("signing out deletes the computer's data from the browser, in every window", async ({
  phone,
  page,
  desktop,
}) => {
  test.setTimeout(180_000 * timeoutFactor)
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  await expect(page.getByText('The dimmer read the clock in UTC').last()).toBeVisible()
  // A second page in the same browser context shares local storage and IndexedDB with the first,
  // like another window of the same browser.
  const otherWindow = new Phone(await page.context().newPage(), desktop)
  await otherWindow.openChat('lamp flicker')
  await expect(otherWindow.page.getByText('The dimmer read the clock in UTC').last()).toBeVisible()
  // This draft exists only on the phone. The pattern for the computer's content doesn't match it,
  // so it gets its own check at the end.
  await otherWindow.write('Not sent yet')
  await phone.open('/tarnbots')
  await phone.sees('Moth')
  // Proves that there is something to delete. It polls because the app may write its data after
  // showing it.
  await expect.poll(() => readBrowserStorage(page)).toMatch(COMPUTER_CONTENT)

  await phone.open('/settings')
  await page.getByRole('button', { name: 'Sign out' }).click()
  // The button on the page and the one that confirms have the same name, so the second is looked
  // up inside the sheet.
  await page.getByTestId('confirm-bottom-sheet').getByRole('button', { name: 'Sign out' }).click()
  await phone.sees('Scan the code')
  // Nobody signed out in this window. It has to follow the first one by itself.
  await otherWindow.sees('Scan the code')
  await expect(otherWindow.page.getByText('dimmer')).toHaveCount(0)
  // Close the other window first, because it may still write data while it closes.
  await otherWindow.page.close()
  // Reads once without polling, so the deletion must be complete by now.
  expect(await readBrowserStorage(page)).not.toMatch(COMPUTER_CONTENT)
  expect(await readBrowserStorage(page)).not.toContain('Not sent yet')
})

test("removing a device deletes the computer's data from the device, and its URLs for files stop working", async ({
  phone,
  page,
  desktop,
}) => {
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  await expect(page.getByText('The dimmer read the clock in UTC').last()).toBeVisible()
  await phone.open('/file?projectId=project-lighthouse&path=site/index.html')
  // A function and not a value, because the list of frames is a snapshot and the preview appears
  // later.
  const findPreviewFrame = () => page.frames().find(frame => frame.url().includes('/api/local-html/'))
  await expect.poll(findPreviewFrame).toBeTruthy()
  // Keeps the address while the frame still exists, so that it can be requested again after the
  // removal.
  const address = findPreviewFrame()?.url() ?? ''
  const status = async () => (await page.request.get(address)).status()
  // The address has to work first. Otherwise the 404 below would say nothing about the removal.
  expect(await status()).toBe(200)

  await desktop.request('server.revokeOtherAuthClients', {})
  await expect(page.getByText('This phone was removed from your computer.')).toBeVisible()
  expect(await status()).toBe(404)
  await expect(page.getByText('dimmer')).toHaveCount(0)
  // The notice may appear before the deletion has finished, so this check polls.
  await expect.poll(() => readBrowserStorage(page)).not.toMatch(/dimmer|lamp/i)
})

onPhones('a phone that was removed no longer shows its open chat', async ({ phone, desktop }) => {
  await phone.wasPaired()
  await phone.open('/')
  await phone.sees('Deploy the new lamp')
  const chat = await phone.openChat('lamp flicker')
  await phone.sees(/^The lamp flickers after sunset/)
  await desktop.request('server.revokeOtherAuthClients', {})
  await phone.sees('This phone was removed from your computer.')
  await phone.seesNoMore(/^The lamp flickers after sunset/)
  // Opening the chat by its address must not bring back a stored copy either.
  await phone.open(`/project/project-lighthouse/session/${chat}`)
  await phone.seesNoMore(/^The lamp flickers after sunset/)
  await phone.open('/')
  await phone.seesNoMore('Deploy the new lamp')
})

onPhones('removing a phone clears its notifications', async ({ phone, desktop }) => {
  await phone.pair()
  await phone.openDrawer()
  // Wait until the lists have loaded. The phone only notifies the user about later changes.
  await phone.sees('Why does the lamp flicker?')
  // The app has to be in the background before the turn starts, because this test needs a
  // notification.
  phone.app.setAppState('background')
  await desktop.request('orchestration.dispatchCommand', {
    type: 'thread.turn.start',
    commandId: randomUUID(),
    threadId: 'thread-welcome',
    message: { messageId: randomUUID(), role: 'user', text: 'Please deploy it', attachments: [] },
  })
  await expect.poll(() => phone.device.notifications).toHaveLength(1)
  await desktop.request('server.revokeOtherAuthClients', {})
  // Without timers, the app can't reconnect in the background, so on Android it notices the removal when it returns.
  if (phone.device.platform === 'android') phone.app.setAppState('active')
  await expect.poll(() => phone.device.notifications).toEqual([])
})

onPhones("signing out deletes the computer's files of earlier runs of the app", async ({ phone }) => {
  const cache = fileURLToPath(phone.device.folderUrl('cache'))
  const folders = ['tarn-media-cache', 'share-tmp'].map(name => path.join(cache, name))
  await phone.wasPaired()
  await phone.open('/settings')
  // Creates the files after the app has opened, so that a cleanup during its start can't be what
  // removes them.
  for (const folder of folders) {
    mkdirSync(path.join(folder, 'earlier'), { recursive: true })
    writeFileSync(path.join(folder, 'earlier', 'tower.png'), 'x')
  }
  await phone.fill('Search settings', 'Sign out')
  await phone.tap('Sign out')
  await phone.sees('Sign out?')
  // The first tap opened the question, and this one confirms it.
  await phone.tap('Sign out')
  await phone.sees('Scan the code')
  // The folders themselves must be gone, not only the files in them.
  expect(folders.map(existsSync)).toEqual([false, false])
})

const PATHS_WITH_CONTENT = [
  '/',
  '/space',
  '/space/page-festival?kind=slides',
  '/projects',
  '/projects/project-lighthouse',
  '/files?projectId=project-lighthouse',
  '/changes?projectId=project-lighthouse',
  '/settings/library',
  '/tarnbots',
  '/tarnbot-profile/tarnbot-ada',
  '/hubs',
  '/hubs/hub-season',
  '/automations',
  '/tasks',
  '/apps',
  '/computer',
  '/settings',
  '/settings/devices',
  '/settings/connection',
]

onPhones(
  'no page of a phone that was removed shows anything from the computer',
  async ({ phone, desktop }) => {
    await phone.wasPaired()
    // Visits each page while paired. This shows that it has content to lose, and gives the app the
    // chance to store it.
    for (const address of PATHS_WITH_CONTENT) {
      await phone.open(address)
      await phone.sees(COMPUTER_CONTENT)
    }
    await desktop.request('server.revokeOtherAuthClients', {})
    await phone.sees('This phone was removed from your computer.')
    for (const address of PATHS_WITH_CONTENT) {
      await phone.open(address)
      // A page that is still loading shows no content yet, so checking earlier could pass too
      // soon.
      await phone.app.waitUntilIdle()
      await phone.seesNoMore(COMPUTER_CONTENT)
    }
  },
)
