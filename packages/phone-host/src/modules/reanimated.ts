// The native side of react-native-reanimated: hands events to worklets and moved values to views.
import type { Foreign } from '../engine/engine.ts'
import type { Host } from '../host.ts'
import { ignores } from './ignores.ts'

export function reanimatedModule(host: Host): object {
  const { app, ui, views, worklets, gestures } = host
  return {
    installTurboModule: () => {
      Object.assign(ui.global, {
        _updateProps: (moves: { shadowNodeWrapper: object; updates: object }[]) => {
          for (const { shadowNodeWrapper, updates } of moves)
            views.move(views.nodeOf(shadowNodeWrapper), updates)
        },
        _dispatchCommand: () => {},
        _measure: (name: object) => {
          const place = views.place(views.nodeOf(name))
          if (!place) return null
          const { dx, dy, width, height, x, y } = place
          return ui.give({ x: dx, y: dy, width, height, pageX: x, pageY: y })
        },
        _setGestureState: (tag: number, state: number) => gestures.setState(tag, state),
        _obtainProp: () => '',
        ...ignores('_notifyAboutProgress _notifyAboutEnd _maybeFlushUIUpdatesQueue'),
      })
      app.global._REANIMATED_IS_REDUCED_MOTION = false
      app.global.__reanimatedModuleProxy = app.give({
        registerEventHandler: (worklet: Foreign, eventName: string, tag: number) =>
          worklets.addEventHandler(worklet, eventName, tag),
        unregisterEventHandler: (id: number) => worklets.removeEventHandler(id),
        getViewProp: async () => undefined,
        registerSensor: () => -1,
        getStaticFeatureFlag: () => false,
        subscribeForKeyboardEvents: () => 1,
        getSettledUpdates: () => app.give([]),
        ...ignores(`unregisterSensor setDynamicFeatureFlag unsubscribeFromKeyboardEvents
          configureLayoutAnimationBatch setShouldAnimateExitingForTag setViewStyle setCSSEventHandler
          markNodeAsRemovable unmarkNodeAsRemovable registerCSSKeyframes unregisterCSSKeyframes
          applyCSSAnimations unregisterCSSAnimations runCSSTransition unregisterCSSTransition
          registerPseudoStyles unregisterPseudoStyles`),
      })
      return true
    },
  }
}
