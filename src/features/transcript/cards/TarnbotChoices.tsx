// Answers that a Tarnbot suggests. Pressing one sends it. If sending fails, the user can choose again.
import { createContext, use, useState } from 'react'
import { Pressable, View } from 'react-native'
import { useT } from '@/i18n'
import { joinLinesIntoParagraph, removeInvisibleCharacters } from '@/i18n/invisibleCharacters'
import { useCanAnswer } from '@/ui/consent/useCanAnswer'
import { tell } from '@/ui/dialogs/dialogQueue'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { LazyRows } from '@/ui/lists/LazyRows'
import { AppText } from '@/ui/text/AppText'
import { centeredCircleStyle, panelBoxStyle, sizes, space, themedStyles, useColors } from '@/ui/theme/theme'
import { useTrackCurrentChatTitle } from '../useTrackCurrentChatTitle'

/** Sends a text to the Tarnbot's chat. Null in all other chats. */
export const TarnbotChoose = createContext<((selectedOption: string) => Promise<void>) | null>(null)

/** Returns a function that sends an option, and resolves to false if that failed. Null outside of a Tarnbot's chat. */
export function useTarnbotChoose(): ((selectedOption: string) => Promise<boolean>) | null {
  const t = useT()
  const choose = use(TarnbotChoose)
  const trackTitle = useTrackCurrentChatTitle()
  if (!choose) return null
  return async selectedOption => {
    const formatTitle = trackTitle()
    haptics.selection()
    try {
      await choose(removeInvisibleCharacters(selectedOption))
      return true
    } catch (error) {
      tell(t('Couldn’t send'), error, formatTitle)
      return false
    }
  }
}

interface TarnbotChoicesProps {
  options: readonly string[]
  chosen?: string
}

export function TarnbotChoices({ options, chosen }: TarnbotChoicesProps) {
  const styles = useStyles()
  const { onColor } = useColors()
  const send = useTarnbotChoose()
  const [picked, setPicked] = useState<string>()
  const chosenOption = chosen ?? picked
  const isAnswered = chosenOption !== undefined
  // Ignore taps until the options have been visible for a moment. They may appear where the user is just about to tap
  // something else.
  const canAnswer = useCanAnswer(options.join('\n'))
  const isLocked = isAnswered || !send || !canAnswer
  const pick = async (option: string) => {
    setPicked(option)
    if (!(await send?.(option))) setPicked(undefined)
  }
  return (
    <View style={styles.column} role="radiogroup">
      <LazyRows>
        {options.map((option, i) => {
          const isChosen = chosenOption?.trim() === option.trim()
          return (
            <Pressable
              // biome-ignore lint/suspicious/noArrayIndexKey: two options can have the same text
              key={i}
              role="radio"
              aria-label={joinLinesIntoParagraph(option)}
              aria-checked={isChosen}
              aria-disabled={isLocked}
              disabled={isLocked}
              onPress={() => void pick(option)}
              style={({ pressed }) => [
                styles.option,
                pressed && styles.pressed,
                isAnswered && !isChosen && styles.passedOver,
              ]}
            >
              <View style={[styles.ring, isChosen && styles.tick]}>
                {isChosen && <Icon name="check" size={12} color={onColor} />}
              </View>
              <AppText style={{ flex: 1, minWidth: 0 }}>{joinLinesIntoParagraph(option)}</AppText>
            </Pressable>
          )
        })}
      </LazyRows>
    </View>
  )
}

const RADIO_SIZE = 20

const useStyles = themedStyles(colors => ({
  column: { paddingHorizontal: sizes.screenPadding, gap: space.md },
  option: {
    flexDirection: 'row',
    alignItems: 'center',
    minHeight: sizes.row,
    gap: space.lg,
    paddingHorizontal: space.lg,
    paddingVertical: space.md,
    ...panelBoxStyle(colors),
  },
  pressed: { backgroundColor: colors.fillHover },
  passedOver: { opacity: 0.45 },
  ring: { ...centeredCircleStyle(RADIO_SIZE), borderWidth: 1.5, borderColor: colors.inkHint },
  tick: { borderColor: colors.success, backgroundColor: colors.success },
}))
