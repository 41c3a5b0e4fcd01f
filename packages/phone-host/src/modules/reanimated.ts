// The native side of react-native-reanimated. Passes events to worklets, and animated values to views.

import type { SimulatedAppHost } from '../appHost.ts'
import type { JsEngineValue } from '../engine/jsEngine.ts'
import { createNoOpFunctions } from './noOpFunctions.ts'

/**
 * Nothing is set up until the app calls installTurboModule. That puts functions for worklets on
 * the global of the UI engine, and the proxy that the library's JavaScript calls on the global of
 * the app's engine. Values handed over must be copied into the engine that receives them.
 */
export function createReanimatedModule(host: SimulatedAppHost): object {
  const { app, ui, views, worklets, gestures } = host
  return {
    installTurboModule: () => {
      Object.assign(ui.global, {
        _updateProps: (viewUpdates: { shadowNodeWrapper: object; updates: object }[]) => {
          for (const { shadowNodeWrapper, updates } of viewUpdates)
            views.setAnimatedProps(views.nodeOfHandle(shadowNodeWrapper), updates)
        },
        _dispatchCommand: () => {},
        // Worklets get null for a view without bounds. Otherwise dx and dy become x and y, while
        // the position on the display goes into pageX and pageY.
        _measure: (handle: object) => {
          const bounds = views.boundsOnDisplay(views.nodeOfHandle(handle))
          if (!bounds) return null
          const { dx, dy, width, height, x, y } = bounds
          return ui.copyIntoEngine({ x: dx, y: dy, width, height, pageX: x, pageY: y })
        },
        _setGestureState: (tag: number, state: number) => gestures.setHandlerState(tag, state),
        _obtainProp: () => '',
        ...createNoOpFunctions('_notifyAboutProgress _notifyAboutEnd _maybeFlushUIUpdatesQueue'),
      })
      app.global._REANIMATED_IS_REDUCED_MOTION = false
      app.global.__reanimatedModuleProxy = app.copyIntoEngine({
        // The id returned here is what unregisterEventHandler takes to remove the handler.
        registerEventHandler: (worklet: JsEngineValue, eventName: string, tag: number) =>
          worklets.addEventHandler(worklet, eventName, tag),
        unregisterEventHandler: (id: number) => worklets.removeEventHandler(id),
        getViewProp: async () => undefined,
        // Reanimated reads -1 as a sensor that isn't available.
        registerSensor: () => -1,
        getStaticFeatureFlag: () => false,
        subscribeForKeyboardEvents: () => 1,
        getSettledUpdates: () => app.copyIntoEngine([]),
        ...createNoOpFunctions(`unregisterSensor setDynamicFeatureFlag unsubscribeFromKeyboardEvents
          configureLayoutAnimationBatch setShouldAnimateExitingForTag setViewStyle setCSSEventHandler
          markNodeAsRemovable unmarkNodeAsRemovable registerCSSKeyframes unregisterCSSKeyframes
          applyCSSAnimations unregisterCSSAnimations runCSSTransition unregisterCSSTransition
          registerPseudoStyles unregisterPseudoStyles`),
      })
      return true
    },
  }
}
