// The elements, boundaries and relations of a C4 diagram. A field that no statement has set is undefined, which is
// different from an empty text.

/** An attribute written as `$key="value"`. It sets the field with the name of its key, whatever its position. */
export interface C4NamedAttribute {
  key: string
  value: string
}

export type C4Attribute = string | C4NamedAttribute

/** The fields of elements and boundaries that a `C4NamedAttribute` can set. */
interface C4ElementAttributes {
  label: string
  type?: string
  descr?: string
  techn?: string
  sprite?: string
  tags?: string
  link?: string
  bgColor?: string
  fontColor?: string
  borderColor?: string
  shadowing?: string
  shape?: string
  legendText?: string
  legendSprite?: string
}

interface AliasedRecord {
  /** Empty if the statement has a named attribute at this position. */
  alias: string
  /** The named attributes at the positions of the alias and the label. */
  aliasAttr?: C4NamedAttribute
  labelAttr?: C4NamedAttribute
  /** Named attributes with unknown keys. */
  extra?: Map<string, string>
}

/** A person, system, container or component. */
export interface C4Shape extends AliasedRecord, C4ElementAttributes {
  /** Such as "external_system_db". */
  kind: string
  parent: C4Boundary
}

export interface C4Boundary extends AliasedRecord, C4ElementAttributes {
  /** Undefined only for the root, which contains the complete diagram. */
  parent?: C4Boundary
  /** Only for deployment nodes: "node", "nodeL" or "nodeR". */
  nodeType?: string
}

export interface C4Rel {
  /** Such as "birel". */
  type: string
  /** Aliases of both ends. Empty if the statement has a named attribute at this position. */
  from: string
  to: string
  fromAttr?: C4NamedAttribute
  toAttr?: C4NamedAttribute
  label: string
  labelAttr?: C4NamedAttribute
  techn?: string
  descr?: string
  sprite?: string
  tags?: string
  link?: string
  textColor?: string
  lineColor?: string
  /** NaN if the text wasn't a number. */
  offsetX?: number
  offsetY?: number
  extra?: Map<string, string>
}

export const elementAttributeNames = [
  'label',
  'type',
  'descr',
  'techn',
  'sprite',
  'tags',
  'link',
  'bgColor',
  'fontColor',
  'borderColor',
  'shadowing',
  'shape',
  'legendText',
  'legendSprite',
] as const satisfies readonly (keyof C4ElementAttributes)[]

export const relationAttributeNames = [
  'label',
  'descr',
  'techn',
  'sprite',
  'tags',
  'link',
  'textColor',
  'lineColor',
] as const satisfies readonly (keyof C4Rel)[]

export type C4ElementAttributeName = (typeof elementAttributeNames)[number]
export type C4RelationAttributeName = (typeof relationAttributeNames)[number]
