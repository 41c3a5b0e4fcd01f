// The native modules of React Native itself, and of libraries that use the same module system.
import { readFileSync } from 'node:fs'
import path from 'node:path'
import type { SimulatedAppHost } from '../appHost.ts'
import type { JsEngineValue } from '../engine/jsEngine.ts'
import { createNitroModule } from './mmkv.ts'
import { createNativeDomModule } from './nativeDomModule.ts'
import { createNetworkModules } from './nativeNetworkModules.ts'
import { createNoOpFunctions } from './noOpFunctions.ts'
import { createReanimatedModule } from './reanimated.ts'

/**
 * Builds the table of native modules for one simulated phone and exposes it to the app through a
 * proxy on the engine's global object. The first read of a module name wraps that module's
 * functions so that their return values are copied into the engine, and later reads get the same
 * object. The modules mostly read and change the state of the host: its device, timers, views and
 * list of problems. Arguments passed to callbacks bypass the wrapper, which is why some functions
 * call copyIntoEngine themselves.
 */
type Callback = (result: unknown) => void
type Module = Record<string, JsEngineValue>

const eventEmitterMethods = createNoOpFunctions('addListener removeListeners')
const PIXEL_RATIO = 2.625

/** React Native's feature flags, with the default values of the installed version. */
function readFeatureFlags(projectFolder: string): Module {
  const header = 'node_modules/react-native/ReactCommon/react/featureflags/ReactNativeFeatureFlagsDefaults.h'
  const source = readFileSync(path.join(projectFolder, header), 'utf8')
  // Matches getters such as `bool someFlag() override { return false; }`, which gives the name
  // `someFlag` and the text `false`. Getters with a return type other than bool or double are
  // skipped.
  const flags = source.matchAll(/(?:bool|double) (\w+)\(\) override \{\s*return ([^;]+);/g)
  // The text is parsed at each call and not here, so a value that isn't valid JSON throws when the
  // app reads that flag, not while the modules are created.
  return Object.fromEntries(Array.from(flags, ([, name, value]) => [name, () => JSON.parse(value!)]))
}

/**
 * The native side of React Native's `Animated`. An animation has its final value from the start, and ends after its
 * usual time, because the app doesn't depend on the values in between.
 */
function createAnimatedModule(host: SimulatedAppHost): Module {
  // Current values by node tag. The functions that connect nodes do nothing, so a node has a value
  // only if it was set or animated directly; others read as 0.
  const values = new Map<number, number>()
  return {
    ...eventEmitterMethods,
    ...createNoOpFunctions(`startOperationBatch finishOperationBatch createAnimatedNode updateAnimatedNodeConfig
      startListeningToAnimatedNodeValue stopListeningToAnimatedNodeValue connectAnimatedNodes
      disconnectAnimatedNodes stopAnimation setAnimatedNodeOffset flattenAnimatedNodeOffset
      extractAnimatedNodeOffset connectAnimatedNodeToView connectAnimatedNodeToShadowNodeFamily
      disconnectAnimatedNodeFromView restoreDefaultValues dropAnimatedNode addAnimatedEventToView
      removeAnimatedEventFromView`),
    getValue: (tag: number, done: Callback) => done(values.get(tag) ?? 0),
    setAnimatedNodeValue: (tag: number, value: number) => void values.set(tag, value),
    // Stores the final value at once and reports the end later through a host timer. An endless
    // animation returns early: its value stays as it was and `done` is never called.
    startAnimatingNode: (_id: number, tag: number, config: JsEngineValue, done: Callback) => {
      // -1 repeats the animation forever.
      if (config.iterations === -1) return
      values.set(tag, config.toValue)
      // Without a toValue, the map holds undefined, which getValue reads as 0. The fallback here
      // reports the same 0.
      const end = { finished: true, value: config.toValue ?? 0 }
      // Counts 16 ms for each frame: 30 frames end after 480 ms, and a config without frames
      // counts as 18 frames, which is 288 ms. The result is copied here because it goes to a
      // callback.
      host.timers.after((config.frames?.length ?? 18) * 16, () => done(host.app.copyIntoEngine(end)))
    },
  }
}

/** The native modules by name. Null for a module that only the other platform has. */
function createNativeModules(host: SimulatedAppHost): Record<string, Module | null> {
  const { device, timers, problems } = host
  const { screen, platform } = device
  const isAndroid = platform === 'android'
  // Both helpers receive a module that is already built, so creating a module must work on either
  // platform. They only decide whether the app sees it or gets null.
  const androidOnly = (module: Module) => (isAndroid ? module : null)
  const iosOnly = (module: Module) => (isAndroid ? null : module)

  const screenInPoints = {
    width: screen.width,
    height: screen.height,
    scale: PIXEL_RATIO,
    fontScale: screen.fontScale,
  }
  // Android's sizes in physical pixels: a width of 400 points becomes 1050. The new width and
  // height must follow the spread to replace the values in points. densityDpi is PIXEL_RATIO times
  // Android's base density of 160, so the two have to change together.
  const screenInPixels = {
    ...screenInPoints,
    width: screen.width * PIXEL_RATIO,
    height: screen.height * PIXEL_RATIO,
    densityDpi: 420,
  }
  const insets = {
    top: screen.topInset,
    right: screen.sideInset,
    bottom: screen.bottomInset,
    left: screen.sideInset,
  }
  const linkingModule = {
    ...eventEmitterMethods,
    getInitialURL: async () => host.link,
    canOpenURL: async () => true,
    // Nothing is opened; the address is only recorded on the device. Opening the settings and the
    // default back action are recorded in the same list, as 'settings:' and 'back:'. `void` drops
    // the new length that push returns, so the promise resolves to undefined.
    openURL: async (address: string) => void device.openedUrls.push(address),
    openSettings: async () => void device.openedUrls.push('settings:'),
  }
  const statusBarFunctions = createNoOpFunctions('setStyle setHidden setColor setTranslucent')
  const recordShare = (content: unknown) => void device.sharedContent.push(content)

  return {
    PlatformConstants: {
      getConstants: () => ({
        isTesting: false,
        isDisableAnimations: false,
        reactNativeVersion: { major: 0, minor: 88, patch: 1, prerelease: null },
        ...(isAndroid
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
      ...eventEmitterMethods,
      // React Native divides Android's sizes by the scale itself, so Android has to report pixels
      // while iOS reports points.
      getConstants: () => ({
        Dimensions: isAndroid
          ? { windowPhysicalPixels: screenInPixels, screenPhysicalPixels: screenInPixels }
          : { window: screenInPoints, screen: screenInPoints },
        isEdgeToEdge: true,
      }),
    },
    NativeReactNativeFeatureFlagsCxx: readFeatureFlags(host.projectFolder),
    NativeMicrotasksCxx: {
      // The app's function runs after the call that queued it has returned, so no caller could
      // catch its error. runSafely takes that place.
      queueMicrotask: (run: () => void) => queueMicrotask(() => host.runSafely('A microtask', run)),
    },
    NativeIdleCallbacksCxx: {
      // Returns the timer's id, which the app passes back to cancelIdleCallback. The deadline is
      // copied by hand because it is a callback's argument. Its remaining time is a constant 20
      // and doesn't count down.
      requestIdleCallback: (run: Callback) =>
        timers.after(1, () => run(host.app.copyIntoEngine({ didTimeout: false, timeRemaining: () => 20 }))),
      cancelIdleCallback: (id: number) => timers.clear(id),
    },
    NativePerformanceCxx: {
      now: () => performance.now(),
      timeOrigin: () => performance.timeOrigin,
      getSupportedPerformanceEntryTypes: () => [],
      getReactNativeStartupTiming: () => ({}),
      ...createNoOpFunctions('mark measure reportMark reportMeasure clearMarks clearMeasures'),
    },
    NativeDOMCxx: createNativeDomModule(host),
    AppState: {
      ...eventEmitterMethods,
      getConstants: () => ({ initialAppState: 'active' }),
      getCurrentAppState: (done: Callback) => done({ app_state: 'active' }),
    },
    Appearance: {
      ...eventEmitterMethods,
      getColorScheme: () => device.colorScheme,
      ...createNoOpFunctions('setColorScheme'),
    },
    I18nManager: {
      getConstants: () => ({ isRTL: false, doLeftAndRightSwapInRTL: true, localeIdentifier: 'en_US' }),
      ...createNoOpFunctions('allowRTL forceRTL swapLeftAndRightInRTL'),
    },
    StatusBarManager: {
      ...eventEmitterMethods,
      ...statusBarFunctions,
      getConstants: () => ({ HEIGHT: screen.topInset }),
      getHeight: (done: Callback) => done({ height: screen.topInset }),
    },
    StatusBarManagerCompat: statusBarFunctions,
    ExceptionsManager: {
      // Turns the reported frames back into the text of a stack trace, with the message first and
      // then lines such as `at render (index.bundle:1:200)`. A report without a stack leaves just
      // the message.
      reportException: ({ message, stack = [] }: JsEngineValue) => {
        const frames = Array.from<JsEngineValue, string>(
          stack,
          ({ methodName, file, lineNumber, column }) => {
            return `    at ${methodName} (${file}:${lineNumber}:${column})`
          },
        )
        problems.addError('The app reports', { stack: [message, ...frames].join('\n') })
      },
      dismissRedbox: () => {},
    },
    AccessibilityInfo: androidOnly({
      ...Object.fromEntries(
        `isReduceMotionEnabled isTouchExplorationEnabled isAccessibilityServiceEnabled isInvertColorsEnabled
        isHighTextContrastEnabled isGrayscaleEnabled`
          .split(/\s+/)
          .map(name => [name, (done: Callback) => done(false)]),
      ),
      // Calls back with the timeout that the app asked for, unchanged.
      getRecommendedTimeoutMillis: (ms: number, done: Callback) => done(ms),
      ...createNoOpFunctions('announceForAccessibility setAccessibilityFocus'),
    }),
    AccessibilityManager: iosOnly({
      ...Object.fromEntries(
        `BoldText Grayscale InvertColors ReduceMotion DarkerSystemColors PrefersCrossFadeTransitions
        ReduceTransparency VoiceOver`
          .split(/\s+/)
          .map(name => [`getCurrent${name}State`, (done: Callback) => done(false)]),
      ),
      ...createNoOpFunctions(
        'announceForAccessibility announceForAccessibilityWithOptions setAccessibilityFocus',
      ),
    }),
    IntentAndroid: androidOnly(linkingModule),
    LinkingManager: linkingModule,
    ImageLoader: {
      getConstants: () => ({}),
      // The two platforms answer in different shapes, an object on Android and a pair on iOS. The
      // size is 100 by 100 for any address.
      getSize: async () => (isAndroid ? { width: 100, height: 100 } : [100, 100]),
      prefetchImage: async () => true,
      queryCache: async () => ({}),
      abortRequest: () => {},
    },
    DeviceEventManager: { invokeDefaultBackPressHandler: () => void device.openedUrls.push('back:') },
    KeyboardObserver: iosOnly(eventEmitterMethods),
    ShareModule: androidOnly({
      getConstants: () => ({}),
      share: async (content: unknown) => {
        recordShare(content)
        return { action: 'sharedAction' }
      },
    }),
    ActionSheetManager: iosOnly({
      getConstants: () => ({}),
      // iOS reports the outcome through callbacks where Android resolves a promise. Sharing
      // succeeds at once here, so the failure callback is never called.
      showShareActionSheetWithOptions: (content: unknown, _failed: Callback, done: (ok: boolean) => void) => {
        recordShare(content)
        done(true)
      },
    }),
    SettingsManager: iosOnly({
      getConstants: () => ({ settings: {} }),
      ...createNoOpFunctions('setValues deleteValues'),
    }),
    RNCWebViewModule: createNoOpFunctions('shouldStartLoadWithLockIdentifier'),
    Vibration: { getConstants: () => ({}), ...createNoOpFunctions('vibrate cancel vibrateByPattern') },
    NativeAnimatedModule: androidOnly(createAnimatedModule(host)),
    NativeAnimatedTurboModule: iosOnly(createAnimatedModule(host)),
    FrameRateLogger: createNoOpFunctions('setGlobalOptions setContext beginScroll endScroll'),
    SoundManager: createNoOpFunctions('playTouchSound'),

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
      ...eventEmitterMethods,
      getConstants: () => ({ keyboardBorderRadius: 0 }),
      dismiss: () => host.keyboard.focusField(null),
      // Searches the mounted views for the tag. An unknown tag and a view without bounds on the
      // display both end in the same error, which reaches the app as a rejected promise because
      // the function is async.
      viewPositionInWindow: async (tag: number) => {
        const node = [...host.views.mountedViews].find(view => view.tag === tag)?.node
        const bounds = node && host.views.boundsOnDisplay(node)
        if (!bounds) throw new Error('Could not find view for tag')
        const { x, y, width, height } = bounds
        return { x, y, width, height }
      },
      ...createNoOpFunctions('setInputMode setDefaultMode preload setTranslucent setFocusTo'),
    },
    RNGestureHandlerModule: host.gestures.nativeModule,
    NitroModules: createNitroModule(host),
    WorkletsModule: {
      // The globals for worklets are installed when the app calls this function, not when the
      // modules are created.
      installTurboModule: () => {
        host.worklets.installWorkletGlobals()
        return true
      },
      start: () => {},
      toggleSlowAnimationsOnUIRuntime: () => false,
    },
    ReanimatedModule: createReanimatedModule(host),
    ...createNetworkModules(host),
  }
}

/**
 * Makes the native modules available to the app. Unknown modules are null, as on a phone, because libraries check which
 * modules exist.
 */
export function installNativeModules(host: SimulatedAppHost): void {
  const { app } = host
  // Runs once per installation, so state kept inside the modules, such as animated values or open
  // sockets, belongs to this host alone.
  const modules = createNativeModules(host)
  const createdModules = new Map<string, JsEngineValue>()
  const createModule = (name: string) => {
    const module = modules[name]
    if (!module) return null
    // The object comes from the engine's own Object constructor, so it has the prototype that the
    // app's code expects.
    const functions = new app.global.Object()
    // Each entry of a module must be a function. It is called without a receiver, so a module's
    // functions can't use `this` and have to share state through closures.
    for (const [key, fun] of Object.entries(module))
      functions[key] = (...args: JsEngineValue[]) => app.copyIntoEngine(fun(...args))
    return functions
  }
  app.global.nativeModuleProxy = new Proxy(new app.global.Object(), {
    get(_, name) {
      // Symbols and `__esModule` are lookups by the language or by module interop, not names of
      // native modules.
      if (typeof name === 'symbol' || name === '__esModule') return false
      // Checks with `has` because null is a valid cached result. The cache also keeps a module's
      // identity stable between reads.
      if (!createdModules.has(name)) createdModules.set(name, createModule(name))
      return createdModules.get(name)
    },
  })
}
