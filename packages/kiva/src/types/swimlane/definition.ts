import type { UnfinishedDefinition } from '../../contract/definition.ts'

export const swimlaneDiagram: UnfinishedDefinition = { type: 'swimlane', math: true }
