// An app that runs on a phone, and the person who uses it.
import { readFileSync } from 'node:fs'
import path from 'node:path'
import { setTimeout as rest } from 'node:timers/promises'
import { type Bundle, bundleOf } from './bundle.ts'
import type { Device } from './device.ts'
import type { Foreign } from './engine/engine.ts'
import { installGlobals } from './engine/globals.ts'
import { installExpo } from './expo/modules.ts'
import { Eyes, type Wanted } from './finger/eyes.ts'
import { Finger, type Point } from './finger/finger.ts'
import { Host } from './host.ts'
import { installModules } from './modules/reactNative.ts'
import { renderer } from './views/renderer.ts'
import { type Family, isPage, type ViewNode } from './views/view.ts'

export interface AppOptions {
  /** What `describeApp` and the bundler left there for the device's platform. */
  build: string
  /** The link that opens the app. */
  link?: string
  /** How long the eyes look for what isn't there yet; 10 s when left out. */
  patienceMs?: number
}

/** A view that an entrance is about to move stands still for a few frames first. */
const AT_REST_LOOKS = 6
const STILL_MS = 80

export class RunningApp {
  private readonly host: Host
  private readonly eyes: Eyes
  private readonly finger: Finger
  private readonly bundle: Bundle
  private readonly patienceMs: number

  constructor(device: Device, { build, link, patienceMs = 10_000 }: AppOptions) {
    const bundle = path.join(build, `${device.platform}.js`)
    const { project, modules } = JSON.parse(readFileSync(path.join(build, `${device.platform}.json`), 'utf8'))
    const host = new Host({ device, bundle, project, link })
    this.host = host
    this.eyes = new Eyes(host)
    this.finger = new Finger(host)
    this.bundle = bundleOf(bundle)
    this.patienceMs = patienceMs
    installGlobals(host)
    installModules(host)
    installExpo(host, modules)
    host.app.global.nativeFabricUIManager = renderer(host)

    host.guard('The start', () => {
      host.app.start(this.bundle.script)
      const first = host.app.give({ rootTag: 11, initialProps: {}, fabric: true })
      host.app.global.RN$AppRegistry.runApplication('main', first, 1)
    })
  }

  /** Errors, warnings, and whatever a phone would have refused. */
  get complaints(): string[] {
    return this.host.complaints.all
  }

  async see(wanted: Wanted, ms = this.patienceMs): Promise<void> {
    await this.until(`${wanted} is not on the display`, () => this.eyes.find(wanted), ms)
  }

  async seeNoMore(wanted: Wanted, ms = this.patienceMs): Promise<void> {
    await this.until(`${wanted} is still on the display`, () => !this.eyes.find(wanted), ms)
  }

  /** VoiceOver and TalkBack add this value to the label of a row, wherever the row is on its page. */
  async hearValue(label: string, value: Wanted, ms = this.patienceMs): Promise<void> {
    const isRead = () => {
      const text = this.eyes.valueOf(label)
      return typeof value === 'string' ? text === value : value.test(text)
    }
    await this.until(
      `"${label}" isn't read with ${value}, but with "${this.eyes.valueOf(label)}"`,
      isRead,
      ms,
    )
  }

  async tap(wanted: Wanted): Promise<void> {
    await this.tapAt(await this.reach(wanted))
  }

  /** Whatever lies there by now. */
  tapAt(place: Point): Promise<void> {
    return this.finger.press(place)
  }

  tapAgainAt(place: Point, afterMs: number): Promise<void> {
    return this.finger.pressAgain(place, afterMs)
  }

  async hold(wanted: Wanted): Promise<void> {
    await this.finger.press(await this.reach(wanted), 700)
  }

  /** The finger goes down there and stays, or glides on at once. */
  async touch(wanted: Wanted, on?: Wanted): Promise<void> {
    const [from, to] = [await this.reach(wanted), on && (await this.reach(on))]
    this.finger.down(from)
    if (to) await this.finger.moveTo(to)
  }

  /** One more finger comes down, beside those that stay. */
  addFinger(place: Point): void {
    this.finger.down(place)
  }

  async glideTo(to: Wanted | Point): Promise<void> {
    const isNamed = typeof to === 'string' || to instanceof RegExp
    await this.finger.moveTo(isNamed ? await this.reach(to) : to)
  }

  lift(): Promise<void> {
    return this.finger.up()
  }

  drag(from: Point, to: Point): Promise<void> {
    return this.finger.drag(from, to)
  }

  /** Taps a field, which brings the keyboard, and replaces its text. */
  async type(wanted: Wanted, text: string): Promise<void> {
    const { views, keyboard } = this.host
    await this.finger.press(await this.reachField(wanted))
    const { family } = await this.until(`${wanted} takes no text`, () => {
      const field = this.eyes.field(wanted)
      return field && keyboard.writesInto(field.family) ? field : null
    })
    family.typed++
    views.tell(family, 'topChange', { text, eventCount: family.typed })
    await rest(20)
  }

  /** The keyboard's own, while it writes there. */
  pressReturn(wanted: Wanted): void {
    const { family, props } = this.eyes.field(wanted)!
    this.host.views.tell(family, 'topSubmitEditing', { text: props.text })
  }

  reachField(wanted: Wanted): Promise<Point> {
    return this.reach(wanted, () => this.eyes.field(wanted))
  }

  /** How far down a field reaches, or what else is called so. */
  endOf(wanted: Wanted): number {
    const place = this.host.views.place((this.eyes.field(wanted) ?? this.eyes.find(wanted))!)
    return place ? place.y + place.height : Number.NaN
  }

  /** Waits as a person does: until it stands still, answers, and nothing lies over it. Gives its middle. */
  async reach(wanted: Wanted, look = () => this.eyes.find(wanted)): Promise<Point> {
    const { views, nearby } = this.host
    let before = ''
    // Not how long: a busy machine holds still what moves.
    let looks = 0
    return this.until(`${wanted} is not within reach`, () => {
      const node = look()
      const place = node && views.place(node)
      const isOff = node !== null && isDisabled(node)
      const now = JSON.stringify([place, isOff])
      looks = now === before ? looks + 1 : 0
      before = now
      if (!node || !place || looks < AT_REST_LOOKS || nearby.isAsking) return null
      const [x, y] = [place.x + place.width / 2, place.y + place.height / 2]
      return isWithin(views.hit(x, y), node) && !isOff ? ([x, y] as const) : null
    })
  }

  /**
   * Through the app's own router: links from outside may not open every address. Until its page is there, a finger would
   * meet the one before.
   */
  async open(address: string): Promise<void> {
    const { views } = this.host
    const before = new Set(views.all().map(({ family }) => family))
    this.host.guard(`The way to ${address}`, () => this.exportOf('router').push(address))
    const isNewPage = ({ family }: ViewNode) => isPage(family) && !before.has(family)
    await this.until(`${address} doesn't open`, () => views.all().some(isNewPage))
  }

  /** Until nothing new was drawn for a moment; what never rests is looked at all the same. */
  async rest(): Promise<void> {
    const begun = performance.now()
    const isDrawing = (now: number) => now < Math.max(begun, this.host.views.drawnAt) + STILL_MS
    do await rest(20)
    while (isDrawing(performance.now()) && performance.now() < begun + 10 * STILL_MS)
  }

  /** A window above the screens has the button to itself. */
  pressBack(): void {
    const { views } = this.host
    const top = views.topWindow
    if (top) views.tell(top.family, 'topRequestClose')
    else this.host.emit('hardwareBackPress', null)
  }

  /** Another app opens a link while this one runs. */
  openLink(url: string): void {
    this.host.emit('url', { url })
  }

  /** Taps the newest notification, which also takes the app out again. */
  openNotification(): void {
    const request = { identifier: 'newest', trigger: null, content: this.host.device.notified.at(-1) }
    const actionIdentifier = 'expo.modules.notifications.actions.DEFAULT'
    const { app } = this.host
    this.show('active')
    this.host.guard('The tap on a notification', () =>
      app.global.expo.modules.ExpoNotificationsEmitter.emit(
        'onDidReceiveNotificationResponse',
        app.give({ actionIdentifier, notification: { date: Date.now(), request } }),
      ),
    )
  }

  /** An iPhone wants to know whether the app may reach computers nearby. */
  async untilAsked(): Promise<void> {
    await this.until('The phone asks nothing', () => this.host.nearby.isAsking)
  }

  answer(mayReachNearby: boolean): void {
    this.host.nearby.answer(mayReachNearby)
  }

  /** The app is put away or taken out again. */
  show(state: 'active' | 'background'): void {
    this.host.emit('appStateDidChange', { app_state: state })
  }

  /** As the system kills it: nothing is told, nothing is finished. */
  kill(): void {
    this.host.end()
  }

  /** What a module of the bundle exports under this name. */
  private exportOf(name: string): Foreign {
    const { code } = this.bundle
    const rest = code.slice(code.search(new RegExp(`defineProperty\\(exports, "${name}", `)))
    const id = rest.match(/\n\},(\d+),\[/)?.[1]
    return this.host.app.global.__r(Number(id))[name]
  }

  private async until<T>(otherwise: string, look: () => T, ms = this.patienceMs): Promise<NonNullable<T>> {
    const last = performance.now() + ms
    for (;;) {
      const found = look()
      if (found) return found as NonNullable<T>
      if (performance.now() > last) break
      await rest(20)
    }
    const shown = this.eyes.texts().join(' | ').slice(0, 1500)
    throw new Error([`${otherwise}, after ${ms} ms. It shows: ${shown}`, ...this.complaints].join('\n\n'))
  }
}

function isWithin(inner: ViewNode | null, outer: ViewNode): boolean {
  for (let at = inner?.family ?? null; at; at = at.parent) if (at === outer.family) return true
  return false
}

/** A button that is pale for now, or what stands in one. */
function isDisabled(node: ViewNode): boolean {
  for (let at: Family | null = node.family; at; at = at.parent)
    if (at.node?.props.accessibilityState?.disabled) return true
  return false
}
