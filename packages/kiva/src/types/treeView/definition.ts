import type { UnfinishedDefinition } from '../../contract/definition.ts'

export const treeViewDiagram: UnfinishedDefinition = { type: 'treeView' }
