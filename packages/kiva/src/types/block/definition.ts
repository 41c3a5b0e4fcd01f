import type { UnfinishedDefinition } from '../../contract/definition.ts'

export const blockDiagram: UnfinishedDefinition = { type: 'block', math: true }
