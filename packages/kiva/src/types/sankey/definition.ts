import type { UnfinishedDefinition } from '../../contract/definition.ts'

export const sankeyDiagram: UnfinishedDefinition = { type: 'sankey' }
