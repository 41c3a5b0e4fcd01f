// Shows one item. Callers must set a different `key` for each item. Otherwise, the content of the previous item, or a
// sheet that was opened for it, would stay visible.
import { useMemo, useState } from 'react'
import { View } from 'react-native'
import { MissingContentNotice } from '@/features/connection/MissingContentNotice'
import { ShowNewerVersionButton } from '@/features/connection/ShowNewerVersionButton'
import { useIsComputerConnected } from '@/features/connection/useConnection'
import { baseForRelativePaths } from '@/features/files/baseForRelativePaths'
import { MarkdownFileLinksProvider } from '@/features/files/MarkdownFileLinksProvider'
import { useOpenInSystem } from '@/features/files/previews/useOpenInSystem'
import { ReloadMediaOnMount, useContentVersion } from '@/features/media/ReloadMediaOnMount'
import { useT } from '@/i18n'
import { type DesignBoard, parseBoardSummary, parseDesignSummary } from '@/tarn/space/contentSummaries'
import { buildSandboxedAppHtml } from '@/tarn/space/sandboxedHtml'
import { firstFilledSheet } from '@/tarn/space/sheets/workbook'
import { kindDisplayLabel } from '@/tarn/space/spaceItems'
import { valueOr } from '@/tarn/unavailableResponseParts'
import { haptics } from '@/ui/haptics'
import { KeyboardAvoid } from '@/ui/keyboard/KeyboardAvoid'
import { ChoiceSheet } from '@/ui/menus/ChoiceSheet'
import type { ChoiceItem } from '@/ui/menus/menuSections'
import { SettingsNote } from '@/ui/settings/SettingsKit'
import { space } from '@/ui/theme/theme'
import type { SpaceItemContent } from '../itemContent'
import { CommentsAndAnnotationsSheet } from '../review/CommentsAndAnnotationsSheet'
import { DraftsReviewSheet } from '../review/DraftsReviewSheet'
import { VersionHistorySheet } from '../review/VersionHistorySheet'
import { SandboxedHtmlPreview } from '../SandboxedHtmlPreview'
import { SheetTableView } from '../views/SheetTableView'
import { SlidesDeckView } from '../views/SlidesDeckView'
import { ItemEditPromptBar } from './ItemEditPromptBar'
import {
  designHtmlOf,
  displayedItemKind,
  displayedItemMarkdown,
  findSpacePage,
  getRawItemContent,
  mediaOf,
  parseItemAppPreview,
  parseItemSlides,
  parseItemWorkbook,
  withResolvedMediaPath,
} from './parseItemContent'
import { SpaceItemPage, SpaceItemPagePlaceholder } from './SpaceItemPage'
import {
  AppItemContent,
  BoardItemContent,
  DesignItemContent,
  FileItemContent,
  ImageItemContent,
} from './spaceItemContents'
import {
  SpaceItemScreenHeader,
  SpaceItemSheetHeader,
  type SpaceItemSheetProps,
  useSpaceItemHeaderHeight,
} from './spaceItemHeaders'
import { editDraftId, type SpaceViewerItem } from './spaceViewerItem'
import { useSpaceItemContent } from './useSpaceItemContent'
import { useSpaceItemViewerActions } from './useSpaceItemViewerActions'

/**
 * One value for all sheets of the view, so two of them can't be open at the same time. Null means
 * that none is open.
 */
type OpenSheet = 'menu' | 'versions' | 'comments' | 'drafts' | null

/**
 * A constant, because it is a dependency of the memos below. A new object in each render would
 * make them all recompute for as long as nothing has loaded.
 */
const EMPTY_CONTENT: SpaceItemContent = { drafts: [] }

/**
 * Derives everything from the item and its loaded content in a fixed order: kind, title, media,
 * markdown, then the parsed form for that kind. The actions come after that, since they need the
 * title and path, and the final media path comes last, since it needs the file scope of the
 * actions. Hooks run before the choice of the body, so their number doesn't depend on the kind or
 * on whether content has loaded.
 */
export function SpaceItemView({ item, embedded }: { item: SpaceViewerItem; embedded?: SpaceItemSheetProps }) {
  const t = useT()
  const connected = useIsComputerConnected()
  const contentResult = useSpaceItemContent(item)
  // `content` is undefined until something has loaded. It can also exist together with `error`, in
  // which case the content stays visible below an error note.
  const { data: content, newest, error, loading, refresh, pull, adopt, reportActionFailure } = contentResult
  const [openSheet, setOpenSheet] = useState<OpenSheet>(null)
  // Kept apart from `html`: the preview shows when this is true and there is HTML.
  const [isPreviewing, setIsPreviewing] = useState(false)
  // The artboard whose preview was opened last. It stays set after going back, so the menu's
  // preview item shows that artboard again. Null until the user picks one.
  const [openedArtboard, setOpenedArtboard] = useState<DesignBoard | null>(null)

  const kind = displayedItemKind(item, content)
  const page = findSpacePage(content)
  const output = content?.output
  // Uses `||` instead of `??`, so that an empty title falls through to the next candidate. A page
  // with the title '' and an output called 'Report' gives 'Report'. The translated kind is the
  // last resort, so the header isn't left blank.
  const title = page?.title || output?.title || item.title || t(kindDisplayLabel(kind))
  const contentOrEmpty = content ?? EMPTY_CONTENT
  // The path may still be relative here. It is completed further down with the file scope, which
  // isn't known until the actions exist.
  const unresolvedMedia = useMemo(
    () => mediaOf(item, contentOrEmpty, kind, title),
    [item, contentOrEmpty, kind, title],
  )
  const markdown = useMemo(
    () => displayedItemMarkdown(contentOrEmpty, unresolvedMedia),
    [contentOrEmpty, unresolvedMedia],
  )
  // Identifies the state of the content for ReloadMediaOnMount. The date of the output is included
  // because a media file can be replaced while the markdown stays the same. Without content the
  // value stays undefined. For items without an output the first half is constant, so the markdown
  // alone makes the difference.
  const version = useContentVersion(content && `${output?.updatedAt} ${markdown}`)
  // HTML for the full-size preview: from an app or site in 'html' mode, or from a design's
  // artboard. A dashboard app or a document gives null, which also removes the preview item from
  // the menu.
  const html = useMemo(() => {
    const app = kind === 'app' || kind === 'site' ? parseItemAppPreview(contentOrEmpty) : null
    const source =
      app?.mode === 'html'
        ? app.html
        : kind === 'design'
          ? designHtmlOf(contentOrEmpty, openedArtboard)
          : null
    // An empty source counts as no preview, so the sandbox wrapper isn't built around nothing.
    return source ? buildSandboxedAppHtml(source) : null
  }, [kind, contentOrEmpty, openedArtboard])
  // The check of the kind is inside the memo because hooks can't be called conditionally. Other
  // kinds thus skip the parsing.
  const slides = useMemo(
    () => (kind === 'slides' ? parseItemSlides(contentOrEmpty) : []),
    [kind, contentOrEmpty],
  )
  // Like the slides: other kinds get an empty workbook without parsing.
  const workbook = useMemo(
    () => (kind === 'sheet' ? parseItemWorkbook(contentOrEmpty) : { sheets: [] }),
    [kind, contentOrEmpty],
  )

  // Pages get no path, even if their media has one. `adopt` lets an action put its result into the
  // shown content, and failures go to the same place as those of the sheets.
  const actions = useSpaceItemViewerActions({
    id: item.id,
    title,
    kind,
    path: page ? undefined : unresolvedMedia.path,
    content,
    newest,
    updateContent: adopt,
    reportActionFailure,
  })
  const { fileScope } = actions
  // Second step for the media: `unresolvedMedia` gave the actions their path, and their scope now
  // completes it. From here on, use `media` for opening and showing files.
  const media = useMemo(() => withResolvedMediaPath(fileScope, unresolvedMedia), [fileScope, unresolvedMedia])
  // The hook has to be called even if there is no file, so it gets a substitute made of the item's
  // id and title. The substitute isn't opened, because `onOpenSystem` below is left undefined
  // without a real file.
  const systemViewer = useOpenInSystem(media.file ?? { id: item.id, name: title, ref: { path: '' } })
  // An undefined callback means that the action isn't available: the menu and the item contents
  // leave out its button. Opening in the system needs both a file and a connection to the
  // computer.
  const openActions = {
    onOpenSystem: media.file && connected ? systemViewer.open : undefined,
    onOpenSourceChat: actions.openSource,
  }
  // Drafts may be unavailable in the response, which counts as none. Those already decided are
  // dropped, so the number on the button matches the list in the review sheet: of three drafts
  // with one no longer open, both show two.
  const drafts = valueOr(contentOrEmpty.drafts, []).filter(({ status }) => status === 'open')
  const close = () => setOpenSheet(null)
  // Used by the buttons within the content. The menu item and the preview's back button set the
  // state directly, without this haptic feedback.
  const showPreview = (shown: boolean) => {
    haptics.selection()
    setIsPreviewing(shown)
  }

  // An output can have a page too. It then gets the menu of an output, not that of a page, so the
  // two groups of actions don't mix.
  const isPage = page !== undefined && item.source !== 'output'
  // Sections that don't apply are empty arrays. The menu is opened from the screen header, so an
  // embedded item doesn't offer it.
  const menuSections: ChoiceItem[][] = [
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
          { label: t('Version history'), icon: 'clock', onPress: () => setOpenSheet('versions') },
          { label: t('Comments'), icon: 'chat', onPress: () => setOpenSheet('comments') },
        ]
      : [],
    output && item.source === 'output'
      ? [
          ...(actions.openSource
            ? [{ label: t('Open in source chat'), icon: 'chat' as const, onPress: actions.openSource }]
            : []),
          ...(openActions.onOpenSystem
            ? [{ label: t('Open in…'), icon: 'share' as const, onPress: openActions.onOpenSystem }]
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
            label: isPreviewing ? t('Show summary') : t('Open HTML preview'),
            icon: 'preview',
            // A toggle, because the item stays in the menu during the preview and then leads back
            // to the summary.
            onPress: () => setIsPreviewing(!isPreviewing),
          },
        ]
      : [],
  ]

  // The order of the checks matters: the preview replaces everything else, missing content comes
  // before the kinds because they need content, and slides and sheets return early because they
  // have their own views with pull to refresh. The rest shares SpaceItemPage.
  function renderBody() {
    // The check of `html` is needed as well: new content can take the HTML away while the preview
    // is on. The normal body then returns.
    if (isPreviewing && html)
      return <SandboxedHtmlPreview html={html} onBack={() => setIsPreviewing(false)} />
    // Without content there is either a first load in progress or a failure. A failed refresh
    // doesn't end up here, since the earlier content is still there.
    if (!content)
      return loading ? (
        <SpaceItemPagePlaceholder />
      ) : (
        <View style={{ paddingHorizontal: space.xxl }}>
          <MissingContentNotice reason={error ?? ''} onRetry={refresh} />
        </View>
      )
    if (kind === 'slides') return <SlidesDeckView slides={slides} {...pull} />
    if (kind === 'sheet')
      return <SheetTableView sheet={firstFilledSheet(workbook)} workbook={workbook} {...pull} />
    // A page is text even if its text is missing, so it can show the notice about an empty
    // document. Other kinds count as text as soon as they have one, even an empty one: a file with
    // `text: ''` is shown as a document, one without `text` gets FileItemContent.
    const isText = kind === 'page' || contentOrEmpty.text !== undefined
    return (
      <SpaceItemPage
        item={{
          kind,
          title,
          updatedAt: page?.updatedAt || output?.updatedAt,
          threadTitle: output?.threadTitle,
        }}
        source={item.source}
        embedded={embedded}
        content={content}
        draftCount={drafts.length}
        onOpenDrafts={() => setOpenSheet('drafts')}
        text={isText ? markdown : undefined}
        {...pull}
      >
        {isText ? null : kind === 'image' ? (
          <ImageItemContent title={title} media={media} markdown={markdown} {...openActions} />
        ) : kind === 'file' ? (
          <FileItemContent
            title={title}
            media={media}
            markdown={markdown}
            threadTitle={output?.threadTitle}
            {...openActions}
          />
        ) : kind === 'design' ? (
          <DesignItemContent
            design={parseDesignSummary(getRawItemContent(content))}
            markdown={markdown}
            onPreview={opened => {
              // Both updates happen in the same event, so React renders them together and the
              // preview starts with the HTML of the chosen artboard, not that of the previous one.
              setOpenedArtboard(opened)
              showPreview(true)
            }}
          />
        ) : kind === 'board' ? (
          <BoardItemContent board={parseBoardSummary(getRawItemContent(content))} markdown={markdown} />
        ) : (
          <AppItemContent
            parsed={parseItemAppPreview(content)}
            sandboxedHtml={html}
            markdown={markdown}
            onExpandPreview={() => showPreview(true)}
          />
        )}
      </SpaceItemPage>
    )
  }

  // The content starts below the header by this padding. The height differs between sheet and
  // screen, so it must be asked for the same variant that is rendered below.
  const headerHeight = useSpaceItemHeaderHeight(embedded !== undefined)
  return (
    <View style={{ flex: 1, paddingTop: headerHeight }}>
      {embedded ? (
        <SpaceItemSheetHeader title={title} {...embedded} />
      ) : (
        <SpaceItemScreenHeader title={title} onMenu={() => setOpenSheet('menu')} />
      )}
      {/* Not needed in a sheet, because sheets make room for the keyboard themselves. */}
      <KeyboardAvoid behavior="padding" enabled={!embedded} style={{ flex: 1 }}>
        <View style={{ flex: 1 }}>
          {content && error && <SettingsNote tone="error">{error}</SettingsNote>}
          <MarkdownFileLinksProvider
            relativePathBase={
              item.file && media.path ? baseForRelativePaths({ path: media.path }) : fileScope
            }
          >
            <ReloadMediaOnMount version={version}>{renderBody()}</ReloadMediaOnMount>
          </MarkdownFileLinksProvider>
          {/* Hidden during the preview, so that it doesn't cover a page that the user may be operating. */}
          {!isPreviewing && <ShowNewerVersionButton query={contentResult} />}
        </View>
        <ItemEditPromptBar draftId={editDraftId(item)} onSend={actions.requestEdit} />
      </KeyboardAvoid>
      <ChoiceSheet open={openSheet === 'menu'} onClose={close} title={title} sections={menuSections} />
      {page && (
        <>
          <VersionHistorySheet pageId={page.id} open={openSheet === 'versions'} onClose={close} />
          <CommentsAndAnnotationsSheet pageId={page.id} open={openSheet === 'comments'} onClose={close} />
          <DraftsReviewSheet
            pageId={page.id}
            revision={page.revision}
            richContent={contentOrEmpty.page?.richContent}
            drafts={drafts}
            open={openSheet === 'drafts'}
            onClose={close}
            onResolved={updatedDrafts => {
              // Adopting the updated drafts first lets the count and the list change right away,
              // before the refresh brings the rest of the page. The result of the refresh is
              // returned to the sheet.
              adopt({ drafts: updatedDrafts })
              return refresh()
            }}
            onFailure={reportActionFailure}
          />
        </>
      )}
    </View>
  )
}
