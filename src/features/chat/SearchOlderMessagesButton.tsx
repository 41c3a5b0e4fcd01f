// Shown during a search in a chat whose older turns haven't been loaded. Says that these weren't searched, and loads
// them until there is another result.
import { useEffect, useState } from 'react'
import { Pressable } from 'react-native'
import { useT } from '@/i18n'
import { haptics } from '@/ui/haptics'
import { AppText } from '@/ui/text/AppText'
import { radii, sizes, space, themedStyles, useElevation } from '@/ui/theme/theme'

interface SearchOlderMessagesButtonProps {
  /** Number of results so far. Loading stops when it changes. Without this prop, the complete chat is loaded. */
  resultCount?: number
  firstTurnId: string | undefined
  loadOlder: () => Promise<void>
}

export function SearchOlderMessagesButton({
  resultCount = 0,
  firstTurnId,
  loadOlder,
}: SearchOlderMessagesButtonProps) {
  const t = useT()
  const styles = useStyles()
  const elevation = useElevation()
  const [resultCountAtStart, setResultCountAtStart] = useState<number>()
  const isSearching = resultCountAtStart === resultCount
  // Load one page after another. Each page changes `firstTurnId`, which runs this effect again.
  // biome-ignore lint/correctness/useExhaustiveDependencies: a changed `firstTurnId` means that a page has arrived and the next one is due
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
