// A known long prompt as a bubble of the user's, folded to its short name.
import { memo, useState } from 'react'
import { useT } from '@/i18n'
import { haptics } from '@/ui/haptics'
import { AppText } from '@/ui/text/AppText'
import { BubbleLink, UserBubble } from '../rows/UserBubble'

interface StarterPromptBubbleProps {
  shortLabel: string
  fullPrompt: string
  onLongPress: () => void
}

export const StarterPromptBubble = memo(function StarterPromptBubble({
  shortLabel,
  fullPrompt,
  onLongPress,
}: StarterPromptBubbleProps) {
  const t = useT()
  const [unfolded, setUnfolded] = useState(false)
  const toggle = () => {
    haptics.selection()
    setUnfolded(!unfolded)
  }
  return (
    <UserBubble onHold={onLongPress}>
      <AppText variant="reply">{unfolded ? fullPrompt : shortLabel}</AppText>
      <BubbleLink label={unfolded ? t('Hide full prompt') : t('Show full prompt')} onPress={toggle} />
    </UserBubble>
  )
})
