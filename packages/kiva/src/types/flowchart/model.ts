// A flowchart, or a swimlane diagram, as its text describes it.
import { emptyRecord, isPlainObject, textOf } from '../../reading/config.ts'
import { normalizeLabelType } from '../../reading/labelType.ts'
import { parseYaml } from '../../reading/yaml.ts'
import { isShapeName } from '../../shapes/names.ts'
import { FlowModel, type FlowNode, type LabelText } from './flowModel.ts'

/**
 * Stores what the text says about vertices, and routes data blocks to whatever their id names.
 * `addVertex` parses the block with `readMetadata`, then looks for a subgraph, an edge and a
 * vertex, in this order. Subgraphs keep the block as a record, edges take three keys from it, and
 * vertices get it through `applyMetadata`, which rejects unknown shapes. Repeated calls for one id
 * refine the same entry, so the order of statements decides which value stands.
 */
const hasText = (value: unknown): value is string => typeof value === 'string' && value.trim() !== ''

export class FlowchartModel extends FlowModel {
  readonly type = 'flowchart'

  addVertex(
    id: string,
    label?: LabelText,
    shape?: string,
    styles: readonly string[] = [],
    data?: string,
  ): void {
    if (!id.trim()) return
    const metadata = data === undefined ? undefined : this.readMetadata(id, data)
    const group = this.subgraph(id)
    // A subgraph id without data falls through to the steps below, and is handled like any other
    // id there.
    if (group && metadata) {
      group.metadata = Object.assign(group.metadata ?? emptyRecord(), metadata)
      return
    }
    const edge = this.edge(id)
    // A label, shape or styles passed with the id of an edge are dropped, since only the data
    // applies to it.
    if (edge) {
      if (metadata?.animate !== undefined) edge.animate = metadata.animate
      if (metadata?.animation !== undefined) edge.animation = metadata.animation
      if (metadata?.curve !== undefined) edge.interpolate = textOf(metadata.curve)
      return
    }
    const node = this.vertex(id, label)
    if (shape) node.type = shape
    // Styles accumulate over calls in the order they arrive, whereas a later shape replaces the
    // earlier one.
    node.styles.push(...styles)
    if (metadata) this.applyMetadata(node, metadata)
  }

  addStyles(id: string, styles: readonly string[]): void {
    this.addVertex(id, undefined, undefined, styles)
  }

  private readMetadata(id: string, data: string): Record<string, unknown> | undefined {
    try {
      const value = parseYaml(data.includes('\n') ? `${data}\n` : `{\n${data}\n}`)
      // Valid YAML that isn't a mapping, such as a list, counts as no data and raises no error.
      return isPlainObject(value) ? value : undefined
    } catch (error) {
      const reason = error instanceof Error ? error.message : textOf(error)
      throw this.error(`Metadata of "${id}" is not valid YAML. ${reason}`, 'syntax')
    }
  }

  private applyMetadata(node: FlowNode, metadata: Record<string, unknown>): void {
    const { shape, label, icon, img, w, h } = metadata
    if (shape) {
      const name = textOf(shape)
      // Without this earlier test, `Circle` would be reported as unknown, with no hint that case
      // matters.
      if (name !== name.toLowerCase() || name.includes('_'))
        throw this.error(`No such shape: ${name}. Shape names should be lowercase.`)
      if (!isShapeName(name)) throw this.error(`No such shape: ${name}.`)
      node.type = name
    }
    if (label) {
      node.text = textOf(label)
      // `labelType` is read only together with a label. On its own it changes nothing.
      node.labelType = normalizeLabelType(metadata.labelType)
    }
    if (icon) node.icon = textOf(icon)
    for (const field of ['form', 'pos', 'constraint'] as const)
      if (metadata[field]) node[field] = textOf(metadata[field])
    if (img) node.img = textOf(img)
    // A picture speaks for itself, unless it was given words.
    if ((icon || img) && !hasText(label) && node.text === node.id) node.text = ''
    if (w) node.assetWidth = Number(textOf(w))
    if (h) node.assetHeight = Number(textOf(h))
  }
}
