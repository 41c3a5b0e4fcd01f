import type { UnfinishedDefinition } from '../../contract/definition.ts'

export const c4Diagram: UnfinishedDefinition = { type: 'c4' }
