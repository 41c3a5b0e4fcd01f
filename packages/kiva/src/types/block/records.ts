// What the statements of a block diagram say, and what they become.

export interface BlockDiagramNode {
  id: string
  label: string
  /** "na" for a plain block; "composite" and "space" besides the shapes. */
  type: string
  /** Of a block arrow. White space around a word stays. */
  directions?: string[]
  widthInColumns?: number
  /** How many cells a space takes. */
  width?: number
  children: BlockDiagramNode[]
  /** In each row, -1 for as many as there are. */
  columns?: number
  classes?: string[]
  styles?: string[]
  /** Of composites: their order in the text. */
  colorIndex?: number
}

export interface BlockDiagramEdge {
  id: string
  type: 'edge'
  start: string
  end: string
  label: string
  thickness: 'normal' | 'thick'
  pattern: 'solid' | 'dotted'
  arrowTypeStart: string
  arrowTypeEnd: string
  directions?: string[]
}

/** A block as it is written. What has no id gets one. */
export type BlockDeclaration = Omit<BlockDiagramNode, 'id' | 'label' | 'children'> & {
  id?: string
  label?: string
}

export type BlockStatement =
  | { kind: 'block'; block: BlockDeclaration; inside?: BlockStatement[] }
  | { kind: 'edge'; edge: BlockDiagramEdge }
  | { kind: 'columns'; columns: number }
  | { kind: 'classDef'; id: string; css: string }
  | { kind: 'class'; ids: string; className: string }
  | { kind: 'style'; id: string; styles: string }
