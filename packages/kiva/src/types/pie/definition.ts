import type { UnfinishedDefinition } from '../../contract/definition.ts'

export const pieDiagram: UnfinishedDefinition = { type: 'pie' }
