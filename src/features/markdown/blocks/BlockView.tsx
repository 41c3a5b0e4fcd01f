// Renders a Markdown block with the component for its type.
import { memo, type ReactNode, use } from 'react'
import { View } from 'react-native'
import { structuralEqual } from '@/tarn/structuralEqual'
import { Text } from '@/ui/text/Text'
import { MAX_FONT_SCALE, space, themedStyles, typography, useColors } from '@/ui/theme/theme'
import { Inlines } from '../inline/Inlines'
import { InlineVisualCard, MathDisplay, VurezadBlock } from '../lazyMarkdownViews'
import { parseMarkdownLinkTarget } from '../links/markdownLinkTarget'
import {
  IsMarkdownBlockStreamingContext,
  MarkdownFileScope,
  MarkdownMuted,
  MarkdownSelectable,
  type WordFadeIn,
} from '../markdownContexts'
import { EMPHASIS_FONT_WEIGHT } from '../markdownTextStyles'
import { Picture } from '../pictures/Picture'
import { VUREZAD_FENCE_LANGUAGE } from '../text/markdownConstants'
import type { MarkdownBlock, MarkdownInline } from '../text/markdownTree'
import { wordIndexAfterBlock } from '../text/markdownWords'
import { parseVisualTreeSource } from '../visuals/parseVisualTree'
import { CodeBlock } from './CodeBlock'
import { ListBlock } from './ListBlock'
import { Alert, QuoteBlock } from './QuoteBlock'
import { TableBlock } from './TableBlock'

/**
 * Draws one parsed Markdown block, and through recursion everything nested in it. BlockView works
 * out whether the block is still streaming, publishes that through context, and leaves the choice
 * of component to BlockContent. Lists and quotes come back in through Blocks, which wraps each
 * child in a BlockView again, so nested blocks get the same memoization and streaming state. Code
 * fences may turn into visuals once they are closed, and so may a paragraph that is a single link.
 * A growing reply stays cheap because unchanged blocks compare equal in sameBlock and a fade
 * reaches only blocks that have fading words.
 */
interface BlockViewProps {
  block: MarkdownBlock
  fade: WordFadeIn | null
  /**
   * Set for the last block of a reply that is still streaming, but not for the blocks inside it. Slow work, such as
   * highlighting, waits until the block is complete.
   */
  deferHighlight?: boolean
}

/**
 * Props are compared by sameBlock instead of React's shallow comparison. The streaming flag
 * travels by context because Blocks passes no `deferHighlight` to its children: inside a list in
 * the last block, the flag is false for a code block, but the context still says that it is
 * streaming. A change of context gets past the memo, so nested blocks learn when streaming ends
 * even if their own content stayed the same.
 */
export const BlockView = memo(function BlockView({ block, fade, deferHighlight = false }: BlockViewProps) {
  // The blocks inside a list or quote that is still streaming are streaming, too.
  const streaming = use(IsMarkdownBlockStreamingContext) || deferHighlight
  return (
    <IsMarkdownBlockStreamingContext value={streaming}>
      <BlockContent block={block} fade={fade} deferHighlight={deferHighlight} />
    </IsMarkdownBlockStreamingContext>
  )
}, sameBlock)

function BlockContent({ block, fade, deferHighlight = false }: BlockViewProps): ReactNode {
  // Both hooks run before the switch because every case returns, and hooks must be called in the
  // same order on each render, even if the block at this position changes its type.
  const { hairline } = useColors()
  const muted = use(MarkdownMuted)
  switch (block.type) {
    case 'paragraph':
      return <Paragraph inline={block.inline} fade={fade} />
    case 'heading':
      return <Heading level={block.level} inline={block.inline} fade={fade} />
    case 'code':
      return <CodeOrVisual block={block} deferHighlight={deferHighlight} />
    case 'math': {
      // The LaTeX source stands in for the formula both while MathDisplay loads and as its
      // fallback, so the reader sees the content in either case.
      const latexCode = <CodeBlock text={block.tex} language="latex" deferHighlight={deferHighlight} />
      return <MathDisplay tex={block.tex} muted={muted} fallback={latexCode} whileLoading={latexCode} />
    }
    case 'list':
      return <ListBlock list={block} fade={fade} Blocks={Blocks} />
    case 'quote': {
      const content = <Blocks blocks={block.children} fade={fade} />
      return block.alert ? <Alert kind={block.alert}>{content}</Alert> : <QuoteBlock>{content}</QuoteBlock>
    }
    case 'table':
      return <TableBlock rows={block.rows} fade={fade} />
    case 'rule':
      return <View style={{ height: 1, backgroundColor: hairline }} />
  }
}

interface BlocksProps {
  blocks: readonly MarkdownBlock[]
  fade: WordFadeIn | null
  gap?: number
}

/** The content of a list item, quote or alert. During a fade, only blocks with fading words are rendered again. */
export function Blocks({ blocks, fade, gap = space.lg }: BlocksProps) {
  // A block gets the fade only if its words reach past `fade.from`. With `fade.from` at 10, a
  // block whose end index is 10 gets null and keeps equal props, so its memo skips it, while one
  // that ends at 12 gets the new fade object and is rendered again.
  return (
    <View style={{ gap }}>
      {blocks.map((block, i) => (
        <BlockView
          // biome-ignore lint/suspicious/noArrayIndexKey: blocks have no id
          key={i}
          block={block}
          fade={fade && wordIndexAfterBlock(block) > fade.from ? fade : null}
        />
      ))}
    </View>
  )
}

interface ParagraphProps {
  inline: readonly MarkdownInline[]
  fade: WordFadeIn | null
}

function Paragraph({ inline, fade }: ParagraphProps) {
  const styles = useStyles()
  const muted = use(MarkdownMuted)
  const selectable = use(MarkdownSelectable)
  const pictures = inline.filter(node => node.type === 'image')
  const otherNodes = inline.filter(node => node.type !== 'image')
  // A paragraph of pictures separated only by whitespace becomes a column of pictures. Image,
  // space, image takes this path, and so does a lone image, since `every` is true for an empty
  // list. Image followed by "see" stays a text paragraph, and Inlines receives the image among the
  // other nodes.
  if (pictures.length > 0 && otherNodes.every(node => node.type === 'text' && node.text.trim() === '')) {
    return (
      <View style={{ gap: space.md }}>
        {pictures.map((picture, i) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the same picture may occur twice
          <Picture key={`${i} ${picture.src}`} src={picture.src} alt={picture.alt} />
        ))}
      </View>
    )
  }
  // Both names are undefined for an empty paragraph, hence the optional access below. A link
  // counts only if it is the sole node: with any text after it, even a space, the paragraph is
  // drawn as ordinary text.
  const [only, second] = inline
  const target = only?.type === 'link' && !second ? parseMarkdownLinkTarget(only.href) : null
  if (target?.kind === 'visual') return <MarkdownVisualBlock visualId={target.visualId} />
  return (
    <Text
      selectable={selectable}
      maxFontSizeMultiplier={MAX_FONT_SCALE}
      style={[styles.paragraph, muted && styles.mutedInk]}
    >
      <Inlines nodes={inline} fade={fade} />
    </Text>
  )
}

function Heading({ level, inline, fade }: ParagraphProps & { level: number }) {
  const styles = useStyles()
  const muted = use(MarkdownMuted)
  const selectable = use(MarkdownSelectable)
  // Levels from 3 on share one style, but `aria-level` still reports the real level. In muted text
  // the level style is replaced altogether, so all headings there look alike.
  const levelStyle = level === 1 ? styles.heading1 : level === 2 ? styles.heading2 : styles.heading3
  return (
    <Text
      role="heading"
      aria-level={level}
      selectable={selectable}
      maxFontSizeMultiplier={MAX_FONT_SCALE}
      style={[styles.heading, muted ? styles.mutedHeading : levelStyle]}
    >
      <Inlines nodes={inline} fade={fade} />
    </Text>
  )
}

/**
 * Entries must be lowercase, because the fence language is lowercased before the lookup.
 */
const VISUAL_FENCE_LANGUAGES = new Set(['tarn-visual', 'olvane-visual'])

function CodeOrVisual({
  block: { text, lang, open },
  deferHighlight,
}: {
  block: Extract<MarkdownBlock, { type: 'code' }>
  deferHighlight: boolean
}) {
  const key = lang.toLowerCase()
  // Both conditions are needed. A fence that was never closed in a finished reply is open but no
  // longer growing, and a closed fence in a streaming reply is already complete.
  const streaming = use(IsMarkdownBlockStreamingContext) && open === true
  // Created up front because it serves as the result for plain code, as the fallback and as what
  // is shown during loading. An element that isn't returned or passed on costs no rendering.
  const code = <CodeBlock text={text} language={lang} deferHighlight={deferHighlight} streaming={streaming} />
  // The source of an open fence may be cut off anywhere, so visuals are tried only after it
  // closes. Until then it is shown as code.
  if (!open) {
    // The id is the first line that isn't blank, without surrounding spaces: a blank line, " abc "
    // and then "notes" gives "abc". A fence with no content gives an empty id and falls through to
    // the code block.
    const visualId = VISUAL_FENCE_LANGUAGES.has(key) ? (text.trim().split('\n', 1)[0] ?? '').trim() : ''
    if (visualId) return <MarkdownVisualBlock visualId={visualId} />
    if (key === VUREZAD_FENCE_LANGUAGE)
      return <VurezadBlock source={text} fallback={code} whileLoading={code} />
    // Parsed here only as a test; the card receives the raw source. Text that doesn't parse stays
    // visible as code.
    if (key === 'openui' && parseVisualTreeSource(text, 'openui')) {
      return <InlineVisualCard inlineSource={text} format="openui" whileLoading={code} />
    }
  }
  return code
}

/**
 * The thread id comes from the surrounding file scope and is undefined where there is none.
 */
export function MarkdownVisualBlock({ visualId, title }: { visualId: string; title?: string }) {
  const threadId = use(MarkdownFileScope)?.threadId
  return <InlineVisualCard visualId={visualId} threadId={threadId} title={title} />
}

/**
 * Decides whether BlockView may skip rendering. The cheap identity checks come first, and the
 * block is compared by content, so an equal block in a new object counts as the same. A prop added
 * to BlockViewProps must be compared here too, or a change to it alone won't show.
 */
export function sameBlock(previousProps: BlockViewProps, nextProps: BlockViewProps): boolean {
  if (previousProps.fade !== nextProps.fade || previousProps.deferHighlight !== nextProps.deferHighlight)
    return false
  return structuralEqual(previousProps.block, nextProps.block)
}

const useStyles = themedStyles(colors => ({
  paragraph: { ...typography.reply, color: colors.ink },
  mutedInk: { color: colors.inkSecondary },
  heading: { marginTop: space.xs, color: colors.ink },
  heading1: { ...typography.replyHeading, fontWeight: EMPHASIS_FONT_WEIGHT },
  heading2: { ...typography.replySubheading, fontWeight: EMPHASIS_FONT_WEIGHT },
  heading3: { ...typography.reply, fontWeight: EMPHASIS_FONT_WEIGHT },
  mutedHeading: { ...typography.secondary, color: colors.inkSecondary },
}))
