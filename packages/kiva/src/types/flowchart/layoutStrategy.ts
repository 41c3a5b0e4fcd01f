// What a diagram type brings that is written as a flowchart and laid out in its own way.
import type { IconResolver } from '../../contract/options.ts'
import type { LayoutDirection, LayoutLink, LayoutNode } from '../../layout/cluster/records.ts'
import type { LayoutOptions } from '../../layout/layered/records.ts'
import type { SplitStyle } from '../../svg/style.ts'
import type { LabelBlock } from '../../text/label.ts'
import type { FlowGraph } from './flowGraph.ts'

export type Rect = readonly [left: number, top: number, right: number, bottom: number]

export interface LayoutStrategy {
  /** Names the drawing and the section of the configuration that it reads. */
  type: string
  /** May change the nodes in place before anything is measured. */
  prepare(graph: FlowGraph): void
  /** Sets all places, the sizes of groups and the routes, from (0, 0) on. */
  layout(
    nodes: LayoutNode[],
    links: LayoutLink[],
    direction: LayoutDirection,
    options: LayoutOptions,
    compact: boolean,
  ): { width: number; height: number }
  /** Draws a top-level group. `dataId` is escaped. */
  drawGroup?(
    node: LayoutNode,
    label: LabelBlock,
    style: SplitStyle,
    classSuffix: string,
    dataId: string,
    direction: LayoutDirection,
    icons: IconResolver | undefined,
  ): string
  /** The part of a top-level group that has the group's own fill. */
  filledBox?(node: LayoutNode, direction: LayoutDirection): Rect
}
