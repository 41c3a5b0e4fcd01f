// A long page, a long deck, a full sheet and the list of the space, in a browser that is slowed like a phone.
import { setTimeout as wait } from 'node:timers/promises'
import { chromium, type Page } from '@playwright/test'
import { type DemoDesktop, startDemoDesktop } from '@tarn/demo-desktop'
import { findBrowser } from '../scripts/browser.ts'
import { buildWeb } from '../scripts/webBuild.ts'
import { report } from './report.ts'
import { slowPhone } from './slowPhone.ts'
import { unwatchedPhone } from './unwatchedPhone.ts'

const ROUNDS = 5
const SLIDES = 200
const [ROWS, COLUMNS] = [500, 60]

async function make(desktop: DemoDesktop, kind: string, content: string): Promise<string> {
  const change = { op: 'create', requestId: crypto.randomUUID(), title: `A ${kind}`, kind, content }
  const made = (await desktop.ask('pages.mutate', change)) as { page: { id: string } }
  return `/space/${made.page.id}?kind=${kind}`
}

async function longPage(desktop: DemoDesktop): Promise<boolean> {
  const paragraph = 'The **lamp** is lit at sunset, see `lamp.ts`, and put out when the sun is up again.\n\n'
  const text = (name: string, length: number) =>
    `The ${name} page begins.\n\n${paragraph.repeat(length / paragraph.length)}`
  const short = await make(desktop, 'page', text('short', 10_000))
  const long = await make(desktop, 'page', text('long', 1_000_000))
  const phone = await unwatchedPhone(await desktop.newPairingLink())
  const open = async (address: string, words: string) => {
    await phone.goto(`${desktop.origin}/space`)
    await phone.see('Folders')
    await wait(1500)
    return phone.opening(address, words)
  }
  await open(short, 'The short page begins.')
  const ratios: number[] = []
  for (let round = 0; round < ROUNDS; round++) {
    const first = await open(short, 'The short page begins.')
    ratios.push((await open(long, 'The long page begins.')) / first)
  }
  await phone.close()
  return report('first screen of a page of 1 MB, against one of 10 KB', ratios, 1.5)
}

async function deck(page: Page, desktop: DemoDesktop): Promise<boolean> {
  const slides = Array.from({ length: SLIDES }, (_, at) => ({ title: `Slide no. ${at + 1}`, body: 'Lamps' }))
  await page.goto(desktop.origin + (await make(desktop, 'slides', JSON.stringify({ slides }))))
  await page.getByText('Slide no. 1', { exact: true }).waitFor()
  for (const _ of [1, 2, 3]) await page.getByRole('button', { name: 'Next slide' }).click()
  await page.getByText(`4 / ${SLIDES}`).waitFor()
  await page.waitForTimeout(1000)
  return report(`slides there of ${SLIDES}`, [await page.getByText(/^Slide no\. /).count()], 3)
}

async function sheet(page: Page, desktop: DemoDesktop): Promise<boolean> {
  const cells = Array.from({ length: ROWS * COLUMNS }, (_, at) => ({
    r: Math.floor(at / COLUMNS),
    c: at % COLUMNS,
    v: `cell ${at}`,
  }))
  const address = await make(desktop, 'sheet', JSON.stringify({ sheets: [{ name: 'All', cells }] }))
  await page.goto(desktop.origin + address)
  const there = page.getByText(/^cell \d+$/)
  await there.first().waitFor()
  const counts: number[] = []
  for (const [right, down] of [
    [0, 0],
    [2000, 0],
    [0, 9000],
  ] as const) {
    await page.mouse.move(200, 400)
    await page.mouse.wheel(right, down)
    await page.waitForTimeout(1500)
    counts.push(await there.count())
  }
  return report(`cells there of ${ROWS * COLUMNS}`, [Math.max(...counts)], 600)
}

export default async function measureSpace(): Promise<boolean> {
  const browser = await chromium.launch({ executablePath: (await findBrowser()) ?? undefined })
  const desktop = await startDemoDesktop({ web: await buildWeb() })
  const page = await slowPhone(browser, await desktop.newPairingLink())
  const held: boolean[] = []
  for (const measure of [deck, sheet]) held.push(await measure(page, desktop))
  await browser.close()
  held.push(await longPage(desktop))
  await desktop.close()
  return held.every(Boolean)
}
