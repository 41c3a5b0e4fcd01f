// For whoever looks for something in a chat whose first turns are still on the computer: says that they weren't
// searched, and fetches them until something is found.
import { useEffect, useState } from 'react'
import { Pressable } from 'react-native'
import { useT } from '@/i18n'
import { haptics } from '@/ui/haptics'
import { AppText } from '@/ui/text/AppText'
import { radii, sizes, space, themedStyles, useElevation } from '@/ui/theme/theme'

interface OlderUnsearchedProps {
  /** So far. Who wants all there is gives none: then it goes on to the beginning of the chat. */
  found?: number
  firstTurnId: string | undefined
  loadOlder: () => Promise<void>
}

export function OlderUnsearched({ found = 0, firstTurnId, loadOlder }: OlderUnsearchedProps) {
  const t = useT()
  const styles = useStyles()
  const elevation = useElevation()
  const [foundBefore, setFoundBefore] = useState<number>()
  const searching = foundBefore === found
  // One page after the other: each brings another first turn.
  // biome-ignore lint/correctness/useExhaustiveDependencies: the next page is due when this one has come
  useEffect(() => {
    if (searching) loadOlder().catch(() => setFoundBefore(undefined))
  }, [searching, firstTurnId, loadOlder])
  return (
    <Pressable
      role="button"
      disabled={searching}
      onPress={() => {
        haptics.selection()
        setFoundBefore(found)
      }}
      style={({ pressed }) => [styles.pill, elevation.composer, pressed && styles.pressed]}
    >
      <AppText variant="caption" tone={searching ? 'inkSecondary' : 'accent'} aria-live="polite">
        {searching ? t('Searching older messages…') : t('Search older messages too')}
      </AppText>
    </Pressable>
  )
}

const useStyles = themedStyles(colors => ({
  pill: {
    alignSelf: 'center',
    justifyContent: 'center',
    minHeight: sizes.touch,
    marginTop: space.sm,
    paddingHorizontal: space.xl,
    borderRadius: radii.pill,
    backgroundColor: colors.panel,
  },
  pressed: { backgroundColor: colors.fillHover },
}))
