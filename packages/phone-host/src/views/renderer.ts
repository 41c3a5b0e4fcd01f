// The calls by which React Native's renderer builds and measures views.
import type { Foreign } from '../engine/engine.ts'
import type { Host } from '../host.ts'
import type { Props } from './view.ts'
import type { Place } from './viewTree.ts'

/**
 * Stands in for a view without a layout or off the display, so the measuring calls below answer
 * with zeros.
 */
const NOWHERE: Place = { x: 0, y: 0, dx: 0, dy: 0, width: 0, height: 0 }
type Told = (...numbers: number[]) => void

export function renderer(host: Host): Foreign {
  const { views, app } = host
  const placeOf = (name: object) => views.measured(views.nodeOf(name)) ?? NOWHERE
  return {
    createNode: views.create.bind(views),
    cloneNode: (name: object) => views.clone(name),
    // Without `children` the copy starts empty, because `clone` would keep the old children if it
    // got undefined.
    cloneNodeWithNewChildren: (name: object, children?: Foreign) =>
      views.clone(name, undefined, children ?? []),
    cloneNodeWithNewProps: (name: object, props: Props) => views.clone(name, props),
    // The props come last. With two arguments the first holds the children; with one, the copy
    // starts empty.
    cloneNodeWithNewChildrenAndProps: (name: object, ...rest: Foreign[]) =>
      views.clone(name, rest.at(-1), rest.length === 2 ? rest[0] : []),
    // Changes the parent's own array. Copies made by `clone` have their own arrays, so the node
    // they came from keeps its children.
    appendChild: (parent: object, child: object) => {
      views.nodeOf(parent).children.push(views.nodeOf(child))
    },
    createChildSet: () => new app.global.Array(),
    appendChildToSet: (set: object[], child: object) => {
      set.push(child)
    },
    completeRoot: (root: number, children: Foreign) => views.show(root, children),
    registerEventHandler: (handler: Foreign) => views.listen(handler),
    // These props lie over those from React and stay when the view gets a new node.
    setNativeProps: (name: object, props: Props) => views.move(views.nodeOf(name), props),
    dispatchCommand: (name: object, command: string) => {
      const { family } = views.nodeOf(name)
      if (command === 'focus') host.keyboard.focus(family)
      // A late blur must not take the focus from another field that got it in the meantime.
      if (command === 'blur' && host.keyboard.belongsTo(family)) host.keyboard.focus(null)
    },
    setIsJSResponder: () => {},
    sendAccessibilityEvent: () => {},
    configureNextLayoutAnimation: () => {},
    findNodeAtPoint: (name: object, x: number, y: number, done: (found: Foreign) => void) =>
      done(views.hitWithin(views.nodeOf(name), x, y)?.family.instance ?? null),
    // The position in the parent comes first, then the size, then the position that
    // `measureInWindow` also reports.
    measure: (name: object, done: Told) => {
      const { dx, dy, width, height, x, y } = placeOf(name)
      done(dx, dy, width, height, x, y)
    },
    measureInWindow: (name: object, done: Told) => {
      const { x, y, width, height } = placeOf(name)
      done(x, y, width, height)
    },
    // A view at x 30 measured against one at x 10 gives 20, however deeply either is nested.
    measureLayout: (name: object, relative: object, _failed: () => void, done: Told) => {
      const [place, origin] = [placeOf(name), placeOf(relative)]
      done(place.x - origin.x, place.y - origin.y, place.width, place.height)
    },
    getBoundingClientRect: (name: object) => {
      const { x, y, width, height } = placeOf(name)
      return app.give([x, y, width, height])
    },
    compareDocumentPosition: () => 0,
    // `tell` sets this to 1 while the app handles an urgent event such as a touch, and back to 16
    // afterwards.
    unstable_getCurrentEventPriority: () => views.priority,
    unstable_DefaultEventPriority: 16,
    unstable_DiscreteEventPriority: 1,
    unstable_ContinuousEventPriority: 4,
    unstable_IdleEventPriority: 268_435_456,
  }
}
