// One run of the app on the simulated phone. Contains the state that all parts of the simulated native side share.

import { AppJsEngine, type JsEngineValue } from './engine/jsEngine.ts'
import { AppProblemLog } from './engine/problemLog.ts'
import { AppTimerRegistry } from './engine/timerRegistry.ts'
import { WorkletBridge } from './engine/workletBridge.ts'
import { GestureRecognizer } from './finger/gestureRecognizer.ts'
import { OnScreenKeyboard } from './finger/keyboard.ts'
import { LocalNetworkPermission } from './modules/localNetworkPermission.ts'
import type { SimulatedPhone } from './simulatedPhone.ts'
import { NativeViewTree } from './views/nativeViewTree.ts'

interface AppHostOptions {
  device: SimulatedPhone
  /** Path of the app's JavaScript bundle. */
  bundleFile: string
  /** Root folder of the project, with its installed packages. */
  projectFolder: string
  /** The link that opened the app, if any. */
  link?: string
}

export class SimulatedAppHost {
  readonly device: SimulatedPhone
  readonly projectFolder: string
  readonly link: string | null
  readonly problems: AppProblemLog
  readonly timers = new AppTimerRegistry((context, run) => this.runSafely(context, run))
  /** `app` runs the app's JavaScript. `ui` runs worklets, which animate the views. */
  readonly app = new AppJsEngine()
  readonly ui = new AppJsEngine()
  /** JavaScript modules that native code can call, by name. */
  readonly callableModules = new Map<string, () => JsEngineValue>()
  readonly views: NativeViewTree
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
    this.views = new NativeViewTree(this)
    this.worklets = new WorkletBridge(this)
    this.gestures = new GestureRecognizer(this)
    this.keyboard = new OnScreenKeyboard(this)
    const onRejection = (error: unknown) =>
      this.problems.addError('A promise failed that nobody watched', error)
    process.on('unhandledRejection', onRejection)
    this.onShutdown(() => process.off('unhandledRejection', onRejection))
  }

  /** Runs code of the app. If the code throws, the error is reported as a problem, and everything else continues. */
  runSafely<T>(context: string, run: () => T): T | undefined {
    if (this.hasEnded) return undefined
    try {
      return run()
    } catch (error) {
      this.problems.addError(context, error)
      return undefined
    }
  }

  /** Sends an event from the system to the app, such as "hardwareBackPress". */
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
