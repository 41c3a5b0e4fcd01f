import type { UnfinishedDefinition } from '../../contract/definition.ts'

export const ganttDiagram: UnfinishedDefinition = { type: 'gantt' }
