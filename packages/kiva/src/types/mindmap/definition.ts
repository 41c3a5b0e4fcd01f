import type { UnfinishedDefinition } from '../../contract/definition.ts'

export const mindmapDiagram: UnfinishedDefinition = { type: 'mindmap', math: true }
