import type { UnfinishedDefinition } from '../../contract/definition.ts'

export const agentflowDiagram: UnfinishedDefinition = { type: 'agentflow', keepComments: true }
