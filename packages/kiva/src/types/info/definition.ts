import type { UnfinishedDefinition } from '../../contract/definition.ts'

export const infoDiagram: UnfinishedDefinition = { type: 'info' }
