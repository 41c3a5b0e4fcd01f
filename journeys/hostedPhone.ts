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
import { patience } from './patience'
import { personsPace, QUICK_BEAT_MS } from './personsPace'

const options = {
  /** Made by the test command. */
  build: path.resolve(import.meta.dirname, '../dist/phones'),
  patienceMs: 10_000 * patience,
}
/** Its name also tells that something new waits behind it. */
const MENU = /^Menu/

export class HostedPhone {
  readonly device: Device
  private readonly desktop: DemoDesktop
  private readonly atItsPace = personsPace()
  private running: RunningApp | null = null
  private readonly earlier: string[] = []

  constructor(platform: Platform, desktop: DemoDesktop, look: Partial<DeviceOptions> = {}) {
    this.device = new Device({ ...look, platform })
    this.desktop = desktop
  }

  /** The app, started at its first use. */
  get app(): RunningApp {
    this.running ??= new RunningApp(this.device, options)
    return this.running
  }

  get complaints(): string[] {
    return [...this.earlier, ...(this.running?.complaints ?? [])]
  }

  async pair(): Promise<void> {
    const link = await this.desktop.newPairingLink('app')
    this.device.startLink = link
    this.running = new RunningApp(this.device, { ...options, link })
    await this.tap('Pair')
    await this.seesWorkspace()
  }

  /** An app goes on from its home. What started it once was swiped away since. */
  async wasPaired(): Promise<void> {
    await this.pair()
    this.device.startLink = null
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
    await this.app.open(address)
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
    await this.atItsPace(await this.app.reachField(name), () => this.app.type(name, text))
  }

  async say(text: string): Promise<void> {
    await this.write(text)
    await this.send()
  }

  async tap(name: Wanted): Promise<void> {
    await this.atItsPace(await this.app.reach(name), () => this.app.tap(name))
  }

  async tapTwice(name: Wanted): Promise<void> {
    const place = await this.app.reach(name)
    await this.atItsPace(place, () => this.app.tapAt(place))
    await this.app.tapAgainAt(place, QUICK_BEAT_MS)
  }

  async swipe(from: Point, to: Point): Promise<void> {
    // What has just been drawn answers to a finger a moment later.
    await this.app.rest()
    await this.app.drag(from, to)
  }

  async touch(name: Wanted, on?: Wanted): Promise<void> {
    await this.app.touch(name, on)
  }

  async glideTo(to: Wanted | Point): Promise<void> {
    await this.app.glideTo(to)
  }

  async lift(): Promise<void> {
    await this.app.lift()
  }

  async pull(name: Wanted, right: number, down: number): Promise<void> {
    const [x, y] = await this.app.reach(name)
    await this.swipe([x, y], [x + right, y + down])
  }

  async sees(words: Wanted): Promise<void> {
    await this.app.see(words)
  }

  async seesNoMore(words: Wanted): Promise<void> {
    await this.app.seeNoMore(words)
  }

  async readsAloud(label: string, value: Wanted): Promise<void> {
    await this.app.hearValue(label, value)
  }

  async seesWorkspace(): Promise<void> {
    await this.sees(MENU)
  }

  /**
   * As the system ends an app that lies in the background: without a word. Where Android hands over an old link then, the
   * app can't tell that nobody has just opened it: a first tap within 1.5 s isn't heard.
   */
  async startAgain(): Promise<void> {
    this.startBy()
    await this.seesWorkspace()
  }

  /** Started anew, by a link if there is one. */
  startBy(link?: string): void {
    if (link) this.device.startLink = link
    this.earlier.push(...this.app.complaints)
    this.app.kill()
    this.running = new RunningApp(this.device, { ...options, link })
  }

  throwAway(): void {
    this.running?.kill()
    this.device.throwAway()
  }
}
