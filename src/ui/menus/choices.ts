// The actions of a menu, and which of them a small popover keeps.
import type { IconName } from '@/ui/icons/Icon'

export interface ChoiceItem {
  label: string
  icon?: IconName
  destructive?: boolean
  selected?: boolean
  disabled?: boolean
  /** Runs after the menu has been told to close. */
  onPress: () => void
}

export type ChoiceSection = readonly ChoiceItem[]

/** Technical actions that no menu shows. */
export const HIDDEN_MENU_LABELS = new Set(['copy chat id', '复制对话 id', 'watch browser', '查看浏览器画面'])
/**
 * An action with one of these icons counts as a key action, even if it isn't destructive.
 */
export const KEY_MENU_ICONS = new Set<IconName>([
  'edit',
  'share',
  'search',
  'metrics',
  'note',
  'archive',
  'trash',
])
/**
 * One more than `POPOVER_MENU_KEEP`, so that seven kept actions and the "More" row take no more
 * rows than the longest menu without "More".
 */
export const POPOVER_MENU_ITEM_LIMIT = 8
export const POPOVER_MENU_KEEP = 7

const withoutEmpty = (sections: readonly ChoiceSection[]) => sections.filter(section => section.length > 0)

/**
 * Labels are compared without outer spaces and in lower case, so ' Copy chat ID ' is removed too.
 * Entries of `HIDDEN_MENU_LABELS` must therefore be in lower case themselves.
 */
export function stripJargonSections(sections: readonly ChoiceSection[]): ChoiceSection[] {
  return withoutEmpty(
    sections.map(section =>
      section.filter(({ label }) => !HIDDEN_MENU_LABELS.has(label.trim().toLowerCase())),
    ),
  )
}

interface CompactSections {
  primary: ChoiceSection[]
  /** What hides behind "More". */
  overflow: ChoiceSection | null
}

export function compactPopoverSections(sections: readonly ChoiceSection[]): CompactSections {
  const visible = stripJargonSections(sections)
  if (visible.flat().length <= POPOVER_MENU_ITEM_LIMIT) return { primary: visible, overflow: null }

  const overflow: ChoiceItem[] = []
  let kept = 0
  // Has side effects: it counts across all sections and collects what it rejects. It must run
  // exactly once per action and in menu order, or `overflow` would contain duplicates or be out of
  // order.
  const keeps = (item: ChoiceItem) => {
    const isKey = item.destructive || (item.icon !== undefined && KEY_MENU_ICONS.has(item.icon))
    if (isKey && kept < POPOVER_MENU_KEEP) {
      kept++
      return true
    }
    overflow.push(item)
    return false
  }
  const primary = withoutEmpty(visible.map(section => section.filter(keeps)))
  // Without any key action, `overflow` holds everything at this point. `splice` takes the first
  // seven out of it, so no action appears twice: nine plain actions become seven and two. They
  // form a single section, whatever sections they came from.
  if (primary.length === 0) primary.push(overflow.splice(0, POPOVER_MENU_KEEP))
  return { primary, overflow: overflow.length > 0 ? overflow : null }
}
