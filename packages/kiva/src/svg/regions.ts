// Keeps edges and titles readable where they cross groups that the user filled.
import { notYet } from '../contract/notYet.ts'
import type { IconResolver } from '../contract/options.ts'
import type { LayoutNode } from '../layout/cluster/records.ts'
import type { LabelBlock } from '../text/label.ts'
import type { EdgePath } from './edges.ts'

export interface FilledRegion {
  box: readonly [left: number, top: number, right: number, bottom: number]
  /** The group's `SplitStyle.shape`. */
  shape: string
}

/** The smallest region around an edge; empty text when the edge leaves one that it enters. */
export const findEnclosingRegion: (
  d: string,
  points: readonly number[],
  regions: readonly FilledRegion[],
  tokens?: readonly number[],
) => FilledRegion | '' | undefined = notYet('findEnclosingRegion')

/** The ink for an edge. Empty text asks for a casing under it. */
export const edgeLabelInk: (
  d: string,
  points: readonly number[],
  regions: readonly FilledRegion[],
  lineStyle?: string,
  tokens?: readonly number[],
) => string | undefined = notYet('edgeLabelInk')

export const regionInk: (region: FilledRegion) => string = notYet('regionInk')

/** Background fills in `attrs` become the region's fill. */
export const regionFillAttrs: (attrs: string, region: FilledRegion) => string = notYet('regionFillAttrs')

/** A wider copy of the edge in the background's colour. */
export const writeEdgeCasing: (
  edge: Omit<EdgePath, 'tokens'>,
  startMarker: string | undefined,
  endMarker: string | undefined,
  lineStyle?: string,
  thick?: boolean,
) => string = notYet('writeEdgeCasing')

export const writeCasings: (casings: string) => string = notYet('writeCasings')

/** Where a group's title meets no edge. `rows` comes from `indexPointsByRow`. */
export const placeClusterTitleX: (
  cluster: { x: number; y: number; w: number; h: number },
  titleWidth: number,
  rows: ReadonlyMap<number, readonly number[]>,
  padX: number,
) => number = notYet('placeClusterTitleX')

/** A title with a halo, for groups where no such place was found. `dataId` is already escaped. */
export const writeClusterTitle: (
  label: LabelBlock,
  x: number,
  y: number,
  textAttrs: string,
  dataId: string,
  nodes: readonly LayoutNode[],
  index: number,
  icons?: IconResolver,
) => string = notYet('writeClusterTitle')
