import type { UnfinishedDefinition } from '../../contract/definition.ts'

export const kanbanDiagram: UnfinishedDefinition = { type: 'kanban', math: true }
