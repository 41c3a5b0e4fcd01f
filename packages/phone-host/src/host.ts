// What the parts of the native side share while one app runs.

import type { Device } from './device.ts'
import { Complaints } from './engine/complaints.ts'
import { Engine, type Foreign } from './engine/engine.ts'
import { Timers } from './engine/timers.ts'
import { Worklets } from './engine/worklets.ts'
import { Gestures } from './finger/gestures.ts'
import { Keyboard } from './finger/keyboard.ts'
import { Nearby } from './modules/nearby.ts'
import { ViewTree } from './views/viewTree.ts'

interface HostOptions {
  device: Device
  /** The app's JavaScript, as one file. */
  bundle: string
  /** The folder of the project, with its packages. */
  project: string
  /** The link that opened the app. */
  link?: string
}

export class Host {
  readonly device: Device
  readonly project: string
  readonly link: string | null
  readonly complaints: Complaints
  readonly timers = new Timers((where, run) => this.guard(where, run))
  /** Where the app runs, and where its views are moved. */
  readonly app = new Engine()
  readonly ui = new Engine()
  /** Modules of the app that native code calls. */
  readonly callable = new Map<string, () => Foreign>()
  readonly views: ViewTree
  readonly worklets: Worklets
  readonly gestures: Gestures
  readonly keyboard: Keyboard
  readonly nearby = new Nearby(this)
  ended = false
  private readonly stops: (() => void)[] = []

  constructor({ device, bundle, project, link }: HostOptions) {
    this.device = device
    this.project = project
    this.link = link ?? (device.platform === 'android' ? device.startLink : null)
    this.complaints = new Complaints(bundle)
    this.views = new ViewTree(this)
    this.worklets = new Worklets(this)
    this.gestures = new Gestures(this)
    this.keyboard = new Keyboard(this)
    const onRejection = (error: unknown) =>
      this.complaints.addError('A promise failed that nobody watched', error)
    process.on('unhandledRejection', onRejection)
    this.onEnd(() => process.off('unhandledRejection', onRejection))
  }

  /** Runs something of the app; what it throws is a complaint and ends nothing else. */
  guard<T>(where: string, run: () => T): T | undefined {
    if (this.ended) return undefined
    try {
      return run()
    } catch (error) {
      this.complaints.addError(where, error)
      return undefined
    }
  }

  /** Tells the app of something that happened outside it. */
  emit(name: string, body: unknown): void {
    this.guard(`The event ${name}`, () =>
      this.callable.get('RCTDeviceEventEmitter')?.().emit(name, this.app.give(body)),
    )
  }

  onEnd(stop: () => void): void {
    this.stops.push(stop)
  }

  end(): void {
    this.ended = true
    this.timers.clearAll()
    for (const stop of this.stops) stop()
  }
}
