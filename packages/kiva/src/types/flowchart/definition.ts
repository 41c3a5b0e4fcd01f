import type { UnfinishedDefinition } from '../../contract/definition.ts'

export const flowchartDiagram: UnfinishedDefinition = { type: 'flowchart', math: true }
