// The scrolling page of an item: what it is, what can be done with it, and its body. A long text is drawn in parts.
import { router } from 'expo-router'
import type { ReactNode } from 'react'
import { View } from 'react-native'
import { Markdown } from '@/features/markdown/Markdown'
import { useT } from '@/i18n'
import { RefreshControl } from '@/platform/refreshControl'
import { kindDisplayLabel, type SpaceItemKind } from '@/tarn/space/items'
import { PillButton } from '@/ui/forms/PillButton'
import { haptics } from '@/ui/haptics'
import { List } from '@/ui/lists/List'
import { ScrollView } from '@/ui/lists/ScrollView'
import { AppText } from '@/ui/text/AppText'
import { CENTERED_TEXT } from '@/ui/text/centered'
import { inMiddle, radii, sizes, space, tabularNums, themedStyles, useColors, widths } from '@/ui/theme/theme'
import { useMinute } from '@/ui/time/useMinute'
import { ageOf } from '../age'
import type { ItemContent } from '../itemContent'
import { PageDocumentSkeleton } from '../views/PageDocumentSkeleton'
import type { CurrentItem } from './currentItem'
import type { Embedding } from './headers'
import { textParts } from './textParts'

/**
 * The page keeps none of this in a state of its own: the caller decides what is shown and handles
 * what is pressed, apart from opening the item in the Space.
 */
interface DocumentPageProps {
  item: { kind: SpaceItemKind; title: string; updatedAt?: string; threadTitle?: string }
  source: CurrentItem['source']
  embedded?: Embedding
  content: ItemContent
  /** How many changes agents suggest. */
  drafts: number
  onDrafts: () => void
  /** Of a document; other items have a body. */
  text?: string
  /**
   * Body of an item without text. It is part of the list's header, below the pills.
   */
  children: ReactNode
  refreshing: boolean
  onRefresh: () => void
}

/**
 * Draws the text as rows of a list, one for each part from `textParts`, so that a long document
 * needn't be laid out at once. Everything else is in the header and scrolls along. Without `text`
 * there are no rows and no note, because the body is in `children`; with an empty `text`, the note
 * about an empty document appears.
 */
export function DocumentPage(props: DocumentPageProps) {
  const { text, children, refreshing, onRefresh } = props
  const t = useT()
  const { muted } = useColors()
  // Text of nothing but whitespace counts as empty: "\n" is trimmed to an empty string, which
  // gives no parts and so the note.
  const parts = text?.trim() ? textParts(text) : []
  // One part is drawn first and one more in each batch, and a window of 3 keeps about one screen
  // above and one below the visible one. Higher numbers would draw more of a long text at a time.
  return (
    <List
      data={parts}
      keyExtractor={(_, place) => String(place)}
      initialNumToRender={1}
      maxToRenderPerBatch={1}
      windowSize={3}
      showsVerticalScrollIndicator={false}
      style={{ flex: 1 }}
      contentContainerStyle={PAGE}
      ItemSeparatorComponent={Gap}
      refreshControl={
        <RefreshControl refreshing={refreshing} onRefresh={onRefresh} tintColor={muted} colors={[muted]} />
      }
      ListHeaderComponent={
        <View style={{ gap: space.xl, paddingBottom: space.xl }}>
          <Meta {...props.item} />
          <Pills {...props} />
          {children}
        </View>
      }
      ListEmptyComponent={
        text === undefined ? undefined : (
          <AppText tone="muted" style={[CENTERED_TEXT, { paddingVertical: space.xxxl }]}>
            {t('This document is empty.')}
          </AppText>
        )
      }
      renderItem={({ item }) => <Markdown text={item} />}
    />
  )
}

/**
 * Defined outside the page, so that it stays the same component. A function created in each render
 * would make React mount every gap again.
 */
const Gap = () => <View style={{ height: space.lg }} />

/**
 * A missing or empty time or thread title is left out. The thread title is limited to one line and
 * may shrink, so that a long one gives way to the badge and the time.
 */
function Meta({ kind, updatedAt, threadTitle }: DocumentPageProps['item']) {
  const t = useT()
  const styles = useStyles()
  const now = useMinute()
  return (
    <View style={styles.meta}>
      <View style={styles.badge}>
        <AppText variant="captionMedium" tone="inkSecondary">
          {t(kindDisplayLabel(kind))}
        </AppText>
      </View>
      {updatedAt && (
        <AppText variant="secondary" tone="muted" style={tabularNums}>
          {t('Updated {time}', { time: ageOf(updatedAt, now) })}
        </AppText>
      )}
      {threadTitle && (
        <AppText variant="secondary" tone="muted" numberOfLines={1} style={{ flexShrink: 1 }}>
          {`· ${threadTitle}`}
        </AppText>
      )}
    </View>
  )
}

/**
 * The row of buttons and notes above the body. Saving and opening in the Space are offered only
 * while the item is embedded. The row returns null instead of an empty view, which would still add
 * a gap to the header.
 */
function Pills({ item, source, embedded, content, drafts, onDrafts }: DocumentPageProps) {
  const t = useT()
  if (!embedded && drafts === 0) return null
  // Closes the embedding before it opens the item's own screen. The source is passed on only if it
  // isn't 'page': an output gets `sourceType: 'output'`, a page gets no such parameter.
  const openInSpace = (pageId: string) => {
    haptics.selection()
    embedded?.onClose()
    const { kind, title } = item
    const from = source === 'page' ? {} : { sourceType: source }
    router.push({ pathname: '/space/[pageId]', params: { pageId, kind, title, ...from } })
  }
  // Taken from the loaded content, where a page goes before an output. Until one of them is known
  // there is no id, and the button that needs it isn't shown.
  const id = content.page?.page.id ?? content.output?.id
  // Saving needs the complete text, so it isn't offered if the content is cut. The text is
  // compared with undefined, because an empty text can be saved, too.
  return (
    <View style={{ flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: space.md }}>
      {embedded && content.text !== undefined && !content.isCut && (
        <PillButton
          tall
          look="strong"
          icon="layers"
          label={embedded.saving ? t('Saving…') : t('Save to Space')}
          busy={embedded.saving}
          onPress={() => embedded.onSave(content)}
        />
      )}
      {content.isCut && (
        <AppText variant="secondary" tone="muted">
          {t('The rest of this file is too long to show here.')}
        </AppText>
      )}
      {embedded && source !== 'library' && id && (
        <PillButton tall icon="explorer" label={t('Open in Space')} onPress={() => openInSpace(id)} />
      )}
      {drafts > 0 && (
        <PillButton
          tall
          look="link"
          icon="sparkle"
          label={t('{n} AI draft edit|{n} AI draft edits', { n: drafts })}
          onPress={onDrafts}
        />
      )}
    </View>
  )
}

/**
 * Stands in for the page while its content is loading. It shares `PAGE` with the real page, so
 * that both have the same column and padding.
 */
export function Waiting() {
  return (
    <ScrollView contentContainerStyle={PAGE}>
      <PageDocumentSkeleton />
    </ScrollView>
  )
}

/**
 * The components above may use this and `useStyles` before their definition, because they read
 * them only when they render, after the module has been evaluated.
 */
const PAGE = { ...inMiddle(widths.chat), padding: sizes.screenPadding, paddingBottom: space.xxxl }

const useStyles = themedStyles(colors => ({
  meta: { flexDirection: 'row', alignItems: 'center', gap: space.md },
  badge: {
    paddingHorizontal: space.md,
    paddingVertical: space.xxs,
    borderRadius: radii.pill,
    backgroundColor: colors.fillSecondary,
  },
}))
