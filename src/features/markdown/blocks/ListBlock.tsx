// Bulleted, numbered and task lists.
import { type ReactNode, use } from 'react'
import { View } from 'react-native'
import { useT } from '@/i18n'
import { Icon } from '@/ui/icons/Icon'
import { AppText } from '@/ui/text/AppText'
import { space, tabularNums, themedStyles, useColors } from '@/ui/theme/theme'
import { MarkdownMuted } from '../contexts'
import type { MarkdownBlock, MarkdownList } from '../text/tree'

export interface ListBlockProps {
  list: MarkdownList
  /** Draws what an item holds. */
  draw: (item: readonly MarkdownBlock[]) => ReactNode
}

export function ListBlock({ list: { items, ordered, start, checked }, draw }: ListBlockProps) {
  const styles = useStyles()
  return (
    <View style={{ gap: space.sm }}>
      {items.map((item, i) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: an item has no other name than its place
        <View key={i} style={styles.item}>
          {typeof checked?.[i] === 'boolean' ? (
            <TaskCheckbox checked={checked[i]} />
          ) : (
            <Marker text={ordered ? `${start + i}.` : '•'} />
          )}
          <View style={styles.content}>{draw(item)}</View>
        </View>
      ))}
    </View>
  )
}

function Marker({ text }: { text: string }) {
  const styles = useStyles()
  const muted = use(MarkdownMuted)
  return (
    <AppText variant="reply" tone={muted ? 'inkHint' : 'inkSecondary'} style={styles.marker}>
      {text}
    </AppText>
  )
}

/** Shows a state; only the agent changes it. */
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
