// The model of a flowchart or swimlane diagram.
import { configValueToText, createRecordWithoutPrototype, isPlainObject } from '../../reading/config.ts'
import { normalizeLabelType } from '../../reading/labelType.ts'
import { parseYaml } from '../../reading/yaml.ts'
import { isShapeName } from '../../shapes/shapeNames.ts'
import { FlowModel, type FlowNode, type LabelText } from './flowDiagramModel.ts'

/**
 * Builds up the vertices of a flowchart from statements, style lists and YAML data blocks.
 * `addVertex` is the entry for all of them, and `addStyles` passes through it with nothing but
 * styles. A data block is parsed before the id is looked up, so malformed YAML throws whatever the
 * id stands for. The id is then tried as a subgraph, as an edge and finally as a vertex, and only
 * a vertex has its data checked and spread over fields by `applyMetadata`.
 */
const hasText = (value: unknown): value is string => typeof value === 'string' && value.trim() !== ''

export class FlowchartModel extends FlowModel {
  readonly type = 'flowchart'

  /** Adds or updates a vertex. If the id belongs to a subgraph or an edge, `data` applies to that instead. */
  addVertex(
    id: string,
    label?: LabelText,
    shape?: string,
    styles: readonly string[] = [],
    data?: string,
  ): void {
    if (!id.trim()) return
    const metadata = data === undefined ? undefined : this.parseMetadata(id, data)
    const group = this.subgraph(id)
    if (group && metadata) {
      // Blocks for one subgraph add up: a later block replaces the keys it repeats and leaves the
      // others in place.
      group.metadata = Object.assign(group.metadata ?? createRecordWithoutPrototype(), metadata)
      return
    }
    const edge = this.edge(id)
    if (edge) {
      // Compared with undefined rather than tested for truth, so that `animate: false` is stored
      // too.
      if (metadata?.animate !== undefined) edge.animate = metadata.animate
      if (metadata?.animation !== undefined) edge.animation = metadata.animation
      if (metadata?.curve !== undefined) edge.interpolate = configValueToText(metadata.curve)
      return
    }
    const node = this.findOrCreateVertex(id, label)
    if (shape) node.type = shape
    node.styles.push(...styles)
    if (metadata) this.applyMetadata(node, metadata)
  }

  addStyles(id: string, styles: readonly string[]): void {
    this.addVertex(id, undefined, undefined, styles)
  }

  private parseMetadata(id: string, yaml: string): Record<string, unknown> | undefined {
    try {
      // A single line such as `shape: circle, label: Hi` gets braces and is read as a YAML flow
      // mapping. Data with a line break is read as a block mapping, as it stands.
      const value = parseYaml(yaml.includes('\n') ? `${yaml}\n` : `{\n${yaml}\n}`)
      return isPlainObject(value) ? value : undefined
    } catch (error) {
      const reason = error instanceof Error ? error.message : configValueToText(error)
      throw this.createFlowError(`Metadata of "${id}" is not valid YAML. ${reason}`, 'syntax')
    }
  }

  private applyMetadata(node: FlowNode, metadata: Record<string, unknown>): void {
    const { shape, label, icon, img, w, h } = metadata
    if (shape) {
      const name = configValueToText(shape)
      // Tested before the lookup, so that `Circle` or `my_shape` gets the hint about lowercase
      // instead of the plain message.
      if (name !== name.toLowerCase() || name.includes('_'))
        throw this.createFlowError(`No such shape: ${name}. Shape names should be lowercase.`)
      if (!isShapeName(name)) throw this.createFlowError(`No such shape: ${name}.`)
      node.type = name
    }
    if (label) {
      node.text = configValueToText(label)
      node.labelType = normalizeLabelType(metadata.labelType)
    }
    if (icon) node.icon = configValueToText(icon)
    for (const field of ['form', 'pos', 'constraint'] as const)
      if (metadata[field]) node[field] = configValueToText(metadata[field])
    if (img) node.img = configValueToText(img)
    // The text of a node is its id by default. A picture needs no text, unless the user set a label.
    if ((icon || img) && !hasText(label) && node.text === node.id) node.text = ''
    // Missing and zero sizes leave the field as it was. Text that is no number is stored as NaN.
    if (w) node.assetWidth = Number(configValueToText(w))
    if (h) node.assetHeight = Number(configValueToText(h))
  }
}
