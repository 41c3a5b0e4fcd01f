// The native functions that React Native's renderer calls to create, update and measure views.

import type { SimulatedAppHost } from '../appHost.ts'
import type { JsEngineValue } from '../engine/jsEngine.ts'
import type { ViewBoundsOnDisplay } from './nativeViewTree.ts'
import type { NativeViewProps } from './view.ts'

/**
 * Stands in for views without a layout, such as ones that are no longer mounted, so that measure
 * callbacks still run, with zeros.
 */
const EMPTY_BOUNDS: ViewBoundsOnDisplay = { x: 0, y: 0, dx: 0, dy: 0, width: 0, height: 0 }
type MeasureCallback = (...numbers: number[]) => void

/**
 * The app holds nodes only as opaque handles and changes them by cloning. A clone shares its
 * `view` with the original, so layout, focus and animated props carry over. New nodes take effect
 * once `completeRoot` puts them into a root.
 */
export function createFabricUIManager(host: SimulatedAppHost): JsEngineValue {
  const { views, app } = host
  const boundsOf = (handle: object) => views.boundsInWindow(views.nodeOfHandle(handle)) ?? EMPTY_BOUNDS
  return {
    createNode: views.createNode.bind(views),
    cloneNode: (handle: object) => views.cloneNode(handle),
    // The empty list matters: `cloneNode` keeps the old children if it receives none.
    cloneNodeWithNewChildren: (handle: object, children?: JsEngineValue) =>
      views.cloneNode(handle, undefined, children ?? []),
    cloneNodeWithNewProps: (handle: object, props: NativeViewProps) => views.cloneNode(handle, props),
    // The props are always the last argument. If React doesn't pass the new children, it adds them with `appendChild`.
    cloneNodeWithNewChildrenAndProps: (handle: object, ...childrenAndProps: JsEngineValue[]) =>
      views.cloneNode(
        handle,
        childrenAndProps.at(-1),
        childrenAndProps.length === 2 ? childrenAndProps[0] : [],
      ),
    // Changes the parent in place without requesting a layout, so it suits nodes that haven't been
    // passed to `completeRoot` yet.
    appendChild: (parent: object, child: object) => {
      views.nodeOfHandle(parent).children.push(views.nodeOfHandle(child))
    },
    // Uses the app's own Array constructor, so the set belongs to the app's engine.
    createChildSet: () => new app.global.Array(),
    appendChildToSet: (childSet: object[], child: object) => {
      childSet.push(child)
    },
    completeRoot: (root: number, children: JsEngineValue) => views.replaceRootChildren(root, children),
    registerEventHandler: (handler: JsEngineValue) => views.setEventHandler(handler),
    // The props are stored on the view rather than the node, so they outlast later clones.
    setNativeProps: (handle: object, props: NativeViewProps) =>
      views.setAnimatedProps(views.nodeOfHandle(handle), props),
    dispatchCommand: (handle: object, command: string) => {
      const { view } = views.nodeOfHandle(handle)
      if (command === 'focus') host.keyboard.focusField(view)
      // A late blur must not close the keyboard for another field: if focus has already moved from
      // A to B, blurring A does nothing.
      if (command === 'blur' && host.keyboard.isFieldFocused(view)) host.keyboard.focusField(null)
    },
    setIsJSResponder: () => {},
    sendAccessibilityEvent: () => {},
    configureNextLayoutAnimation: () => {},
    // The point is compared with `boundsInWindow`, so inside a modal screen it is relative to that
    // screen.
    findNodeAtPoint: (handle: object, x: number, y: number, done: (instanceHandle: JsEngineValue) => void) =>
      done(views.findTouchedViewWithin(views.nodeOfHandle(handle), x, y)?.view.instanceHandle ?? null),
    measure: (handle: object, done: MeasureCallback) => {
      const { dx, dy, width, height, x, y } = boundsOf(handle)
      // The position within the parent comes first, and the position in the window comes last.
      done(dx, dy, width, height, x, y)
    },
    measureInWindow: (handle: object, done: MeasureCallback) => {
      const { x, y, width, height } = boundsOf(handle)
      done(x, y, width, height)
    },
    // Subtracts two window positions: a view at x 40 measured against one at x 16 gives 24. The
    // failure callback isn't used.
    measureLayout: (handle: object, relative: object, _failed: () => void, done: MeasureCallback) => {
      const [bounds, origin] = [boundsOf(handle), boundsOf(relative)]
      done(bounds.x - origin.x, bounds.y - origin.y, bounds.width, bounds.height)
    },
    getBoundingClientRect: (handle: object) => {
      const { x, y, width, height } = boundsOf(handle)
      return app.copyIntoEngine([x, y, width, height])
    },
    compareDocumentPosition: () => 0,
    // `dispatchEvent` sets this to 1 for events such as taps while the app's handler runs, and
    // back to 16 afterwards, so it has to be read on each call.
    unstable_getCurrentEventPriority: () => views.eventPriority,
    unstable_DefaultEventPriority: 16,
    unstable_DiscreteEventPriority: 1,
    unstable_ContinuousEventPriority: 4,
    unstable_IdleEventPriority: 268_435_456,
  }
}
