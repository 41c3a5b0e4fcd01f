// Options that a Tarnbot offers. A tap sends one as the user's answer; a choice that did not go out can be made again.
import { createContext, use, useState } from 'react'
import { Pressable, View } from 'react-native'
import { useT } from '@/i18n'
import { inOneParagraph, onlyVisible } from '@/i18n/visibleText'
import { useStoodStill } from '@/ui/consent/useStoodStill'
import { tell } from '@/ui/dialogs/dialogQueue'
import { haptics } from '@/ui/haptics'
import { Icon } from '@/ui/icons/Icon'
import { Rows } from '@/ui/lists/Rows'
import { AppText } from '@/ui/text/AppText'
import { disc, panel, sizes, space, themedStyles, useColors } from '@/ui/theme/theme'
import { useAboutThisChat } from '../useAboutThisChat'

/** Sends a text into the Tarnbot's chat. Null in every other chat. */
export const TarnbotChoose = createContext<((text: string) => Promise<void>) | null>(null)

/** Resolves to whether the choice went out. */
export function useTarnbotChoose(): ((text: string) => Promise<boolean>) | null {
  const t = useT()
  const choose = use(TarnbotChoose)
  const aboutChat = useAboutThisChat()
  if (!choose) return null
  return async text => {
    const titled = aboutChat()
    haptics.selection()
    try {
      await choose(onlyVisible(text))
      return true
    } catch (error) {
      tell(t('Couldn’t send'), error, titled)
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
  const answer = chosen ?? picked
  const isAnswered = answer !== undefined
  // They come while the user may be tapping at what stood there before.
  const isStill = useStoodStill(options.join('\n'))
  const isLocked = isAnswered || !send || !isStill
  const pick = async (option: string) => {
    setPicked(option)
    if (!(await send?.(option))) setPicked(undefined)
  }
  return (
    <View style={styles.column} role="radiogroup">
      <Rows>
        {options.map((option, i) => {
          const isChosen = answer?.trim() === option.trim()
          return (
            <Pressable
              // biome-ignore lint/suspicious/noArrayIndexKey: two options may read the same
              key={i}
              role="radio"
              aria-label={inOneParagraph(option)}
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
              <AppText style={{ flex: 1, minWidth: 0 }}>{inOneParagraph(option)}</AppText>
            </Pressable>
          )
        })}
      </Rows>
    </View>
  )
}

const RING = 20

const useStyles = themedStyles(colors => ({
  column: { paddingHorizontal: sizes.screenPadding, gap: space.md },
  option: {
    flexDirection: 'row',
    alignItems: 'center',
    minHeight: sizes.row,
    gap: space.lg,
    paddingHorizontal: space.lg,
    paddingVertical: space.md,
    ...panel(colors),
  },
  pressed: { backgroundColor: colors.fillHover },
  passedOver: { opacity: 0.45 },
  ring: { ...disc(RING), borderWidth: 1.5, borderColor: colors.inkHint },
  tick: { borderColor: colors.success, backgroundColor: colors.success },
}))
