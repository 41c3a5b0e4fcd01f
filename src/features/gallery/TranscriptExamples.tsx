// A transcript that is longer than any realistic chat, for testing scrolling and reopening.
import { useState } from 'react'
import { View } from 'react-native'
import { Transcript } from '@/features/transcript/list/Transcript'
import type { Turn } from '@/tarn/conversation/conversationTypes'
import { PillButton } from '@/ui/forms/PillButton'
import { RADIUS_CURVE, radii, sizes, themedStyles } from '@/ui/theme/theme'
import { ComponentExample } from './ComponentExample'

/**
 * The count also goes into the example's heading, so changing it here keeps the heading "2000
 * turns" in step with the list.
 */
const TURN_COUNT = 2000

/**
 * Builds one question and answer from the night's number alone, so the same number gives the same
 * turn again. The number is part of the turn id and of both item ids, which keeps them unique as
 * long as no night is passed twice.
 */
function createTurn(night: number): Turn {
  // The answer's length varies with the night, from one to seven sentences. Night 1 gives 37 % 14
  // = 9 hours, repeated twice; night 7 gives 259 % 14 = 7 hours, once.
  const answer = `The lamp was lit for ${(night * 37) % 14} hours. `.repeat(1 + (night % 7))
  return {
    id: `night-${night}`,
    items: [
      { type: 'user', id: `asked-${night}`, text: `Night ${night}. How was it?`, at: night },
      { type: 'text', id: `said-${night}`, text: answer, fileScope: {} },
    ],
    copyText: answer,
    completedAt: night,
    footer: true,
  }
}

export function TranscriptExamples() {
  const styles = useStyles()
  // The initialiser function runs on mount only, so the turns, nights 1 to 2000, are built once
  // and the same array is handed over after every press.
  const [turns] = useState(() => Array.from({ length: TURN_COUNT }, (_, i) => createTurn(i + 1)))
  // While this is false the Transcript isn't rendered at all. "Come back" therefore mounts a new
  // one with the old turns, which is how reopening is tried out.
  const [open, setOpen] = useState(true)
  return (
    <ComponentExample name={`${TURN_COUNT} turns`}>
      <PillButton label={open ? 'Leave' : 'Come back'} onPress={() => setOpen(!open)} />
      <View style={styles.screen}>{open && <Transcript sessionId="gallery" turns={turns} />}</View>
    </ComponentExample>
  )
}

/**
 * The fixed height gives the transcript a window of its own inside the gallery page. The negative
 * margin takes back half of the screen padding on both sides, and the hidden overflow cuts the
 * rows off at the rounded corners.
 */
const useStyles = themedStyles(colors => ({
  screen: {
    height: 620,
    marginHorizontal: -sizes.screenPadding / 2,
    borderWidth: 1,
    borderColor: colors.hairline,
    borderRadius: radii.card,
    ...RADIUS_CURVE,
    overflow: 'hidden',
  },
}))
