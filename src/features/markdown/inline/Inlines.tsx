// Renders the inline content of a paragraph, heading or table cell.
import { Fragment, type ReactNode, use } from 'react'
import { renderTextInChunks } from '@/ui/text/renderTextInChunks'
import { Text } from '@/ui/text/Text'
import { MathInText } from '../lazyMarkdownViews'
import { formatDisplayPath } from '../links/inlineFileName'
import { MarkdownMuted, type WordFadeIn } from '../markdownContexts'
import { useMarkdownTextStyles } from '../markdownTextStyles'
import { PictureNameLink } from '../pictures/PictureNameLink'
import { HighlightedText, SearchHighlightContext } from '../search/searchHighlight'
import type { MarkdownInline } from '../text/markdownTree'
import { FadingText } from './FadingText'
import { InlineCode } from './InlineCode'
import { MarkdownLink } from './MarkdownLink'

/**
 * Applies to muted text. Math gets no number, only whether the opacity is below 1.
 */
const MUTED_OPACITY = 0.65

interface InlinesProps {
  nodes: readonly MarkdownInline[]
  /**
   * The complete text that the nodes are part of. Default: the nodes themselves. When a link is pressed, it is checked
   * together with the text around it.
   */
  paragraph?: readonly MarkdownInline[]
  /**
   * Null shows text without a fade. Otherwise only text nodes that carry a `word` number fade in.
   */
  fade?: WordFadeIn | null
  insideLink?: boolean
}

export function Inlines({ nodes, paragraph = nodes, fade = null, insideLink = false }: InlinesProps) {
  const styles = useMarkdownTextStyles()
  const opacity = use(MarkdownMuted) ? MUTED_OPACITY : 1
  // A query of only spaces counts as no search, and so does a missing context.
  const isSearching = Boolean(use(SearchHighlightContext)?.query.trim())

  const renderNode = (node: MarkdownInline): ReactNode => {
    switch (node.type) {
      case 'text':
        // Fading goes before search highlighting. The comparison with undefined lets word 0 fade
        // too.
        if (fade && node.word !== undefined) {
          return <FadingText text={node.text} word={node.word} fade={fade} tone={opacity} />
        }
        // During a search the text is passed on unformatted, so no invisible joiner gets between
        // the letters that are compared with the query.
        return isSearching ? (
          <HighlightedText text={node.text} />
        ) : (
          renderTextInChunks(formatDisplayPath(node.text))
        )
      case 'code':
        // Code in a link stays plain text, so that the press belongs to the surrounding
        // `MarkdownLink`.
        return insideLink ? (
          <Text style={styles.code}>{formatDisplayPath(node.text)}</Text>
        ) : (
          <InlineCode text={node.text} />
        )
      // The node type is also the name of its style. `paragraph` is passed down unchanged, so a
      // link in bold text is still checked against the whole paragraph.
      case 'strong':
      case 'em':
      case 'strike':
        return (
          <Text style={styles[node.type]}>
            <Inlines nodes={node.children} paragraph={paragraph} fade={fade} insideLink={insideLink} />
          </Text>
        )
      // `node.children` must be the very array that is in `paragraph`. `linkContext` finds the
      // link by identity, and with a copy all text would count as "before" and the link's own
      // words would be empty.
      case 'link':
        return (
          <MarkdownLink href={node.href} nodes={node.children} paragraph={paragraph}>
            <Inlines nodes={node.children} fade={fade} insideLink />
          </MarkdownLink>
        )
      // The TeX source stands in for the formula, both while the view loads and as its fallback.
      case 'math': {
        const texSource = <Text style={styles.tintedCode}>{node.tex}</Text>
        return <MathInText tex={node.tex} muted={opacity < 1} fallback={texSource} whileLoading={texSource} />
      }
      case 'image':
        return <PictureNameLink src={node.src} alt={node.alt} />
    }
  }
  // biome-ignore lint/suspicious/noArrayIndexKey: inline nodes have no id
  return nodes.map((node, i) => <Fragment key={i}>{renderNode(node)}</Fragment>)
}
