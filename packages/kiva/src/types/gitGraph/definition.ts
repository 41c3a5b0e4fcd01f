import type { UnfinishedDefinition } from '../../contract/definition.ts'

export const gitGraphDiagram: UnfinishedDefinition = { type: 'gitGraph' }
