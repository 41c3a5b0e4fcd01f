// Controls the Android or iOS app on a simulated phone. It has most methods of `Phone`, which controls the app in a
// browser.
import path from 'node:path'
import type { DemoDesktop } from '@tarn/demo-desktop'
import {
  AppUnderTest,
  type DisplayPoint,
  type PhonePlatform,
  SimulatedPhone,
  type SimulatedPhoneOptions,
  type ViewTextMatcher,
} from '@tarn/phone-host'
import { createTapPacer, QUICK_TAP_INTERVAL_MS } from './humanPace'
import { timeoutFactor } from './timeoutFactor'

const options = {
  /** Contains the bundled phone apps. `npm test` builds them. */
  buildFolder: path.resolve(import.meta.dirname, '../dist/phones'),
  timeoutMs: 10_000 * timeoutFactor,
}
/** The label is "Menu, new replies" when a chat needs the user. */
const MENU = /^Menu/

export class HostedPhone {
  readonly device: SimulatedPhone
  private readonly desktop: DemoDesktop
  private readonly atHumanPace = createTapPacer()
  private currentApp: AppUnderTest | null = null
  private readonly previousProblems: string[] = []

  constructor(
    platform: PhonePlatform,
    desktop: DemoDesktop,
    deviceOptions: Partial<SimulatedPhoneOptions> = {},
  ) {
    this.device = new SimulatedPhone({ ...deviceOptions, platform })
    this.desktop = desktop
  }

  /** Starts the app when it is first used. */
  get app(): AppUnderTest {
    this.currentApp ??= new AppUnderTest(this.device, options)
    return this.currentApp
  }

  get problems(): string[] {
    return [...this.previousProblems, ...(this.currentApp?.problems ?? [])]
  }

  async pair(): Promise<void> {
    const link = await this.desktop.newPairingLink('app')
    this.device.relaunchLink = link
    this.currentApp = new AppUnderTest(this.device, { ...options, link })
    await this.tap('Pair')
    await this.seesWorkspace()
  }

  /**
   * Pairs the phone as if this had happened long ago. Otherwise, Android would pass the pairing link again when the app
   * restarts.
   */
  async wasPaired(): Promise<void> {
    await this.pair()
    this.device.relaunchLink = null
  }

  async start(): Promise<void> {
    await this.sees('Scan the code')
  }

  async pasteLink(link: string): Promise<void> {
    // While the app is signing out, it ignores the button for pasting, and hides the one for permissions.
    await this.sees('Phone permissions')
    await this.tap('Paste a link instead')
    await this.fill('Link from your computer', link)
    await this.tap('Connect')
  }

  async open(address: string): Promise<void> {
    await this.app.openRoute(address)
  }

  async openChat(title: string): Promise<string> {
    const thread = (await this.desktop.threads()).find(each => each.title.includes(title))
    if (!thread) throw new Error(`The desktop has no chat about ${title}`)
    await this.open(`/project/${thread.projectId}/session/${thread.id}`)
    await this.sees(thread.title)
    return thread.id
  }

  async openDrawer(): Promise<void> {
    await this.tap(MENU)
  }

  async write(text: string): Promise<void> {
    await this.fill('composer-input', text)
  }

  async send(): Promise<void> {
    await this.tap('Send')
  }

  async fill(name: string, text: string): Promise<void> {
    await this.atHumanPace(await this.app.waitUntilFieldTappable(name), () => this.app.fill(name, text))
  }

  async say(text: string): Promise<void> {
    await this.write(text)
    await this.send()
  }

  async tap(name: ViewTextMatcher): Promise<void> {
    await this.atHumanPace(await this.app.waitUntilTappable(name), () => this.app.tap(name))
  }

  async tapTwice(name: ViewTextMatcher): Promise<void> {
    const point = await this.app.waitUntilTappable(name)
    await this.atHumanPace(point, () => this.app.tapAt(point))
    await this.app.tapAgainAt(point, QUICK_TAP_INTERVAL_MS)
  }

  async swipe(from: DisplayPoint, to: DisplayPoint): Promise<void> {
    // Views that were just rendered respond to touches only after a moment.
    await this.app.waitUntilIdle()
    await this.app.drag(from, to)
  }

  async touch(name: ViewTextMatcher, destination?: ViewTextMatcher): Promise<void> {
    await this.app.pressAndHold(name, destination)
  }

  async glideTo(to: ViewTextMatcher | DisplayPoint): Promise<void> {
    await this.app.moveFingerTo(to)
  }

  async lift(): Promise<void> {
    await this.app.liftFingers()
  }

  async pull(name: ViewTextMatcher, right: number, down: number): Promise<void> {
    const [x, y] = await this.app.waitUntilTappable(name)
    await this.swipe([x, y], [x + right, y + down])
  }

  async sees(text: ViewTextMatcher): Promise<void> {
    await this.app.waitUntilVisible(text)
  }

  async seesNoMore(text: ViewTextMatcher): Promise<void> {
    await this.app.waitUntilGone(text)
  }

  async readsAloud(label: string, value: ViewTextMatcher): Promise<void> {
    await this.app.waitForAccessibilityValue(label, value)
  }

  async seesWorkspace(): Promise<void> {
    await this.sees(MENU)
  }

  /**
   * Restarts the app as if the system had closed it in the background, without notice. Android may then pass an old
   * link again. The app can't know that the user didn't just open this link, and ignores taps in the first 1.5 seconds.
   */
  async startAgain(): Promise<void> {
    this.relaunch()
    await this.seesWorkspace()
  }

  /** Closes the app and starts it again. With `link`, the app starts because the user opens this link. */
  relaunch(link?: string): void {
    if (link) this.device.relaunchLink = link
    this.previousProblems.push(...this.app.problems)
    this.app.kill()
    this.currentApp = new AppUnderTest(this.device, { ...options, link })
  }

  dispose(): void {
    this.currentApp?.kill()
    this.device.deleteStoredFiles()
  }
}
