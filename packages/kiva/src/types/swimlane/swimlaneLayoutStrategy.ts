// Turns a flowchart into a swimlane diagram: its outermost groups become lanes that cross the whole drawing.
import { isHorizontalDirection } from '../../layout/cluster/layoutGeometry.ts'
import { formatSvgNumbers, rectElement } from '../../shapes/shapeSvgElements.ts'
import { contrastInk } from '../../svg/shapeAndTextStyles.ts'
import { writeLabelText } from '../../text/writeLabel.ts'
import type { FlowGraph } from '../flowchart/flowGraph.ts'
import type { LayoutStrategy } from '../flowchart/layoutStrategy.ts'
import { layoutLanes } from './layoutLanes.ts'

/** The lane of all nodes that aren't in a subgraph. */
const DEFAULT_LANE_ID = '__swimlane_default__'

export const swimlaneLayoutStrategy: LayoutStrategy = {
  type: 'swimlane',
  prepare,
  layout: layoutLanes,

  drawGroup(node, label, style, classSuffix, dataId, direction, icons) {
    const isTitleAtLeft = isHorizontalDirection(direction)
    const [left, top] = [node.x - node.w / 2, node.y - node.h / 2]
    const x = isTitleAtLeft ? left + node.padTop / 2 : node.x
    const y = isTitleAtLeft ? node.y : top + node.padTop / 2
    const ink = contrastInk(style.shape, style.text) ?? 'var(--_m)'
    const text = writeLabelText(label, x, y, ` class="kiva-cluster-label" fill="${ink}"${style.text}`, icons)
    const title =
      isTitleAtLeft && text ? `<g transform="${formatSvgNumbers`rotate(-90 ${x} ${y})`}">${text}</g>` : text
    const titleSize = isTitleAtLeft ? ([node.padTop, node.h] as const) : ([node.w, node.padTop] as const)
    return (
      `<g class="kiva-cluster kiva-lane${classSuffix}" data-id="${dataId}">` +
      rectElement(left, top, node.w, node.h, ' fill="none" stroke="var(--_b)"') +
      rectElement(left, top, ...titleSize, ` fill="var(--_a)" stroke="var(--_b)"${style.shape}`) +
      `${title}</g>`
    )
  },

  filledBox(node, direction) {
    const [left, top] = [node.x - node.w / 2, node.y - node.h / 2]
    return isHorizontalDirection(direction)
      ? [left, top, left + node.padTop, top + node.h]
      : [left, top, left + node.w, top + node.padTop]
  },
}

/** Makes all lanes run in the same direction, and puts every node into a lane. */
function prepare({ nodes, edges }: FlowGraph): void {
  // With "stepBefore" and "stepAfter", edges turn directly at a node. They would run along its border, or past other
  // nodes of its lane.
  for (const edge of edges) if (edge.curve?.startsWith('step')) edge.curve = 'step'
  for (const node of nodes) if (node.isGroup) node.dir = undefined
  const nodesWithoutLane = nodes.filter(node => !node.isGroup && node.parentId === undefined)
  if (nodesWithoutLane.length === 0) return
  for (const node of nodesWithoutLane) node.parentId = DEFAULT_LANE_ID
  nodes.push({
    id: DEFAULT_LANE_ID,
    label: '',
    labelType: 'text',
    cssStyles: [],
    cssCompiledStyles: [],
    cssClasses: '',
    shape: 'rect',
    isGroup: true,
  })
}
