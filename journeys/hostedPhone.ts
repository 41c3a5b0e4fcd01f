// The Android or iOS app on a phone that a host plays, with the words of the browser's phone.
import path from 'node:path'
import type { DemoDesktop } from '@tarn/demo-desktop'
import {
  Device,
  type DeviceOptions,
  type Platform,
  type Point,
  RunningApp,
  type Wanted,
} from '@tarn/phone-host'
import { createTapPacer, QUICK_TAP_INTERVAL_MS } from './humanPace'
import { timeoutFactor } from './timeoutFactor'

const options = {
  /** Made by the test command. */
  buildFolder: path.resolve(import.meta.dirname, '../dist/phones'),
  timeoutMs: 10_000 * timeoutFactor,
}
/** Its name also tells that something new waits behind it. */
const MENU = /^Menu/

export class HostedPhone {
  readonly device: Device
  private readonly desktop: DemoDesktop
  private readonly atHumanPace = createTapPacer()
  private currentApp: RunningApp | null = null
  private readonly previousProblems: string[] = []

  constructor(platform: Platform, desktop: DemoDesktop, deviceOptions: Partial<DeviceOptions> = {}) {
    this.device = new Device({ ...deviceOptions, platform })
    this.desktop = desktop
  }

  /** The app, started at its first use. */
  get app(): RunningApp {
    this.currentApp ??= new RunningApp(this.device, options)
    return this.currentApp
  }

  get problems(): string[] {
    return [...this.previousProblems, ...(this.currentApp?.problems ?? [])]
  }

  async pair(): Promise<void> {
    const link = await this.desktop.newPairingLink('app')
    this.device.relaunchLink = link
    this.currentApp = new RunningApp(this.device, { ...options, link })
    await this.tap('Pair')
    await this.seesWorkspace()
  }

  /** An app goes on from its home. What started it once was swiped away since. */
  async wasPaired(): Promise<void> {
    await this.pair()
    this.device.relaunchLink = null
  }

  async start(): Promise<void> {
    await this.sees('Scan the code')
  }

  async pasteLink(link: string): Promise<void> {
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

  async tap(name: Wanted): Promise<void> {
    await this.atHumanPace(await this.app.waitUntilTappable(name), () => this.app.tap(name))
  }

  async tapTwice(name: Wanted): Promise<void> {
    const point = await this.app.waitUntilTappable(name)
    await this.atHumanPace(point, () => this.app.tapAt(point))
    await this.app.tapAgainAt(point, QUICK_TAP_INTERVAL_MS)
  }

  async swipe(from: Point, to: Point): Promise<void> {
    // What has just been drawn answers to a finger a moment later.
    await this.app.waitUntilIdle()
    await this.app.drag(from, to)
  }

  async touch(name: Wanted, on?: Wanted): Promise<void> {
    await this.app.touchDown(name, on)
  }

  async glideTo(to: Wanted | Point): Promise<void> {
    await this.app.moveFingerTo(to)
  }

  async lift(): Promise<void> {
    await this.app.liftFingers()
  }

  async pull(name: Wanted, right: number, down: number): Promise<void> {
    const [x, y] = await this.app.waitUntilTappable(name)
    await this.swipe([x, y], [x + right, y + down])
  }

  async sees(words: Wanted): Promise<void> {
    await this.app.waitUntilVisible(words)
  }

  async seesNoMore(words: Wanted): Promise<void> {
    await this.app.waitUntilGone(words)
  }

  async readsAloud(label: string, value: Wanted): Promise<void> {
    await this.app.waitForAccessibilityValue(label, value)
  }

  async seesWorkspace(): Promise<void> {
    await this.sees(MENU)
  }

  /**
   * As the system ends an app that lies in the background: without a word. Where Android hands over an old link then, the
   * app can't tell that nobody has just opened it: a first tap within 1.5 s isn't heard.
   */
  async startAgain(): Promise<void> {
    this.relaunch()
    await this.seesWorkspace()
  }

  /** Started anew, by a link if there is one. */
  relaunch(link?: string): void {
    if (link) this.device.relaunchLink = link
    this.previousProblems.push(...this.app.problems)
    this.app.kill()
    this.currentApp = new RunningApp(this.device, { ...options, link })
  }

  dispose(): void {
    this.currentApp?.kill()
    this.device.deleteStoredFiles()
  }
}
