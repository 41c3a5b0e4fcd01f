// Content of the items that aren't documents: images, files, apps, designs and boards.
import { useState } from 'react'
import { Image, Pressable, useWindowDimensions, View } from 'react-native'
import { MarkdownLink } from '@/features/markdown/inline/MarkdownLink'
import { isWebLink } from '@/features/markdown/links/markdownLinkTarget'
import { Markdown } from '@/features/markdown/Markdown'
import { Picture } from '@/features/markdown/pictures/Picture'
import { FileBadge } from '@/features/media/FileBadge'
import { openFile, openImages } from '@/features/media/openFile'
import { RemoteImage } from '@/features/media/RemoteImage'
import { useT } from '@/i18n'
import { joinAccessibilityLabel } from '@/i18n/joinAccessibilityLabel'
import { formatUrlForDisplay } from '@/i18n/names'
import { fileKind, KIND_LABELS } from '@/tarn/files/fileKind'
import type { AppPreview, BoardSummary, DesignBoard, DesignSummary } from '@/tarn/space/contentSummaries'
import { buildSandboxedAppHtml } from '@/tarn/space/sandboxedHtml'
import { PillButton } from '@/ui/forms/PillButton'
import { LazyRows } from '@/ui/lists/LazyRows'
import { PRESSED_STYLE } from '@/ui/pressedStyle'
import { AppText } from '@/ui/text/AppText'
import { CENTERED_TEXT } from '@/ui/text/centeredTextStyles'
import { RADIUS_CURVE, radii, space, tabularNums, themedStyles } from '@/ui/theme/theme'
import { SandboxedFrame } from '../SandboxedFrame'
import { isNonEmptyMarkdown, type SpaceItemMedia } from './parseItemContent'
import {
  ActionButtonRow,
  EmptyStateCard,
  ItemContentCard,
  ItemCountTiles,
  LabeledText,
} from './spaceItemContentParts'

interface OpenActions {
  /** Only set if there is a file and the phone is connected. */
  onOpenSystem?: () => void
  /**
   * Like the action above, its absence hides the button rather than disabling it.
   */
  onOpenSourceChat?: () => void
}

function OpenButtons({ onOpenSystem, onOpenSourceChat }: OpenActions) {
  const t = useT()
  // Returning null matters within a stack with gaps: an empty row would still add a gap below the
  // content.
  if (!onOpenSystem && !onOpenSourceChat) return null
  return (
    <ActionButtonRow>
      {onOpenSystem && <PillButton tall variant="strong" label={t('Open in…')} onPress={onOpenSystem} />}
      {onOpenSourceChat && <PillButton tall label={t('Open in source chat')} onPress={onOpenSourceChat} />}
    </ActionButtonRow>
  )
}

/**
 * The Markdown is passed in ready to show. An empty or blank string means that there is no text
 * beside the image.
 */
interface ImageItemContentProps extends OpenActions {
  title: string
  media: SpaceItemMedia
  markdown: string
}

/**
 * Picks the first source that exists: the file on the computer, then the address from the
 * metadata. The error card appears only if both are missing and there is no Markdown either,
 * because the text then stands in for the image. Caption, text and buttons follow in any case.
 */
export function ImageItemContent({ title, media, markdown, ...openActions }: ImageItemContentProps) {
  const t = useT()
  const styles = useStyles()
  // The file wins over meta.uri. Only the file can be tapped to open in the image viewer, as a
  // list of one image.
  const { file, meta } = media
  return (
    <View style={styles.stack}>
      {file ? (
        <Pressable
          role="button"
          aria-label={t('Tap image to inspect')}
          onPress={() => openImages([file], 0)}
          style={({ pressed }) => [styles.picture, pressed && PRESSED_STYLE]}
        >
          <RemoteImage mediaRef={file.ref} label={title} resizeMode="contain" style={styles.whole} />
        </Pressable>
      ) : meta.uri ? (
        <ImageFromUri uri={meta.uri} title={title} />
      ) : (
        !markdown.trim() && <EmptyStateCard>{t('This image cannot be loaded right now.')}</EmptyStateCard>
      )}
      {meta.caption && (
        <AppText variant="secondary" tone="inkSecondary" style={CENTERED_TEXT}>
          {meta.caption}
        </AppText>
      )}
      {markdown.trim() !== '' && <Markdown text={markdown} />}
      <OpenButtons {...openActions} />
    </View>
  )
}

/**
 * Shows an image as in any Markdown text: images on the computer load automatically, those on other hosts only after
 * the user has agreed.
 */
function ImageFromUri({ uri, title }: { uri: string; title: string }) {
  const t = useT()
  const styles = useStyles()
  // Only the data: branch below sets this. Once set, the card replaces the image for as long as
  // this component stays mounted.
  const [failed, setFailed] = useState(false)
  if (failed) return <EmptyStateCard>{t('This image cannot be loaded right now.')}</EmptyStateCard>
  // A data: address carries its bytes with it, so nothing has to be fetched and no consent is
  // needed. The match ignores case, as URL schemes do.
  if (/^data:/i.test(uri))
    return (
      <View style={styles.picture}>
        <Image
          source={{ uri }}
          alt={title}
          resizeMode="contain"
          style={styles.whole}
          onError={() => setFailed(true)}
        />
      </View>
    )
  // All other addresses take the path of Markdown pictures, which decides whether to load at once
  // or to ask first.
  return <Picture src={uri} alt={title} />
}

/**
 * Takes the same media, text and actions as an image, so callers can prepare both in the same way.
 */
interface FileItemContentProps extends ImageItemContentProps {
  threadTitle?: string
}

/**
 * Shows a card with the file's name, kind and path, and one way to open it: buttons for a file,
 * else a link for a web address, else a message. The message is left out if there is Markdown,
 * which then follows below the card. The open actions share the row of the preview button, so they
 * appear only with a file.
 */
export function FileItemContent({
  title,
  media,
  markdown,
  threadTitle,
  ...openActions
}: FileItemContentProps) {
  const t = useT()
  const styles = useStyles()
  const { file, path, meta } = media
  // Goes from the most to the least reliable name: a path usually has an extension, while the
  // title is free text and only the last resort. The MIME type is passed along as a second hint.
  const kind = fileKind(path ?? file?.name ?? meta.fileName ?? title, file?.mimeType ?? meta.mimeType)
  // A file takes precedence over an address. Addresses that aren't web links become null here and
  // so never turn into a link.
  const webAddress = !file && meta.uri && isWebLink(meta.uri) ? meta.uri : null
  // The line below the name drops a missing thread title before joining, so that no separator is
  // left dangling after the kind.
  return (
    <View style={styles.stack}>
      <ItemContentCard>
        <View style={styles.head}>
          <FileBadge kind={kind} size={36} />
          <View style={styles.words}>
            <AppText variant="uiMedium" tone="ink" numberOfLines={2}>
              {file?.name ?? title}
            </AppText>
            <AppText variant="secondary" tone="muted" numberOfLines={1}>
              {[t(KIND_LABELS[kind]), threadTitle].filter(Boolean).join(' · ')}
            </AppText>
          </View>
        </View>
        {path && <LabeledText label={t('File path')}>{path}</LabeledText>}
        {file ? (
          <ActionButtonRow>
            <PillButton tall variant="strong" label={t('Preview file')} onPress={() => openFile(file)} />
            {openActions.onOpenSystem && (
              <PillButton tall label={t('Open in…')} onPress={openActions.onOpenSystem} />
            )}
            {openActions.onOpenSourceChat && (
              <PillButton tall label={t('Open in source chat')} onPress={openActions.onOpenSourceChat} />
            )}
          </ActionButtonRow>
        ) : webAddress ? (
          <WebFileLink address={webAddress} name={meta.fileName ?? formatUrlForDisplay(webAddress)} />
        ) : (
          !markdown.trim() && (
            <AppText tone="muted">{t('This file cannot be previewed directly here.')}</AppText>
          )
        )}
      </ItemContentCard>
      {markdown.trim() !== '' && <Markdown text={markdown} />}
    </View>
  )
}

function WebFileLink({ address, name }: { address: string; name: string }) {
  // The const assertion keeps the type as the literal 'text'; it would otherwise widen to string
  // and no longer fit a Markdown node.
  const nodes = [{ type: 'text' as const, text: name }]
  // The same nodes are passed as the link's content and as its paragraph, because the link is all
  // that the paragraph holds.
  return (
    <AppText>
      <MarkdownLink href={address} nodes={nodes} paragraph={nodes}>
        {name}
      </MarkdownLink>
    </AppText>
  )
}

interface AppItemContentProps {
  parsed: AppPreview
  /**
   * Null if there is no HTML to run. The caller prepares it; this component only decides where it
   * is shown.
   */
  sandboxedHtml: string | null
  markdown: string
  onExpandPreview: () => void
}

/**
 * Tries three forms in order: the sandboxed frame if there is HTML for it, then the summary of a
 * dashboard, and otherwise just the text or an empty state. The text follows the frame or the
 * summary if it is worth reading.
 */
export function AppItemContent({ parsed, sandboxedHtml, markdown, onExpandPreview }: AppItemContentProps) {
  const t = useT()
  const styles = useStyles()
  // Takes 48% of the window height, but at least 320. A window 844 high gives 405.12, rounded to
  // 405; one of 600 would give 288 and is raised to 320.
  const height = Math.max(320, Math.round(useWindowDimensions().height * 0.48))
  // The text of a page app is only its HTML source. Don't show that as text.
  const isHtmlSource = parsed.mode === 'html' && markdown.trim() === parsed.html.trim()
  // Must be null and not false when there is nothing to show: the ?? below would let false
  // through, and the empty state would never appear.
  const prose = isNonEmptyMarkdown(markdown) && !isHtmlSource ? <Markdown text={markdown} /> : null
  if (sandboxedHtml)
    return (
      <View style={styles.stack}>
        <View style={styles.frame}>
          <SandboxedFrame html={sandboxedHtml} height={height} />
        </View>
        <ActionButtonRow>
          <PillButton tall variant="strong" label={t('Open HTML preview')} onPress={onExpandPreview} />
        </ActionButtonRow>
        {prose}
      </View>
    )
  // Also narrows the type: past this point parsed is a dashboard, and the fields read below exist.
  if (parsed.mode !== 'dashboard')
    return prose ?? <EmptyStateCard>{t('This app has no preview content yet.')}</EmptyStateCard>
  // Both lists may be empty, in which case their labelled box is left out altogether.
  const { title, description, fileNames, datasetNames } = parsed
  return (
    <View style={styles.stack}>
      <ItemContentCard>
        <AppText variant="heading" tone="ink">
          {title}
        </AppText>
        {description && <AppText>{description}</AppText>}
        {fileNames.length > 0 && (
          <LabeledText label={t('Dashboard files')}>{fileNames.join(' · ')}</LabeledText>
        )}
        {datasetNames.length > 0 && (
          <LabeledText label={t('Datasets')}>{datasetNames.join(' · ')}</LabeledText>
        )}
      </ItemContentCard>
      {prose}
    </View>
  )
}

interface DesignItemContentProps {
  design: DesignSummary | null
  markdown: string
  /**
   * Gets the whole board and not just its id, so the caller has its HTML at hand.
   */
  onPreview: (board: DesignBoard) => void
}

/**
 * Without a parsed design the text takes over the whole place, and only if that is missing too
 * does the empty state show.
 */
export function DesignItemContent({ design, markdown, onPreview }: DesignItemContentProps) {
  const t = useT()
  const styles = useStyles()
  // False if there is no readable text, for example if the Markdown starts with "{". React renders
  // false as nothing, so it can be placed in the tree directly.
  const prose = isNonEmptyMarkdown(markdown) && <Markdown text={markdown} />
  // Needs || because prose is false, not null, when there is no text.
  if (!design) return prose || <EmptyStateCard>{t('This design has no artboards yet.')}</EmptyStateCard>
  // Hidden boards are left out of both the list and the count: three boards of which one is hidden
  // show 2. Boards without HTML stay in, and their row merely lacks the preview button.
  const boards = design.boards.filter(({ hidden }) => !hidden)
  return (
    <View style={styles.stack}>
      <ItemContentCard>
        <ItemCountTiles
          counts={[
            [design.pagesCount, t('Pages')],
            [boards.length, t('Artboards')],
          ]}
        />
        {design.notes && <AppText>{design.notes}</AppText>}
        <LazyRows>
          {boards.map(board => (
            <ArtboardRow key={board.id} board={board} onPreview={onPreview} />
          ))}
        </LazyRows>
      </ItemContentCard>
      {prose}
    </View>
  )
}

/**
 * The preview button depends on whether sandboxed HTML can be built from the board. The result is
 * only tested here and not kept; onPreview gets the board itself.
 */
function ArtboardRow({ board, onPreview }: { board: DesignBoard; onPreview: (board: DesignBoard) => void }) {
  const t = useT()
  const styles = useStyles()
  // A size is shown only if both sides are above 0. The comparisons also yield booleans, so a
  // width of 0 can't end up as a bare number inside a View, which React Native doesn't allow.
  const { name, width, height, html } = board
  // All rows have the same button text, so the accessibility label adds the board's name to tell
  // them apart in a screen reader.
  return (
    <View style={styles.board}>
      <View style={styles.words}>
        <AppText variant="uiMedium" tone="ink">
          {name}
        </AppText>
        {width > 0 && height > 0 && (
          <AppText variant="secondary" tone="muted" style={tabularNums}>{`${width} × ${height}`}</AppText>
        )}
      </View>
      {buildSandboxedAppHtml(html) && (
        <PillButton
          variant="strong"
          label={t('Open HTML preview')}
          accessibilityLabel={joinAccessibilityLabel(t, t('Open HTML preview'), name)}
          onPress={() => onPreview(board)}
        />
      )}
    </View>
  )
}

/**
 * Limits only the snippets that are rendered. With 20 snippets the first 12 appear, while the
 * count tiles still show the full totals of the board.
 */
const MAX_SNIPPETS = 12

/**
 * Gives a summary of the board, not a drawing of it: four counts, which the tiles arrange as two
 * pairs, and some of its texts.
 */
export function BoardItemContent({ board, markdown }: { board: BoardSummary | null; markdown: string }) {
  const t = useT()
  const styles = useStyles()
  // Evaluates to false, as in DesignItemContent, so the fallback in the next line has to use ||.
  const prose = isNonEmptyMarkdown(markdown) && <Markdown text={markdown} />
  if (!board) return prose || <EmptyStateCard>{t('This board has no elements yet.')}</EmptyStateCard>
  // The snippets can use their index as key because they hold no state and are shown in the order
  // in which they came.
  return (
    <View style={styles.stack}>
      <ItemContentCard>
        <ItemCountTiles
          counts={[
            [board.totalElements, t('Canvas elements')],
            [board.shapeCount, t('Shapes')],
            [board.textCount, t('Text labels')],
            [board.connectorCount, t('Connector lines')],
          ]}
        />
        <View style={styles.snippets}>
          {board.textSnippets.slice(0, MAX_SNIPPETS).map((snippet, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a board can contain the same text twice
            <View key={index} style={styles.snippet}>
              <AppText variant="secondary">{snippet}</AppText>
            </View>
          ))}
        </View>
      </ItemContentCard>
      {prose}
    </View>
  )
}

/**
 * The picture and the frame hide their overflow, since their rounded corners wouldn't clip the
 * image or the web content otherwise. The image has a fixed height of 300 and is fitted into it
 * whole. In words, minWidth: 0 lets long names shrink beside a badge or button.
 */
const useStyles = themedStyles(colors => ({
  stack: { gap: space.xl },
  picture: {
    minHeight: 240,
    overflow: 'hidden',
    borderRadius: radii.cardGroup,
    ...RADIUS_CURVE,
    backgroundColor: colors.fillSecondary,
  },
  whole: { width: '100%', height: 300 },
  head: { flexDirection: 'row', alignItems: 'center', gap: space.lg },
  words: { flex: 1, minWidth: 0, gap: space.xxs },
  frame: {
    overflow: 'hidden',
    borderWidth: 1,
    borderColor: colors.hairline,
    borderRadius: radii.cardGroup,
    ...RADIUS_CURVE,
  },
  board: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.lg,
    paddingTop: space.lg,
    borderTopWidth: 1,
    borderTopColor: colors.hairline,
  },
  snippets: { flexDirection: 'row', flexWrap: 'wrap', gap: space.md },
  snippet: {
    maxWidth: '100%',
    paddingHorizontal: space.lg,
    paddingVertical: space.sm,
    borderRadius: radii.card,
    backgroundColor: colors.fillSecondary,
  },
}))
