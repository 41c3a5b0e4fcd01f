// A phone (a browser page of its size) and a desktop of its own for each journey.
import path from 'node:path'
import { test as base, type CDPSession, expect, type Locator, type Page } from '@playwright/test'
import { type DemoDesktop, startDemoDesktop } from '@tarn/demo-desktop'
import { buildSync } from 'esbuild'
import { observeSite, QUICK_TAP_INTERVAL_MS, slowDownClicks } from './humanPace'
import { timeoutFactor } from './timeoutFactor'

/** The built app, and the one with the gallery; the test command makes sure of both. */
export const webBuild = path.resolve(import.meta.dirname, '../dist/web')
const galleryBuild = path.resolve(import.meta.dirname, '../dist/gallery')

const pairingScript = buildSync({
  entryPoints: [path.join(import.meta.dirname, 'alreadyPaired.ts')],
  bundle: true,
  write: false,
  format: 'iife',
  globalName: 'alreadyPaired',
  resolveExtensions: ['.web.ts', '.ts'],
}).outputFiles[0]!.text

type Point = readonly [x: number, y: number]

export class Phone {
  readonly page: Page
  private readonly desktop: DemoDesktop
  private activeTouch: { session: CDPSession; points: Point[] } | null = null

  constructor(page: Page, desktop: DemoDesktop) {
    this.page = page
    observeSite(page)
    this.desktop = desktop
  }

  /** The app begins as on a phone that was paired long ago: most journeys aren't about the way there. */
  async pair(): Promise<void> {
    await this.storePairing()
    await this.page.evaluate(() => location.replace('/'))
    await this.page.waitForURL(`${this.desktop.origin}/`, { waitUntil: 'commit' })
  }

  /** For a journey that opens its own address next. Back leads home from there, which is drawn only then. */
  async wasPaired(): Promise<void> {
    await this.storePairing()
    await this.page.evaluate(() => history.replaceState(null, '', '/'))
  }

  private async storePairing(): Promise<void> {
    const { page, desktop } = this
    const { origin, hash } = new URL(await desktop.newPairingLink())
    const emptyPage = `${origin}/empty`
    await page.route(emptyPage, route => route.fulfill({ contentType: 'text/html', body: '' }), { times: 1 })
    await page.goto(emptyPage)
    await page.evaluate(`${pairingScript}; alreadyPaired.pair('${hash.slice('#token='.length)}')`)
  }

  /** Opens the printed address as a new user would, and waits until it has led to the workspace. */
  async pairByLink(): Promise<void> {
    await this.page.goto(await this.desktop.newPairingLink())
    // The first page of a browser takes a busy machine its time.
    await this.page.waitForURL(`${this.desktop.origin}/`, { timeout: 30_000 * timeoutFactor })
  }

  /** As a phone at home opens what `npm start` shows: there a browser takes the page for an insecure one. */
  async pairOverHttp(): Promise<void> {
    const link = new URL(await this.desktop.newPairingLink())
    link.hostname = 'home.test'
    await this.page.goto(link.href)
    await this.page.waitForURL(`${link.origin}/`, { timeout: 30_000 * timeoutFactor })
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
    await this.findVisible(name).last().click()
  }

  /** The second tap comes at once, wherever the first one led. */
  async tapTwice(name: string | RegExp): Promise<void> {
    await this.findVisible(name).last().click({ trial: true })
    const center = await this.centerOf(name)
    await this.page.mouse.click(...center)
    await this.page.waitForTimeout(QUICK_TAP_INTERVAL_MS)
    await this.page.mouse.click(...center)
  }

  async sees(text: string | RegExp): Promise<void> {
    await expect(this.findVisible(text).last()).toBeInViewport()
  }

  async seesNoMore(text: string | RegExp): Promise<void> {
    await expect(this.findVisible(text)).toHaveCount(0)
  }

  /** A screen reader adds this to the label of a row. */
  async readsAloud(label: string, value: string | RegExp): Promise<void> {
    const row = this.page.getByLabel(label, { exact: true }).filter({ visible: true }).first()
    await expect(row).toHaveAccessibleDescription(value)
  }

  /** Takes hold of these words once they stand still, and lets go so many points further. */
  async pull(text: string | RegExp, right: number, down: number): Promise<void> {
    const element = this.page.getByText(text, { exact: true }).last()
    await element.click({ trial: true })
    const box = (await element.boundingBox())!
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
  async swipe(from: Point, to: Point): Promise<void> {
    await this.startTouch([from], [to])
    await this.lift()
  }

  /** Two fingers that move apart. */
  async spread([x, y]: Point, from: number, to: number): Promise<void> {
    const fingersAt = (distance: number): Point[] => [
      [x - distance / 2, y],
      [x + distance / 2, y],
    ]
    await this.startTouch(fingersAt(from))
    await this.moveTouch(fingersAt(to))
    await this.lift()
  }

  /** The finger goes down there and stays, or glides on at once. */
  async touch(name: string | RegExp, destination?: string | RegExp): Promise<void> {
    const from = await this.centerOf(name)
    await this.startTouch([from], destination === undefined ? undefined : [await this.centerOf(destination)])
  }

  async glideTo(to: string | RegExp | Point): Promise<void> {
    const isNamed = typeof to === 'string' || to instanceof RegExp
    await this.moveTouch([isNamed ? await this.centerOf(to) : to])
  }

  async lift(): Promise<void> {
    await this.sendTouchEvent('touchEnd', [])
    await this.activeTouch?.session.detach()
    this.activeTouch = null
  }

  /** With `on` it glides there at once: on a slow machine, one that waits for its first step would hold the place. */
  private async startTouch(points: Point[], destination?: Point[]): Promise<void> {
    this.activeTouch = { session: await this.page.context().newCDPSession(this.page), points }
    await Promise.all([this.sendTouchEvent('touchStart', points), destination && this.moveTouch(destination)])
  }

  private async moveTouch(points: Point[]): Promise<void> {
    const from = this.activeTouch?.points ?? []
    for (let step = 1; step <= 20; step++) {
      const progress = step / 20
      const currentPoints = from.map(([x, y], i): Point => {
        const [toX, toY] = points[i]!
        return [x + (toX - x) * progress, y + (toY - y) * progress]
      })
      await this.sendTouchEvent('touchMove', currentPoints)
    }
    if (this.activeTouch) this.activeTouch.points = points
  }

  private async sendTouchEvent(
    type: 'touchStart' | 'touchMove' | 'touchEnd',
    points: readonly Point[],
  ): Promise<void> {
    if (!this.activeTouch) throw new Error('No finger is on the display.')
    const touchPoints = points.map(([x, y]) => ({ x, y }))
    await this.activeTouch.session.send('Input.dispatchTouchEvent', { type, touchPoints })
  }

  private async centerOf(name: string | RegExp): Promise<Point> {
    const box = await this.findVisible(name).last().boundingBox()
    if (!box) throw new Error(`${name} is not on the display.`)
    return [box.x + box.width / 2, box.y + box.height / 2]
  }

  async seesWorkspace(): Promise<void> {
    await expect(this.page.getByRole('button', { name: 'Menu' })).toBeVisible()
  }

  private findVisible(text: string | RegExp) {
    const matches = this.page.getByText(text, { exact: true }).or(this.page.getByLabel(text, { exact: true }))
    return matches.filter({ visible: true })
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
    slowDownClicks(page)
    await use(page)
  },
  desktop: async ({ gallery, speed, plain }, use) => {
    const desktop = await startDemoDesktop({
      web: gallery ? galleryBuild : webBuild,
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
export const simulateSafariCompositionEnd = (field: Locator) =>
  field.evaluate(input => {
    input.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', keyCode: 229, bubbles: true }))
  })

/** Safari leaves it to the page that words stay where they are read when something changes above them. */
export const disableScrollAnchoring = (page: Page) =>
  page.addInitScript(() => {
    CSS.supports = () => false
    const sheet = new CSSStyleSheet()
    sheet.replaceSync('* { overflow-anchor: none !important }')
    document.adoptedStyleSheets.push(sheet)
  })

export { expect }
