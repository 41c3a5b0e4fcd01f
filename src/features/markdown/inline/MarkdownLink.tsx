// A link. Its style and what happens when it is pressed depend on its target.
import { type ReactNode, use } from 'react'

import { useT } from '@/i18n'
import { Text } from '@/ui/text/Text'
import { withInlinePadding } from '@/ui/text/withInlinePadding'
import { linkContext } from '../links/linkContext'
import { linkProps } from '../links/linkProps'
import { parseMarkdownLinkTarget } from '../links/markdownLinkTarget'
import { openLink, openLinkAfterCheck } from '../links/openLink'
import { useFileOpener, useLocalPreviewOpener } from '../markdownContexts'
import { useMarkdownTextStyles } from '../markdownTextStyles'
import type { MarkdownInline } from '../text/markdownTree'
import { inlinePlainText } from '../text/plainText'
import { TranscriptThreadChip } from '../threads/TranscriptThreadChip'
import { InlineVisualOpenerContext } from '../visuals/InlineVisualSheet'

interface MarkdownLinkProps {
  href: string
  /**
   * The same array object as in `paragraph`, not a copy, because `linkContext` compares by
   * identity.
   */
  nodes: readonly MarkdownInline[]
  paragraph: readonly MarkdownInline[]
  /** The rendered `nodes`. */
  children: ReactNode
}

/**
 * Parses `href` into a target and picks the element by its kind. Visual, preview, file, external
 * and system links go through `openAfterCheck` when pressed; a thread becomes a chip, and an
 * ignored target leaves just the text, without a role or press handler.
 */
export function MarkdownLink({ href, nodes, paragraph, children }: MarkdownLinkProps) {
  const t = useT()
  const styles = useMarkdownTextStyles()
  const openFile = useFileOpener()
  const openPreview = useLocalPreviewOpener()
  const openVisual = use(InlineVisualOpenerContext)
  const target = parseMarkdownLinkTarget(href)
  // Collects the surrounding text only on a press, not on each render. `address` is what the
  // link's text is compared with, and `open` is handed over as a callback so that the check can
  // come first.
  const openAfterCheck = (address: string, open: () => unknown) =>
    void openLinkAfterCheck(linkContext(paragraph, nodes), address, open)
  switch (target.kind) {
    case 'ignore':
      return children
    case 'thread':
      // An empty label becomes undefined, so the chip can tell that the link has no text.
      return (
        <TranscriptThreadChip inline threadId={target.threadId} label={inlinePlainText(nodes) || undefined} />
      )
    case 'visual': {
      const title = inlinePlainText(nodes) || t('A chart or page')
      return (
        <Text
          role="link"
          style={styles.link}
          onPress={() => openAfterCheck(href, () => openVisual?.({ visualId: target.visualId, title }))}
        >
          {children}
        </Text>
      )
    }
    // Without a preview opener in the context, the check still runs but nothing opens afterwards.
    case 'localhost':
      return (
        <Text
          role="link"
          accessibilityHint={t('Local preview')}
          style={styles.preview}
          onPress={() => openAfterCheck(target.url, () => openPreview?.(target.url))}
        >
          {withInlinePadding(children)}
        </Text>
      )
    case 'file': {
      // The opener needs the complete link to know that the file belongs to another chat.
      const file = target.threadId ? href : target.path
      return (
        <Text
          role="link"
          style={[styles.file, openFile ? styles.openFile : styles.link]}
          onPress={() => openAfterCheck(target.path, () => openFile?.(file, target.line))}
        >
          {children}
        </Text>
      )
    }
    // In browsers `linkProps` adds a real address. Its press handler prevents the default action,
    // so a normal click doesn't navigate before the check.
    case 'external':
    case 'system':
      return (
        <Text
          {...linkProps(target.url, () => openAfterCheck(target.url, () => openLink(target.url)))}
          style={styles.link}
        >
          {children}
        </Text>
      )
  }
}
