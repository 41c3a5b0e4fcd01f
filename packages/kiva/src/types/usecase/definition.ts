import type { UnfinishedDefinition } from '../../contract/definition.ts'

export const usecaseDiagram: UnfinishedDefinition = { type: 'usecase', math: true }
