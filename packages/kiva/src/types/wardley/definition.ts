import type { UnfinishedDefinition } from '../../contract/definition.ts'

export const wardleyDiagram: UnfinishedDefinition = { type: 'wardley', section: 'wardley-beta' }
