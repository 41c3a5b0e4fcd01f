import type { UnfinishedDefinition } from '../../contract/definition.ts'

export const timelineDiagram: UnfinishedDefinition = { type: 'timeline' }
