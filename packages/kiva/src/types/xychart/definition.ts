import type { UnfinishedDefinition } from '../../contract/definition.ts'

export const xychartDiagram: UnfinishedDefinition = { type: 'xychart', section: 'xyChart' }
