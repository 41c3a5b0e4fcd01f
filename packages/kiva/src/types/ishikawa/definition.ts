import type { UnfinishedDefinition } from '../../contract/definition.ts'

export const ishikawaDiagram: UnfinishedDefinition = { type: 'ishikawa' }
