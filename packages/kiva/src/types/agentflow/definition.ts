/*
 * Connects the parser and the renderer of agent flows to the common diagram contract, so that the
 * model the first returns is what the second draws.
 */
import type { DiagramDefinition } from '../../contract/diagramDefinition.ts'
import type { AgentflowModel } from './model.ts'
import { parseAgentflow } from './parseAgentflow.ts'
import { renderAgentflow } from './renderAgentflow.ts'

export const agentflowDiagram: DiagramDefinition<AgentflowModel> = {
  type: 'agentflow',
  keepComments: true,
  parse: (text, config, title, lineOffset, limits) => parseAgentflow(text, config, title, lineOffset, limits),
  render: (model, config, options) => renderAgentflow(model, config, options),
}
