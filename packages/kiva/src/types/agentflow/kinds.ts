// The kinds of vertices in an agent flow, and the shapes that represent them.
import type { FlowNode } from '../flowchart/flowDiagramModel.ts'

/** The index of a kind is also the index of its series color. */
export const AGENTFLOW_NODE_KINDS = [
  'tool',
  'task',
  'decision',
  'input',
  'refdoc',
  'connector',
  'action',
] as const
export type AgentflowNodeKind = (typeof AGENTFLOW_NODE_KINDS)[number]
/** Index of the series color that all groups share. It is the first index after those of the kinds. */
export const AGENTFLOW_GROUP_COLOR_INDEX = AGENTFLOW_NODE_KINDS.length

const SHAPE_BY_TYPE = new Map([
  ['task', 'roundedRect'],
  ['tool', 'subroutine'],
  ['input', 'lean-right'],
  ['decision', 'diamond'],
  ['refdoc', 'lin-doc'],
  ['action', 'hexagon'],
  ['round', 'rect'],
])

export function agentflowShapeForType(type: string): string {
  return SHAPE_BY_TYPE.get(type) ?? type
}

export const DEFAULT_AGENTFLOW_SHAPE = 'roundedRect'

const splitWords = (list: string): ReadonlySet<string> => new Set(list.trim().split(/\s+/))

export const SUPPORTED_AGENTFLOW_SHAPES = splitWords(`
  roundedRect subroutine subprocess subproc framed-rectangle lean-right diamond lin-doc lined-document hexagon hex
  connector collapsedGroup
`)

/** Shapes that only earlier versions of the language supported. */
export const REMOVED_AGENTFLOW_SHAPES = splitWords(`
  doc stadium terminal circle trapezoid inv_trapezoid inv-trapezoid doublecircle double-circle typeDeclaration procs
  lean_left lean-left in-out cylinder ellipse odd tag-rect tagged-rectangle delay half-rounded-rectangle lin-rect
  lined-rectangle win-pane window-pane curv-trap curved-trapezoid
`)

const KIND_BY_SHAPE = new Map<string, AgentflowNodeKind>([
  ...['subroutine', 'subprocess', 'subproc', 'framed-rectangle'].map(shape => [shape, 'tool'] as const),
  ...['hexagon', 'hex'].map(shape => [shape, 'action'] as const),
  ...['lean-right', 'lean_right'].map(shape => [shape, 'input'] as const),
  ...['lin-doc', 'lined-document'].map(shape => [shape, 'refdoc'] as const),
  ['diamond', 'decision'],
])

export function vertexKind({ type = '' }: FlowNode): AgentflowNodeKind {
  return KIND_BY_SHAPE.get(agentflowShapeForType(type)) ?? 'task'
}
