// The interface for diagram types that have the syntax of flowcharts, but their own layout.
import type { IconResolver } from '../../contract/options.ts'
import type { LayoutDirection, LayoutLink, LayoutNode } from '../../layout/cluster/clusterLayoutTypes.ts'
import type { LayoutOptions } from '../../layout/layered/layeredLayoutTypes.ts'
import type { SplitStyle } from '../../svg/shapeAndTextStyles.ts'
import type { LabelBlock } from '../../text/measuredLabel.ts'
import type { FlowGraph } from './flowGraph.ts'

export type Rect = readonly [left: number, top: number, right: number, bottom: number]

export interface LayoutStrategy {
  /** Type of the diagram, which is also the name of its section in the configuration. */
  type: string
  /** Called before anything is measured. May modify the graph. */
  prepare(graph: FlowGraph): void
  /** Sets all positions, the sizes of groups, and the routes of links. Coordinates start at (0, 0). */
  layout(
    nodes: LayoutNode[],
    links: LayoutLink[],
    direction: LayoutDirection,
    options: LayoutOptions,
    compact: boolean,
  ): { width: number; height: number }
  /** Draws a top-level group. `classSuffix` has a space before each CSS class. `dataId` is already escaped. */
  drawGroup?(
    node: LayoutNode,
    label: LabelBlock,
    style: SplitStyle,
    classSuffix: string,
    dataId: string,
    direction: LayoutDirection,
    icons: IconResolver | undefined,
  ): string
  /** Returns the part of a top-level group that is filled with the group's color. */
  filledBox?(node: LayoutNode, direction: LayoutDirection): Rect
}
