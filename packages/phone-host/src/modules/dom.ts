// What React Native's elements answer about themselves, as a browser's would.
import type { Foreign } from '../engine/engine.ts'
import type { Host } from '../host.ts'
import { renderer } from '../views/renderer.ts'
import type { ViewNode } from '../views/view.ts'

/**
 * Answers layout and tree questions about elements. Calls take a name, which views.nodeOf turns
 * back into a node, and then read the node's family or its measured place. linkRootNode builds the
 * root of a tree at screen size and hands out the wrapped name for it. Relatives are returned as
 * the instances kept in their families, not as nodes.
 */
export function domModule(host: Host): Record<string, Foreign> {
  const { views, device } = host
  const { measure, measureInWindow, measureLayout, setNativeProps } = renderer(host)
  // Without a measurement, an element counts as a zero rectangle at the origin, so the functions
  // below can destructure the result unchecked.
  const placeOf = (name: object) =>
    views.measured(views.nodeOf(name)) ?? { x: 0, y: 0, dx: 0, dy: 0, width: 0, height: 0 }
  const sizeOf = (name: object) => {
    const { width, height } = placeOf(name)
    return [width, height]
  }
  return {
    linkRootNode: (tag: number, instance: Foreign) => {
      const { width, height } = device.screen
      const root: ViewNode = {
        family: {
          tag,
          viewName: 'Root',
          instance,
          parent: null,
          node: null,
          layout: { x: 0, y: 0, width, height },
          isNewlyPlaced: false,
          animated: {},
          spokenValue: '',
          typed: 0,
        },
        props: {},
        children: [],
      }
      // Family and node refer to each other, so this link has to wait until the node exists. While
      // it is null, getChildNodes answers with an empty list.
      root.family.node = root
      return views.wrap(root)
    },
    compareDocumentPosition: () => 0,
    getChildNodes: (name: object) =>
      views.nodeOf(name).family.node?.children.map(({ family }) => family.instance) ?? [],
    getParentNode: (name: object) => views.nodeOf(name).family.parent?.instance ?? null,
    isConnected: (name: object) => views.place(views.nodeOf(name)) !== null,
    getBorderWidth: () => [0, 0, 0, 0],
    getBoundingClientRect: (name: object) => {
      const { x, y, width, height } = placeOf(name)
      return [x, y, width, height]
    },
    getInnerSize: sizeOf,
    getScrollSize: sizeOf,
    getScrollPosition: () => [0, 0],
    getTagName: (name: object) => `RN:${views.nodeOf(name).family.viewName}`,
    getTextContent: () => '',
    // The vertical distance comes before the horizontal one: dx 10 and dy 40 give [null, 40, 10].
    getOffset: (name: object) => {
      const { dx, dy } = placeOf(name)
      return [null, dy, dx]
    },
    measure,
    measureInWindow,
    measureLayout,
    setNativeProps,
  }
}
