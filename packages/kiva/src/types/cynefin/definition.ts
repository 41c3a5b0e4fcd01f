import type { UnfinishedDefinition } from '../../contract/definition.ts'

export const cynefinDiagram: UnfinishedDefinition = { type: 'cynefin' }
