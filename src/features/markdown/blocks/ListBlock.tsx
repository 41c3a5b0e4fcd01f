// Bulleted, numbered and task lists.
import { type ComponentType, memo, use } from 'react'
import { View } from 'react-native'
import { useT } from '@/i18n'
import { structuralEqual } from '@/tarn/structuralEqual'
import { Icon } from '@/ui/icons/Icon'
import { AppText } from '@/ui/text/AppText'
import { unselectableStyle } from '@/ui/text/unselectableStyle'
import { space, tabularNums, themedStyles, useColors } from '@/ui/theme/theme'
import { MarkdownMuted, type WordFadeIn } from '../markdownContexts'
import type { MarkdownBlock, MarkdownList } from '../text/markdownTree'
import { wordIndexAfterBlock } from '../text/markdownWords'

interface ListBlockProps {
  list: MarkdownList
  fade: WordFadeIn | null
  Blocks: BlocksComponent
}

/**
 * Renders the content of a list item. Passed as a prop because list items can contain lists, which would make the
 * imports circular.
 */
type BlocksComponent = ComponentType<{
  blocks: readonly MarkdownBlock[]
  fade: WordFadeIn | null
  gap: number
}>

export function ListBlock({ list: { items, ordered, start, checked }, fade, Blocks }: ListBlockProps) {
  return (
    <View style={{ gap: space.sm }}>
      {items.map((item, i) => (
        <Item
          // biome-ignore lint/suspicious/noArrayIndexKey: items have no id
          key={i}
          blocks={item}
          marker={checked?.[i] ?? (ordered ? `${start + i}.` : '•')}
          fade={fade && item.some(block => wordIndexAfterBlock(block) > fade.from) ? fade : null}
          Blocks={Blocks}
        />
      ))}
    </View>
  )
}

interface ItemProps {
  blocks: readonly MarkdownBlock[]
  /**
   * What is shown before the item: a number or bullet as text, or a checkbox. For a checkbox, true means that the task
   * is done.
   */
  marker: string | boolean
  fade: WordFadeIn | null
  Blocks: BlocksComponent
}

const Item = memo(function Item({ blocks, marker, fade, Blocks }: ItemProps) {
  const styles = useStyles()
  return (
    <View style={styles.item}>
      {typeof marker === 'boolean' ? <TaskCheckbox checked={marker} /> : <ListMarker text={marker} />}
      <View style={styles.content}>
        <Blocks blocks={blocks} fade={fade} gap={space.md} />
      </View>
    </View>
  )
}, areItemPropsEqual)

function areItemPropsEqual(before: ItemProps, after: ItemProps): boolean {
  if (before.fade !== after.fade || before.marker !== after.marker) return false
  return structuralEqual(before.blocks, after.blocks)
}

function ListMarker({ text }: { text: string }) {
  const styles = useStyles()
  const muted = use(MarkdownMuted)
  return (
    <AppText
      variant="reply"
      tone={muted ? 'inkHint' : 'inkSecondary'}
      // Without `unselectableStyle`, the marker would be copied as a separate line.
      style={[styles.marker, unselectableStyle()]}
    >
      {text}
    </AppText>
  )
}

/** A read-only checkbox. Only the agent changes the state of a task. */
export function TaskCheckbox({ checked }: { checked: boolean }) {
  const styles = useStyles()
  const t = useT()
  const { paper } = useColors()
  return (
    <View
      testID={checked ? 'markdown-checkbox-checked' : 'markdown-checkbox-unchecked'}
      role="checkbox"
      aria-label={t('Done')}
      tabIndex={-1}
      aria-checked={checked}
      style={[styles.box, checked && styles.ticked]}
    >
      {checked && <Icon name="check" size={11} color={paper} />}
    </View>
  )
}

const useStyles = themedStyles(colors => ({
  item: { flexDirection: 'row', gap: space.md },
  content: { flex: 1 },
  marker: { ...tabularNums, minWidth: space.lg },
  box: {
    width: 16,
    height: 16,
    marginTop: 4,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 4,
    borderWidth: 1.5,
    borderColor: colors.inkHint,
  },
  ticked: { backgroundColor: colors.accent, borderColor: colors.accent },
}))
