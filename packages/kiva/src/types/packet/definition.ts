import type { UnfinishedDefinition } from '../../contract/definition.ts'

export const packetDiagram: UnfinishedDefinition = { type: 'packet' }
