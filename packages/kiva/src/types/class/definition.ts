import type { UnfinishedDefinition } from '../../contract/definition.ts'

export const classDiagram: UnfinishedDefinition = { type: 'class', math: true }
