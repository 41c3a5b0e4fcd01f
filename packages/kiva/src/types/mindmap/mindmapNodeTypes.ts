// The types of nodes in mind maps. The brackets around the text of a node determine its type, and the type determines
// its shape.

export const DEFAULT = 0
export const ROUNDED_RECT = 1
export const RECT = 2
export const CIRCLE = 3
export const CLOUD = 4
export const BANG = 5
export const HEXAGON = 6

export type MindmapNodeType = 0 | 1 | 2 | 3 | 4 | 5 | 6

export function mindmapNodeType(openingBracket: string, closingBracket: string): MindmapNodeType {
  switch (openingBracket) {
    case '[':
      return RECT
    case '(':
      return closingBracket === ')' ? ROUNDED_RECT : CLOUD
    case '((':
      return CIRCLE
    case ')':
      return CLOUD
    case '))':
      return BANG
    case '{{':
      return HEXAGON
    default:
      return DEFAULT
  }
}
