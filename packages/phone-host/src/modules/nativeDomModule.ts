// The native side of React Native's DOM API, which returns the size, position, parent and children of an element.

import type { SimulatedAppHost } from '../appHost.ts'
import type { JsEngineValue } from '../engine/jsEngine.ts'
import { createFabricUIManager } from '../views/createFabricUIManager.ts'
import type { ViewTreeNode } from '../views/view.ts'

/**
 * Serves React Native's DOM calls from the host's view tree. A call passes a handle, nodeOfHandle
 * finds the node behind it, and the answer comes from the node's view or from its bounds in the
 * window. linkRootNode starts a tree with a root as large as the screen and returns the first
 * handle. Parents and children are answered with their instance handles, which are the app's own
 * objects and not node handles.
 */
export function createNativeDomModule(host: SimulatedAppHost): Record<string, JsEngineValue> {
  const { views, device } = host
  const { measure, measureInWindow, measureLayout, setNativeProps } = createFabricUIManager(host)
  // A view without bounds gets zeros instead of null, so the size, position and offset functions
  // need no check of their own.
  const boundsOf = (handle: object) =>
    views.boundsInWindow(views.nodeOfHandle(handle)) ?? {
      x: 0,
      y: 0,
      dx: 0,
      dy: 0,
      width: 0,
      height: 0,
    }
  const sizeOf = (handle: object) => {
    const { width, height } = boundsOf(handle)
    return [width, height]
  }
  return {
    linkRootNode: (tag: number, instance: JsEngineValue) => {
      const { width, height } = device.screen
      const root: ViewTreeNode = {
        view: {
          tag,
          viewName: 'Root',
          instanceHandle: instance,
          parent: null,
          node: null,
          layout: { x: 0, y: 0, width, height },
          hasNewLayout: false,
          animatedProps: {},
          accessibilityValueText: '',
          editCount: 0,
        },
        props: {},
        children: [],
      }
      // The view needs its node and the node needs its view, so the circle is closed after both
      // exist. Without this line, the root would seem to have no children.
      root.view.node = root
      return views.createNodeHandle(root)
    },
    compareDocumentPosition: () => 0,
    getChildNodes: (handle: object) =>
      views.nodeOfHandle(handle).view.node?.children.map(({ view }) => view.instanceHandle) ?? [],
    getParentNode: (handle: object) => views.nodeOfHandle(handle).view.parent?.instanceHandle ?? null,
    isConnected: (handle: object) => views.boundsOnDisplay(views.nodeOfHandle(handle)) !== null,
    getBorderWidth: () => [0, 0, 0, 0],
    getBoundingClientRect: (handle: object) => {
      const { x, y, width, height } = boundsOf(handle)
      return [x, y, width, height]
    },
    getInnerSize: sizeOf,
    getScrollSize: sizeOf,
    getScrollPosition: () => [0, 0],
    getTagName: (handle: object) => `RN:${views.nodeOfHandle(handle).view.viewName}`,
    getTextContent: () => '',
    // The order is parent, top, left, so dy precedes dx. No offset parent is ever given.
    getOffset: (handle: object) => {
      const { dx, dy } = boundsOf(handle)
      return [null, dy, dx]
    },
    measure,
    measureInWindow,
    measureLayout,
    setNativeProps,
  }
}
