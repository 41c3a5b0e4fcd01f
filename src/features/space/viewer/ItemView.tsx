// The viewer of one item. Whoever shows another item makes another one of these, so that no late answer, no sheet and
// no half-written note ever reaches an item that it doesn't belong to.
import { useMemo, useState } from 'react'
import { View } from 'react-native'
import { Missing } from '@/features/connection/Missing'
import { NewerPill } from '@/features/connection/NewerPill'
import { useConnected } from '@/features/connection/useConnection'
import { PlacedText } from '@/features/files/PlacedText'
import { useOpenInSystem } from '@/features/files/previews/useOpenInSystem'
import { placeOfText } from '@/features/files/textPlace'
import { OpenedAnew } from '@/features/media/OpenedAnew'
import { useT } from '@/i18n'
import { type DesignBoard, parseBoardSummary, parseDesignSummary } from '@/tarn/space/contentSummaries'
import { kindDisplayLabel } from '@/tarn/space/items'
import { buildSandboxedAppHtml } from '@/tarn/space/sandboxedHtml'
import { firstFilledSheet } from '@/tarn/space/sheets/workbook'
import { ifRead } from '@/tarn/unread'
import { haptics } from '@/ui/haptics'
import { KeyboardAvoid } from '@/ui/keyboard/KeyboardAvoid'
import { ChoiceSheet } from '@/ui/menus/ChoiceSheet'
import type { ChoiceItem } from '@/ui/menus/choices'
import { SettingsNote } from '@/ui/settings/SettingsKit'
import { space } from '@/ui/theme/theme'
import type { ItemContent } from '../itemContent'
import { CommentsAndAnnotationsSheet } from '../review/CommentsAndAnnotationsSheet'
import { DraftsReviewSheet } from '../review/DraftsReviewSheet'
import { VersionHistorySheet } from '../review/VersionHistorySheet'
import { SandboxedHtmlPreview } from '../SandboxedHtmlPreview'
import { SheetTableView } from '../views/SheetTableView'
import { SlidesDeckView } from '../views/SlidesDeckView'
import {
  AppItemContent,
  BoardItemContent,
  DesignItemContent,
  FileItemContent,
  ImageItemContent,
} from './bodies'
import type { CurrentItem } from './currentItem'
import { DocumentPage, Waiting } from './DocumentPage'
import {
  appPreviewOf,
  dataOf,
  designHtmlOf,
  kindShown,
  markdownOf,
  mediaAt,
  mediaOf,
  pageOf,
  slidesOf,
  workbookOf,
} from './derived'
import { EditPromptBar } from './EditPromptBar'
import { EmbeddedHeader, type Embedding, ScreenHeader, useHeaderEnd } from './headers'
import { useItemActions } from './useItemActions'
import { useItemContent } from './useItemContent'

/**
 * One value for all sheets, so that no two are open at once. A menu entry opens its sheet by
 * replacing 'menu', for example with 'comments'. Calling `close` after that would close the new
 * sheet again.
 */
type OpenSheet = 'menu' | 'versions' | 'comments' | 'drafts' | null

/**
 * A constant, because `held` is a dependency of the memos below. A new object in each render would
 * make them compute everything again while nothing is loaded.
 */
const NOTHING: ItemContent = { drafts: [] }

/**
 * Reads the content of the item, derives from it what the views need, and lets `body` choose the
 * view for its kind. Only the screen header opens the menu, so an embedded item can't be renamed,
 * pinned or trashed from here, while its drafts can still be opened from the page.
 */
export function ItemView({ item, embedded }: { item: CurrentItem; embedded?: Embedding }) {
  const t = useT()
  const connected = useConnected()
  const reading = useItemContent(item)
  const { data: content, newest, error, loading, refresh, pull, adopt, refused } = reading
  const [sheet, setSheet] = useState<OpenSheet>(null)
  const [previewing, setPreviewing] = useState(false)
  // The board of a design that was opened last, or null before that. The HTML of a design is built
  // again when it changes.
  const [board, setBoard] = useState<DesignBoard | null>(null)

  const kind = kindShown(item, content)
  const page = pageOf(content)
  const output = content?.output
  // Uses `||`, so that empty titles are skipped, too: if the page and the output have none and the
  // item is called 'Tides', the title is 'Tides'. The label of the kind is the last resort.
  const title = page?.title || output?.title || item.title || t(kindDisplayLabel(kind))
  const held = content ?? NOTHING
  // `named` goes into `markdown` and `media`, so new content updates all three. Opening a sheet
  // leaves `named` and `markdown` alone, but only as long as the caller passes the same `item`
  // object.
  const named = useMemo(() => mediaOf(item, held, kind, title), [item, held, kind, title])
  const markdown = useMemo(() => markdownOf(held, named), [held, named])
  // Null if there is no HTML to show, for example for an app whose preview has another mode. The
  // menu entry and the preview in `body` both depend on this value.
  const html = useMemo(() => {
    const app = kind === 'app' || kind === 'site' ? appPreviewOf(held) : null
    const source = app?.mode === 'html' ? app.html : kind === 'design' ? designHtmlOf(held, board) : null
    return source ? buildSandboxedAppHtml(source) : null
  }, [kind, held, board])
  // Hooks must run in the same order in each render, so this memo and the next one run for every
  // kind. They return an empty value unless the kind needs them.
  const slides = useMemo(() => (kind === 'slides' ? slidesOf(held) : []), [kind, held])
  const workbook = useMemo(() => (kind === 'sheet' ? workbookOf(held) : { sheets: [] }), [kind, held])

  // The path is passed only for an item that has a `file`.
  const actions = useItemActions({
    id: item.id,
    title,
    kind,
    path: item.file && named.path,
    content,
    newest,
    adopt,
    refused,
  })
  const { place } = actions
  const media = useMemo(() => mediaAt(place, named), [place, named])
  // This hook has to be called even if there is no file, and then gets a substitute. Nothing opens
  // that substitute, because `onOpenSystem` is undefined without a file.
  const system = useOpenInSystem(media.file ?? { id: item.id, name: title, ref: { path: '' } })
  const ways = {
    onOpenSystem: media.file && connected ? system.open : undefined,
    onOpenSourceChat: actions.openSource,
  }
  // The pill and the sheet get the same filtered list, so that their numbers agree: of three
  // drafts of which one is open, both have one.
  const drafts = ifRead(held.drafts, []).filter(({ status }) => status === 'open')
  const close = () => setSheet(null)
  const showPreview = (shown: boolean) => {
    haptics.selection()
    setPreviewing(shown)
  }

  // An output may come with a page as well. Checking the source keeps their menu entries apart, so
  // that an output gets only its own.
  const isPage = page !== undefined && item.source !== 'output'
  // Parts that don't apply are empty lists. A page without HTML gives 2, 2, 0 and 0 entries; an
  // output with a source chat, but without a file or HTML, gives 0, 0, 2 and 0.
  const sections: ChoiceItem[][] = [
    isPage
      ? [
          { label: t('Rename'), icon: 'edit', onPress: () => void actions.rename() },
          {
            label: page.pinned ? t('Unpin') : t('Pin'),
            icon: page.pinned ? 'unpin' : 'pin',
            onPress: () => void actions.togglePin(),
          },
        ]
      : [],
    isPage
      ? [
          { label: t('Version history'), icon: 'clock', onPress: () => setSheet('versions') },
          { label: t('Comments'), icon: 'chat', onPress: () => setSheet('comments') },
        ]
      : [],
    output && item.source === 'output'
      ? [
          ...(actions.openSource
            ? [{ label: t('Open in source chat'), icon: 'chat' as const, onPress: actions.openSource }]
            : []),
          ...(ways.onOpenSystem
            ? [{ label: t('Open in…'), icon: 'share' as const, onPress: ways.onOpenSystem }]
            : []),
          {
            label: t('Move to trash'),
            icon: 'trash',
            destructive: true,
            onPress: () => void actions.trashOutput(),
          },
        ]
      : [],
    html
      ? [
          {
            label: previewing ? t('Show summary') : t('Open HTML preview'),
            icon: 'preview',
            // Leaves `board` as it is, so a design shows the board that was opened last.
            onPress: () => setPreviewing(!previewing),
          },
        ]
      : [],
  ]

  // The order of the cases matters. The preview replaces everything else, but only while there is
  // HTML: if new content has none, the normal view returns although `previewing` is still true.
  // After the check for content, the remaining cases can rely on it.
  function body() {
    if (previewing && html) return <SandboxedHtmlPreview html={html} onBack={() => setPreviewing(false)} />
    // Loading and errors fill the page only if there is nothing to show. If a later read fails,
    // the content stays and the error appears as a note above it.
    if (!content)
      return loading ? (
        <Waiting />
      ) : (
        <View style={{ paddingHorizontal: space.xxl }}>
          <Missing reason={error ?? ''} onRetry={refresh} />
        </View>
      )
    // Slides and sheets receive `pull` themselves instead of being placed in a `DocumentPage`, so
    // they don't have its badge and pills.
    if (kind === 'slides') return <SlidesDeckView slides={slides} {...pull} />
    if (kind === 'sheet')
      return <SheetTableView sheet={firstFilledSheet(workbook)} workbook={workbook} {...pull} />
    // Decides whether the body is `text` or `children`; the other one stays empty. A page always
    // counts as text. Other kinds do if their content has text, so a file with text is drawn as
    // Markdown and not by `FileItemContent`.
    const isText = kind === 'page' || held.text !== undefined
    return (
      <DocumentPage
        item={{
          kind,
          title,
          updatedAt: page?.updatedAt || output?.updatedAt,
          threadTitle: output?.threadTitle,
        }}
        source={item.source}
        embedded={embedded}
        content={content}
        drafts={drafts.length}
        onDrafts={() => setSheet('drafts')}
        text={isText ? markdown : undefined}
        {...pull}
      >
        {isText ? null : kind === 'image' ? (
          <ImageItemContent title={title} media={media} markdown={markdown} {...ways} />
        ) : kind === 'file' ? (
          <FileItemContent
            title={title}
            media={media}
            markdown={markdown}
            threadTitle={output?.threadTitle}
            {...ways}
          />
        ) : kind === 'design' ? (
          <DesignItemContent
            design={parseDesignSummary(dataOf(content))}
            markdown={markdown}
            onPreview={opened => {
              // Both changes take effect in one render, so the preview opens with the HTML of this
              // board and not with that of the previous one.
              setBoard(opened)
              showPreview(true)
            }}
          />
        ) : kind === 'board' ? (
          <BoardItemContent board={parseBoardSummary(dataOf(content))} markdown={markdown} />
        ) : (
          <AppItemContent
            parsed={appPreviewOf(content)}
            html={html}
            markdown={markdown}
            onExpandPreview={() => showPreview(true)}
          />
        )}
      </DocumentPage>
    )
  }

  const headerEnd = useHeaderEnd(embedded !== undefined)
  // The sheets at the end need the id of a page, so they exist only if the content has one. They
  // depend on `page` and not on `isPage`, so that the drafts of an output with a page can be
  // opened, too.
  return (
    <View style={{ flex: 1, paddingTop: headerEnd }}>
      {embedded ? (
        <EmbeddedHeader title={title} {...embedded} />
      ) : (
        <ScreenHeader title={title} onMenu={() => setSheet('menu')} />
      )}
      {/* A sheet makes room by itself. */}
      <KeyboardAvoid behavior="padding" enabled={!embedded} style={{ flex: 1 }}>
        <View style={{ flex: 1 }}>
          {content && error && <SettingsNote tone="error">{error}</SettingsNote>}
          <PlacedText place={item.file && media.path ? placeOfText({ path: media.path }) : place}>
            <OpenedAnew>{body()}</OpenedAnew>
          </PlacedText>
          {/* It would lie over what somebody uses. He is told when he comes back from there. */}
          {!previewing && <NewerPill of={reading} />}
        </View>
        <EditPromptBar itemId={item.id} onSend={actions.askToEdit} />
      </KeyboardAvoid>
      <ChoiceSheet open={sheet === 'menu'} onClose={close} title={title} sections={sections} />
      {page && (
        <>
          <VersionHistorySheet pageId={page.id} open={sheet === 'versions'} onClose={close} />
          <CommentsAndAnnotationsSheet pageId={page.id} open={sheet === 'comments'} onClose={close} />
          <DraftsReviewSheet
            pageId={page.id}
            revision={page.revision}
            richContent={held.page?.richContent}
            drafts={drafts}
            open={sheet === 'drafts'}
            onClose={close}
            onResolved={left => {
              // Hands over the remaining drafts before the item is read again, so that they don't
              // have to wait for the answer. The returned promise lets the sheet wait for the end
              // of the refresh.
              adopt({ drafts: left })
              return refresh()
            }}
            onRefused={refused}
          />
        </>
      )}
    </View>
  )
}
