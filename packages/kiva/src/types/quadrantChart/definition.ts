import type { UnfinishedDefinition } from '../../contract/definition.ts'

export const quadrantChart: UnfinishedDefinition = { type: 'quadrantChart' }
