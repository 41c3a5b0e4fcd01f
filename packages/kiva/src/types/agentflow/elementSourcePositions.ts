// Stores where each element of an agent flow is in the text.

/** Offsets in the text. */
export interface SourceOffsetRange {
  start: number
  end: number
}

/** Lines count from 1, columns from 0. `startIndex` and `endIndex` are part of the public format, but always 0. */
export interface SourceSpan {
  startLine: number
  startColumn: number
  endLine: number
  endColumn: number
  startIndex: 0
  endIndex: 0
}

export interface SourceMapping {
  id: string
  type: 'vertex' | 'attachment' | 'edge' | 'subgraph' | 'connector'
  position: SourceSpan
}

export class ElementSourcePositions {
  readonly mappings: SourceMapping[] = []
  private readonly firstMappingById = new Map<string, SourceMapping>()
  /**
   * The last mapping of each vertex, by the vertex's id. Metadata after the vertex extends the mapping, but only once
   * if the vertex was written without a shape (`isBare`).
   */
  private readonly vertexMappings = new Map<string, { mapping: SourceMapping; isBare: boolean }>()
  private readonly lineStarts: number[] = [0]
  private readonly lineOffset: number

  /** `lineOffset` is the number of lines before `text` in the original text. */
  constructor(text: string, lineOffset: number) {
    this.lineOffset = lineOffset
    for (let at = text.indexOf('\n'); at >= 0; at = text.indexOf('\n', at + 1)) this.lineStarts.push(at + 1)
  }

  sourceSpanOf(nodeId: string): SourceSpan | undefined {
    return this.firstMappingById.get(nodeId)?.position
  }

  addMapping(id: string, type: SourceMapping['type'], range: SourceOffsetRange): SourceMapping | undefined {
    if (!id) return undefined
    const mapping = { id, type, position: this.toSourceSpan(range) }
    this.mappings.push(mapping)
    if (!this.firstMappingById.has(id)) this.firstMappingById.set(id, mapping)
    return mapping
  }

  addVertexMapping(vertexId: string, shape: string | undefined, sourceRange: SourceOffsetRange): void {
    const mapping = this.addMapping(vertexId, 'vertex', sourceRange)
    if (mapping) this.vertexMappings.set(vertexId, { mapping, isBare: shape === undefined })
  }

  /** Extends the mapping of a vertex to include its metadata. */
  extendVertexMapping(vertexId: string, metadataRange: SourceOffsetRange): void {
    const vertexMapping = this.vertexMappings.get(vertexId)
    if (!vertexMapping) {
      this.addMapping(vertexId, 'attachment', metadataRange)
      return
    }
    const { position } = vertexMapping.mapping
    if (vertexMapping.isBare) {
      vertexMapping.mapping.type = 'attachment'
      this.vertexMappings.delete(vertexId)
    }
    const { endLine, endColumn } = this.toSourceSpan(metadataRange)
    if (endLine < position.endLine || (endLine === position.endLine && endColumn <= position.endColumn))
      return
    position.endLine = endLine
    position.endColumn = endColumn
  }

  private toSourceSpan({ start, end }: SourceOffsetRange): SourceSpan {
    const [startLine, startColumn] = this.lineAndColumnAt(start)
    const [endLine, endColumn] = this.lineAndColumnAt(end)
    return { startLine, startColumn, endLine, endColumn, startIndex: 0, endIndex: 0 }
  }

  private lineAndColumnAt(offset: number): [line: number, column: number] {
    let low = 0
    let high = this.lineStarts.length - 1
    while (low < high) {
      const middle = (low + high + 1) >> 1
      if (this.lineStarts[middle]! <= offset) low = middle
      else high = middle - 1
    }
    return [low + 1 + this.lineOffset, offset - this.lineStarts[low]!]
  }
}
