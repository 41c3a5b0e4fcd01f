// Lays out views as phones do: with Yoga, from the same style props.
import Yoga, { type Node as YogaNode } from 'yoga-layout'
import { measureViewText } from './text.ts'
import {
  formatComponentStack,
  isOverlayWindow,
  isPageSheet,
  isTextInputView,
  isTextView,
  propsWithAnimations,
  type ViewTreeNode,
} from './view.ts'

/**
 * Pairs a view node with its Yoga node. NativeViewTree inserts the topmost Yoga nodes under a
 * root, calculates the layout, copies the results into the views and then calls `freeRecursive`,
 * so `yoga` must not be read after that. `children` has the same order as the children of `yoga`.
 */
export interface ViewLayoutNode {
  node: ViewTreeNode
  yoga: YogaNode
  children: ViewLayoutNode[]
}

/**
 * The keys are the parts of prop names from which NUMBER_PROPS is built. `Left` yields marginLeft,
 * paddingLeft, borderLeftWidth and left, while the empty key yields margin, padding, borderWidth
 * and inset.
 */
const EDGES: Record<string, number> = {
  '': Yoga.EDGE_ALL,
  Left: Yoga.EDGE_LEFT,
  Top: Yoga.EDGE_TOP,
  Right: Yoga.EDGE_RIGHT,
  Bottom: Yoga.EDGE_BOTTOM,
  Start: Yoga.EDGE_START,
  End: Yoga.EDGE_END,
  Horizontal: Yoga.EDGE_HORIZONTAL,
  Vertical: Yoga.EDGE_VERTICAL,
  Inline: Yoga.EDGE_HORIZONTAL,
  Block: Yoga.EDGE_VERTICAL,
  InlineStart: Yoga.EDGE_START,
  InlineEnd: Yoga.EDGE_END,
  BlockStart: Yoga.EDGE_TOP,
  BlockEnd: Yoga.EDGE_BOTTOM,
}
/**
 * One table serves alignItems, alignSelf and alignContent, so a keyword added here becomes known
 * to all three.
 */
const ALIGN = {
  auto: Yoga.ALIGN_AUTO,
  'flex-start': Yoga.ALIGN_FLEX_START,
  start: Yoga.ALIGN_FLEX_START,
  center: Yoga.ALIGN_CENTER,
  'flex-end': Yoga.ALIGN_FLEX_END,
  end: Yoga.ALIGN_FLEX_END,
  stretch: Yoga.ALIGN_STRETCH,
  baseline: Yoga.ALIGN_BASELINE,
  'space-between': Yoga.ALIGN_SPACE_BETWEEN,
  'space-around': Yoga.ALIGN_SPACE_AROUND,
  'space-evenly': Yoga.ALIGN_SPACE_EVENLY,
}
/** Style props with keywords as values. */
const KEYWORD_PROPS = new Map<string, [set: string, values: Record<string, number>]>(
  Object.entries({
    position: [
      'setPositionType',
      {
        absolute: Yoga.POSITION_TYPE_ABSOLUTE,
        relative: Yoga.POSITION_TYPE_RELATIVE,
        static: Yoga.POSITION_TYPE_STATIC,
      },
    ],
    flexDirection: [
      'setFlexDirection',
      {
        row: Yoga.FLEX_DIRECTION_ROW,
        column: Yoga.FLEX_DIRECTION_COLUMN,
        'row-reverse': Yoga.FLEX_DIRECTION_ROW_REVERSE,
        'column-reverse': Yoga.FLEX_DIRECTION_COLUMN_REVERSE,
      },
    ],
    flexWrap: [
      'setFlexWrap',
      { wrap: Yoga.WRAP_WRAP, nowrap: Yoga.WRAP_NO_WRAP, 'wrap-reverse': Yoga.WRAP_WRAP_REVERSE },
    ],
    justifyContent: [
      'setJustifyContent',
      {
        'flex-start': Yoga.JUSTIFY_FLEX_START,
        start: Yoga.JUSTIFY_FLEX_START,
        center: Yoga.JUSTIFY_CENTER,
        'flex-end': Yoga.JUSTIFY_FLEX_END,
        end: Yoga.JUSTIFY_FLEX_END,
        'space-between': Yoga.JUSTIFY_SPACE_BETWEEN,
        'space-around': Yoga.JUSTIFY_SPACE_AROUND,
        'space-evenly': Yoga.JUSTIFY_SPACE_EVENLY,
      },
    ],
    alignItems: ['setAlignItems', ALIGN],
    alignSelf: ['setAlignSelf', ALIGN],
    alignContent: ['setAlignContent', ALIGN],
    display: [
      'setDisplay',
      { flex: Yoga.DISPLAY_FLEX, none: Yoga.DISPLAY_NONE, contents: Yoga.DISPLAY_CONTENTS },
    ],
    overflow: [
      'setOverflow',
      { visible: Yoga.OVERFLOW_VISIBLE, hidden: Yoga.OVERFLOW_HIDDEN, scroll: Yoga.OVERFLOW_SCROLL },
    ],
  }),
)
/** Style props with numbers as values, each with its Yoga setter and the edge or gutter that it applies to. */
const NUMBER_PROPS = new Map<string, [set: string, ...which: number[]]>([
  ['flex', ['setFlex']],
  ['flexGrow', ['setFlexGrow']],
  ['flexShrink', ['setFlexShrink']],
  ['flexBasis', ['setFlexBasis']],
  ['width', ['setWidth']],
  ['height', ['setHeight']],
  ['minWidth', ['setMinWidth']],
  ['minHeight', ['setMinHeight']],
  ['maxWidth', ['setMaxWidth']],
  ['maxHeight', ['setMaxHeight']],
  ['gap', ['setGap', Yoga.GUTTER_ALL]],
  ['columnGap', ['setGap', Yoga.GUTTER_COLUMN]],
  ['rowGap', ['setGap', Yoga.GUTTER_ROW]],
  ...Object.entries(EDGES).flatMap(([edge, id]): [string, [string, number]][] => [
    [`margin${edge}`, ['setMargin', id]],
    [`padding${edge}`, ['setPadding', id]],
    [`border${edge}Width`, ['setBorder', id]],
    // These names consist of "inset" and the edge, such as "insetHorizontal", because scroll views already have a prop
    // "horizontal".
    [edge === '' || /^(In|Bl|Ho|Ve)/.test(edge) ? `inset${edge}` : edge.toLowerCase(), ['setPosition', id]],
  ]),
])

/**
 * Shared by all nodes that `buildLayoutTree` creates.
 */
const config = Yoga.Config.create()
// With web defaults, views without a flexDirection would become rows instead of columns, and they
// would shrink by default.
config.setUseWebDefaults(false)
// React Native repeats the layout errors of old Yoga versions, and the app relies on them: otherwise, a header with
// `flex: 1` wouldn't fill its row.
config.setErrata(Yoga.ERRATA_ALL)
config.setPointScaleFactor(2.625)

/** Top edge of a page sheet, which starts below the tallest camera cutout. */
const PAGE_SHEET_TOP = 69

/**
 * Accepts a number or a ratio as text: "16/9" becomes 16 / 9, about 1.78, and 1.5 is divided by
 * the default 1.
 */
const parseAspectRatio = (value: string | number) => {
  // Text that isn't numeric, such as "auto", gives NaN.
  const [a, b = 1] = String(value).split('/').map(Number)
  return a! / b
}

/**
 * Creates the layout tree of a view and its children, without calculating the layout yet. Calls `reportProblem` for
 * everything that a phone would reject.
 */
export function buildLayoutTree(
  node: ViewTreeNode,
  screen: { width: number; height: number; fontScale: number },
  reportProblem: (what: string) => void,
  isInPageSheet = false,
): ViewLayoutNode {
  const yoga = Yoga.Node.create(config)
  // Layout can't use `node.props` alone, because `setAnimatedProps` requests a new layout when an
  // animation changes a prop such as the height.
  const props = propsWithAnimations(node)
  const reportViewProblem = (what: string) =>
    reportProblem(`${what} <${node.view.viewName}> drawn by ${formatComponentStack(node.view)}`)
  // The tables store setters by name, so the method is looked up here and called with `yoga` as
  // `this`. An edge or gutter goes before the value: marginLeft 8 becomes `setMargin(EDGE_LEFT,
  // 8)`, but width 8 becomes `setWidth(8)`. If Yoga throws, the problem is reported and the
  // remaining styles still apply.
  const callSetter = (setterName: string, prop: string, value: unknown, ...edgeOrGutter: number[]) => {
    try {
      const setter = yoga[setterName as keyof YogaNode] as (...args: unknown[]) => void
      setter.call(yoga, ...edgeOrGutter, value)
    } catch {
      reportViewProblem(`A phone refuses the style ${prop}: ${value} of`)
    }
  }
  for (const [prop, value] of Object.entries(props)) {
    // `mergeProps` removes empty values from rendered props, but `setAnimatedProps` stores them as
    // they come.
    if (value === null || value === undefined) continue
    const numberSetter = NUMBER_PROPS.get(prop)
    const keywordSetter = KEYWORD_PROPS.get(prop)
    // NaN needs its own branch because its type is "number", so it would otherwise be passed on to
    // the setter. Objects given for number props are skipped without a report, as are props in
    // neither table, such as colors.
    if (numberSetter && Number.isNaN(value)) reportViewProblem(`The style ${prop} is no number in`)
    else if (numberSetter && typeof value !== 'object')
      callSetter(numberSetter[0], prop, value, ...(numberSetter.slice(1) as number[]))
    else if (keywordSetter && value in keywordSetter[1])
      callSetter(keywordSetter[0], prop, keywordSetter[1][value])
    else if (keywordSetter) reportViewProblem(`A phone does not know the style ${prop}: ${value} of`)
  }
  // Handled apart from the tables because a ratio given as text has to be divided first.
  if (props.aspectRatio !== undefined)
    callSetter('setAspectRatio', 'aspectRatio', parseAspectRatio(props.aspectRatio))
  // This and the following overrides come after the loop, so they win over the view's own styles.
  if (node.view.viewName.endsWith('ScrollView')) yoga.setOverflow(Yoga.OVERFLOW_SCROLL)
  // Absolute position takes the window out of its parent's flow, so it uses no space among its
  // siblings.
  if (isOverlayWindow(node.view)) {
    yoga.setPositionType(Yoga.POSITION_TYPE_ABSOLUTE)
    // A window fills the display, no matter how its parent lays out its children.
    yoga.setPosition(Yoga.EDGE_TOP, 0)
    yoga.setPosition(Yoga.EDGE_LEFT, 0)
    yoga.setWidth(screen.width)
    yoga.setHeight(screen.height)
  }
  // Only the outermost sheet is moved. Positions add up through the parents, so a sheet inside
  // another would otherwise start at 69 + 69 = 138. This must follow the window block, which sets
  // the top to 0.
  if (isPageSheet(node) && !isInPageSheet) yoga.setPosition(Yoga.EDGE_TOP, PAGE_SHEET_TOP)

  // The system sets the size of a switch.
  if (node.view.viewName.endsWith('Switch')) {
    yoga.setWidth(51)
    yoga.setHeight(31)
  }

  // Yoga doesn't allow children on a node with a measure function, so text ends the recursion
  // here. Views nested inside text therefore get no layout of their own.
  if (isTextView(node) || isTextInputView(node)) {
    yoga.setMeasureFunc((width, mode) => {
      // Without a limit, Yoga passes no usable width, so the text may grow on one line.
      const maxWidth = mode === Yoga.MEASURE_MODE_UNDEFINED ? Number.POSITIVE_INFINITY : width
      const size = measureViewText(node, maxWidth, screen.fontScale)
      // An input takes the whole width on offer, such as 300 of 300, or 120 if there is no limit.
      // Other text keeps its measured width.
      return isTextInputView(node) ? { ...size, width: Number.isFinite(maxWidth) ? maxWidth : 120 } : size
    })
    return { node, yoga, children: [] }
  }
  const childLayouts: ViewLayoutNode[] = []
  for (const child of node.children) {
    // Reached only below views that aren't text themselves. The stray text is reported and left
    // out of the layout.
    if (/^(RCTVirtualText|RCTRawText|RawText|Text)$/.test(child.view.viewName)) {
      reportViewProblem(`The text "${child.props.text ?? ''}" stands outside of Text, in`)
      continue
    }
    // Passes on whether any view above is a page sheet, so that nested sheets aren't moved again.
    const childLayout = buildLayoutTree(child, screen, reportProblem, isInPageSheet || isPageSheet(node))
    // The index counts only the children kept so far. If a stray text precedes a view, that view
    // gets index 0, because Yoga's list must have no gaps.
    yoga.insertChild(childLayout.yoga, childLayouts.length)
    childLayouts.push(childLayout)
  }
  return { node, yoga, children: childLayouts }
}
