// For whoever looks for something in a chat whose first turns are still on the computer: says that they weren't
// searched, and fetches them until something is found.
import { useEffect, useState } from 'react'
import { Pressable } from 'react-native'
import { useT } from '@/i18n'
import { haptics } from '@/ui/haptics'
import { AppText } from '@/ui/text/AppText'
import { radii, sizes, space, themedStyles, useElevation } from '@/ui/theme/theme'

interface SearchOlderButtonProps {
  /** So far. Who wants all there is gives none: then it goes on to the beginning of the chat. */
  resultCount?: number
  firstTurnId: string | undefined
  loadOlder: () => Promise<void>
}

export function SearchOlderMessagesButton({
  resultCount = 0,
  firstTurnId,
  loadOlder,
}: SearchOlderButtonProps) {
  const t = useT()
  const styles = useStyles()
  const elevation = useElevation()
  const [resultCountAtStart, setResultCountAtStart] = useState<number>()
  const isSearching = resultCountAtStart === resultCount
  // One page after the other: each brings another first turn.
  // biome-ignore lint/correctness/useExhaustiveDependencies: the next page is due when this one has come
  useEffect(() => {
    if (isSearching) loadOlder().catch(() => setResultCountAtStart(undefined))
  }, [isSearching, firstTurnId, loadOlder])
  return (
    <Pressable
      role="button"
      disabled={isSearching}
      onPress={() => {
        haptics.selection()
        setResultCountAtStart(resultCount)
      }}
      style={({ pressed }) => [styles.pill, elevation.composer, pressed && styles.pressed]}
    >
      <AppText variant="caption" tone={isSearching ? 'inkSecondary' : 'accent'} aria-live="polite">
        {isSearching ? t('Searching older messages…') : t('Search older messages too')}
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
