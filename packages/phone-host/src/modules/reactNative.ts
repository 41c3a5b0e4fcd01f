// The native modules of React Native itself and of the libraries that speak its language.
import { readFileSync } from 'node:fs'
import path from 'node:path'
import type { Foreign } from '../engine/engine.ts'
import type { Host } from '../host.ts'
import { domModule } from './dom.ts'
import { ignores } from './ignores.ts'
import { mmkvModules } from './mmkv.ts'
import { networkModules } from './network.ts'
import { reanimatedModule } from './reanimated.ts'

type Done = (answer: unknown) => void
type Module = Record<string, Foreign>

/**
 * React Native's event emitters call this pair on a native module whenever a listener comes or
 * goes, so it is spread into the modules that emit events.
 */
const listened = ignores('addListener removeListeners')
const SCALE = 2.625

/** The renderer's switches, as this version of React Native ships them. */
function featureFlags(project: string): Module {
  // The flags come from the copy of React Native installed in the project, so they follow its
  // version. The file is read while the modules are being built, so a missing header stops the
  // installation and not just the first use of a flag.
  const header = 'node_modules/react-native/ReactCommon/react/featureflags/ReactNativeFeatureFlagsDefaults.h'
  const source = readFileSync(path.join(project, header), 'utf8')
  // Picks the name and the returned literal out of each getter. From "bool useFoo() override {
  // return false; }" it takes useFoo and "false". Getters of types other than bool and double
  // don't match and are left out.
  const flags = source.matchAll(/(?:bool|double) (\w+)\(\) override \{\s*return ([^;]+);/g)
  // The C++ literals true, false and 0.5 are also valid JSON. Each is parsed when its getter is
  // called, so a literal that JSON doesn't know throws only then.
  return Object.fromEntries(Array.from(flags, ([, name, value]) => [name, () => JSON.parse(value!)]))
}

/** React Native's own animations: only their ends are played, nothing of the app hangs on what lies between. */
function animations(host: Host): Module {
  // The last value of each animated node, by its tag. Every call of this function starts an empty
  // map of its own.
  const values = new Map<number, number>()
  return {
    ...listened,
    ...ignores(`startOperationBatch finishOperationBatch createAnimatedNode updateAnimatedNodeConfig
      startListeningToAnimatedNodeValue stopListeningToAnimatedNodeValue connectAnimatedNodes
      disconnectAnimatedNodes stopAnimation setAnimatedNodeOffset flattenAnimatedNodeOffset
      extractAnimatedNodeOffset connectAnimatedNodeToView connectAnimatedNodeToShadowNodeFamily
      disconnectAnimatedNodeFromView restoreDefaultValues dropAnimatedNode addAnimatedEventToView
      removeAnimatedEventFromView`),
    // A node that was never given a value reads as 0, and so does one whose animation ended
    // without a toValue.
    getValue: (tag: number, done: Done) => done(values.get(tag) ?? 0),
    setAnimatedNodeValue: (tag: number, value: number) => void values.set(tag, value),
    startAnimatingNode: (_id: number, tag: number, config: Foreign, done: Done) => {
      // An endless animation has no end to play: its callback is never called and the stored value
      // stays as it was.
      if (config.iterations === -1) return
      // The value jumps to its end at once, so getValue already reads it while the callback below
      // is still waiting.
      values.set(tag, config.toValue)
      const end = { finished: true, value: config.toValue ?? 0 }
      // Counts 16 ms for each frame: 30 frames end after 480 ms, and a config without frames after
      // 18 * 16 = 288 ms. The app's follow-up work therefore still comes later, as it would after
      // a real animation.
      host.timers.after((config.frames?.length ?? 18) * 16, () => done(host.app.give(end)))
    },
  }
}

/** Null stands for a module that only the other platform has. */
function modulesOf(host: Host): Record<string, Module | null> {
  const { device, timers, complaints } = host
  const { screen, platform } = device
  const android = platform === 'android'
  // Only the result is chosen here. The argument is built on both platforms, so whatever is passed
  // in must not fail on the other one.
  const onAndroid = (module: Module) => (android ? module : null)
  const onIOS = (module: Module) => (android ? null : module)

  const points = { width: screen.width, height: screen.height, scale: SCALE, fontScale: screen.fontScale }
  // The same display in physical pixels: a width of 400 points becomes 1050. The density belongs
  // to SCALE, as 2.625 * 160 = 420, so the two change together.
  const pixels = { ...points, width: screen.width * SCALE, height: screen.height * SCALE, densityDpi: 420 }
  const insets = { top: screen.top, right: screen.sides, bottom: screen.bottom, left: screen.sides }
  const links = {
    ...listened,
    getInitialURL: async () => host.link,
    canOpenURL: async () => true,
    // Nothing is really opened. Addresses are noted in the order of the calls, in the same list
    // that takes "settings:" and "back:" for the two actions that have no address.
    openURL: async (address: string) => void device.opened.push(address),
    openSettings: async () => void device.opened.push('settings:'),
  }
  const bars = ignores('setStyle setHidden setColor setTranslucent')
  const share = (content: unknown) => void device.shared.push(content)

  return {
    PlatformConstants: {
      // The version is written out here, while the feature flags are read from the project, so an
      // upgrade of React Native has to be carried over by hand.
      getConstants: () => ({
        isTesting: false,
        isDisableAnimations: false,
        reactNativeVersion: { major: 0, minor: 88, patch: 1, prerelease: null },
        ...(android
          ? {
              Version: 35,
              Release: '15',
              Serial: '',
              Fingerprint: '',
              Model: '',
              Brand: '',
              uiMode: 'normal',
            }
          : { osVersion: '18.4', systemName: 'iOS', interfaceIdiom: 'phone', isMacCatalyst: false }),
      }),
    },
    SourceCode: { getConstants: () => ({ scriptURL: 'assets://index.bundle' }) },
    DeviceInfo: {
      ...listened,
      // On Android, React Native's JavaScript divides physical pixels by the scale itself, while
      // on iOS it expects points. Given points, an Android app would lay itself out 2.625 times
      // too small.
      getConstants: () => ({
        Dimensions: android
          ? { windowPhysicalPixels: pixels, screenPhysicalPixels: pixels }
          : { window: points, screen: points },
        isEdgeToEdge: true,
      }),
    },
    NativeReactNativeFeatureFlagsCxx: featureFlags(host.project),
    NativeMicrotasksCxx: {
      // The inner call is Node's own queueMicrotask and not this property, so it doesn't call
      // itself. The guard stands around the callback because a bare throw in a microtask would be
      // an uncaught exception of the whole process.
      queueMicrotask: (run: () => void) => queueMicrotask(() => host.guard('A microtask', run)),
    },
    NativeIdleCallbacksCxx: {
      // No idleness is measured: the callback runs after 1 ms and is told of 20 ms left, however
      // often it asks. What timers.after returns is the id that cancelIdleCallback takes.
      requestIdleCallback: (run: Done) =>
        timers.after(1, () => run(host.app.give({ didTimeout: false, timeRemaining: () => 20 }))),
      cancelIdleCallback: (id: number) => timers.clear(id),
    },
    NativePerformanceCxx: {
      now: () => performance.now(),
      timeOrigin: () => performance.timeOrigin,
      getSupportedPerformanceEntryTypes: () => [],
      getReactNativeStartupTiming: () => ({}),
      ...ignores('mark measure reportMark reportMeasure clearMarks clearMeasures'),
    },
    NativeDOMCxx: domModule(host),
    AppState: {
      ...listened,
      getConstants: () => ({ initialAppState: 'active' }),
      // This answer and the constant above are fixed, so they don't follow an app that is put away
      // later.
      getCurrentAppState: (done: Done) => done({ app_state: 'active' }),
    },
    Appearance: { ...listened, getColorScheme: () => device.scheme, ...ignores('setColorScheme') },
    I18nManager: {
      getConstants: () => ({ isRTL: false, doLeftAndRightSwapInRTL: true, localeIdentifier: 'en_US' }),
      ...ignores('allowRTL forceRTL swapLeftAndRightInRTL'),
    },
    StatusBarManager: {
      ...listened,
      ...bars,
      getConstants: () => ({ HEIGHT: screen.top }),
      getHeight: (done: Done) => done({ height: screen.top }),
    },
    StatusBarManagerCompat: bars,
    ExceptionsManager: {
      reportException: ({ message, stack = [] }: Foreign) => {
        const frames = Array.from<Foreign, string>(stack, ({ methodName, file, lineNumber, column }) => {
          return `    at ${methodName} (${file}:${lineNumber}:${column})`
        })
        // Message and frames are joined in the form of a JavaScript error's stack: "Boom" with one
        // frame becomes "Boom", then "    at draw (a.js:3:7)" on the next line.
        complaints.addError('The app reports', { stack: [message, ...frames].join('\n') })
      },
      dismissRedbox: () => {},
    },
    AccessibilityInfo: onAndroid({
      ...Object.fromEntries(
        `isReduceMotionEnabled isTouchExplorationEnabled isAccessibilityServiceEnabled isInvertColorsEnabled
        isHighTextContrastEnabled isGrayscaleEnabled`
          .split(/\s+/)
          .map(name => [name, (done: Done) => done(false)]),
      ),
      // The time the app asked for comes back unchanged, as if the user had set no longer one.
      getRecommendedTimeoutMillis: (ms: number, done: Done) => done(ms),
      ...ignores('announceForAccessibility setAccessibilityFocus'),
    }),
    AccessibilityManager: onIOS({
      ...Object.fromEntries(
        `BoldText Grayscale InvertColors ReduceMotion DarkerSystemColors PrefersCrossFadeTransitions
        ReduceTransparency VoiceOver`
          .split(/\s+/)
          .map(name => [`getCurrent${name}State`, (done: Done) => done(false)]),
      ),
      ...ignores('announceForAccessibility announceForAccessibilityWithOptions setAccessibilityFocus'),
    }),
    IntentAndroid: onAndroid(links),
    LinkingManager: links,
    ImageLoader: {
      getConstants: () => ({}),
      // The image isn't looked at; each one counts as 100 by 100. The shape of the answer differs
      // by platform: an object on Android, a pair of width and height on iOS.
      getSize: async () => (android ? { width: 100, height: 100 } : [100, 100]),
      prefetchImage: async () => true,
      queryCache: async () => ({}),
      abortRequest: () => {},
    },
    DeviceEventManager: { invokeDefaultBackPressHandler: () => void device.opened.push('back:') },
    KeyboardObserver: onIOS(listened),
    ShareModule: onAndroid({
      getConstants: () => ({}),
      share: async (content: unknown) => {
        share(content)
        return { action: 'sharedAction' }
      },
    }),
    ActionSheetManager: onIOS({
      getConstants: () => ({}),
      // Success is the third argument here. The failure callback is never called, whereas
      // Android's share above answers with a promise.
      showShareActionSheetWithOptions: (content: unknown, _failed: Done, done: (ok: boolean) => void) => {
        share(content)
        done(true)
      },
    }),
    SettingsManager: onIOS({
      getConstants: () => ({ settings: {} }),
      ...ignores('setValues deleteValues'),
    }),
    RNCWebViewModule: ignores('shouldStartLoadWithLockIdentifier'),
    Vibration: { getConstants: () => ({}), ...ignores('vibrate cancel vibrateByPattern') },
    NativeAnimatedModule: onAndroid(animations(host)),
    NativeAnimatedTurboModule: onIOS(animations(host)),
    FrameRateLogger: ignores('setGlobalOptions setContext beginScroll endScroll'),
    SoundManager: ignores('playTouchSound'),

    RNCSafeAreaContext: {
      getConstants: () => ({
        initialWindowMetrics: {
          insets,
          verticalCornerAdaptedInsets: insets,
          horizontalCornerAdaptedInsets: insets,
          frame: { x: 0, y: 0, width: screen.width, height: screen.height },
        },
      }),
    },
    RNSModule: {},
    KeyboardController: {
      ...listened,
      getConstants: () => ({ keyboardBorderRadius: 0 }),
      dismiss: () => host.keyboard.focus(null),
      viewPositionInWindow: async (tag: number) => {
        const node = [...host.views.live].find(family => family.tag === tag)?.node
        const place = node && host.views.place(node)
        // The function is async, so the app gets a rejected promise and no exception. That covers
        // both an unknown tag and a view that has no place.
        if (!place) throw new Error('Could not find view for tag')
        const { x, y, width, height } = place
        return { x, y, width, height }
      },
      ...ignores('setInputMode setDefaultMode preload setTranslucent setFocusTo'),
    },
    RNGestureHandlerModule: host.gestures.module,
    NitroModules: mmkvModules(host),
    WorkletsModule: {
      installTurboModule: () => {
        host.worklets.install()
        return true
      },
      start: () => {},
      toggleSlowAnimationsOnUIRuntime: () => false,
    },
    ReanimatedModule: reanimatedModule(host),
    ...networkModules(host),
  }
}

/** As on a phone, an unknown module is null: libraries ask for each other, and say so when they need one. */
export function installModules(host: Host): void {
  const { app } = host
  // All modules are built here, before the app asks for one. Only wrapping their functions for the
  // app waits for the first access.
  const modules = modulesOf(host)
  const made = new Map<string, Foreign>()
  const moduleOf = (name: string) => {
    const module = modules[name]
    if (!module) return null
    // Made with the app's own Object, so that its prototype is the one the app's code knows.
    const functions = new app.global.Object()
    for (const [key, fun] of Object.entries(module))
      functions[key] = (...given: Foreign[]) => app.give(fun(...given))
    return functions
  }
  app.global.nativeModuleProxy = new Proxy(new app.global.Object(), {
    get(_, name) {
      // These are questions about the proxy itself and not names of modules, so they are answered
      // before the cache and never stored there.
      if (typeof name === 'symbol' || name === '__esModule') return false
      // Asks has and not get, because null is a stored answer too. Each name is wrapped once, so
      // the app sees the same object each time.
      if (!made.has(name)) made.set(name, moduleOf(name))
      return made.get(name)
    },
  })
}
