// The phone for end-to-end tests: a browser page with the size of a phone's display. Each test also gets its own demo
// desktop.
import path from 'node:path'
import { test as base, type CDPSession, expect, type Locator, type Page } from '@playwright/test'
import { type DemoDesktop, startDemoDesktop } from '@tarn/demo-desktop'
import { buildSync } from 'esbuild'
import { observeSite, QUICK_TAP_INTERVAL_MS, slowDownClicks } from './humanPace'
import { timeoutFactor } from './timeoutFactor'

/** Folders of the built app, and of the build that includes the component gallery. The test command creates both. */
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

  /** Opens the app as on a phone that was paired long ago, because most tests aren't about pairing. */
  async pair(): Promise<void> {
    await this.storePairing()
    await this.page.evaluate(() => location.replace('/'))
    await this.page.waitForURL(`${this.desktop.origin}/`, { waitUntil: 'commit' })
  }

  /**
   * Pairs the phone without opening the app, for tests that open their own page next. Back leads from there to the home
   * page, which isn't rendered before that.
   */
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

  /** Opens the pairing link as a new user would, and waits until the workspace is open. */
  async pairByLink(): Promise<void> {
    await this.page.goto(await this.desktop.newPairingLink())
    // On a busy machine, the first page of a new browser takes long to load.
    await this.page.waitForURL(`${this.desktop.origin}/`, { timeout: 30_000 * timeoutFactor })
  }

  /**
   * Opens the address that `npm start` prints, as a phone in the home network does. The browser treats this page as
   * insecure.
   */
  async pairOverHttp(): Promise<void> {
    const link = new URL(await this.desktop.newPairingLink())
    link.hostname = 'home.test'
    await this.page.goto(link.href)
    await this.page.waitForURL(`${link.origin}/`, { timeout: 30_000 * timeoutFactor })
    // The address changes before the phone is paired. The app then opens the home page again.
    await this.seesWorkspace()
  }

  async open(address: string): Promise<void> {
    await this.page.goto(this.desktop.origin + address)
  }

  /** Opens the first chat whose title contains this text, and returns the chat's id. */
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

  /** Fills in the field with this label. */
  async fill(name: string, text: string): Promise<void> {
    await this.page.getByLabel(name, { exact: true }).fill(text)
  }

  async say(text: string): Promise<void> {
    await this.write(text)
    await this.send()
  }

  async pasteLink(link: string): Promise<void> {
    // While the app is signing out, it ignores the button for pasting, and hides the one for permissions.
    await this.sees('Phone permissions')
    await this.page.getByRole('button', { name: 'Paste a link instead' }).click()
    await this.page.getByLabel('Link from your computer').fill(link)
    await this.page.getByRole('button', { name: 'Connect', exact: true }).click()
  }

  /** Taps the topmost element with this label or text. */
  async tap(name: string | RegExp): Promise<void> {
    await this.findVisible(name).last().click()
  }

  /** Taps twice at the same position. The second tap follows quickly, even if the first one has opened another page. */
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

  /** Waits until the text has stopped moving, then drags it by this many pixels. */
  async pull(text: string | RegExp, right: number, down: number): Promise<void> {
    const element = this.page.getByText(text, { exact: true }).last()
    await element.click({ trial: true })
    const box = (await element.boundingBox())!
    const [x, y] = [box.x + box.width / 2, box.y + box.height / 2]
    await this.swipe([x, y], [x + right, y + down])
  }

  /** Opens the app as a new user sees it. */
  async start(): Promise<void> {
    await this.open('/')
  }

  async startAgain(): Promise<void> {
    await this.page.reload()
  }

  async openDrawer(): Promise<void> {
    await this.page.getByRole('button', { name: 'Menu' }).click()
  }

  /** Sends touch events instead of mouse events, so that the browser may also scroll. */
  async swipe(from: Point, to: Point): Promise<void> {
    await this.startTouch([from], [to])
    await this.lift()
  }

  /** Moves two fingers apart, as for zooming. `from` and `to` are the distances between the fingers. */
  async spread([x, y]: Point, from: number, to: number): Promise<void> {
    const fingersAt = (distance: number): Point[] => [
      [x - distance / 2, y],
      [x + distance / 2, y],
    ]
    await this.startTouch(fingersAt(from))
    await this.moveTouch(fingersAt(to))
    await this.lift()
  }

  /** Puts a finger down and leaves it there. With a second element, the finger moves on to that element immediately. */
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

  /**
   * With destinations, the fingers start to move at once. On a slow machine, the touch could otherwise become a long
   * press before the first movement.
   */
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
  /** Uses the build with the component gallery, which shows every control: `test.use({ gallery: true })`. */
  gallery: boolean
  /** Speed of the agents, as a factor. Use 1 for tests that watch or interrupt an agent at work. */
  speed: number
  /** Starts a desktop without the behavior that only the demo has. */
  plain: boolean
  desktop: DemoDesktop
  phone: Phone
  complaints: string[]
}

/**
 * All desktops of a worker use the same port, one after another. The browser has then already cached the app's scripts,
 * and starts faster.
 */
const port = 20_000 + (process.pid % 10_000)

export const test = base.extend<Fixtures>({
  gallery: [false, { option: true }],
  speed: [5, { option: true }],
  plain: [false, { option: true }],
  // The browser is reused for the next test. Playwright resets everything except the navigation history.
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
      // The desktop often starts git, which takes much longer from a process as large as this one.
      ownProcess: true,
      ...(plain && { plain }),
    })
    await use(desktop)
    await desktop.close()
  },
  phone: async ({ page, desktop }, use) => {
    await use(new Phone(page, desktop))
  },
  // Fails every test whose page throws an error, whatever the test is about.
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

/**
 * Sends the key event with which Safari reports that Escape has ended the input of a Chinese word. It comes after the
 * end of the composition, so only the key code 229 identifies it.
 */
export const simulateSafariCompositionEnd = (field: Locator) =>
  field.evaluate(input => {
    input.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', keyCode: 229, bubbles: true }))
  })

/**
 * Simulates Safari, which has no scroll anchoring: if something changes above the visible text, the page itself has to
 * keep the text in place.
 */
export const disableScrollAnchoring = (page: Page) =>
  page.addInitScript(() => {
    CSS.supports = () => false
    const sheet = new CSSStyleSheet()
    sheet.replaceSync('* { overflow-anchor: none !important }')
    document.adoptedStyleSheets.push(sheet)
  })

export { expect }
