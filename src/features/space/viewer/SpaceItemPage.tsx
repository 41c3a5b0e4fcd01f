// Scrollable page of an item with its metadata, actions and content. Used for all kinds of items except slides and
// sheets. A long text is rendered in parts.
import { router } from 'expo-router'
import type { ReactNode } from 'react'
import { View } from 'react-native'
import { Markdown } from '@/features/markdown/Markdown'
import { useT } from '@/i18n'
import { RefreshControl } from '@/platform/refreshControl'
import { kindDisplayLabel, type SpaceItemKind } from '@/tarn/space/spaceItems'
import { PillButton } from '@/ui/forms/PillButton'
import { haptics } from '@/ui/haptics'
import { List } from '@/ui/lists/List'
import { ScrollView } from '@/ui/lists/ScrollView'
import { AppText } from '@/ui/text/AppText'
import { CENTERED_TEXT } from '@/ui/text/centeredTextStyles'
import {
  centeredColumnStyle,
  maxContentWidths,
  radii,
  sizes,
  space,
  tabularNums,
  themedStyles,
  useColors,
} from '@/ui/theme/theme'
import { useComputerTime } from '@/ui/time/useComputerTime'
import { formatRelativeDate } from '../formatRelativeDate'
import type { SpaceItemContent } from '../itemContent'
import { PageDocumentSkeleton } from '../views/PageDocumentSkeleton'
import type { SpaceItemSheetProps } from './spaceItemHeaders'
import type { SpaceViewerItem } from './spaceViewerItem'
import { splitMarkdownBetweenParagraphs } from './splitMarkdownBetweenParagraphs'

/**
 * Besides the data to show, this holds what decides between the two layouts: a document comes in
 * `text` and is split into list rows, other kinds come as `children` and sit in the list's header.
 */
interface SpaceItemPageProps {
  /**
   * ItemMetadata leaves the title out. It is needed by ItemActionPills, which passes it on as a
   * route parameter.
   */
  item: { kind: SpaceItemKind; title: string; updatedAt?: string; threadTitle?: string }
  /**
   * Decides about the "Open in Space" button: items from the library don't get it, and for a page
   * the route gets no `sourceType`.
   */
  source: SpaceViewerItem['source']
  /**
   * Absent when the item has its own screen. The buttons for saving and for opening in Space
   * depend on it.
   */
  embedded?: SpaceItemSheetProps
  content: SpaceItemContent
  /** Number of changes that agents suggest. */
  draftCount: number
  onOpenDrafts: () => void
  /** Markdown of a document. Items of other kinds have `children` instead. */
  text?: string
  children: ReactNode
  refreshing: boolean
  onRefresh: () => void
}

/**
 * Metadata, buttons and `children` are in the header of the list, so they scroll with the text.
 * The rows are the parts of the text, keyed by position, so a changed text reuses the rows at the
 * same positions. With `text` undefined the list has no rows and no notice, which leaves just the
 * header.
 */
export function SpaceItemPage(props: SpaceItemPageProps) {
  const { text, children, refreshing, onRefresh } = props
  const t = useT()
  const { muted } = useColors()
  // A text of nothing but white space gives no parts, just like a missing one. The difference
  // shows in ListEmptyComponent: for '  ' the notice about an empty document appears, for
  // undefined it doesn't.
  const parts = text?.trim() ? splitMarkdownBetweenParagraphs(text) : []
  return (
    <List
      data={parts}
      keyExtractor={(_, index) => String(index)}
      initialNumToRender={1}
      maxToRenderPerBatch={1}
      windowSize={3}
      showsVerticalScrollIndicator={false}
      style={{ flex: 1 }}
      contentContainerStyle={PAGE_STYLE}
      ItemSeparatorComponent={PartSeparator}
      refreshControl={
        <RefreshControl refreshing={refreshing} onRefresh={onRefresh} tintColor={muted} colors={[muted]} />
      }
      ListHeaderComponent={
        <View style={{ gap: space.xl, paddingBottom: space.xl }}>
          <ItemMetadata {...props.item} />
          <ItemActionPills {...props} />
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
 * Defined outside the page component, so that its identity stays the same between renders. A
 * component created during rendering would be mounted anew each time.
 */
const PartSeparator = () => <View style={{ height: space.lg }} />

/**
 * The relative date is computed from the computer's time. The badge is present for all kinds,
 * while date and chat title are left out if missing or empty. The chat title is the part that
 * shrinks when the row gets too narrow.
 */
function ItemMetadata({ kind, updatedAt, threadTitle }: SpaceItemPageProps['item']) {
  const t = useT()
  const styles = useStyles()
  const now = useComputerTime()
  return (
    <View style={styles.meta}>
      <View style={styles.badge}>
        <AppText variant="captionMedium" tone="inkSecondary">
          {t(kindDisplayLabel(kind))}
        </AppText>
      </View>
      {updatedAt && (
        <AppText variant="secondary" tone="muted" style={tabularNums}>
          {t('Updated {time}', { time: formatRelativeDate(updatedAt, now) })}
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
 * Builds the row of buttons. Saving needs a text that is complete: a truncated one would be stored
 * without its end, so the button is left out and a note explains that the rest is too long. The
 * drafts button doesn't depend on the sheet and appears from one draft on.
 */
function ItemActionPills({ item, source, embedded, content, draftCount, onOpenDrafts }: SpaceItemPageProps) {
  const t = useT()
  // Outside a sheet, the drafts button is the reason for this row. Without drafts, returning null
  // also avoids an empty row that would take up a gap in the header.
  if (!embedded && draftCount === 0) return null
  // Closes the sheet before pushing the route, so that the new screen isn't opened beneath it.
  // Kind and title go along, so the screen can show them before the content has loaded.
  const openInSpace = (pageId: string) => {
    haptics.selection()
    embedded?.onClose()
    const { kind, title } = item
    // The parameter is left out for a page. For example, an item with the source 'output' adds
    // `sourceType: 'output'`, while one with the source 'page' adds nothing.
    const from = source === 'page' ? {} : { sourceType: source }
    router.push({ pathname: '/space/[pageId]', params: { pageId, kind, title, ...from } })
  }
  // If the content has both a page and an output, the page wins. If it has neither, the id is
  // undefined and the button to open it isn't rendered.
  const id = content.page?.page.id ?? content.output?.id
  return (
    <View style={{ flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: space.md }}>
      {embedded && content.text !== undefined && !content.isTruncated && (
        <PillButton
          tall
          variant="strong"
          icon="layers"
          label={embedded.saving ? t('Saving…') : t('Save to Space')}
          busy={embedded.saving}
          onPress={() => embedded.onSave(content)}
        />
      )}
      {content.isTruncated && (
        <AppText variant="secondary" tone="muted">
          {t('The rest of this file is too long to show here.')}
        </AppText>
      )}
      {embedded && source !== 'library' && id && (
        <PillButton tall icon="explorer" label={t('Open in Space')} onPress={() => openInSpace(id)} />
      )}
      {draftCount > 0 && (
        <PillButton
          tall
          variant="link"
          icon="sparkle"
          label={t('{n} AI draft edit|{n} AI draft edits', { n: draftCount })}
          onPress={onOpenDrafts}
        />
      )}
    </View>
  )
}

/**
 * Uses the same container style as the loaded page, so that the column keeps its width and padding
 * when the content replaces the skeleton.
 */
export function SpaceItemPagePlaceholder() {
  return (
    <ScrollView contentContainerStyle={PAGE_STYLE}>
      <PageDocumentSkeleton />
    </ScrollView>
  )
}

/**
 * Shared by the page and its placeholder, so a change here affects both. The larger space at the
 * bottom takes precedence over the general padding for that edge.
 */
const PAGE_STYLE = {
  ...centeredColumnStyle(maxContentWidths.chat),
  padding: sizes.screenPadding,
  paddingBottom: space.xxxl,
}

const useStyles = themedStyles(colors => ({
  meta: { flexDirection: 'row', alignItems: 'center', gap: space.md },
  badge: {
    paddingHorizontal: space.md,
    paddingVertical: space.xxs,
    borderRadius: radii.pill,
    backgroundColor: colors.fillSecondary,
  },
}))
