// What a C4 diagram is made of. A field that no statement set is absent, which differs from an empty text.

/** Written as `$key="value"`. It sets the field that it names, wherever it stands. */
export interface C4NamedAttribute {
  key: string
  value: string
}

export type C4Attribute = string | C4NamedAttribute

/** The fields that a pair may set on elements and boundaries. */
interface ElementAttributes {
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
  /** Empty when a pair stood in its place. */
  alias: string
  /** The pairs that stood in the places of the alias and the label. */
  aliasAttr?: C4NamedAttribute
  labelAttr?: C4NamedAttribute
  /** Pairs with other keys. */
  extra?: Map<string, string>
}

/** A person, system, container or component. */
export interface C4Shape extends AliasedRecord, ElementAttributes {
  /** Such as "external_system_db". */
  kind: string
  parent: C4Boundary
}

export interface C4Boundary extends AliasedRecord, ElementAttributes {
  /** Absent only for the root, which holds the whole diagram. */
  parent?: C4Boundary
  /** Only for deployment nodes: "node", "nodeL" or "nodeR". */
  nodeType?: string
}

export interface C4Rel {
  /** Such as "birel". */
  type: string
  /** Aliases, empty when a pair stood in their place. */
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
  /** NaN when the text was no number. */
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
] as const satisfies readonly (keyof ElementAttributes)[]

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

export type ElementAttributeName = (typeof elementAttributeNames)[number]
export type RelationAttributeName = (typeof relationAttributeNames)[number]
