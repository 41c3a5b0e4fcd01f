import type { UnfinishedDefinition } from '../../contract/definition.ts'

export const journeyDiagram: UnfinishedDefinition = { type: 'journey' }
