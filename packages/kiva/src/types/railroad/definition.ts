import type { UnfinishedDefinition } from '../../contract/definition.ts'

export const railroadDiagram: UnfinishedDefinition = { type: 'railroad' }
