import type { UnfinishedDefinition } from '../../contract/definition.ts'

export const erDiagram: UnfinishedDefinition = { type: 'er', math: true }
