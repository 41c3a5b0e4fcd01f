import type { UnfinishedDefinition } from '../../contract/definition.ts'

export const stateDiagram: UnfinishedDefinition = { type: 'state', math: true }
