// What the parts of the native side share while one app runs.

import type { SimulatedPhone } from './device.ts'
import { type AppEngineValue, AppJsEngine } from './engine/jsEngine.ts'
import { AppProblemLog } from './engine/problemLog.ts'
import { AppTimers } from './engine/timers.ts'
import { WorkletBridge } from './engine/workletBridge.ts'
import { GestureRecognizer } from './finger/gestureRecognizer.ts'
import { OnScreenKeyboard } from './finger/keyboard.ts'
import { LocalNetworkPermission } from './modules/localNetworkPermission.ts'
import { ViewTree } from './views/viewTree.ts'

interface AppHostOptions {
  device: SimulatedPhone
  /** The app's JavaScript, as one file. */
  bundleFile: string
  /** The folder of the project, with its packages. */
  projectFolder: string
  /** The link that opened the app. */
  link?: string
}

export class SimulatedAppHost {
  readonly device: SimulatedPhone
  readonly projectFolder: string
  readonly link: string | null
  readonly problems: AppProblemLog
  readonly timers = new AppTimers((context, run) => this.runSafely(context, run))
  /** Where the app runs, and where its views are moved. */
  readonly app = new AppJsEngine()
  readonly ui = new AppJsEngine()
  /** Modules of the app that native code calls. */
  readonly callableModules = new Map<string, () => AppEngineValue>()
  readonly views: ViewTree
  readonly worklets: WorkletBridge
  readonly gestures: GestureRecognizer
  readonly keyboard: OnScreenKeyboard
  readonly localNetworkPermission = new LocalNetworkPermission(this)
  hasEnded = false
  private readonly endListeners: (() => void)[] = []

  constructor({ device, bundleFile, projectFolder, link }: AppHostOptions) {
    this.device = device
    this.projectFolder = projectFolder
    this.link = link ?? (device.platform === 'android' ? device.relaunchLink : null)
    this.problems = new AppProblemLog(bundleFile)
    this.views = new ViewTree(this)
    this.worklets = new WorkletBridge(this)
    this.gestures = new GestureRecognizer(this)
    this.keyboard = new OnScreenKeyboard(this)
    const onRejection = (error: unknown) =>
      this.problems.addError('A promise failed that nobody watched', error)
    process.on('unhandledRejection', onRejection)
    this.onShutdown(() => process.off('unhandledRejection', onRejection))
  }

  /** Runs something of the app; what it throws is a complaint and ends nothing else. */
  runSafely<T>(context: string, run: () => T): T | undefined {
    if (this.hasEnded) return undefined
    try {
      return run()
    } catch (error) {
      this.problems.addError(context, error)
      return undefined
    }
  }

  /** Tells the app of something that happened outside it. */
  emitDeviceEvent(name: string, body: unknown): void {
    this.runSafely(`The event ${name}`, () =>
      this.callableModules.get('RCTDeviceEventEmitter')?.().emit(name, this.app.copyIntoEngine(body)),
    )
  }

  onShutdown(cleanUp: () => void): void {
    this.endListeners.push(cleanUp)
  }

  shutDown(): void {
    this.hasEnded = true
    this.timers.clearAll()
    for (const stop of this.endListeners) stop()
  }
}
