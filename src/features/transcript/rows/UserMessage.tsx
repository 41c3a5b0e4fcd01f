// A message from the user with its files and its delivery status. Also says if the message came from another chat.
import { use, useState } from 'react'
import { View } from 'react-native'
import { HighlightedText, useIsCurrentSearchResult } from '@/features/markdown/search/searchHighlight'
import { plainText } from '@/features/markdown/text/plainText'
import { useLanguage, useT } from '@/i18n'
import type { FileEntry, UserMessageItem } from '@/tarn/conversation/conversationTypes'
import { separateQuoteFromMessage } from '@/tarn/words/prependQuote'
import { haptics } from '@/ui/haptics'
import { MountOnFirstOpen } from '@/ui/sheets/MountOnFirstOpen'
import { AppText } from '@/ui/text/AppText'
import { useTruncatedText } from '@/ui/text/useTruncatedText'
import { sizes, space, themedStyles } from '@/ui/theme/theme'
import { StarterPromptBubble } from '../cards/StarterPromptBubble'
import { matchProjectStarterPrompt } from '../cards/starterPrompts'
import { UserAttachmentGrid } from '../cards/UserAttachmentGrid'
import { UserMessageMenu } from '../menus/UserMessageMenu'
import { LocalAttachmentPreviews } from '../transcriptContexts'
import { PendingLine } from './PendingLine'
import { MessageBubbleLink, UserMessageBubble } from './UserMessageBubble'

/**
 * Lays out one message of the user as a column: files, text, a note if it was forwarded, the
 * delivery status, and the menu. Text that matches a starter prompt in the current language
 * becomes a card. Other text goes into a bubble that sets its quote apart and collapses when long.
 * Both open the same menu, whose open state is kept in `UserMessage`, while `TextBubble` keeps
 * whether it is expanded.
 */
interface UserMessageProps {
  item: UserMessageItem
  files?: readonly FileEntry[]
  /** True while the agent is still working on this turn. */
  isTurnRunning: boolean
}

export function UserMessage({ item, files = [], isTurnRunning }: UserMessageProps) {
  const t = useT()
  const language = useLanguage()
  const localAttachments = use(LocalAttachmentPreviews).get(item.id) ?? []
  const [menuOpen, setMenuOpen] = useState(false)
  const openMenu = () => {
    haptics.present()
    setMenuOpen(true)
  }
  const { id, text, origin, pending, attachments = 0 } = item
  const starterPrompt = matchProjectStarterPrompt(text, language)
  // The bare count is only a fallback. With `attachments` at 3 and neither files nor local
  // previews, the grid gets 3. With a single local preview it gets 0, so no attachment is shown
  // twice.
  const unknownFileCount = files.length + localAttachments.length === 0 ? attachments : 0
  return (
    <View style={{ gap: space.sm }}>
      <UserAttachmentGrid files={files} local={localAttachments} fallbackCount={unknownFileCount} />
      {starterPrompt ? (
        <StarterPromptBubble {...starterPrompt} onLongPress={openMenu} />
      ) : (
        text !== '' && <TextBubble text={text} onLongPress={openMenu} />
      )}
      {origin === 'forwarded' && (
        <AppText variant="caption" tone="inkHint" style={caption}>
          {t('Sent from another chat')}
        </AppText>
      )}
      {pending && <PendingLine id={id} state={pending} files={localAttachments} />}
      <MountOnFirstOpen open={menuOpen}>
        {() => (
          <UserMessageMenu
            item={item}
            isTurnRunning={isTurnRunning}
            open={menuOpen}
            onClose={() => setMenuOpen(false)}
          />
        )}
      </MountOnFirstOpen>
    </View>
  )
}

const COLLAPSED_LINES = 5
const COLLAPSED_QUOTE_LINES = 2

function TextBubble({ text, onLongPress }: { text: string; onLongPress: () => void }) {
  const t = useT()
  // Only the user's own choice is stored. Expansion by the search is worked out on each render, so
  // it ends by itself when the search moves on.
  const [isExpandedByUser, setExpandedByUser] = useState(false)
  // Expand the message while it contains the current search match, because the match may be in the collapsed part.
  const expanded = useIsCurrentSearchResult() || isExpandedByUser
  const styles = useStyles()
  const parts = separateQuoteFromMessage(text)
  const quote = plainText(parts?.quote)
  // If there is only a quote, the message stays empty, so the text isn't shown twice. If the quote
  // has no plain text and no message follows, as in `> ![](a.png)`, the whole text is shown as it
  // was typed.
  const message = parts?.message || (quote ? '' : text)
  // Quote and message are cut separately, at 2 and 5 lines, but one flag expands both, and one
  // link appears if either is cut.
  const visibleQuote = useTruncatedText(quote, COLLAPSED_QUOTE_LINES, expanded)
  const visibleMessage = useTruncatedText(message, COLLAPSED_LINES, expanded)
  return (
    <UserMessageBubble onLongPress={onLongPress}>
      {quote !== '' && (
        <View style={[styles.quote, message !== '' && { marginBottom: space.sm }]}>
          <AppText variant="secondary" tone="inkSecondary" {...visibleQuote.textProps}>
            <HighlightedText text={visibleQuote.renderedText} />
          </AppText>
        </View>
      )}
      {message !== '' && (
        <AppText variant="reply" {...visibleMessage.textProps}>
          <HighlightedText text={visibleMessage.renderedText} />
        </AppText>
      )}
      {(visibleMessage.isTruncated || visibleQuote.isTruncated) && (
        <MessageBubbleLink
          label={expanded ? t('Show less') : t('Show more')}
          onPress={() => setExpandedByUser(!expanded)}
        />
      )}
    </UserMessageBubble>
  )
}

const useStyles = themedStyles(colors => ({
  quote: {
    paddingLeft: space.md,
    borderLeftWidth: 2,
    borderColor: colors.stroke,
  },
}))

/**
 * `as const` keeps `'right'` a literal type. As a plain `string`, it wouldn't fit `textAlign`.
 */
const caption = { textAlign: 'right', paddingHorizontal: sizes.screenPadding } as const
