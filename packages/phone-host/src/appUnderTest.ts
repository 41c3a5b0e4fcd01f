// Runs an app on a simulated phone, and uses it as a person would: taps, types, and waits for what becomes visible.
import { readFileSync } from 'node:fs'
import path from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { SimulatedAppHost } from './appHost.ts'
import { installReactNativeGlobals } from './engine/installReactNativeGlobals.ts'
import type { JsEngineValue } from './engine/jsEngine.ts'
import { installExpoModules } from './expo/installExpoModules.ts'
import { type DisplayPoint, SimulatedTouchInput } from './finger/touchInput.ts'
import { type ViewTextMatcher, VisibleViewFinder } from './finger/visibleViewFinder.ts'
import { type LoadedAppBundle, loadAppBundle } from './loadBundle.ts'
import { installNativeModules } from './modules/installNativeModules.ts'
import type { SimulatedPhone } from './simulatedPhone.ts'
import { createFabricUIManager } from './views/createFabricUIManager.ts'
import { isNavigationScreen, type NativeView, type ViewTreeNode } from './views/view.ts'

export interface AppUnderTestOptions {
  /** Folder with the bundle and the output of `writeModuleDefinitions` for the phone's platform. */
  buildFolder: string
  /** The link that opens the app. */
  link?: string
  /** How long to wait for something to appear on the display. Defaults to 10 seconds. */
  timeoutMs?: number
}

/**
 * A view is tapped only after it has been unchanged for this many checks. Views can stand still for a few frames before
 * their entrance animation starts.
 */
const STABLE_CHECKS = 6
const IDLE_MS = 80

export class AppUnderTest {
  private readonly host: SimulatedAppHost
  private readonly viewFinder: VisibleViewFinder
  private readonly touchInput: SimulatedTouchInput
  private readonly bundle: LoadedAppBundle
  private readonly timeoutMs: number

  constructor(device: SimulatedPhone, { buildFolder, link, timeoutMs = 10_000 }: AppUnderTestOptions) {
    const bundle = path.join(buildFolder, `${device.platform}.js`)
    const { project, modules } = JSON.parse(
      readFileSync(path.join(buildFolder, `${device.platform}.json`), 'utf8'),
    )
    const host = new SimulatedAppHost({ device, bundleFile: bundle, projectFolder: project, link })
    this.host = host
    this.viewFinder = new VisibleViewFinder(host)
    this.touchInput = new SimulatedTouchInput(host)
    this.bundle = loadAppBundle(bundle)
    this.timeoutMs = timeoutMs
    installReactNativeGlobals(host)
    installNativeModules(host)
    installExpoModules(host, modules)
    host.app.global.nativeFabricUIManager = createFabricUIManager(host)

    host.runSafely('The start', () => {
      host.app.runScript(this.bundle.script)
      const appParameters = host.app.copyIntoEngine({ rootTag: 11, initialProps: {}, fabric: true })
      host.app.global.RN$AppRegistry.runApplication('main', appParameters, 1)
    })
  }

  /** Errors, warnings, and everything that a real phone would reject. */
  get problems(): string[] {
    return this.host.problems.all
  }

  async waitUntilVisible(target: ViewTextMatcher, ms = this.timeoutMs): Promise<void> {
    await this.waitUntil(`${target} is not on the display`, () => this.viewFinder.findView(target), ms)
  }

  async waitUntilGone(target: ViewTextMatcher, ms = this.timeoutMs): Promise<void> {
    await this.waitUntil(`${target} is still on the display`, () => !this.viewFinder.findView(target), ms)
  }

  /**
   * Waits until screen readers would read this value after the label of a view. The view may be scrolled out of sight.
   */
  async waitForAccessibilityValue(label: string, value: ViewTextMatcher, ms = this.timeoutMs): Promise<void> {
    const isRead = () => {
      const text = this.viewFinder.accessibilityValueOf(label)
      return typeof value === 'string' ? text === value : value.test(text)
    }
    await this.waitUntil(
      `"${label}" isn't read with ${value}, but with "${this.viewFinder.accessibilityValueOf(label)}"`,
      isRead,
      ms,
    )
  }

  async tap(target: ViewTextMatcher): Promise<void> {
    await this.tapAt(await this.waitUntilTappable(target))
  }

  /** Taps a point immediately, even if the view at this point has changed since the caller determined it. */
  tapAt(point: DisplayPoint): Promise<void> {
    return this.touchInput.touchAt(point)
  }

  tapAgainAt(point: DisplayPoint, msAfterLastTouch: number): Promise<void> {
    return this.touchInput.touchAgainAt(point, msAfterLastTouch)
  }

  async longPress(target: ViewTextMatcher): Promise<void> {
    await this.touchInput.touchAt(await this.waitUntilTappable(target), 700)
  }

  /** Puts a finger on a view and keeps it there. With `dragTo`, the finger then moves to that view. */
  async pressAndHold(target: ViewTextMatcher, dragTo?: ViewTextMatcher): Promise<void> {
    const [from, to] = [
      await this.waitUntilTappable(target),
      dragTo && (await this.waitUntilTappable(dragTo)),
    ]
    this.touchInput.touchDown(from)
    if (to) await this.touchInput.moveFingerTo(to)
  }

  /** Puts another finger on the display, while the others stay where they are. */
  touchDown(point: DisplayPoint): void {
    this.touchInput.touchDown(point)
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

  /** Taps a field, waits for the keyboard, and replaces the text of the field. */
  async fill(target: ViewTextMatcher, text: string): Promise<void> {
    const { views, keyboard } = this.host
    await this.touchInput.touchAt(await this.waitUntilFieldTappable(target))
    const { view } = await this.waitUntil(`${target} takes no text`, () => {
      const field = this.viewFinder.findTextField(target)
      return field && keyboard.canTypeInto(field.view) ? field : null
    })
    view.editCount++
    views.dispatchEvent(view, 'topChange', { text, eventCount: view.editCount })
    await delay(20)
  }

  /** Presses Return on the keyboard while the field has the focus. */
  pressReturn(target: ViewTextMatcher): void {
    const { view, props } = this.viewFinder.findTextField(target)!
    this.host.views.dispatchEvent(view, 'topSubmitEditing', { text: props.text })
  }

  waitUntilFieldTappable(target: ViewTextMatcher): Promise<DisplayPoint> {
    return this.waitUntilTappable(target, () => this.viewFinder.findTextField(target))
  }

  /**
   * Returns the y coordinate of a view's bottom edge, in points. A matching field takes precedence over other matching
   * views.
   */
  bottomEdgeOf(target: ViewTextMatcher): number {
    const bounds = this.host.views.boundsOnDisplay(
      (this.viewFinder.findTextField(target) ?? this.viewFinder.findView(target))!,
    )
    return bounds ? bounds.y + bounds.height : Number.NaN
  }

  /**
   * Waits until a user could tap the view: it stands still, is enabled, and nothing covers it. Returns the center of
   * the view.
   */
  async waitUntilTappable(
    target: ViewTextMatcher,
    findView = () => this.viewFinder.findView(target),
  ): Promise<DisplayPoint> {
    const { views, localNetworkPermission } = this.host
    let previousState = ''
    // Count checks instead of milliseconds: on a busy machine, a moving view may stand still for a while.
    let stableChecks = 0
    return this.waitUntil(`${target} is not within reach`, () => {
      const node = findView()
      const bounds = node && views.boundsOnDisplay(node)
      const isViewDisabled = node !== null && isDisabled(node)
      const currentState = JSON.stringify([bounds, isViewDisabled])
      stableChecks = currentState === previousState ? stableChecks + 1 : 0
      previousState = currentState
      if (!node || !bounds || stableChecks < STABLE_CHECKS || localNetworkPermission.isPromptOpen) return null
      const [x, y] = [bounds.x + bounds.width / 2, bounds.y + bounds.height / 2]
      return isWithin(views.findTouchedView(x, y), node) && !isViewDisabled ? ([x, y] as const) : null
    })
  }

  /**
   * Opens a page with the app's own router, because links from outside can't open every page. Waits for the new page,
   * so that the next touch doesn't hit the previous one.
   */
  async openRoute(route: string): Promise<void> {
    const { views } = this.host
    const before = new Set(views.allMountedNodes().map(({ view }) => view))
    this.host.runSafely(`The way to ${route}`, () => this.findExportInBundle('router').push(route))
    const isNewPage = ({ view }: ViewTreeNode) => isNavigationScreen(view) && !before.has(view)
    await this.waitUntil(`${route} doesn't open`, () => views.allMountedNodes().some(isNewPage))
  }

  /**
   * Waits until the app has rendered nothing new for a moment. Gives up after a while, because some screens never stop
   * moving.
   */
  async waitUntilIdle(): Promise<void> {
    const startedAt = performance.now()
    const isDrawing = (now: number) => now < Math.max(startedAt, this.host.views.lastDrawnAt) + IDLE_MS
    do await delay(20)
    while (isDrawing(performance.now()) && performance.now() < startedAt + 10 * IDLE_MS)
  }

  /** If a modal window is open, only that window receives the button press. */
  pressBack(): void {
    const { views } = this.host
    const top = views.topModalWindow
    if (top) views.dispatchEvent(top.view, 'topRequestClose')
    else this.host.emitDeviceEvent('hardwareBackPress', null)
  }

  /** Opens a link from another app while this app is running. */
  openLink(url: string): void {
    this.host.emitDeviceEvent('url', { url })
  }

  /** Taps the newest notification, which also brings the app back to the foreground. */
  tapNewestNotification(): void {
    const request = { identifier: 'newest', trigger: null, content: this.host.device.notifications.at(-1) }
    const actionIdentifier = 'expo.modules.notifications.actions.DEFAULT'
    const { app, device } = this.host
    const response = { actionIdentifier, notification: { date: Date.now(), request } }
    device.lastNotificationResponse = response
    this.setAppState('active')
    this.host.runSafely('The tap on a notification', () =>
      app.global.expo.modules.ExpoNotificationsEmitter.emit(
        'onDidReceiveNotificationResponse',
        app.copyIntoEngine(response),
      ),
    )
  }

  /** Waits until the iPhone asks whether the app may access the local network. */
  async waitForPermissionPrompt(): Promise<void> {
    await this.waitUntil('The phone asks nothing', () => this.host.localNetworkPermission.isPromptOpen)
  }

  answerPermissionPrompt(isAllowed: boolean): void {
    this.host.localNetworkPermission.answerPrompt(isAllowed)
  }

  /** Moves the app to the background, or back to the foreground. In the background, Android stops the app's timers. */
  setAppState(state: 'active' | 'background'): void {
    const { device, timers } = this.host
    if (state === 'background' && device.platform === 'android') timers.pause()
    this.host.emitDeviceEvent('appStateDidChange', { app_state: state })
    if (state === 'active') timers.resume()
  }

  /** Ends the app as the system does, without notifying the app first. */
  kill(): void {
    this.host.shutDown()
  }

  /** Returns the export with this name from any module in the bundle. */
  private findExportInBundle(name: string): JsEngineValue {
    const { code } = this.bundle
    // In the bundle, the id of a module follows its code. `__r` is Metro's `require`.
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
      const result = check()
      if (result) return result as NonNullable<T>
      if (performance.now() > deadline) break
      await delay(20)
    }
    const visibleText = this.viewFinder.visibleTexts().join(' | ').slice(0, 1500)
    throw new Error(
      [`${failureText}, after ${ms} ms. It shows: ${visibleText}`, ...this.problems].join('\n\n'),
    )
  }
}

function isWithin(inner: ViewTreeNode | null, outer: ViewTreeNode): boolean {
  for (let at = inner?.view ?? null; at; at = at.parent) if (at === outer.view) return true
  return false
}

/** Whether the view is a disabled button, or is inside of one. */
function isDisabled(node: ViewTreeNode): boolean {
  for (let at: NativeView | null = node.view; at; at = at.parent)
    if (at.node?.props.accessibilityState?.disabled) return true
  return false
}
