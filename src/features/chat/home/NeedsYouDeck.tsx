// A small deck of cards for what waits elsewhere. A swipe brings the next one to the front, a tap below shows all.
import { useState } from 'react'
import { View } from 'react-native'
import { useT } from '@/i18n'
import { scheduleOnRN } from '@/platform/motion'
import { type Pan, PanArea } from '@/platform/pan'
import { PillButton } from '@/ui/forms/PillButton'
import { haptics } from '@/ui/haptics'
import { Rows } from '@/ui/lists/Rows'
import { AppText } from '@/ui/text/AppText'
import { inMiddle, space } from '@/ui/theme/theme'
import type { NeedsYouCard } from './needsYou'
import { CoveredCard, WaitingCard } from './WaitingCard'

interface NeedsYouDeckProps {
  cards: readonly NeedsYouCard[]
  colorOf: (projectId: string) => string
}

/** The cards behind the front one, from the next to the last that is drawn. */
const BEHIND = [
  { scale: 0.96, opacity: 0.6 },
  { scale: 0.92, opacity: 0.35 },
] as const
const STEP = 6
const WIDEST = 480

export function NeedsYouDeck({ cards, colorOf }: NeedsYouDeckProps) {
  const t = useT()
  const [unfolded, setUnfolded] = useState(false)
  const [turned, setTurned] = useState(0)
  const isDeck = cards.length > 1
  const swipe = swipes(isDeck, direction => {
    haptics.selection()
    setTurned(turned + direction)
  })
  const front = cards[((turned % cards.length) + cards.length) % cards.length]
  if (!front) return null
  const behind = BEHIND.slice(0, cards.length - 1)
  const bottom = STEP * behind.length
  return (
    <View style={[inMiddle(WIDEST), { gap: space.lg }]}>
      {isDeck && (
        <AppText variant="captionMedium" tone="inkSecondary" role="heading" style={{ textAlign: 'center' }}>
          {t('Waiting for you')}
        </AppText>
      )}
      {isDeck && unfolded ? (
        <Rows>
          {cards.map(card => (
            <WaitingCard key={card.key} card={card} colorOf={colorOf} />
          ))}
        </Rows>
      ) : (
        <PanArea pan={swipe} style={{ paddingBottom: bottom }}>
          {behind
            .map(({ scale, opacity }, depth) => {
              const transform = [{ translateY: STEP * (depth + 1) }, { scale }]
              return <CoveredCard key={scale} style={{ bottom, opacity, transform }} />
            })
            .reverse()}
          <WaitingCard key={front.key} card={front} colorOf={colorOf} />
        </PanArea>
      )}
      {isDeck && (
        <PillButton
          label={unfolded ? t('Show fewer') : t('Show {n} more', { n: cards.length - 1 })}
          onPress={() => {
            haptics.selection()
            setUnfolded(!unfolded)
          }}
          style={{ alignSelf: 'center' }}
        />
      )}
    </View>
  )
}

/** Less than the drawer waits for: a swipe to the right over the deck would open it. */
const TAKEN_FROM = 4
const LEAST_TRAVEL = 32
/** Points in a second. */
const LEAST_SPEED = 350

/** Tells 1 for a swipe to the left and -1 for one to the right. Vertical drags scroll the page. */
const swipes = (enabled: boolean, onSwipe: (direction: 1 | -1) => void): Pan => ({
  enabled,
  axis: 'x',
  begins: { along: TAKEN_FROM, across: TAKEN_FROM },
  onEnd: (travel, velocity) => {
    'worklet'
    const counts = Math.abs(travel) >= LEAST_TRAVEL || Math.abs(velocity) >= LEAST_SPEED
    if (counts) scheduleOnRN(onSwipe, travel < 0 ? 1 : -1)
  },
})
