/*
 * Ties the packet type to its parser and its renderer; both get the config, because parsing
 * already splits fields by row length.
 */
import type { DiagramDefinition } from '../../contract/diagramDefinition.ts'
import type { PacketModel } from './packetDiagramModel.ts'
import { parsePacket } from './parsePacket.ts'
import { renderPacket } from './renderPacket.ts'

export const packetDiagram: DiagramDefinition<PacketModel> = {
  type: 'packet',
  parse: (text, config, title) => parsePacket(text, config, title),
  render: (model, config, options) => renderPacket(model, config, options),
}
