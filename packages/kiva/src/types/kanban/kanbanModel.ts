// The model of a kanban board: columns and their cards.
import { KivaError, type KivaErrorCode } from '../../contract/diagramError.ts'
import { configValueToText, isPlainObject, readConfigValue } from '../../reading/config.ts'
import { parseYaml } from '../../reading/yaml.ts'
import { mindmapNodeType } from '../mindmap/mindmapNodeTypes.ts'
import type { IndentedTreeModel, NodeIconAndCssClass } from '../mindmap/parseIndentedTree.ts'

/** A card, or the heading of a column. */
export interface KanbanItem {
  id: string
  /** Indentation in the text. */
  level: number
  label: string
  icon?: string
  assigned?: string
  ticket?: string
  priority?: string
  cssClasses?: string
}

export interface KanbanColumnWithItems extends KanbanItem {
  items: KanbanItem[]
}

const DETAIL_KEYS = ['label', 'icon', 'assigned', 'ticket', 'priority'] as const

export class KanbanModel implements IndentedTreeModel {
  readonly type = 'kanban'
  title?: string
  /** Indentation of the columns. Everything with a different indentation is a card. */
  sectionLevel = 0
  sections: KanbanColumnWithItems[] = []
  last?: KanbanItem
  /** A card that is indented less than the columns. Any item after it causes an error. */
  misplaced?: KanbanItem
  readonly getType = mindmapNodeType

  constructor(title?: string) {
    if (title !== undefined) this.title = title
  }

  addNode(level: number, id: string, label: string, _type: unknown, metadata?: string): void {
    const item: KanbanItem = { id, level, label }
    if (metadata !== undefined) addDetails(item, metadata)
    if (this.misplaced) {
      const found = `found section ("${this.misplaced.label}")`
      throw kanbanError(`Items without section detected, ${found}`, 'semantic')
    }
    const column = this.sections.at(-1)
    if (!column) this.sectionLevel = level
    if (!column || level === this.sectionLevel) {
      const section = { ...item, items: [] }
      this.sections.push(section)
      this.last = section
      return
    }
    column.items.push(item)
    this.last = item
    if (level < this.sectionLevel) this.misplaced = item
  }

  decorateNode({ icon, class: cssClasses }: NodeIconAndCssClass): void {
    if (this.last && icon) this.last.icon = icon
    if (this.last && cssClasses) this.last.cssClasses = cssClasses
  }
}

function kanbanError(message: string, code: KivaErrorCode): KivaError {
  return new KivaError(message, code, { type: 'kanban' })
}

function addDetails(item: KanbanItem, data: string): void {
  const details = parseDetails(item.id, data)
  if (!isPlainObject(details)) return
  // All cards look the same, but an invalid shape is still an error.
  const shape = configValueToText(readConfigValue(details, 'shape') || '')
  if (shape !== shape.toLowerCase() || shape.includes('_'))
    throw kanbanError(`No such shape: ${shape}. Shape names should be lowercase.`, 'semantic')
  for (const key of DETAIL_KEYS) {
    const value = readConfigValue(details, key)
    if (value) item[key] = configValueToText(isPlainObject(value) ? Object.values(value) : value)
  }
}

function parseDetails(id: string, data: string): unknown {
  try {
    return parseYaml(data.includes('\n') ? `${data}\n` : `{\n${data}\n}`)
  } catch (error) {
    const reason = error instanceof Error ? error.message : ''
    throw kanbanError(`Metadata of "${id}" is not valid YAML. ${reason}`, 'syntax')
  }
}
