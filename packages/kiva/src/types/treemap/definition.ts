import type { UnfinishedDefinition } from '../../contract/definition.ts'

export const treemapDiagram: UnfinishedDefinition = { type: 'treemap' }
