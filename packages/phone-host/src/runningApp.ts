// An app that runs on a phone, and the person who uses it.
import { readFileSync } from 'node:fs'
import path from 'node:path'
import { setTimeout as rest } from 'node:timers/promises'
import { SimulatedAppHost } from './appHost.ts'
import type { SimulatedPhone } from './device.ts'
import { installReactNativeGlobals } from './engine/installReactNativeGlobals.ts'
import type { AppEngineValue } from './engine/jsEngine.ts'
import { installExpoModules } from './expo/installExpoModules.ts'
import { type DisplayPoint, SimulatedTouchInput } from './finger/touchInput.ts'
import { type ViewTextMatcher, VisibleViews } from './finger/visibleViews.ts'
import { type LoadedAppBundle, loadAppBundle } from './loadBundle.ts'
import { installNativeModules } from './modules/installNativeModules.ts'
import { createFabricUIManager } from './views/createFabricUIManager.ts'
import { isNavigationScreen, type ViewFamily, type ViewNode } from './views/view.ts'

export interface RunningAppOptions {
  /** What `describeApp` and the bundler left there for the device's platform. */
  buildFolder: string
  /** The link that opens the app. */
  link?: string
  /** How long the eyes look for what isn't there yet; 10 s when left out. */
  timeoutMs?: number
}

/** A view that an entrance is about to move stands still for a few frames first. */
const STABLE_CHECKS = 6
const IDLE_MS = 80

export class RunningApp {
  private readonly host: SimulatedAppHost
  private readonly visibleViews: VisibleViews
  private readonly touchInput: SimulatedTouchInput
  private readonly bundle: LoadedAppBundle
  private readonly timeoutMs: number

  constructor(device: SimulatedPhone, { buildFolder, link, timeoutMs = 10_000 }: RunningAppOptions) {
    const bundle = path.join(buildFolder, `${device.platform}.js`)
    const { project, modules } = JSON.parse(
      readFileSync(path.join(buildFolder, `${device.platform}.json`), 'utf8'),
    )
    const host = new SimulatedAppHost({ device, bundleFile: bundle, projectFolder: project, link })
    this.host = host
    this.visibleViews = new VisibleViews(host)
    this.touchInput = new SimulatedTouchInput(host)
    this.bundle = loadAppBundle(bundle)
    this.timeoutMs = timeoutMs
    installReactNativeGlobals(host)
    installNativeModules(host)
    installExpoModules(host, modules)
    host.app.global.nativeFabricUIManager = createFabricUIManager(host)

    host.runSafely('The start', () => {
      host.app.runScript(this.bundle.script)
      const first = host.app.copyIntoEngine({ rootTag: 11, initialProps: {}, fabric: true })
      host.app.global.RN$AppRegistry.runApplication('main', first, 1)
    })
  }

  /** Errors, warnings, and whatever a phone would have refused. */
  get problems(): string[] {
    return this.host.problems.all
  }

  async waitUntilVisible(target: ViewTextMatcher, ms = this.timeoutMs): Promise<void> {
    await this.waitUntil(`${target} is not on the display`, () => this.visibleViews.findView(target), ms)
  }

  async waitUntilGone(target: ViewTextMatcher, ms = this.timeoutMs): Promise<void> {
    await this.waitUntil(`${target} is still on the display`, () => !this.visibleViews.findView(target), ms)
  }

  /** VoiceOver and TalkBack add this value to the label of a row, wherever the row is on its page. */
  async waitForAccessibilityValue(label: string, value: ViewTextMatcher, ms = this.timeoutMs): Promise<void> {
    const isRead = () => {
      const text = this.visibleViews.accessibilityValueOf(label)
      return typeof value === 'string' ? text === value : value.test(text)
    }
    await this.waitUntil(
      `"${label}" isn't read with ${value}, but with "${this.visibleViews.accessibilityValueOf(label)}"`,
      isRead,
      ms,
    )
  }

  async tap(target: ViewTextMatcher): Promise<void> {
    await this.tapAt(await this.waitUntilTappable(target))
  }

  /** Whatever lies there by now. */
  tapAt(point: DisplayPoint): Promise<void> {
    return this.touchInput.touchAt(point)
  }

  tapAgainAt(point: DisplayPoint, afterMs: number): Promise<void> {
    return this.touchInput.touchAgainAt(point, afterMs)
  }

  async longPress(target: ViewTextMatcher): Promise<void> {
    await this.touchInput.touchAt(await this.waitUntilTappable(target), 700)
  }

  /** The finger goes down there and stays, or glides on at once. */
  async touchDown(target: ViewTextMatcher, destination?: ViewTextMatcher): Promise<void> {
    const [from, to] = [
      await this.waitUntilTappable(target),
      destination && (await this.waitUntilTappable(destination)),
    ]
    this.touchInput.putFingerDown(from)
    if (to) await this.touchInput.moveFingerTo(to)
  }

  /** One more finger comes down, beside those that stay. */
  addFinger(point: DisplayPoint): void {
    this.touchInput.putFingerDown(point)
  }

  async moveFingerTo(to: ViewTextMatcher | DisplayPoint): Promise<void> {
    const isNamed = typeof to === 'string' || to instanceof RegExp
    await this.touchInput.moveFingerTo(isNamed ? await this.waitUntilTappable(to) : to)
  }

  liftFingers(): Promise<void> {
    return this.touchInput.liftAllFingers()
  }

  drag(from: DisplayPoint, to: DisplayPoint): Promise<void> {
    return this.touchInput.drag(from, to)
  }

  /** Taps a field, which brings the keyboard, and replaces its text. */
  async fill(target: ViewTextMatcher, text: string): Promise<void> {
    const { views, keyboard } = this.host
    await this.touchInput.touchAt(await this.waitUntilFieldTappable(target))
    const { family } = await this.waitUntil(`${target} takes no text`, () => {
      const field = this.visibleViews.findTextField(target)
      return field && keyboard.canTypeInto(field.family) ? field : null
    })
    family.editCount++
    views.dispatchEvent(family, 'topChange', { text, eventCount: family.editCount })
    await rest(20)
  }

  /** The keyboard's own, while it writes there. */
  pressReturn(target: ViewTextMatcher): void {
    const { family, props } = this.visibleViews.findTextField(target)!
    this.host.views.dispatchEvent(family, 'topSubmitEditing', { text: props.text })
  }

  waitUntilFieldTappable(target: ViewTextMatcher): Promise<DisplayPoint> {
    return this.waitUntilTappable(target, () => this.visibleViews.findTextField(target))
  }

  /** How far down a field reaches, or what else is called so. */
  bottomEdgeOf(target: ViewTextMatcher): number {
    const place = this.host.views.positionOf(
      (this.visibleViews.findTextField(target) ?? this.visibleViews.findView(target))!,
    )
    return place ? place.y + place.height : Number.NaN
  }

  /** Waits as a person does: until it stands still, answers, and nothing lies over it. Gives its middle. */
  async waitUntilTappable(
    target: ViewTextMatcher,
    findView = () => this.visibleViews.findView(target),
  ): Promise<DisplayPoint> {
    const { views, localNetworkPermission } = this.host
    let before = ''
    // Not how long: a busy machine holds still what moves.
    let stableChecks = 0
    return this.waitUntil(`${target} is not within reach`, () => {
      const node = findView()
      const place = node && views.positionOf(node)
      const isViewDisabled = node !== null && isDisabled(node)
      const now = JSON.stringify([place, isViewDisabled])
      stableChecks = now === before ? stableChecks + 1 : 0
      before = now
      if (!node || !place || stableChecks < STABLE_CHECKS || localNetworkPermission.isPromptOpen) return null
      const [x, y] = [place.x + place.width / 2, place.y + place.height / 2]
      return isWithin(views.findTouchedView(x, y), node) && !isViewDisabled ? ([x, y] as const) : null
    })
  }

  /**
   * Through the app's own router: links from outside may not open every address. Until its page is there, a finger would
   * meet the one before.
   */
  async openRoute(route: string): Promise<void> {
    const { views } = this.host
    const before = new Set(views.allMountedNodes().map(({ family }) => family))
    this.host.runSafely(`The way to ${route}`, () => this.findExportInBundle('router').push(route))
    const isNewPage = ({ family }: ViewNode) => isNavigationScreen(family) && !before.has(family)
    await this.waitUntil(`${route} doesn't open`, () => views.allMountedNodes().some(isNewPage))
  }

  /** Until nothing new was drawn for a moment; what never rests is looked at all the same. */
  async waitUntilIdle(): Promise<void> {
    const begun = performance.now()
    const isDrawing = (now: number) => now < Math.max(begun, this.host.views.lastDrawnAt) + IDLE_MS
    do await rest(20)
    while (isDrawing(performance.now()) && performance.now() < begun + 10 * IDLE_MS)
  }

  /** A window above the screens has the button to itself. */
  pressBack(): void {
    const { views } = this.host
    const top = views.topModalWindow
    if (top) views.dispatchEvent(top.family, 'topRequestClose')
    else this.host.emitDeviceEvent('hardwareBackPress', null)
  }

  /** Another app opens a link while this one runs. */
  openLink(url: string): void {
    this.host.emitDeviceEvent('url', { url })
  }

  /** Taps the newest notification, which also takes the app out again. */
  tapNewestNotification(): void {
    const request = { identifier: 'newest', trigger: null, content: this.host.device.notifications.at(-1) }
    const actionIdentifier = 'expo.modules.notifications.actions.DEFAULT'
    const { app } = this.host
    this.setAppState('active')
    this.host.runSafely('The tap on a notification', () =>
      app.global.expo.modules.ExpoNotificationsEmitter.emit(
        'onDidReceiveNotificationResponse',
        app.copyIntoEngine({ actionIdentifier, notification: { date: Date.now(), request } }),
      ),
    )
  }

  /** An iPhone wants to know whether the app may reach computers nearby. */
  async waitForPermissionPrompt(): Promise<void> {
    await this.waitUntil('The phone asks nothing', () => this.host.localNetworkPermission.isPromptOpen)
  }

  answerPermissionPrompt(isAllowed: boolean): void {
    this.host.localNetworkPermission.answerPrompt(isAllowed)
  }

  /** The app is put away or taken out again. */
  setAppState(state: 'active' | 'background'): void {
    this.host.emitDeviceEvent('appStateDidChange', { app_state: state })
  }

  /** As the system kills it: nothing is told, nothing is finished. */
  kill(): void {
    this.host.shutDown()
  }

  /** What a module of the bundle exports under this name. */
  private findExportInBundle(name: string): AppEngineValue {
    const { code } = this.bundle
    const rest = code.slice(code.search(new RegExp(`defineProperty\\(exports, "${name}", `)))
    const id = rest.match(/\n\},(\d+),\[/)?.[1]
    return this.host.app.global.__r(Number(id))[name]
  }

  private async waitUntil<T>(
    failureText: string,
    check: () => T,
    ms = this.timeoutMs,
  ): Promise<NonNullable<T>> {
    const deadline = performance.now() + ms
    for (;;) {
      const found = check()
      if (found) return found as NonNullable<T>
      if (performance.now() > deadline) break
      await rest(20)
    }
    const shown = this.visibleViews.visibleTexts().join(' | ').slice(0, 1500)
    throw new Error([`${failureText}, after ${ms} ms. It shows: ${shown}`, ...this.problems].join('\n\n'))
  }
}

function isWithin(inner: ViewNode | null, outer: ViewNode): boolean {
  for (let at = inner?.family ?? null; at; at = at.parent) if (at === outer.family) return true
  return false
}

/** A button that is pale for now, or what stands in one. */
function isDisabled(node: ViewNode): boolean {
  for (let at: ViewFamily | null = node.family; at; at = at.parent)
    if (at.node?.props.accessibilityState?.disabled) return true
  return false
}
