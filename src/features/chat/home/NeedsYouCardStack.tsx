// A small stack of cards for everything that waits for the user. A swipe brings the next card to the front, and a
// button below shows all cards.
import { useState } from 'react'
import { View } from 'react-native'
import { useT } from '@/i18n'
import { scheduleOnRN } from '@/platform/motion'
import { PanGestureArea, type PanGestureOptions } from '@/platform/pan'
import { PillButton } from '@/ui/forms/PillButton'
import { haptics } from '@/ui/haptics'
import { LazyRows } from '@/ui/lists/LazyRows'
import { AppText } from '@/ui/text/AppText'
import { centeredColumnStyle, space } from '@/ui/theme/theme'
import type { NeedsYouCard } from './needsYouCards'
import { StackedCardEdge, WaitingCard } from './WaitingCard'

interface NeedsYouCardStackProps {
  cards: readonly NeedsYouCard[]
  projectColorOf: (projectId: string) => string
}

/** Styles of the cards behind the front one, nearest first. */
const BACK_CARD_STYLES = [
  { scale: 0.96, opacity: 0.6 },
  { scale: 0.92, opacity: 0.35 },
] as const
const CARD_OFFSET = 6
const MAX_WIDTH = 480

export function NeedsYouCardStack({ cards, projectColorOf }: NeedsYouCardStackProps) {
  const t = useT()
  const [isExpanded, setIsExpanded] = useState(false)
  const [frontIndex, setFrontIndex] = useState(0)
  const hasSeveralCards = cards.length > 1
  const swipe = createSwipePan(hasSeveralCards, direction => {
    haptics.selection()
    setFrontIndex(frontIndex + direction)
  })
  const front = cards[((frontIndex % cards.length) + cards.length) % cards.length]
  if (!front) return null
  const backCards = BACK_CARD_STYLES.slice(0, cards.length - 1)
  const bottom = CARD_OFFSET * backCards.length
  return (
    <View style={[centeredColumnStyle(MAX_WIDTH), { gap: space.lg }]}>
      {hasSeveralCards && (
        <AppText variant="captionMedium" tone="inkSecondary" role="heading" style={{ textAlign: 'center' }}>
          {t('Waiting for you')}
        </AppText>
      )}
      {hasSeveralCards && isExpanded ? (
        <LazyRows>
          {cards.map(card => (
            <WaitingCard key={card.key} card={card} projectColorOf={projectColorOf} />
          ))}
        </LazyRows>
      ) : (
        <PanGestureArea pan={swipe} style={{ paddingBottom: bottom }}>
          {backCards
            .map(({ scale, opacity }, depth) => {
              const transform = [{ translateY: CARD_OFFSET * (depth + 1) }, { scale }]
              return <StackedCardEdge key={scale} style={{ bottom, opacity, transform }} />
            })
            .reverse()}
          <WaitingCard key={front.key} card={front} projectColorOf={projectColorOf} />
        </PanGestureArea>
      )}
      {hasSeveralCards && (
        <PillButton
          label={isExpanded ? t('Show fewer') : t('Show {n} more', { n: cards.length - 1 })}
          onPress={() => {
            haptics.selection()
            setIsExpanded(!isExpanded)
          }}
          style={{ alignSelf: 'center' }}
        />
      )}
    </View>
  )
}

/** Smaller than the drawer's threshold. Otherwise a swipe to the right on the cards would open the drawer. */
const PAN_THRESHOLD = 4
const MIN_SWIPE_DISTANCE = 32
/** In points per second. */
const MIN_SWIPE_VELOCITY = 350

/**
 * Calls `onSwipe` with 1 after a swipe to the left, and with -1 after a swipe to the right. Vertical drags scroll the
 * page.
 */
const createSwipePan = (enabled: boolean, onSwipe: (direction: 1 | -1) => void): PanGestureOptions => ({
  enabled,
  axis: 'x',
  activation: { along: PAN_THRESHOLD, across: PAN_THRESHOLD },
  onEnd: (travel, velocity) => {
    'worklet'
    const isSwipe = Math.abs(travel) >= MIN_SWIPE_DISTANCE || Math.abs(velocity) >= MIN_SWIPE_VELOCITY
    if (isSwipe) scheduleOnRN(onSwipe, travel < 0 ? 1 : -1)
  },
})
