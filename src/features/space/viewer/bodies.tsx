// The bodies of items that aren't documents: pictures, files, apps, designs and boards.
import { useState } from 'react'
import { Image, Pressable, useWindowDimensions, View } from 'react-native'
import { Markdown } from '@/features/markdown/Markdown'
import { Picture } from '@/features/markdown/pictures/Picture'
import { FileBadge } from '@/features/media/FileBadge'
import { openFile, openImages } from '@/features/media/openFile'
import { RemoteImage } from '@/features/media/RemoteImage'
import { useT } from '@/i18n'
import { spokenTogether } from '@/i18n/spokenTogether'
import { fileKind, KIND_LABELS } from '@/tarn/files/kinds'
import type { AppPreview, BoardSummary, DesignBoard, DesignSummary } from '@/tarn/space/contentSummaries'
import { buildSandboxedAppHtml } from '@/tarn/space/sandboxedHtml'
import { PillButton } from '@/ui/forms/PillButton'
import { Rows } from '@/ui/lists/Rows'
import { PRESSED } from '@/ui/pressed'
import { AppText } from '@/ui/text/AppText'
import { CENTERED_TEXT } from '@/ui/text/centered'
import { RADIUS_CURVE, radii, space, tabularNums, themedStyles } from '@/ui/theme/theme'
import { SandboxedFrame } from '../SandboxedFrame'
import { type ItemMedia, isProse } from './derived'
import { Actions, Counts, EmptyCard, InfoCard, Labelled } from './pieces'

/**
 * The ways to open an item elsewhere. A missing callback means that the way isn't available, and
 * its button is left out instead of being disabled.
 */
interface Ways {
  /** Given while the link is open and there is a file. */
  onOpenSystem?: () => void
  onOpenSourceChat?: () => void
}

/**
 * Returns null if there is no way at all, because an empty row would still take up a gap in the
 * surrounding stack.
 */
function WaysOn({ onOpenSystem, onOpenSourceChat }: Ways) {
  const t = useT()
  if (!onOpenSystem && !onOpenSourceChat) return null
  return (
    <Actions>
      {onOpenSystem && <PillButton tall look="strong" label={t('Open in…')} onPress={onOpenSystem} />}
      {onOpenSourceChat && <PillButton tall label={t('Open in source chat')} onPress={onOpenSourceChat} />}
    </Actions>
  )
}

/**
 * `markdown` may be empty or just white space. The components below trim it before they decide
 * whether to show it or a notice.
 */
interface MediaContentProps extends Ways {
  title: string
  media: ItemMedia
  markdown: string
}

/**
 * Tries the sources of the picture in order: a file of the computer, which can be opened on tap,
 * then an address from the metadata. If both are missing, the notice appears, unless there is
 * markdown to show instead. Caption, markdown and buttons follow independently of which case
 * applied.
 */
export function ImageItemContent({ title, media, markdown, ...ways }: MediaContentProps) {
  const t = useT()
  const styles = useStyles()
  const { file, meta } = media
  return (
    <View style={styles.stack}>
      {file ? (
        <Pressable
          role="button"
          aria-label={t('Tap image to inspect')}
          onPress={() => openImages([file], 0)}
          style={({ pressed }) => [styles.picture, pressed && PRESSED]}
        >
          <RemoteImage mediaRef={file.ref} label={title} resizeMode="contain" style={styles.whole} />
        </Pressable>
      ) : meta.uri ? (
        <Addressed uri={meta.uri} title={title} />
      ) : (
        !markdown.trim() && <EmptyCard>{t('This image cannot be loaded right now.')}</EmptyCard>
      )}
      {meta.caption && (
        <AppText variant="secondary" tone="inkSecondary" style={CENTERED_TEXT}>
          {meta.caption}
        </AppText>
      )}
      {markdown.trim() !== '' && <Markdown text={markdown} />}
      <WaysOn {...ways} />
    </View>
  )
}

/** As pictures of any text: those of the computer load, and those of other hosts once the user asks for them. */
function Addressed({ uri, title }: { uri: string; title: string }) {
  const t = useT()
  const styles = useStyles()
  // Set when an inline picture can't be decoded. It isn't reset when the address changes, so a new
  // attempt requires mounting the component again.
  const [failed, setFailed] = useState(false)
  if (failed) return <EmptyCard>{t('This image cannot be loaded right now.')}</EmptyCard>
  // A data address contains the picture itself, so nothing has to be fetched and Image can draw it
  // directly. The scheme is matched regardless of case, as in 'DATA:image/png', and just at the
  // start, so an address that has 'data:' further on goes to Picture.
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
  return <Picture src={uri} alt={title} />
}

/**
 * The chat title is shown next to the kind of the file. If it is missing, the separator is left
 * out too.
 */
interface FileItemContentProps extends MediaContentProps {
  threadTitle?: string
}

/**
 * Shows a card with the file's name, kind and path. With a file, it has the buttons to open it.
 * Without one, a notice takes their place, unless there is markdown, which then follows below the
 * card.
 */
export function FileItemContent({ title, media, markdown, threadTitle, ...ways }: FileItemContentProps) {
  const t = useT()
  const styles = useStyles()
  const { file, path } = media
  // The path comes first, then the file's name, then the item's title, as the name from which the
  // kind is told. For example, without a path, a file called 'report.pdf' is judged by that name
  // even if the item's title is 'Quarterly report'. The MIME type is passed along when there is a
  // file.
  const kind = fileKind(path ?? file?.name ?? title, file?.mimeType)
  return (
    <View style={styles.stack}>
      <InfoCard>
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
        {path && <Labelled label={t('File path')}>{path}</Labelled>}
        {file ? (
          <Actions>
            <PillButton tall look="strong" label={t('Preview file')} onPress={() => openFile(file)} />
            {ways.onOpenSystem && <PillButton tall label={t('Open in…')} onPress={ways.onOpenSystem} />}
            {ways.onOpenSourceChat && (
              <PillButton tall label={t('Open in source chat')} onPress={ways.onOpenSourceChat} />
            )}
          </Actions>
        ) : (
          !markdown.trim() && (
            <AppText tone="muted">{t('This file cannot be previewed directly here.')}</AppText>
          )
        )}
      </InfoCard>
      {markdown.trim() !== '' && <Markdown text={markdown} />}
    </View>
  )
}

/**
 * `parsed` decides what can be shown in place of a preview, while `html` is the document for the
 * frame.
 */
interface AppItemContentProps {
  parsed: AppPreview
  /**
   * Null if there is nothing to run in the frame. The component then falls back to the dashboard
   * summary, the text or a notice.
   */
  html: string | null
  markdown: string
  onExpandPreview: () => void
}

/**
 * There are three outcomes, checked in this order: a live frame if there is HTML, the text or a
 * notice if the app isn't a dashboard, and otherwise a summary of the dashboard. The text is shown
 * in all three, unless it is just the app's source or isn't prose.
 */
export function AppItemContent({ parsed, html, markdown, onExpandPreview }: AppItemContentProps) {
  const t = useT()
  const styles = useStyles()
  // About half of the window, but at least 320, so that the frame stays usable on low windows. A
  // height of 800 gives 384. A height of 600 would give 288 and is raised to 320.
  const height = Math.max(320, Math.round(useWindowDimensions().height * 0.48))
  // A page app has no text but its HTML.
  const isSource = parsed.mode === 'html' && markdown.trim() === parsed.html.trim()
  // Null rather than false, because the fallback below uses `??`, which wouldn't replace false
  // with the notice. The check of the source keeps an app's HTML from appearing as text below its
  // own frame.
  const prose = isProse(markdown) && !isSource ? <Markdown text={markdown} /> : null
  if (html)
    return (
      <View style={styles.stack}>
        <View style={styles.frame}>
          <SandboxedFrame html={html} height={height} />
        </View>
        <Actions>
          <PillButton tall look="strong" label={t('Open HTML preview')} onPress={onExpandPreview} />
        </Actions>
        {prose}
      </View>
    )
  // Also narrows the type: after this return, `parsed` is a dashboard, which has the fields read
  // in the next line.
  if (parsed.mode !== 'dashboard')
    return prose ?? <EmptyCard>{t('This app has no preview content yet.')}</EmptyCard>
  const { title, description, fileNames, datasetNames } = parsed
  return (
    <View style={styles.stack}>
      <InfoCard>
        <AppText variant="heading" tone="ink">
          {title}
        </AppText>
        {description && <AppText>{description}</AppText>}
        {fileNames.length > 0 && <Labelled label={t('Dashboard files')}>{fileNames.join(' · ')}</Labelled>}
        {datasetNames.length > 0 && <Labelled label={t('Datasets')}>{datasetNames.join(' · ')}</Labelled>}
      </InfoCard>
      {prose}
    </View>
  )
}

/**
 * `onPreview` gets the whole artboard, since the caller needs to know which of several to show.
 */
interface DesignItemContentProps {
  /**
   * Null if there is no design to summarize. The markdown or a notice is shown then.
   */
  design: DesignSummary | null
  markdown: string
  onPreview: (board: DesignBoard) => void
}

/**
 * Lists the visible artboards under their counts. The text comes last, or stands alone if there is
 * no design.
 */
export function DesignItemContent({ design, markdown, onPreview }: DesignItemContentProps) {
  const t = useT()
  const styles = useStyles()
  // This is false, not null, if the markdown isn't prose, so the fallback in the next line has to
  // use `||`. Compare AppItemContent, where the value is null and `??` is enough.
  const prose = isProse(markdown) && <Markdown text={markdown} />
  if (!design) return prose || <EmptyCard>{t('This design has no artboards yet.')}</EmptyCard>
  // Filtered before counting, so the number of artboards matches the rows below it: five artboards
  // with two hidden give a count of 3 and three rows. The number of pages comes from the summary
  // and isn't affected.
  const boards = design.boards.filter(({ hidden }) => !hidden)
  return (
    <View style={styles.stack}>
      <InfoCard>
        <Counts
          counts={[
            [design.pagesCount, t('Pages')],
            [boards.length, t('Artboards')],
          ]}
        />
        {design.notes && <AppText>{design.notes}</AppText>}
        <Rows>
          {boards.map(board => (
            <Board key={board.id} board={board} onPreview={onPreview} />
          ))}
        </Rows>
      </InfoCard>
      {prose}
    </View>
  )
}

/**
 * One row of a design. The size is left out unless both sides are above zero, so a half-known size
 * like 800 × 0 doesn't appear. The button requires HTML that the sandbox builder accepts. Its
 * spoken label includes the name, because several rows have a button with the same visible text.
 */
function Board({ board, onPreview }: { board: DesignBoard; onPreview: (board: DesignBoard) => void }) {
  const t = useT()
  const styles = useStyles()
  const { name, width, height, html } = board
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
          look="strong"
          label={t('Open HTML preview')}
          spoken={spokenTogether(t, t('Open HTML preview'), name)}
          onPress={() => onPreview(board)}
        />
      )}
    </View>
  )
}

/**
 * Limits the snippets so that a crowded board doesn't fill the page. The counts above them aren't
 * limited: with 30 snippets, the first 12 are shown, while the number of text labels stays that of
 * the whole board.
 */
const MOST_SNIPPETS = 12

/**
 * Sums up the canvas instead of drawing it: counts per type of element, then the first texts in
 * their given order. As with designs, a missing summary leaves the markdown or a notice.
 */
export function BoardItemContent({ board, markdown }: { board: BoardSummary | null; markdown: string }) {
  const t = useT()
  const styles = useStyles()
  const prose = isProse(markdown) && <Markdown text={markdown} />
  if (!board) return prose || <EmptyCard>{t('This board has no elements yet.')}</EmptyCard>
  return (
    <View style={styles.stack}>
      <InfoCard>
        <Counts
          counts={[
            [board.totalElements, t('Canvas elements')],
            [board.shapeCount, t('Shapes')],
            [board.textCount, t('Text labels')],
            [board.connectorCount, t('Connector lines')],
          ]}
        />
        <View style={styles.snippets}>
          {board.textSnippets.slice(0, MOST_SNIPPETS).map((snippet, place) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a board may say the same twice
            <View key={place} style={styles.snippet}>
              <AppText variant="secondary">{snippet}</AppText>
            </View>
          ))}
        </View>
      </InfoCard>
      {prose}
    </View>
  )
}

/**
 * Shared by all bodies in this module, so a change to `stack`, `words` or `picture` affects
 * several of them. `picture` and `frame` hide their overflow because the rounded corners wouldn't
 * clip the image or the web content otherwise. `words` takes the width left beside a badge or
 * button and may shrink, so long names wrap instead of pushing the button out. `whole` has a fixed
 * height, which reserves the space before the image has loaded.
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
