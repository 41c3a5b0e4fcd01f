/*
 * Connects parsing and rendering of architecture diagrams through a shared model; configuration
 * reaches only the rendering step, because parsing drops it and passes on just text and title.
 */
import type { DiagramDefinition } from '../../contract/diagramDefinition.ts'
import type { ArchitectureModel } from './model.ts'
import { parseArchitecture } from './parseArchitecture.ts'
import { renderArchitecture } from './renderArchitecture.ts'

export const architectureDiagram: DiagramDefinition<ArchitectureModel> = {
  type: 'architecture',
  parse: (text, _config, title) => parseArchitecture(text, title),
  render: (model, config, options) => renderArchitecture(model, config, options),
}
