import type { UnfinishedDefinition } from '../../contract/definition.ts'

export const sequenceDiagram: UnfinishedDefinition = { type: 'sequence', math: true }
