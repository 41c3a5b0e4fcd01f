import type { UnfinishedDefinition } from '../../contract/definition.ts'

export const radarDiagram: UnfinishedDefinition = { type: 'radar' }
