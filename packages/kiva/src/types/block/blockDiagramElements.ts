// The statements of a block diagram, and the records that the model creates from them.

export interface BlockDiagramNode {
  id: string
  label: string
  /** Name of the shape, "na" for a plain block, "composite" or "space". */
  type: string
  /** Directions of a block arrow. They may include white space. */
  directions?: string[]
  /** Number of columns that a block occupies, but not a space. */
  widthInColumns?: number
  /** For a space, the number of cells that stay empty. */
  width?: number
  children: BlockDiagramNode[]
  /** Number of columns in the grid inside the block, or -1 to place all children in one row. */
  columns?: number
  classes?: string[]
  styles?: string[]
  /** Index among the composites of the diagram, in the order of the text. */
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

/** A block as declared in the text. If it has no id, the model generates one. */
export type BlockDeclaration = Omit<BlockDiagramNode, 'id' | 'label' | 'children'> & {
  id?: string
  label?: string
}

export type BlockDiagramStatement =
  | { kind: 'block'; block: BlockDeclaration; inside?: BlockDiagramStatement[] }
  | { kind: 'edge'; edge: BlockDiagramEdge }
  | { kind: 'columns'; columns: number }
  | { kind: 'classDef'; id: string; css: string }
  | { kind: 'class'; ids: string; className: string }
  | { kind: 'style'; id: string; styles: string }
