import type { UnfinishedDefinition } from '../../contract/definition.ts'

export const architectureDiagram: UnfinishedDefinition = { type: 'architecture' }
