// A phone (a browser page of its size) and a desktop of its own for each journey.
import path from 'node:path'
import { test as base, type CDPSession, expect, type Locator, type Page } from '@playwright/test'
import { type DemoDesktop, startDemoDesktop } from '@tarn/demo-desktop'
import { buildSync } from 'esbuild'
import { patience } from './patience'
import { clickAtPersonsPace, lookAt, QUICK_BEAT_MS } from './personsPace'

/** The built app, and the one with the gallery; the test command makes sure of both. */
export const web = path.resolve(import.meta.dirname, '../dist/web')
const withGallery = path.resolve(import.meta.dirname, '../dist/gallery')

const alreadyPaired = buildSync({
  entryPoints: [path.join(import.meta.dirname, 'alreadyPaired.ts')],
  bundle: true,
  write: false,
  format: 'iife',
  globalName: 'alreadyPaired',
  resolveExtensions: ['.web.ts', '.ts'],
}).outputFiles[0]!.text

type Place = readonly [x: number, y: number]

export class Phone {
  readonly page: Page
  private readonly desktop: DemoDesktop
  private fingers: { screen: CDPSession; places: Place[] } | null = null

  constructor(page: Page, desktop: DemoDesktop) {
    this.page = page
    lookAt(page)
    this.desktop = desktop
  }

  /** The app begins as on a phone that was paired long ago: most journeys aren't about the way there. */
  async pair(): Promise<void> {
    await this.leavePairing()
    await this.page.evaluate(() => location.replace('/'))
    await this.page.waitForURL(`${this.desktop.origin}/`, { waitUntil: 'commit' })
  }

  /** For a journey that opens its own address next. Back leads home from there, which is drawn only then. */
  async wasPaired(): Promise<void> {
    await this.leavePairing()
    await this.page.evaluate(() => history.replaceState(null, '', '/'))
  }

  private async leavePairing(): Promise<void> {
    const { page, desktop } = this
    const { origin, hash } = new URL(await desktop.newPairingLink())
    const empty = `${origin}/empty`
    await page.route(empty, route => route.fulfill({ contentType: 'text/html', body: '' }), { times: 1 })
    await page.goto(empty)
    await page.evaluate(`${alreadyPaired}; alreadyPaired.pair('${hash.slice('#token='.length)}')`)
  }

  /** Opens the printed address as a new user would, and waits until it has led to the workspace. */
  async pairByLink(): Promise<void> {
    await this.page.goto(await this.desktop.newPairingLink())
    // The first page of a browser takes a busy machine its time.
    await this.page.waitForURL(`${this.desktop.origin}/`, { timeout: 30_000 * patience })
  }

  /** As a phone at home opens what `npm start` shows: there a browser takes the page for an insecure one. */
  async pairOverHttp(): Promise<void> {
    const link = new URL(await this.desktop.newPairingLink())
    link.hostname = 'home.test'
    await this.page.goto(link.href)
    await this.page.waitForURL(`${link.origin}/`, { timeout: 30_000 * patience })
  }

  async open(address: string): Promise<void> {
    await this.page.goto(this.desktop.origin + address)
  }

  /** Opens the first chat whose title has these words; gives its id. */
  async openChat(title: string): Promise<string> {
    const thread = (await this.desktop.threads()).find(each => each.title.includes(title))
    if (!thread) throw new Error(`The desktop has no chat about ${title}`)
    await this.open(`/project/${thread.projectId}/session/${thread.id}`)
    return thread.id
  }

  get field() {
    return this.page.locator('#composer-input')
  }

  async write(text: string): Promise<void> {
    await this.field.fill(text)
  }

  async send(): Promise<void> {
    await this.page.getByRole('button', { name: 'Send', exact: true }).click()
  }

  /** Into the field of that name. */
  async fill(name: string, text: string): Promise<void> {
    await this.page.getByLabel(name, { exact: true }).fill(text)
  }

  async say(text: string): Promise<void> {
    await this.write(text)
    await this.send()
  }

  async pasteLink(link: string): Promise<void> {
    await this.page.getByRole('button', { name: 'Paste a link instead' }).click()
    await this.page.getByLabel('Link from your computer').fill(link)
    await this.page.getByRole('button', { name: 'Connect', exact: true }).click()
  }

  /** The topmost thing of that name or with these words. */
  async tap(name: string | RegExp): Promise<void> {
    await this.named(name).last().click()
  }

  /** The second tap comes at once, wherever the first one led. */
  async tapTwice(name: string | RegExp): Promise<void> {
    await this.named(name).last().click({ trial: true })
    const place = await this.middleOf(name)
    await this.page.mouse.click(...place)
    await this.page.waitForTimeout(QUICK_BEAT_MS)
    await this.page.mouse.click(...place)
  }

  async sees(words: string | RegExp): Promise<void> {
    await expect(this.named(words).last()).toBeInViewport()
  }

  async seesNoMore(words: string | RegExp): Promise<void> {
    await expect(this.named(words)).toHaveCount(0)
  }

  /** A screen reader adds this to the label of a row. */
  async readsAloud(label: string, value: string | RegExp): Promise<void> {
    const row = this.page.getByLabel(label, { exact: true }).filter({ visible: true }).first()
    await expect(row).toHaveAccessibleDescription(value)
  }

  /** Takes hold of these words once they stand still, and lets go so many points further. */
  async pull(words: string | RegExp, right: number, down: number): Promise<void> {
    const held = this.page.getByText(words, { exact: true }).last()
    await held.click({ trial: true })
    const box = (await held.boundingBox())!
    const [x, y] = [box.x + box.width / 2, box.y + box.height / 2]
    await this.swipe([x, y], [x + right, y + down])
  }

  /** The app as a new user finds it. */
  async start(): Promise<void> {
    await this.open('/')
  }

  async startAgain(): Promise<void> {
    await this.page.reload()
  }

  async openDrawer(): Promise<void> {
    await this.page.getByRole('button', { name: 'Menu' }).click()
  }

  /** A finger, as the browser hears of it: it may scroll for it, too. */
  async swipe(from: Place, to: Place): Promise<void> {
    await this.putDown([from], [to])
    await this.lift()
  }

  /** Two fingers that move apart. */
  async spread([x, y]: Place, from: number, to: number): Promise<void> {
    const at = (apart: number): Place[] => [
      [x - apart / 2, y],
      [x + apart / 2, y],
    ]
    await this.putDown(at(from))
    await this.moveTo(at(to))
    await this.lift()
  }

  /** The finger goes down there and stays, or glides on at once. */
  async touch(name: string | RegExp, on?: string | RegExp): Promise<void> {
    const from = await this.middleOf(name)
    await this.putDown([from], on === undefined ? undefined : [await this.middleOf(on)])
  }

  async glideTo(to: string | RegExp | Place): Promise<void> {
    const isNamed = typeof to === 'string' || to instanceof RegExp
    await this.moveTo([isNamed ? await this.middleOf(to) : to])
  }

  async lift(): Promise<void> {
    await this.tellOfFingers('touchEnd', [])
    await this.fingers?.screen.detach()
    this.fingers = null
  }

  /** With `on` it glides there at once: on a slow machine, one that waits for its first step would hold the place. */
  private async putDown(places: Place[], on?: Place[]): Promise<void> {
    this.fingers = { screen: await this.page.context().newCDPSession(this.page), places }
    await Promise.all([this.tellOfFingers('touchStart', places), on && this.moveTo(on)])
  }

  private async moveTo(places: Place[]): Promise<void> {
    const from = this.fingers?.places ?? []
    for (let step = 1; step <= 20; step++) {
      const part = step / 20
      const between = from.map(([x, y], i): Place => {
        const [toX, toY] = places[i]!
        return [x + (toX - x) * part, y + (toY - y) * part]
      })
      await this.tellOfFingers('touchMove', between)
    }
    if (this.fingers) this.fingers.places = places
  }

  private async tellOfFingers(
    type: 'touchStart' | 'touchMove' | 'touchEnd',
    places: readonly Place[],
  ): Promise<void> {
    if (!this.fingers) throw new Error('No finger is on the display.')
    const touchPoints = places.map(([x, y]) => ({ x, y }))
    await this.fingers.screen.send('Input.dispatchTouchEvent', { type, touchPoints })
  }

  private async middleOf(name: string | RegExp): Promise<Place> {
    const box = await this.named(name).last().boundingBox()
    if (!box) throw new Error(`${name} is not on the display.`)
    return [box.x + box.width / 2, box.y + box.height / 2]
  }

  async seesWorkspace(): Promise<void> {
    await expect(this.page.getByRole('button', { name: 'Menu' })).toBeVisible()
  }

  private named(words: string | RegExp) {
    const shown = this.page.getByText(words, { exact: true }).or(this.page.getByLabel(words, { exact: true }))
    return shown.filter({ visible: true })
  }
}

interface Fixtures {
  /** `test.use({ gallery: true })` opens the build that holds every control. */
  gallery: boolean
  /** How many times as fast the agents are. 1 where somebody watches one at work, or comes between. */
  speed: number
  /** A desktop without the habits of the demo. */
  plain: boolean
  desktop: DemoDesktop
  phone: Phone
  complaints: string[]
}

/** The desktops of one worker follow each other at the same address: a browser that knows its scripts starts sooner. */
const port = 20_000 + (process.pid % 10_000)

export const test = base.extend<Fixtures>({
  gallery: [false, { option: true }],
  speed: [5, { option: true }],
  plain: [false, { option: true }],
  // All else that a journey leaves in its browser is taken away for the next one.
  page: async ({ page }, use) => {
    const history = await page.context().newCDPSession(page)
    await history.send('Page.resetNavigationHistory')
    await history.detach()
    clickAtPersonsPace(page)
    await use(page)
  },
  desktop: async ({ gallery, speed, plain }, use) => {
    const desktop = await startDemoDesktop({
      web: gallery ? withGallery : web,
      speed,
      port,
      // It starts git all the time, for which a process as big as this one takes much longer.
      ownProcess: true,
      ...(plain && { plain }),
    })
    await use(desktop)
    await desktop.close()
  },
  phone: async ({ page, desktop }, use) => {
    await use(new Phone(page, desktop))
  },
  // Whatever a journey is about, a page that throws has failed it.
  complaints: [
    async ({ page }, use) => {
      const complaints: string[] = []
      page.on('pageerror', error => complaints.push(error.message))
      await use(complaints)
      expect(complaints, 'errors of the page').toEqual([])
    },
    { auto: true },
  ],
})

/** As it tells of the key that leaves a Chinese word: after the composition, by this number alone. */
export const endCompositionInSafari = (field: Locator) =>
  field.evaluate(input => {
    input.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', keyCode: 229, bubbles: true }))
  })

/** Safari leaves it to the page that words stay where they are read when something changes above them. */
export const holdNoPlaces = (page: Page) =>
  page.addInitScript(() => {
    CSS.supports = () => false
    const sheet = new CSSStyleSheet()
    sheet.replaceSync('* { overflow-anchor: none !important }')
    document.adoptedStyleSheets.push(sheet)
  })

export { expect }
