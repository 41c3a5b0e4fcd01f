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
import { WaitingCard } from './WaitingCard'

export interface NeedsYouDeckProps {
  cards: readonly NeedsYouCard[]
  colorOf: (projectId: string) => string
}

/** From the front card to the last. */
const LOOKS = [
  { scale: 1, opacity: 1 },
  { scale: 0.96, opacity: 0.6 },
  { scale: 0.92, opacity: 0.35 },
] as const
/** So many are drawn. */
const DEPTH = LOOKS.length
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
  if (cards.length === 0) return null
  const front = ((turned % cards.length) + cards.length) % cards.length
  const inOrder = [...cards.slice(front), ...cards.slice(0, front)].slice(0, DEPTH)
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
        <PanArea pan={swipe} style={{ paddingBottom: STEP * (inOrder.length - 1) }}>
          {inOrder
            .map((card, depth) => (
              <View key={card.key} {...(depth > 0 && BEHIND)} style={[depth > 0 && COVERED, lookAt(depth)]}>
                <WaitingCard card={card} colorOf={colorOf} />
              </View>
            ))
            .reverse()}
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

function lookAt(depth: number) {
  const { scale, opacity } = LOOKS[depth] ?? LOOKS[2]
  return { opacity, transform: [{ translateY: STEP * depth }, { scale }] }
}

const BEHIND = { 'aria-hidden': true, importantForAccessibility: 'no-hide-descendants' } as const
const COVERED = { position: 'absolute', top: 0, left: 0, right: 0, pointerEvents: 'none' } as const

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
