// The actions of a menu, and the selection of those that fit in a small popover.
import type { IconName } from '@/ui/icons/Icon'

export interface ChoiceItem {
  label: string
  icon?: IconName
  destructive?: boolean
  selected?: boolean
  disabled?: boolean
  /** Called after the menu has been asked to close. */
  onPress: () => void
}

export type ChoiceSection = readonly ChoiceItem[]

/** Technical actions that are never shown in menus. */
export const HIDDEN_MENU_LABELS = new Set(['copy chat id', '复制对话 id', 'watch browser', '查看浏览器画面'])
/** Actions with these icons are important. They stay in a popover that has too many actions. */
export const KEY_MENU_ICONS = new Set<IconName>([
  'edit',
  'share',
  'search',
  'metrics',
  'note',
  'archive',
  'trash',
])
/** Maximum number of actions in a popover without "More". */
export const POPOVER_MENU_ITEM_LIMIT = 8
/** Maximum number of actions above "More". */
export const POPOVER_MENU_KEEP = 7

const withoutEmpty = (sections: readonly ChoiceSection[]) => sections.filter(section => section.length > 0)

/** Removes the technical actions, and sections that are empty without them. */
export function stripJargonSections(sectionsWithTechnicalItems: readonly ChoiceSection[]): ChoiceSection[] {
  return withoutEmpty(
    sectionsWithTechnicalItems.map(section =>
      section.filter(({ label }) => !HIDDEN_MENU_LABELS.has(label.trim().toLowerCase())),
    ),
  )
}

interface PrimaryAndOverflowSections {
  primary: ChoiceSection[]
  /** The actions behind "More". */
  overflow: ChoiceSection | null
}

/** If there are too many actions for a popover, only destructive and other important ones stay in it. */
export function compactPopoverSections(allSections: readonly ChoiceSection[]): PrimaryAndOverflowSections {
  const visible = stripJargonSections(allSections)
  if (visible.flat().length <= POPOVER_MENU_ITEM_LIMIT) return { primary: visible, overflow: null }

  const overflow: ChoiceItem[] = []
  let primaryCount = 0
  const keepOrMoveToOverflow = (item: ChoiceItem) => {
    const isKey = item.destructive || (item.icon !== undefined && KEY_MENU_ICONS.has(item.icon))
    if (isKey && primaryCount < POPOVER_MENU_KEEP) {
      primaryCount++
      return true
    }
    overflow.push(item)
    return false
  }
  const primary = withoutEmpty(visible.map(section => section.filter(keepOrMoveToOverflow)))
  if (primary.length === 0) primary.push(overflow.splice(0, POPOVER_MENU_KEEP))
  return { primary, overflow: overflow.length > 0 ? overflow : null }
}
