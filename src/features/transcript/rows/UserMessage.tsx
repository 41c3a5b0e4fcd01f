// What the user said: files, words, and how the message came here or how far it has come.
import { use, useState } from 'react'
import { View } from 'react-native'
import { HighlightedText, useIsFound } from '@/features/markdown/search/searchHighlight'
import { plainText } from '@/features/markdown/text/plainText'
import { useLanguage, useT } from '@/i18n'
import type { FileEntry, UserItem } from '@/tarn/conversation/types'
import { takenApart } from '@/tarn/words/quotes'
import { haptics } from '@/ui/haptics'
import { FromFirstOpening } from '@/ui/sheets/FromFirstOpening'
import { AppText } from '@/ui/text/AppText'
import { useCutText } from '@/ui/text/useCutText'
import { sizes, space, themedStyles } from '@/ui/theme/theme'
import { StarterPromptBubble } from '../cards/StarterPromptBubble'
import { matchProjectStarterPrompt } from '../cards/starterPrompts'
import { UserAttachmentGrid } from '../cards/UserAttachmentGrid'
import { LocalAttachmentPreviews } from '../contexts'
import { UserMenu } from '../menus/UserMenu'
import { PendingLine } from './PendingLine'
import { BubbleLink, UserBubble } from './UserBubble'

interface UserMessageProps {
  item: UserItem
  /** The files that came with it. */
  files?: readonly FileEntry[]
  /** The turn still works or writes. */
  turnLive: boolean
}

export function UserMessage({ item, files = [], turnLive }: UserMessageProps) {
  const t = useT()
  const language = useLanguage()
  const local = use(LocalAttachmentPreviews).get(item.id) ?? []
  const [menuOpen, setMenuOpen] = useState(false)
  const openMenu = () => {
    haptics.present()
    setMenuOpen(true)
  }
  const { id, text, origin, pending, attachments = 0 } = item
  const starter = matchProjectStarterPrompt(text, language)
  const unknownFiles = files.length + local.length === 0 ? attachments : 0
  return (
    <View style={{ gap: space.sm }}>
      <UserAttachmentGrid files={files} local={local} fallbackCount={unknownFiles} />
      {starter ? (
        <StarterPromptBubble {...starter} onLongPress={openMenu} />
      ) : (
        text !== '' && <TextBubble text={text} onHold={openMenu} />
      )}
      {origin === 'forwarded' && (
        <AppText variant="caption" tone="inkHint" style={caption}>
          {t('Sent from another chat')}
        </AppText>
      )}
      {pending && <PendingLine id={id} state={pending} files={local} />}
      <FromFirstOpening open={menuOpen}>
        {() => (
          <UserMenu item={item} turnLive={turnLive} open={menuOpen} onClose={() => setMenuOpen(false)} />
        )}
      </FromFirstOpening>
    </View>
  )
}

const FOLDED_LINES = 5
const QUOTED_LINES = 2

function TextBubble({ text, onHold }: { text: string; onHold: () => void }) {
  const t = useT()
  const [opened, setExpanded] = useState(false)
  // What was found may stand in the part that is folded away.
  const expanded = useIsFound() || opened
  const styles = useStyles()
  const parts = takenApart(text)
  const quote = plainText(parts?.quote)
  const message = parts?.message ?? text
  const quoted = useCutText(quote, QUOTED_LINES, expanded)
  const said = useCutText(message, FOLDED_LINES, expanded)
  return (
    <UserBubble onHold={onHold}>
      {quote !== '' && (
        <View style={styles.quote}>
          <AppText variant="secondary" tone="inkSecondary" {...quoted.watch}>
            <HighlightedText text={quoted.shown} />
          </AppText>
        </View>
      )}
      <AppText variant="reply" {...said.watch}>
        <HighlightedText text={said.shown} />
      </AppText>
      {(said.isCut || quoted.isCut) && (
        <BubbleLink
          label={expanded ? t('Show less') : t('Show more')}
          onPress={() => setExpanded(!expanded)}
        />
      )}
    </UserBubble>
  )
}

const useStyles = themedStyles(colors => ({
  quote: {
    marginBottom: space.sm,
    paddingLeft: space.md,
    borderLeftWidth: 2,
    borderColor: colors.stroke,
  },
}))

const caption = { textAlign: 'right', paddingHorizontal: sizes.screenPadding } as const
