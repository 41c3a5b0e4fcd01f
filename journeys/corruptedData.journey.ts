// The computer sends corrupted responses, and the phone's storage contains corrupted values. No page may be blank or
// fail to render.
import type { Page } from '@playwright/test'
import { seededRandom } from '@tarn/demo-desktop'
import { corruptedCopy } from '../src/tarn/testing/corruptedCopy'
import { expect, type Phone, test } from './phone'

const seed = Number(process.env.SEED) || Math.floor(Math.random() * 1e9)

const PAGES = {
  settings: ['/settings', '/settings/usage', '/settings/devices', '/settings/providers', '/settings/models'],
  places: ['/', '/projects', '/models', '/file?media=null', '/file?media=%7B%22ref%22%3A%7B%7D%7D'],
}

/** Storage keys of the pairing. If these values were corrupted, the phone would no longer be paired. */
const PAIRING_KEYS = /identity|pairing/i

for (const kind of ['settings', 'places', 'chats'] as const) {
  test(`corrupted responses and stored values don't break any page: ${kind} (seed ${seed})`, async ({
    phone,
    page,
    desktop,
  }) => {
    // Each page loads twice, and each load takes more than a second on a slow machine.
    test.slow()
    await phone.pair()
    const chats = (await desktop.threads()).map(({ id, projectId }) => `/project/${projectId}/session/${id}`)
    await openWithCorruptedData(phone, page, kind === 'chats' ? chats.slice(0, 8) : PAGES[kind])
  })
}

async function openWithCorruptedData(phone: Phone, page: Page, pages: string[]): Promise<void> {
  const random = seededRandom(seed)
  const expectUsablePage = async () => {
    await expect(page.locator('body')).toHaveText(/\S/, { useInnerText: true })
    await expect(page.getByText(/Couldn’t display this/)).toHaveCount(0)
    await expect(page.getByText('Something went wrong.')).toHaveCount(0)
  }
  // First open all pages normally, so that the storage contains valid values that can be corrupted.
  for (const address of pages) {
    await phone.open(address)
    await page.waitForLoadState('networkidle')
  }

  await page.routeWebSocket(/\/ws\?/, socket => {
    const server = socket.connectToServer()
    server.onMessage(message => socket.send(corruptResponses(String(message), random)))
  })
  for (const address of pages) {
    const storedEntries = await page.evaluate(() => Object.entries(localStorage))
    const corruptedEntries = storedEntries.flatMap(([key, text]) =>
      PAIRING_KEYS.test(key) ? [] : [[key, corruptStoredText(text, random)] as const],
    )
    await page.evaluate(all => {
      for (const [key, text] of all) localStorage.setItem(key, text)
    }, corruptedEntries)
    await phone.open(address)
    await page.waitForLoadState('networkidle')
    await expectUsablePage()
  }
}

function corruptResponses(message: string, random: () => number): string {
  const frames: unknown = JSON.parse(message)
  const changed = (Array.isArray(frames) ? frames : [frames]).map(frame => {
    if (frame._tag === 'Chunk') {
      return { ...frame, values: frame.values.map((value: unknown) => corruptedCopy(value, random) ?? null) }
    }
    if (frame._tag !== 'Exit' || frame.exit._tag !== 'Success') return frame
    return { ...frame, exit: { ...frame.exit, value: corruptedCopy(frame.exit.value, random) } }
  })
  return JSON.stringify(Array.isArray(frames) ? changed : changed[0])
}

function corruptStoredText(text: string, random: () => number): string {
  try {
    return JSON.stringify(corruptedCopy(JSON.parse(text), random)) ?? 'null'
  } catch {
    return text
  }
}
