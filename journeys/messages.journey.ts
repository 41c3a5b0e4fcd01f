// Every sent message arrives exactly once, whatever happens to the phone, its network or the computer. A rejected
// message returns to the composer.
import type { Page, Route } from '@playwright/test'
import { createSunsetPng } from '@tarn/demo-desktop'
import { DRAFT_SAVE_MS } from '../src/tarn/outgoing/drafts'
import { chooseOption, cutConnection, navigateTo, permissionsOption, sentLabel } from './chatOptions'
import { everywhere } from './everywhere'
import { expect, Phone, test } from './phone'
import { timeoutFactor } from './timeoutFactor'
import { trackDatabases } from './trackDatabases'

/**
 * The text is 16 ASCII characters repeated 20,000 times, so the file has 320,000 bytes. Tests
 * compare this length with the size of the attachment that arrived, which shows that the whole
 * file got through.
 */
const logFile = {
  name: 'fog log.txt',
  mimeType: 'text/plain',
  buffer: Buffer.from('Fog until noon. '.repeat(20_000)),
}

/**
 * Returns as soon as the file's name is visible, which can be before its upload has ended. Tests
 * use this gap to break, stall or abort the upload, so one that needs a finished upload has to
 * wait for it separately.
 */
async function attachLog({ page }: Phone): Promise<void> {
  await page.getByRole('button', { name: 'Add photos, files or apps' }).click()
  // Start listening before the click that opens the chooser. Awaiting the event here would block,
  // and listening after the click could miss it.
  const choosing = page.waitForEvent('filechooser')
  await page.getByText('Files', { exact: true }).click()
  await (await choosing).setFiles(logFile)
  await expect(page.getByText(logFile.name)).toBeVisible()
}

test('a message that is written offline is sent with its file after reconnecting', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  const chat = await phone.openChat('lamp flicker')
  await expect(phone.field).toBeVisible()
  await desktop.goOffline()
  await attachLog(phone)
  await phone.say('Read this when you can')
  await expect(phone.field).toHaveValue('')
  await expect(page.getByText('Read this when you can', { exact: true })).toBeVisible()
  // The message is already visible in the chat, so this check proves that the visible copy comes
  // from the phone and hasn't reached the computer.
  expect(await desktop.countMessages('Read this when you can')).toBe(0)

  await desktop.goOnline()
  await expect.poll(() => desktop.countMessages('Read this when you can')).toBe(1)
  const sentMessage = (await desktop.thread(chat))?.messages.find(
    ({ text }) => text === 'Read this when you can',
  )
  // `toMatchObject` also compares the length of an array, so a second copy of the file would fail
  // here. If the message wasn't found, `sentMessage` is undefined and the check fails too.
  expect(sentMessage?.attachments).toMatchObject([{ name: logFile.name, sizeBytes: logFile.buffer.length }])
  // The waiting copy and the copy from the computer must not be shown side by side.
  await expect(page.getByText('Read this when you can', { exact: true })).toHaveCount(1)
})

test('if the connection is lost during a file upload, the message and its file are sent once after reconnecting', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  const chat = await phone.openChat('lamp flicker')
  // The promise's `resolve` serves as the route handler. It neither continues nor answers the
  // request, so the upload hangs until the test aborts it. With `times: 1`, the next upload goes
  // through normally.
  const upload = new Promise<Route>(resolve => {
    page.route('**/api/attachments/upload?*', resolve, { times: 1 })
  })
  await attachLog(phone)
  await phone.say('Read this')
  // The composer is empty again while the file is still uploading.
  await expect(phone.field).toHaveValue('')
  // This text belongs to the next message. It must still be in the field, alone, after the upload
  // of the first message has failed.
  await phone.write('And')
  // Disconnect before the upload is aborted. Otherwise a new attempt could succeed at once, and
  // the test wouldn't show what happens on reconnecting.
  await desktop.goOffline()
  await (await upload).abort()
  await expect(phone.field).toHaveValue('And')
  await expect(page.getByText('Read this', { exact: true })).toBeVisible()
  await desktop.goOnline()
  await expect.poll(() => desktop.countMessages('Read this')).toBe(1)
  const sentMessage = (await desktop.thread(chat))?.messages.find(({ text }) => text === 'Read this')
  expect(sentMessage?.attachments).toMatchObject([{ name: logFile.name, sizeBytes: logFile.buffer.length }])
})

test('a file whose upload breaks when the phone changes its network is uploaded again without a tap', async ({
  phone,
}) => {
  const { page } = phone
  // Replaced whenever the page opens a socket, so a call cuts the latest connection. The empty
  // function is there for the time before the first one.
  let cutOff = () => {}
  // Has to be registered before the page is opened, because a socket that already exists can't be
  // intercepted.
  await page.routeWebSocket(/\/ws\?/, socket => {
    const computer = socket.connectToServer()
    // Belongs to one socket. A connection that the app opens after the cut has its own flag and
    // works normally.
    let isDead = false
    cutOff = () => {
      isDead = true
    }
    // Once the flag is set, messages are dropped in both directions but neither side is closed.
    // The page gets no close event, just as when a phone leaves a network without notice.
    socket.onMessage(message => isDead || computer.send(message))
    computer.onMessage(message => isDead || socket.send(message))
  })
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  // Breaks the first upload only. The second one reaches the computer.
  await page.route('**/api/attachments/upload?*', route => route.abort(), { times: 1 })
  await attachLog(phone)
  const failedFile = page.getByRole('button', { name: `${logFile.name} didn't upload` })
  await expect(failedFile).toBeVisible()
  // The aborted upload has no response, so this can only be fulfilled by the new attempt. Start
  // waiting before the cut, because the attempt may follow quickly.
  const uploaded = page.waitForResponse(/attachments\/upload/)
  cutOff()
  // The connection of the test browser hasn't really changed, so the event that announces a new
  // network is sent by hand.
  await page.evaluate(() => window.dispatchEvent(new Event('online')))
  expect((await uploaded).ok()).toBe(true)
  await expect(failedFile).toBeHidden()
})

test('a file that is attached after the browser has closed the databases survives a reload', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  const closeDatabases = await trackDatabases(page)
  const chat = await phone.openChat('lamp flicker')
  await expect(phone.field).toBeVisible()
  // From here on, the app has to cope with connections to its databases that were closed under it.
  // The file is attached after this point, so saving it needs a working connection again.
  await closeDatabases()
  const uploads = '**/api/attachments/upload?*'
  // While uploads fail, the computer can't have the file. After the reload, its content can only
  // come from the phone's own storage.
  await page.route(uploads, route => route.abort())
  // The upload starts when the file has been saved.
  const upload = page.waitForRequest(uploads)
  await attachLog(phone)
  await upload
  await page.reload()
  // Routes outlive a reload, so the uploads stay blocked until this line.
  await page.unroute(uploads)
  await phone.say('Read this')
  await expect.poll(() => desktop.countMessages('Read this')).toBe(1)
  const sentMessage = (await desktop.thread(chat))?.messages.find(({ text }) => text === 'Read this')
  expect(sentMessage?.attachments).toMatchObject([{ name: logFile.name, sizeBytes: logFile.buffer.length }])
})

test('drafts and waiting messages keep their text and files if the browser fails to open or read the database', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  const chat = await phone.openChat('lamp flicker')
  await expect(phone.field).toBeVisible()
  await cutConnection(phone, desktop)
  const uploads = '**/api/attachments/upload?*'
  await page.route(uploads, route => route.abort())
  await attachLog(phone)
  await phone.say('Read this')
  await expect(phone.field).toHaveValue('')
  await phone.write('Half a sentence')
  // Twice the delay after which a draft is saved, so that “Half a sentence” is stored before the
  // first reload.
  await page.waitForTimeout(2 * DRAFT_SAVE_MS)
  // The script runs in every page load from now on, before the app's own code. It keeps its
  // counters in `sessionStorage`, which survives a reload. A missing entry counts as 0, so nothing
  // fails unless `reload` has asked for it.
  await page.addInitScript(() => {
    let openFailures = Number(sessionStorage.getItem('openFailures'))
    let readFailures = Number(sessionStorage.getItem('readFailures'))
    const { open } = indexedDB
    IDBFactory.prototype.open = function (name, version) {
      // The name is compared first, so opening another database doesn't use up a failure. With a
      // count of 1, the first attempt sees 1 and throws, the second sees 0 and succeeds.
      if (name === 'tarn-words' && openFailures-- > 0)
        throw new DOMException('Internal error.', 'UnknownError')
      return open.call(this, name, version)
    }
    const { getAll } = IDBObjectStore.prototype
    IDBObjectStore.prototype.getAll = function () {
      const request = getAll.call(this)
      // The request has already been made when its transaction is aborted, so the app gets an
      // error event instead of an exception. This is a different path from the failure in `open`.
      if (readFailures-- > 0) this.transaction.abort()
      return request
    }
  })
  // Writes both counters every time, with 0 as the default, so that no failures are left over from
  // the previous round. They are stored in the old page and read by the init script of the next
  // one.
  const reload = async (failures: { openFailures?: number; readFailures?: number }) => {
    await page.evaluate(counts => {
      sessionStorage.setItem('openFailures', `${counts.openFailures ?? 0}`)
      sessionStorage.setItem('readFailures', `${counts.readFailures ?? 0}`)
    }, failures)
    await page.reload()
    await expect(phone.field).toBeVisible()
    // The app deletes unused files shortly after it has started.
    await page.waitForTimeout(1000)
  }
  // With so many failures, the database can be regarded as unavailable during this whole visit.
  // Only the composer is expected to appear. The rounds below then check that the app didn't
  // delete or overwrite anything while it couldn't read its data.
  await reload({ openFailures: 1000 })
  // One failure in each round: first an exception on opening, then an aborted read. The app has to
  // try again within the same visit, because the text must appear without another reload.
  for (const failures of [{ openFailures: 1 }, { readFailures: 1 }]) {
    await reload(failures)
    await expect(page.getByText('Read this', { exact: true })).toBeVisible()
    await expect(phone.field).toHaveValue('Half a sentence')
  }
  // Until now, both the connection and the uploads were blocked. The file that arrives below must
  // therefore have survived all three reloads in the phone's storage.
  await page.unroute(uploads)
  await desktop.clearFaults()
  await expect.poll(() => desktop.countMessages('Read this')).toBe(1)
  const sentMessage = (await desktop.thread(chat))?.messages.find(({ text }) => text === 'Read this')
  expect(sentMessage?.attachments).toMatchObject([{ name: logFile.name, sizeBytes: logFile.buffer.length }])
})

test("after a reload, a message isn't sent without a file that could neither be saved nor uploaded", async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await page.addInitScript(() => {
    const { put } = IDBObjectStore.prototype
    IDBObjectStore.prototype.put = function (value, key) {
      // Rejects a file or blob that is stored directly as a value. Other values, such as text, are
      // still saved, so the draft can remember a file whose content is missing.
      if (value instanceof Blob) throw new DOMException('The disk is full.', 'QuotaExceededError')
      return put.call(this, value, key)
    }
  })
  await phone.openChat('lamp flicker')
  await expect(phone.field).toBeVisible()
  const uploads = '**/api/attachments/upload?*'
  await page.route(uploads, route => route.abort())
  const upload = page.waitForRequest(uploads)
  await attachLog(phone)
  // Wait until the upload has been tried. It is aborted, so after the reload the content of the
  // file exists neither on the phone nor on the computer.
  await upload
  await page.reload()
  // Without a connection, the message would be accepted, and returned later.
  await phone.sees(/didn't upload/)
  await phone.write('Read this')
  await phone.send()
  // The message must stay on the phone and say so, instead of going out without its file.
  await expect(page.getByText('Not sent yet', { exact: true })).toBeVisible()
  expect(await desktop.countMessages('Read this')).toBe(0)
})

test('a waiting message that is cancelled after a reload returns with its photo', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  await expect(phone.field).toBeVisible()
  await cutConnection(phone, desktop)
  await page.getByRole('button', { name: 'Add photos, files or apps' }).click()
  const choosing = page.waitForEvent('filechooser')
  await page.getByRole('button', { name: 'Photos', exact: true }).click()
  await (await choosing).setFiles({
    name: 'harbour.png',
    mimeType: 'image/png',
    buffer: createSunsetPng(),
  })
  // Look only in the composer, because the cancelled message may still be visible in the chat for a moment.
  const composer = page.getByTestId('session-composer-slot')
  const photo = composer.getByRole('button', { name: 'harbour.png', exact: true }).locator('img')
  // `last()` is needed because two pictures can exist for a moment, and an assertion on several
  // matches would fail.
  await expect(photo.last()).toBeVisible()
  await phone.say('Look at this')
  await expect(phone.field).toHaveValue('')
  // The reload discards everything in the page's memory, so the photo that returns after
  // cancelling has to come from storage.
  await page.reload()
  await expect(phone.field).toBeVisible()
  await page.getByRole('button', { name: 'Cancel this message' }).click()
  await expect(phone.field).toHaveValue('Look at this')
  // Don't look at the picture itself, because the browser may still have it in memory. While one address replaces
  // another, there are two pictures.
  const areReadable = (images: Element[]) =>
    Promise.all(images.map(image => fetch((image as HTMLImageElement).src))).then(
      ({ length }) => length === 1,
      () => false,
    )
  await expect.poll(() => photo.evaluateAll(areReadable)).toBe(true)
})

test("tapping Send doesn't also press the button that replaces it", async ({ phone, desktop }) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  await phone.write('Is anyone up?')
  // `tap` sends touch events, unlike `click`. The button changes under the finger, so a late press
  // could hit its replacement.
  await page.getByRole('button', { name: 'Send', exact: true }).tap()
  // Wait for the answer first. The two checks for absence below would pass immediately on a page
  // where nothing has happened yet.
  await expect(page.getByText('You said: “Is anyone up?”')).toBeVisible()
  await expect(page.getByRole('dialog')).toHaveCount(0)
  await expect(page.getByText(/^You stopped/)).toHaveCount(0)
  expect(await desktop.countMessages('Is anyone up?')).toBe(1)
})

/** Returns the keys of the drafts and unsent messages that the browser has stored. */
const readStoredKeys = (page: Page) =>
  page.evaluate(
    () =>
      new Promise<IDBValidKey[]>(resolve => {
        // Without a version, the database is opened as it is, and no upgrade is started.
        const opening = indexedDB.open('tarn-words')
        opening.onsuccess = () => {
          const reading = opening.result.transaction('words').objectStore('words').getAllKeys()
          reading.onsuccess = () => resolve(reading.result)
          // Closing takes effect after the running transaction has finished, so the keys are still
          // read. A connection left open could block the app when it upgrades or deletes the
          // database.
          opening.result.close()
        }
      }),
  )

test('a message is sent once even if the page is closed while sending it', async ({ phone, desktop }) => {
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  await expect(phone.field).toBeVisible()
  // Stall before sending, so that the page is closed while the message is still without an answer.
  await desktop.stall()
  await phone.say('Is the lamp lit?')
  await expect(phone.field).toHaveValue('')
  // Close the page only after the message is in storage. Before that, closing it could lose the
  // message, and the test would depend on timing.
  await expect.poll(() => readStoredKeys(phone.page)).toContainEqual(expect.stringMatching(/\.outbox\./))
  const context = phone.page.context()
  await phone.page.close()
  await desktop.resume()

  // A page in the same context shares the storage of the closed one, so it finds the waiting
  // message. The computer may have received the first attempt as well, and the two must still
  // result in one message.
  const reopened = new Phone(await context.newPage(), desktop)
  await reopened.openChat('lamp flicker')
  await expect(reopened.page.getByText('Is the lamp lit?', { exact: true })).toHaveCount(1)
  await expect.poll(() => desktop.countMessages('Is the lamp lit?')).toBe(1)
})

test('a rejected message returns to the composer, before the text that was typed since', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  await attachLog(phone)
  await desktop.refuse('orchestration.dispatchCommand', 'The keeper sleeps.')
  // Let the upload finish before the computer stalls. Otherwise the message would wait for its
  // file, and the refusal couldn't come.
  await expect(page.getByRole('progressbar')).toHaveCount(0)
  // Holds back the refusal until more text has been typed. Without this, the message might return
  // to an empty composer.
  await desktop.stall()
  await phone.say('Wake up')
  await phone.write('And light the lamp')
  await desktop.resume()
  await expect(page.getByText('Message not sent')).toBeVisible()
  await page.getByRole('button', { name: 'OK' }).click()
  await expect(phone.field).toHaveValue('Wake up\n\nAnd light the lamp')
  // Expect one match: the rejected message is no longer in the chat, and its file is above the composer.
  await expect(page.getByText(logFile.name)).toHaveCount(1)
  await desktop.clearFaults()
  await phone.send()
  await expect.poll(() => desktop.countMessages('Wake up\n\nAnd light the lamp')).toBe(1)
  // The combined message begins with these words too, so this relies on `countMessages` comparing
  // the whole text.
  expect(await desktop.countMessages('Wake up')).toBe(0)
})

test('a draft keeps its text and its file after a reload', async ({ phone, desktop }) => {
  await phone.wasPaired()
  const chat = await phone.openChat('lamp flicker')
  await attachLog(phone)
  await phone.write('What does it say?')
  // Gives the app time to save the draft. An immediate reload could come before the save.
  await phone.page.waitForTimeout(500)
  await phone.page.reload()
  await expect(phone.field).toHaveValue('What does it say?')
  await expect(phone.page.getByText(logFile.name)).toBeVisible()
  await phone.send()
  await expect.poll(() => desktop.countMessages('What does it say?')).toBe(1)
  const sentMessage = (await desktop.thread(chat))?.messages.find(({ text }) => text === 'What does it say?')
  expect(sentMessage?.attachments).toMatchObject([{ name: logFile.name, sizeBytes: logFile.buffer.length }])
})

test('a rejected image request is still an image request when it is sent again', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  await page.getByRole('button', { name: 'Add photos, files or apps' }).click()
  await page.getByRole('switch', { name: 'Create image' }).click()
  await desktop.refuse('orchestration.dispatchCommand', 'The keeper sleeps.')
  await phone.say('A red lamp')
  await expect(page.getByText('Message not sent')).toBeVisible()
  await page.getByRole('button', { name: 'OK' }).click()
  // The field shows the plain text without “Create an image: ”. The prefix in the message that
  // arrives later therefore proves that the switch was restored too.
  await expect(phone.field).toHaveValue('A red lamp')
  await desktop.clearFaults()
  await phone.send()
  await expect.poll(() => desktop.countMessages('Create an image: A red lamp')).toBe(1)
})

test.describe('with an agent at normal speed', () => {
  // The turn has to last long enough for a second message to be queued and the page to be reloaded
  // behind it.
  test.use({ speed: 1 })

  test('a message that is queued behind a running turn is still queued after a reload', async ({
    phone,
    desktop,
  }) => {
    const { page } = phone
    await phone.wasPaired()
    await phone.openChat('lamp flicker')
    await phone.say('Tell it slowly')
    await expect(page.getByRole('button', { name: 'Stop', exact: true })).toBeVisible()
    await phone.say('And then?')
    const steer = page.getByRole('button', { name: 'Send now: And then?' })
    await expect(steer).toBeVisible()
    await page.reload()
    await expect(page.getByRole('button', { name: 'Stop', exact: true })).toBeVisible()
    await expect(steer).toBeEnabled()
    // The queued message must not have been delivered by the reload. Stopping the turn below is
    // what releases it.
    expect(await desktop.countMessages('And then?')).toBe(0)
    await page.getByRole('button', { name: 'Stop', exact: true }).click()
    await expect.poll(() => desktop.countMessages('And then?')).toBe(1)
  })
})

test("a reply to an agent's question is sent immediately", async ({ phone, desktop }) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  await phone.say('Ask me about the paint')
  await page.getByRole('button', { name: 'Reply in chat' }).click()
  await phone.write('Blue, please')
  // The question has its own Send button, which is disabled until an option is selected.
  await page.getByRole('button', { name: 'Send', exact: true, disabled: false }).click()
  await expect.poll(() => desktop.countMessages('Blue, please')).toBe(1)
  // The options disappear when the question is settled, so the reply has to count as its answer
  // and not as a message queued behind it.
  await expect(page.getByRole('radio')).toHaveCount(0)
})

test('a message that is sent during an approval request is queued, and the request stays open', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.openChat('Deploy the new lamp')
  await expect(page.getByRole('button', { name: 'Allow once' })).toBeVisible()
  await attachLog(phone)
  await phone.send()
  // The message has no text, so the button is labelled with the number of attachments instead.
  const steer = page.getByRole('button', { name: 'Send now: 1 attachment' })
  await expect(steer).toBeDisabled()
  await expect(page.getByRole('button', { name: 'Allow once' })).toBeVisible()
  // A visible queue entry alone wouldn't rule out that a turn was started as well, so look at the
  // requests that the computer received.
  expect(await desktop.receivedRequests('thread.turn.start')).toEqual([])
})

test("a reply to an agent's question that is written offline is sent after reconnecting", async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  await phone.say('Ask me about the paint')
  await page.getByRole('button', { name: 'Reply in chat' }).click()
  await phone.write('Blue, please')
  await desktop.goOffline()
  // Wait until the app has noticed the lost connection, so that the reply is really sent in the
  // offline state. The notice may appear in several places, hence `first()`.
  await expect(page.getByText('Reconnecting', { exact: false }).first()).toBeVisible()
  await page.getByRole('button', { name: 'Send', exact: true, disabled: false }).click()
  await expect(phone.field).toHaveValue('')
  await desktop.goOnline()
  await expect.poll(() => desktop.countMessages('Blue, please')).toBe(1)
  await expect(page.getByRole('radio')).toHaveCount(0)
})

test('a message whose file is still uploading is sent to its own chat, even if the user opens another one', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  const chat = await phone.openChat('lamp flicker')
  const another = page.getByRole('button', { name: /Deploy the new lamp/ })
  // The other chat has to be in the list before the computer stalls, because the list couldn't
  // load afterwards.
  await expect(another).toBeVisible()
  await desktop.untilReceived('orchestration.subscribeThread')
  // Stall before the file is attached, so that its upload is still unfinished when the user
  // changes to the other chat.
  await desktop.stall()
  await attachLog(phone)
  await phone.say('Read this')
  await expect(phone.field).toHaveValue('')
  await another.click()
  await expect(page.getByRole('heading', { name: 'Deploy the new lamp' })).toBeVisible()
  await desktop.resume()
  await expect.poll(() => desktop.countMessages('Read this')).toBe(1)
  // The count above doesn't tell where the message went. This looks in the chat in which it was
  // written.
  expect((await desktop.thread(chat))?.messages.map(({ text }) => text)).toContain('Read this')
})

test('while a new chat is being created, the user can start another one and open a third', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  const goHome = async () => {
    await page.getByRole('button', { name: 'Back', exact: true }).click()
    await expect(page).toHaveURL(({ pathname }) => pathname === '/')
  }
  await goHome()
  // Wait until the lists have loaded, because the drawer has to show them later.
  await phone.sees('Needs your approval')
  await desktop.stall()
  await phone.say('Count the gulls')
  await expect(page.getByRole('heading', { name: 'Count the gulls' })).toBeVisible()
  await goHome()
  await phone.say('Count the ships')
  await expect(page.getByRole('heading', { name: 'Count the ships' })).toBeVisible()
  await goHome()
  await phone.openDrawer()
  await page.getByRole('button', { name: /Why does the lamp flicker/ }).click()
  await expect(page).toHaveURL(/\/session\//)
  // Remember the address of the third chat. When the computer answers, the two new chats are
  // completed in the background, and neither may take the user away from here.
  const elsewhere = page.url()
  await desktop.resume()
  await expect.poll(() => desktop.countMessages('Count the gulls')).toBe(1)
  await expect.poll(() => desktop.countMessages('Count the ships')).toBe(1)
  // Check the page after both messages have arrived, because an unwanted change of page would come
  // with the creation of the chats.
  await expect(page.getByRole('heading', { name: 'Why does the lamp flicker?' })).toBeVisible()
  expect(page.url()).toBe(elsewhere)
})

test('the composer has the focus again after a sheet is closed', async ({ phone }) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  await phone.field.click()
  await page.getByRole('button', { name: /^Model: / }).click()
  await page.getByTestId('model-sheet').getByRole('radio', { name: 'Claude Haiku 5' }).click()
  await expect(phone.field).toBeFocused()
  await expect(page.getByRole('button', { name: /^Model: Claude Haiku 5/ })).toBeVisible()
  await page.getByRole('button', { name: 'Add photos, files or apps' }).click()
  await page.getByTestId('plus-session-sheet').getByRole('button', { name: 'Close' }).click()
  await expect(phone.field).toBeFocused()
})

test('if the computer rejects a new chat, all messages written in it return to the composer', async ({
  phone,
  desktop,
}) => {
  const { page } = phone
  // Pair with the link, because this also loads the code of all pages. The stalled computer can't serve it later.
  await phone.pairByLink()
  await phone.sees('Needs your approval')
  await desktop.refuse('orchestration.dispatchCommand', 'The keeper sleeps.')
  await desktop.stall()
  await phone.say('Count the gulls')
  await expect(page.getByRole('heading', { name: 'Count the gulls' })).toBeVisible()
  // The chat doesn't exist on the computer yet, so this message depends on the first one. The
  // refusal of the first has to bring back both.
  await phone.say('And the ships')
  await phone.write('And the clouds')
  await desktop.resume()
  await expect(page.getByText('Message not sent')).toBeVisible()
  await page.getByRole('button', { name: 'OK' }).click()
  await expect(page.getByRole('heading', { name: 'What should we build?' })).toBeVisible()
  // The order is that of writing: the rejected message, the one waiting behind it, then the unsent
  // draft, separated by blank lines.
  await expect(phone.field).toHaveValue('Count the gulls\n\nAnd the ships\n\nAnd the clouds')
})

everywhere(
  'if the first message of a chat is rejected or cancelled, its text returns to the page for new chats',
  async ({ phone, desktop }) => {
    const expectNewChatPage = () => phone.sees(/^What should we build/)
    await phone.pair()
    await expectNewChatPage()
    // Only the first start may be refused. Nothing clears the fault before the second send, which
    // has to get through.
    await desktop.refuse('thread.turn.start', 'The keeper sleeps.', undefined, 1)
    await phone.say('Count the gulls')
    await phone.tap('OK')
    await expectNewChatPage()
    // The computer carries out this request but doesn't answer, as the single message at the end
    // shows. The phone can't know the outcome, so it has to check before it treats the message as
    // cancelled.
    await desktop.injectFault('thread.turn.start', { kind: 'unanswered' })
    await desktop.injectFault('GET /ws/negotiate', { kind: 'unheard' }, 10_000)
    await phone.send()
    await phone.sees(/^Checking whether/)
    await phone.tap('Cancel')
    await expectNewChatPage()
    await phone.sees('Send')
    await desktop.clearFaults()
    // Once the phone can ask again, it learns that the cancelled message had arrived. Its text
    // must then leave the composer, or the user could send it a second time.
    await phone.sees('“Count the gulls”: Already sent')
    await phone.tap('OK')
    await phone.seesNoMore('Send')
    expect(await desktop.countMessages('Count the gulls')).toBe(1)
  },
)

everywhere(
  'a cancelled first message returns to its own project, even if the user has selected another one since',
  async ({ phone, desktop }) => {
    await phone.wasPaired()
    await phone.open('/?projectId=project-lighthouse')
    await phone.sees('Needs your approval')
    await cutConnection(phone, desktop)
    await phone.say('Light it')
    await phone.sees('Cancel this message')
    await phone.tap('Back')
    // Changes the project of the page for new chats to Logbook, while the waiting message still
    // belongs to Lighthouse.
    for (const name of ['Add photos, files or apps', 'Project: Lighthouse', 'Logbook']) await phone.tap(name)
    await phone.sees('What should we build in Logbook?')
    await phone.openDrawer()
    for (const name of ['Light it', 'Cancel this message']) await phone.tap(name)
    await phone.sees('What should we build in Lighthouse?')
    await desktop.clearFaults()
    await phone.send()
    await desktop.untilReceived('thread.create')
    // The title shows what the user sees. The payload shows in which project the chat is really
    // created.
    const [request] = await desktop.receivedRequests('thread.create')
    expect(request?.payload).toMatchObject({ projectId: 'project-lighthouse' })
  },
)

everywhere(
  'a draft with “Ask for approval” keeps this setting when a cancelled message with “Full access” is added to it',
  async ({ phone, desktop }) => {
    await phone.wasPaired()
    await phone.open('/')
    await phone.sees('Needs your approval')
    await cutConnection(phone, desktop)
    await phone.say('Light it')
    await phone.sees('Cancel this message')
    await phone.tap('Back')
    // Going through another value makes the second choice a real change, whatever was selected
    // before.
    for (const word of ['Approve for me', 'Ask for approval'])
      await chooseOption(phone, permissionsOption, word)
    await phone.write('Put it out')
    await phone.openDrawer()
    await phone.tap('Light it')
    // This changes the waiting chat, not the draft. The two now have different permissions, and
    // cancelling has to merge them.
    await chooseOption(phone, permissionsOption, 'Full access')
    await phone.tap('Cancel this message')
    await phone.sees('Choose project')
    await desktop.clearFaults()
    await phone.send()
    // The cancelled text comes first, but the setting of the draft wins, so the merged message
    // doesn't gain more access than the draft had.
    expect(await sentLabel(desktop, permissionsOption, 'Light it\n\nPut it out')).toBe('Ask for approval')
  },
)

everywhere(
  'a cancelled message with “Ask for approval” keeps this setting if it is sent in another project',
  async ({ phone, desktop }) => {
    await phone.wasPaired()
    await phone.open('/?projectId=project-lighthouse')
    await phone.sees('What should we build in Lighthouse?')
    await chooseOption(phone, permissionsOption, 'Full access')
    await cutConnection(phone, desktop)
    await phone.say('Light it')
    await phone.sees('Cancel this message')
    // The project page was left with “Full access”, so the setting can only have come back with
    // the cancelled message.
    await chooseOption(phone, permissionsOption, 'Ask for approval')
    await phone.tap('Cancel this message')
    await phone.sees('What should we build in Lighthouse?')
    await navigateTo(phone, '/?projectId=project-logbook')
    await phone.sees('What should we build in Logbook?')
    await desktop.clearFaults()
    await phone.send()
    expect(await sentLabel(desktop, permissionsOption, 'Light it')).toBe('Ask for approval')
  },
)

test("editing a message doesn't delete newer messages from another phone", async ({
  phone,
  desktop,
  browser,
}) => {
  const { page } = phone
  await phone.wasPaired()
  await phone.openChat('lamp flicker')
  await phone.say('Is anyone up?')
  await expect(page.getByText('You said: “Is anyone up?”')).toBeVisible()
  // The answer has to be finished before the message is edited. The time limit grows with
  // `timeoutFactor` for slower environments.
  await expect(page.getByRole('button', { name: 'Stop', exact: true })).toHaveCount(0, {
    timeout: 20_000 * timeoutFactor,
  })
  // Pressing for 700 ms opens the menu, but the press can be lost if the chat moves. The short
  // limit on the second click lets `toPass` repeat both steps instead of waiting for a menu that
  // didn't open.
  await expect(async () => {
    await page.getByText('Is anyone up?', { exact: true }).last().click({ delay: 700 })
    await page.getByRole('button', { name: 'Edit and resend' }).click({ timeout: 2000 })
  }).toPass()
  await page.getByRole('textbox', { name: 'Edit and resend' }).fill('Is the keeper up?')

  // `browser.newPage` creates a context of its own, so this phone shares no storage with the
  // first. The editor on the first phone is already open when the new message arrives.
  const other = new Phone(await browser.newPage(), desktop)
  await other.wasPaired()
  await other.openChat('lamp flicker')
  await other.say('The fog is here')
  // The dialog may cover the chat, so the message has to be in the page but not necessarily
  // visible. Without this wait, the edit could be sent before the first phone knows about it.
  await expect(page.getByText('The fog is here', { exact: true })).toBeAttached()
  await page.getByRole('dialog').getByRole('button', { name: 'Send', exact: true }).click()
  await expect(page.getByText('This chat has new messages', { exact: false })).toBeVisible()
  await page.getByRole('button', { name: 'OK' }).click()
  // The edit is refused, but its text isn't lost: it moves from the dialog to the composer.
  await expect(phone.field).toHaveValue('Is the keeper up?')
  expect(await desktop.countMessages('The fog is here')).toBe(1)
  await other.page.close()
})
