import type { UnfinishedDefinition } from '../../contract/definition.ts'

export const vennDiagram: UnfinishedDefinition = { type: 'venn' }
