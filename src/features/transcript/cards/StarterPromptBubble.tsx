// A message with a predefined starter prompt. The long text is collapsed to its short name.
import { memo, useState } from 'react'
import { HighlightedText, useIsCurrentSearchResult } from '@/features/markdown/search/searchHighlight'
import { useT } from '@/i18n'
import { haptics } from '@/ui/haptics'
import { AppText } from '@/ui/text/AppText'
import { MessageBubbleLink, UserMessageBubble } from '../rows/UserMessageBubble'

interface StarterPromptBubbleProps {
  shortLabel: string
  fullPrompt: string
  onLongPress: () => void
}

/**
 * `memo` skips rendering while all three props are unchanged. An `onLongPress` that the parent
 * creates anew each time would defeat this.
 */
export const StarterPromptBubble = memo(function StarterPromptBubble({
  shortLabel,
  fullPrompt,
  onLongPress,
}: StarterPromptBubbleProps) {
  const t = useT()
  const [isExpandedByUser, setExpandedByUser] = useState(false)
  // A search result opens the prompt without touching the user's own choice. When the search moves
  // on to another message, a bubble that the user never opened collapses again. The search
  // highlight is only drawn in the expanded text.
  const isExpanded = useIsCurrentSearchResult() || isExpandedByUser
  const toggle = () => {
    haptics.selection()
    setExpandedByUser(!isExpanded)
  }
  return (
    <UserMessageBubble onLongPress={onLongPress}>
      <AppText variant="reply">{isExpanded ? <HighlightedText text={fullPrompt} /> : shortLabel}</AppText>
      <MessageBubbleLink
        label={isExpanded ? t('Hide full prompt') : t('Show full prompt')}
        onPress={toggle}
      />
    </UserMessageBubble>
  )
})
