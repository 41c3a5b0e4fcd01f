import type { UnfinishedDefinition } from '../../contract/definition.ts'

export const eventmodelingDiagram: UnfinishedDefinition = { type: 'eventmodeling', keepComments: true }
