import type { UnfinishedDefinition } from '../../contract/definition.ts'

export const requirementDiagram: UnfinishedDefinition = { type: 'requirement', math: true }
